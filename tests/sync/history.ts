import { isDeepStrictEqual } from 'node:util'
import { unprotected } from '../../backend/keys/protection'
import { DEFAULT_SPACE_ID } from '../../shared/projects/spaces'
import { Device, type Image } from './device'
import { editByChance, passwords } from './edits'
import { protectedBy } from './passwords'
import { beginRun, Random } from './random'
import { SharedFiles } from './shared-files'
import { createWorld } from './world'

const MINUTE_MS = 60_000
const HOUR_MS = 60 * MINUTE_MS
const DAY_MS = 24 * HOUR_MS
const CLOCK_ERRORS_MS = [0, 0, -HOUR_MS, -DAY_MS, 3 * DAY_MS, 365 * DAY_MS]
const STEPS = 250

// 2 to 5 devices write, move, delete and exchange by chance, while everything around them fails.
// Answers what is wrong once it is calm again.
export async function runHistory(seed: number): Promise<string[]> {
  const random = new Random(seed)
  beginRun(seed)
  // Where the user exchanges at present. Some devices can still be elsewhere.
  let shared = new SharedFiles(random)
  const world = createWorld(random, shared)
  let devices = Array.from({ length: 2 + random.below(4) }, () => Device.create(world))
  const images: { device: Device; image: Image }[] = []
  // In the middle of an exchange, or on the way to another storage: an image that took the place of the
  // store meanwhile would close it under them, where the program stops them first.
  const busy = new Set<Device>()
  const asleep = new Set<Device>()
  let canBeApart = false
  let words = 0
  let keys = 0
  const newWord = (kind: string) => `${kind}${++words}.`

  // In half of the runs.
  const protect = (device: Device) => {
    device.protection = protectedBy(passwords[keys % 2]!, String(keys++))
  }
  if (random.oneIn(2)) devices.slice(0, 3).forEach(protect)
  const withChecklists = random.oneIn(3)

  shared.isCalm = true
  await devices[0]!.found()
  for (const device of devices.slice(1)) await device.join(devices[0]!)
  shared.isCalm = false
  for (let step = 0; step < STEPS; step++) {
    world.time += random.below(random.oneIn(50) ? DAY_MS : 5 * MINUTE_MS)
    const device = random.pick(devices)
    if (asleep.has(device)) {
      if (!random.oneIn(20)) continue
      // Its program starts before it hears of the others.
      asleep.delete(device)
      device.restore(device.image())
    }
    await act(device, random.below(1000))
  }

  await gather()
  await settle()
  // Whoever was revoked by devices that all came back as others can't learn of it: nobody there can
  // prove to him who he is. The user misses them in the list.
  for (const device of canBeApart ? devices.slice(1) : []) {
    if (devices[0]!.others().includes(device.node())) continue
    world.time += HOUR_MS
    await device.join(devices[0]!)
  }
  // The user revokes what isn't there any more, and sets up one more device.
  for (const node of devices[0]!.others()) {
    if (!devices.some(device => device.node() === node)) await devices[0]!.revoke(node)
  }
  await settle()
  const newest = Device.create(world, shared)
  if (!(await newest.join(devices[0]!))) return ['nobody can join any more']
  devices.push(newest)
  await settle()
  for (const device of devices) if (!device.protection.isProtected()) protect(device)
  await openSealedPages()
  const written = await settle()

  const problems = written.map(path => `they never come to rest: ${path}`)
  const [first, ...others] = devices
  for (const other of others) {
    problems.push(...differences(first!, other))
    if (!isDeepStrictEqual(first!.textsInConflict(), other.textsInConflict())) {
      problems.push(`T3: not every text that lost a conflict came to ${other.node()}`)
    }
  }
  for (const device of devices) {
    const lost = device.lostWords()
    if (lost.length > 0) problems.push(`${device.node()} lost ${lost.join(' ')}`)
    const entries = [...device.lostEntries(), ...device.lostOnBoards()]
    if (entries.length > 0) problems.push(`E2: ${device.node()} lost ${entries.join(' ')}`)
    const levels = device.lostLevels()
    if (levels.length > 0) problems.push(`E6: ${device.node()} lost ${levels.join(', ')}`)
    const back = devices.flatMap(other => device.entriesBack(other))
    if (back.length > 0) problems.push(`E2: ${device.node()} has ${back.join(' ')} back`)
  }
  const unseen = first!.unseenInTrash()
  if (unseen.length > 0) problems.push(`D7: ${unseen.join(' ')} went into the trash unseen`)
  for (const device of devices) {
    const missing = device.missingAttachments(devices)
    if (missing.length > 0) problems.push(`B3: ${device.node()} lacks ${missing.join(' ')}`)
    for (const other of devices) {
      const untold = device.untoldWords(other)
      if (untold.length === 0) continue
      problems.push(`T2, T3: ${device.node()} has no ${untold.join(' ')} of ${other.node()}`)
    }
  }
  for (const device of devices) device.close()
  return problems

  async function act(device: Device, chance: number): Promise<void> {
    if (chance < 20) deleteOpenPage(device)
    else if (chance < 495) edit(device)
    else if (chance < 499) await startFromArchive(device)
    else if (chance < 500) await writeMuch(device)
    else if (chance < 900) await exchange(device, random.oneIn(4) ? random.below(30) : undefined)
    else if (chance < 905) await within(device, () => device.cycleWithFullDisk())
    else if (chance < 910) device.restore(device.image())
    else if (chance < 915) {
      asleep.add(device)
      world.time += random.below(200) * DAY_MS
    } else if (chance < 920) device.shared.rename()
    else if (chance < 930) device.clockErrorMs = random.pick(CLOCK_ERRORS_MS)
    else if (chance < 940) {
      if (devices.length < 7) devices.push(Device.copyOf(world, device.copied()))
    } else if (chance < 950) images.push({ device, image: device.copied() })
    else if (chance < 960) {
      const old = images.length > 0 && random.pick(images)
      if (old && devices.includes(old.device) && !busy.has(old.device)) {
        if (random.oneIn(3)) old.device.restore(old.image)
        else await within(old.device, () => bringBack(old))
      }
    } else if (chance < 970) device.shared.harmOneFile()
    else if (chance < 975) changePassword(device)
    else if (chance < 979) device.shared.remember()
    else if (chance < 983) device.shared.setBack()
    else if (chance < 985) device.shared.files = new Map()
    else if (chance < 987) {
      const others = new Map<string, Uint8Array>()
      others.set('zelkora.json', Buffer.from('{"version":1,"fleet":"another"}'))
      device.shared.files = others
    } else if (chance < 991) await within(device, () => changeStorage(device))
    else if (chance < 994) await revoke(device)
    else if (devices.length < 7 && device.isMember()) {
      const newcomer = Device.create(world, device.shared)
      newcomer.newItem(newcomer.idsOf('projects')[0]!, newWord('text'))
      for (const list of ['columns', 'priorities']) {
        newcomer.changeBoard(list, DEFAULT_SPACE_ID, newWord('entry'), random)
      }
      if (await joinAt(newcomer, device)) devices.push(newcomer)
    }
  }

  function bringBack({ device, image }: (typeof images)[number]): Promise<void> {
    return device.bringBack(image, random.pick(['own', 'others']))
  }

  async function openSealedPages(): Promise<void> {
    for (const device of devices) {
      for (const id of [...device.items(), ...device.items(true)]) {
        for (const password of passwords) await device.openSealed(id, password)
      }
    }
  }

  // Somebody writes in it on another device.
  function deleteOpenPage(device: Device): void {
    const page = device.items().find(id => devices.some(other => other.hasOpen(id)))
    if (!page) return
    device.delete(page)
    device.deleteForGood(page)
  }

  // D4. Its archive took the place of the store, and sync is set up again.
  async function startFromArchive(device: Device): Promise<void> {
    const members = devices.filter(other => other !== device && other.isMember())
    if (members.length === 0) return
    canBeApart = true
    await within(device, async () => {
      device.leaveFleet()
      if (await joinAt(device, random.pick(members))) return
      devices = devices.filter(other => other !== device)
      device.close()
    })
  }

  function changePassword(device: Device): void {
    const key = device.protection.lockKeyForOthers()
    if (!key) protect(device)
    else if (random.oneIn(2)) {
      device.protection = protectedBy(random.pick(passwords), String(key.name))
    } else if (device.idsOf('items WHERE locked').length === 0) device.protection = unprotected
  }

  // The user goes over to another storage, with a copy of what lies in the present one or without.
  // The other devices stay where they are until he comes to them.
  async function changeStorage(device: Device): Promise<void> {
    if (device.shared !== shared) {
      await follow(device)
      return
    }
    if (!device.isMember()) return
    const next = new SharedFiles(random, random.oneIn(2))
    if (random.oneIn(2)) next.files = new Map(shared.files)
    device.goTo(next)
    if (next.files.size > 0 && !(await device.comeBack())) device.goTo(shared)
    if (next.files.size === 0) await foundAtOnce(device, random.pick(devices))
    shared = device.shared
  }

  // J7
  async function foundAtOnce(device: Device, other: Device): Promise<void> {
    device.meanwhile = async () => {
      device.meanwhile = async () => {}
      if (busy.has(other) || other === device) return
      other.goTo(device.shared)
      if (await other.found()) await other.cycle()
    }
    while (!(await device.found())) {
      const member = await memberNear(device)
      if (!member) continue
      await joinAt(device, member)
      break
    }
    device.meanwhile = async () => {}
  }

  async function follow(device: Device): Promise<boolean> {
    const former = device.shared
    device.goTo(shared)
    if (await device.comeBack()) return true
    const member = await memberNear(device)
    if (member && (await joinAt(device, member))) return true
    device.goTo(former)
    return false
  }

  // One that exchanges through the same storage.
  async function memberNear(device: Device): Promise<Device | undefined> {
    for (const other of devices) {
      if (other === device || other.shared !== device.shared) continue
      if (other.isMember() && (await other.isHome())) return other
    }
    return undefined
  }

  // To one storage.
  async function gather(): Promise<void> {
    // Whoever went ahead can be gone.
    if (!devices.some(device => device.shared === shared)) shared = devices[0]!.shared
    for (const device of devices) device.shared.isCalm = true
    for (let round = 0; round < 10; round++) {
      for (const device of devices) {
        await exchange(device)
        if (device.shared === shared) continue
        // A member lets in only so many at once (J2).
        world.time += HOUR_MS
        await follow(device)
      }
    }
  }

  // More heads than a device remembers.
  async function writeMuch(device: Device): Promise<void> {
    for (let time = 0; time < 110; time++) {
      edit(device)
      await exchange(device)
    }
  }

  function edit(device: Device): void {
    editByChance(device, random, newWord, withChecklists)
  }

  async function within<Done>(device: Device, work: () => Promise<Done>): Promise<Done> {
    if (busy.has(device)) return work()
    busy.add(device)
    const done = await work()
    busy.delete(device)
    return done
  }

  function joinAt(device: Device, member: Device): Promise<boolean> {
    device.goTo(member.shared)
    // Neither of two copies need have noticed the other before.
    const node = device.node()
    if (devices.some(other => other !== device && other.node() === node)) {
      world.sharedNodes.add(node)
    }
    return within(member, () => within(device, () => device.join(member)))
  }

  function exchange(device: Device, stepsToLive?: number): Promise<void> {
    device.meanwhile = async () => {
      if (device.shared.isCalm) return
      if (random.oneIn(20)) edit(device)
      // The others don't wait until it is done.
      const other = random.pick(devices)
      if (random.oneIn(40) && !busy.has(other)) await act(other, random.below(1000))
    }
    return within(device, () => exchangeOnce(device, stepsToLive))
  }

  async function exchangeOnce(device: Device, stepsToLive?: number): Promise<void> {
    const stop = await device.cycle(stepsToLive)
    if (stop === null) return
    if (stop === 'revoked') {
      const members = devices.filter(other => other !== device && other.isMember())
      if (members.length > 0) await joinAt(device, random.pick(members))
      return
    }
    // The user looks what is wrong with the storage, and sets sync up again; or he doesn't notice.
    if (!device.shared.isCalm && random.oneIn(2)) return
    if (stop === 'another fleet') {
      const member = await memberNear(device)
      if (member) {
        await joinAt(device, member)
        return
      }
      device.shared.files.clear()
    }
    await device.setUpAgain().catch(() => {})
  }

  // The device is lost or stolen; or it was a mistake, and it joins once more.
  async function revoke(device: Device): Promise<void> {
    const node = device.node()
    const others = devices.filter(other => other.node() !== node)
    if (devices.some(other => !others.includes(other) && busy.has(other))) return
    const members = others.filter(other => other.isMember() && other.others().includes(node))
    if (others.length < 2 || members.length === 0) return
    const member = random.pick(members)
    const isDone = await within(member, () => member.revoke(node))
    canBeApart = true
    if (!isDone || random.oneIn(2)) return
    for (const gone of devices) if (!others.includes(gone)) gone.close()
    devices = others
  }

  // Until nobody writes any more. Answers the files that are written for ever.
  async function settle(): Promise<string[]> {
    let quietRounds = 0
    let written: string[] = []
    for (let round = 0; round < 30 && quietRounds < 3; round++) {
      const before = new Map(shared.files)
      const { writes } = shared
      world.time += DAY_MS + HOUR_MS
      for (const device of devices) await exchange(device)
      quietRounds = shared.writes === writes ? quietRounds + 1 : 0
      written = [...shared.files].flatMap(([path, file]) =>
        before.get(path) === file ? [] : [path],
      )
    }
    return quietRounds === 3 ? [] : written
  }
}

function differences(one: Device, other: Device): string[] {
  const [mine, theirs] = [one.shown(), other.shown()]
  return [...new Set([...mine.keys(), ...theirs.keys()])].flatMap(id => {
    const [here, there] = [mine.get(id), theirs.get(id)]
    if (!here || !there) return `${id} stands only on ${(here ? one : other).node()}`
    return Object.keys(here)
      .filter(column => here[column] !== there[column])
      .map(column => `${id}: ${column} is ${here[column]} and ${there[column]}`)
  })
}
