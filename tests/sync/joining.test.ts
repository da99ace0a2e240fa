/*
 * Checks the ways into a fleet: a request that a member approves once both sides show one code, an
 * open key, a phrase, and founding one. The devices share the map `world.shared.files`, and tests
 * play a storage that loses, cuts or swaps files by changing that map directly. A request takes
 * several turns: `askToJoin` writes `.asked`, a member's `lookForRequests` answers,
 * `codeToCompare` reveals the newcomer's part and gives the code, and a further `lookForRequests`
 * opens the request for `approveRequest`, whose result `applyApproval` takes up.
 */
import { createHash } from 'node:crypto'
import { expect, it } from 'vitest'
import {
  approveRequest,
  lookForRequests,
  openRequests,
  rejectRequest,
} from '../../backend/sync/joining/doorkeeper'
import { foundFleet } from '../../backend/sync/joining/enter'
import { commitmentTo, makeAnswer, welcomeFile } from '../../backend/sync/joining/exchanged'
import {
  joinByOpenKey,
  joinByPhrase,
  makeKeyPhrase,
  removeKey,
  storeOpenKey,
} from '../../backend/sync/joining/invitations'
import { keyBackups } from '../../backend/sync/joining/key-files'
import {
  applyApproval,
  askToJoin,
  codeToCompare,
  withdrawRequest,
} from '../../backend/sync/joining/newcomer'
import { plainFile } from '../../backend/sync/log/plain-files'
import { type FileKind, headerOf } from '../../backend/sync/log/sealed-files'
import { newSelf } from '../../backend/sync/self'
import { cpuTimeOf } from '../cpu-time'
import { Device } from './device'
import { exchange, newPage, startFleet, textOf } from './fleet'
import { Random } from './random'

const HOUR_MS = 60 * 60 * 1000

it('J1: both show one code, any member lets in, and what was written before stays', async () => {
  const { world, devices } = await startFleet(2)
  const [home, other] = devices as [Device, Device]
  const page = newPage(home, 'of the fleet')
  await exchange(world, devices)
  const newcomer = Device.create(world)
  const own = newPage(newcomer, 'of the newcomer')

  const [here, there] = [newcomer.exchange(), other.exchange()]
  await askToJoin(here)
  // Nobody has answered yet, so there is no code; a member has to look once before the newcomer
  // can show one.
  expect(await codeToCompare(here)).toBe('')
  await lookForRequests(home.exchange())
  const code = await codeToCompare(here)
  expect(code).toMatch(/^\d{6}$/)
  // Only `home` has answered, yet `other` comes to the same code from the files. A second look
  // reports nothing as `appeared`, though the request stays open, so each member is told of it
  // once.
  for (const member of [home, other]) {
    const { appeared } = await lookForRequests(member.exchange())
    expect(appeared.map(({ sas }) => sas)).toEqual([code])
    expect((await lookForRequests(member.exchange())).appeared).toEqual([])
  }
  expect(await applyApproval(here)).toEqual({ applied: false })
  expect(await approveRequest(there, openRequests(there)[0]!.id)).toBe(true)
  expect(openRequests(there)).toEqual([])
  expect(await applyApproval(here)).toEqual({ applied: true })
  expect(await applyApproval(here)).toEqual({ applied: true })

  await exchange(world, [...devices, newcomer])
  for (const device of [home, other, newcomer]) {
    expect(textOf(device, page)).toContain('of the fleet')
    expect(textOf(device, own)).toContain('of the newcomer')
    expect(device.others()).toHaveLength(2)
  }
  expect([...world.shared.files.keys()].filter(path => path.startsWith('joins/'))).toEqual([])
})

it('J1: any file on the way may be late, cut or lost', async () => {
  const { world, devices } = await startFleet(1)
  const [home] = devices as [Device]
  const { shared } = world
  const random = new Random(5)
  for (let run = 0; run < 10; run++) {
    // Ten requests follow one another, and by J2 below a member gives only five answers an hour,
    // so each run begins in a new hour.
    world.time += HOUR_MS
    const newcomer = Device.create(world)
    const [here, there] = [newcomer.exchange(), home.exchange()]
    await askToJoin(here)
    let harms = 12
    // Deletes a file or cuts it to a shorter beginning, perhaps to nothing. A harm is spent only
    // if there is a file to harm, so with three calls a round the twelve last for at least four of
    // the twenty rounds.
    const harm = () => {
      const paths = [...shared.files.keys()].filter(path => path.startsWith('joins/'))
      if (paths.length === 0 || harms-- <= 0) return
      const path = random.pick(paths)
      const file = shared.files.get(path)!
      if (random.oneIn(2)) shared.files.delete(path)
      else shared.files.set(path, file.subarray(0, random.below(file.length)))
    }
    let isApplied = false
    for (let round = 0; round < 20 && !isApplied; round++) {
      harm()
      await lookForRequests(there)
      harm()
      const code = await codeToCompare(here)
      for (const { id, sas } of openRequests(there)) {
        if (sas === code) expect(await approveRequest(there, id)).toBe(true)
      }
      harm()
      const { applied, mismatch } = await applyApproval(here)
      // A damaged file has to count as one that hasn't come yet. `mismatch` is for an approval
      // that is whole but made with other keys, as in the next test.
      expect(mismatch).toBeUndefined()
      isApplied = applied
    }
    expect(isApplied).toBe(true)
  }
})

it('J1: a storage that answers itself gets no code shown, and its keys are refused', async () => {
  const { world, devices } = await startFleet(1)
  const [home] = devices as [Device]
  const { files } = world.shared
  const newcomer = Device.create(world)
  const [here, there] = [newcomer.exchange(), home.exchange()]
  const pathOf = (step: string) => [...files.keys()].find(path => path.endsWith(`.${step}`))!

  // Its own answer in the place of the fleet's.
  await askToJoin(here)
  const asked = pathOf('asked')
  const request = asked.slice('joins/'.length, -'.asked'.length)
  const { fleet } = JSON.parse(Buffer.from(files.get('zelkora.json')!).toString())
  const of = { fleet, request }
  const { commitment } = JSON.parse(Buffer.from(files.get(asked)!).subarray(4).toString())
  const answer = makeAnswer(of, commitment, Buffer.alloc(32), world.time)
  files.set(asked.replace('asked', 'answered'), plainFile('join', answer))
  // The newcomer can't tell whose answer this is and shows a code. But `home` opens no request for
  // an answer it didn't make, so there is no second code that a user could find equal.
  expect(await codeToCompare(here)).toMatch(/^\d{6}$/)
  await lookForRequests(there)
  expect(openRequests(there)).toEqual([])
  await withdrawRequest(here)

  // Its own approval after the fleet's answer was compared.
  await askToJoin(here)
  await lookForRequests(there)
  const code = await codeToCompare(here)
  await lookForRequests(there)
  const [open] = openRequests(there)
  expect(open?.sas).toBe(code)
  const welcome = { statements: [], keys: [], read: {} }
  const { sealingKey, publicKeys } = newSelf(world.randomId)
  // This welcome names the right request, but its keys come from a new self, not from the member
  // whose answer was compared. The first try reports the mismatch; the second finds nothing more
  // to apply, and `home` drops the request too.
  const swapped = welcomeFile({ fleet, request: open!.id }, sealingKey, publicKeys, welcome)
  files.set(`joins/${open!.id}.approved`, swapped)
  expect(await applyApproval(here)).toEqual({ applied: false, mismatch: true })
  expect(await applyApproval(here)).toEqual({ applied: false })
  await lookForRequests(there)
  expect(openRequests(there)).toEqual([])
})

it('J1: nobody can tell the code of an answer before the new device reveals its part', async () => {
  const { world, devices } = await startFleet(1)
  const newcomer = Device.create(world)
  await askToJoin(newcomer.exchange())
  const read = (step: string) => {
    const path = [...world.shared.files.keys()].find(path => path.endsWith(`.${step}`))!
    return JSON.parse(Buffer.from(world.shared.files.get(path)!.subarray(4)).toString())
  }
  const { commitment } = read('asked')
  await lookForRequests(devices[0]!.exchange())
  const { key } = read('answered')
  const code = await codeToCompare(newcomer.exchange())
  // Builds a code from the two things that lie open in the storage before the reveal, the
  // commitment and the key of the answer. Six bytes stay below 2^48, which a number holds exactly,
  // and the remainder has at most six digits. If the real code were the same, it would not depend
  // on what the newcomer still keeps to itself.
  const hash = createHash('sha256').update(JSON.stringify(['code', commitment, key]))
  const guess = hash.digest().readUIntBE(0, 6) % 1_000_000
  expect(Number(code)).not.toBe(guess)
})

it('J1: nothing but what was committed to can be revealed', async () => {
  const { world, devices } = await startFleet(1)
  const [home] = devices as [Device]
  const { files } = world.shared
  const newcomer = Device.create(world)
  await askToJoin(newcomer.exchange())
  await lookForRequests(home.exchange())
  const code = await codeToCompare(newcomer.exchange())
  const path = [...files.keys()].find(path => path.endsWith('.revealed'))!
  const genuine = files.get(path)!
  const { publicKeys: keys } = newSelf(world.randomId)
  const revealed = JSON.parse(Buffer.from(genuine).subarray(4).toString())
  // Other keys under the same commitment don't fit it, so nothing may appear. The refusal isn't
  // final: the genuine file put back still brings the request up, with the code already shown.
  files.set(path, plainFile('join', { ...revealed, keys }))
  expect((await lookForRequests(home.exchange())).appeared).toEqual([])
  files.set(path, genuine)
  expect((await lookForRequests(home.exchange())).appeared.map(({ sas }) => sas)).toEqual([code])
})

it('J1: a request ends by rejection, replacement, an hour, or a new key of the fleet', async () => {
  const { world, devices } = await startFleet(2)
  const [home, other] = devices as [Device, Device]
  const newcomer = Device.create(world)
  const [here, there] = [newcomer.exchange(), home.exchange()]
  // Brings a request to where both members have seen it open. The length of 1 also shows that
  // asking anew replaces the earlier request of the same device.
  const ask = async () => {
    await askToJoin(here)
    await lookForRequests(there)
    await codeToCompare(here)
    await lookForRequests(there)
    await lookForRequests(other.exchange())
    expect(openRequests(there)).toHaveLength(1)
    return openRequests(there)[0]!.id
  }
  const first = await ask()
  const second = await ask()
  expect(await approveRequest(there, first)).toBe(false)

  await rejectRequest(there, second)
  await lookForRequests(other.exchange())
  expect(openRequests(other.exchange())).toEqual([])
  expect(await approveRequest(other.exchange(), second)).toBe(false)

  const third = await ask()
  // Exactly an hour is already too long. `home` needs no new look at the storage for that, as the
  // age counts when the open requests are read.
  world.time += HOUR_MS
  expect(openRequests(there)).toEqual([])
  expect(await codeToCompare(here)).toBe('')
  expect(await approveRequest(there, third)).toBe(false)

  // A revoked device could make the same answer, and open what is sealed for it.
  const fourth = await ask()
  await home.revoke(other.node())
  expect(await approveRequest(there, fourth)).toBe(false)
  expect(await applyApproval(here)).toEqual({ applied: false })
})

it('J1, J2: requests of others shown once more get nowhere', async () => {
  const { world, devices } = await startFleet(2)
  const [home, other] = devices as [Device, Device]
  const { files } = world.shared
  const joins = () => [...files].filter(([path]) => path.startsWith('joins/'))
  // Clears the requests away, lets `home` look while they are gone, and puts the recorded files
  // back. Each member looks twice, because a request takes one look to be answered and another to
  // be opened.
  const showAgain = async (recorded: ReturnType<typeof joins>) => {
    for (const [path] of joins()) files.delete(path)
    await lookForRequests(home.exchange())
    for (const [path, file] of recorded) files.set(path, file)
    for (const member of [home, other]) {
      for (let look = 0; look < 2; look++) await lookForRequests(member.exchange())
      expect(openRequests(member.exchange())).toEqual([])
    }
  }
  const ask = async (newcomer: Device) => {
    await askToJoin(newcomer.exchange())
    await lookForRequests(home.exchange())
    await codeToCompare(newcomer.exchange())
    return joins()
  }

  // Somebody who could collect answers would at last have one whose code fits.
  const collected = await ask(Device.create(world))
  world.time += HOUR_MS
  await showAgain(collected)

  const newcomer = Device.create(world)
  const recorded = await ask(newcomer)
  await lookForRequests(home.exchange())
  await approveRequest(home.exchange(), openRequests(home.exchange())[0]!.id)
  expect(await applyApproval(newcomer.exchange())).toEqual({ applied: true })
  await exchange(world, [home, other])
  // This request was approved and taken up, so its files must not open it a second time.
  await showAgain(recorded)
})

it('J2: a flood of requests gets five answers an hour, and is told of', async () => {
  const { world, devices } = await startFleet(1)
  const [home] = devices as [Device]
  const { files } = world.shared
  world.time += HOUR_MS
  const { fleet } = JSON.parse(Buffer.from(files.get('zelkora.json')!).toString())
  for (let number = 0; number < 100; number++) {
    const request = `flood${number}`
    const { publicKeys: keys } = newSelf(world.randomId)
    const commitment = commitmentTo({ fleet, request }, { keys, random: '' })
    files.set(`joins/${request}.asked`, plainFile('join', { commitment }))
  }
  // Five looks must leave five answers, not twenty-five: the allowance belongs to the hour, not to
  // the look. The warning has to hold on each look, not only on the first.
  for (let look = 0; look < 5; look++) {
    expect((await lookForRequests(home.exchange())).areTooMany).toBe(true)
  }
  expect([...files.keys()].filter(path => path.endsWith('.answered'))).toHaveLength(5)
})

it('J3, J5: the open key lets a device in until it is removed, or another device revoked', async () => {
  const { world, devices } = await startFleet(2)
  const [home, lost] = devices as [Device, Device]
  const page = newPage(home, 'words')
  await storeOpenKey(home.exchange())
  await exchange(world, devices)
  expect(await keyBackups(home.exchange())).toEqual({ cloudKey: true, wrapPhrase: false })
  // Whoever is revoked could read it in the storage.
  await home.revoke(lost.node())
  await exchange(world, [home])
  expect(await joinByOpenKey(lost.exchange())).toBe('wrong key')
  await storeOpenKey(home.exchange())
  await exchange(world, [home])

  const second = Device.create(world)
  expect(await joinByOpenKey(second.exchange())).toBeNull()
  await exchange(world, [second, home])
  expect(textOf(second, page)).toContain('words')
  expect(home.others()).toEqual([second.node()])

  const { shared } = world
  // A copy of the map, not a second name for it: the live files change below, and the old
  // `keys/open` is needed again.
  const before = new Map(shared.files)
  await removeKey(second.exchange(), 'open')
  await exchange(world, [second, home])
  const third = Device.create(world)
  expect(await joinByOpenKey(third.exchange())).toBe('no key')
  const after = shared.files
  // The old file put back is refused as a wrong key, so removal does more than delete the file:
  // what it held no longer fits the fleet.
  after.set('keys/open', before.get('keys/open')!)
  expect(await joinByOpenKey(third.exchange())).toBe('wrong key')
  expect(await keyBackups(home.exchange())).toEqual({ cloudKey: false, wrapPhrase: false })

  // Who copied the whole storage in time can join that copy, but has no say in the fleet.
  shared.files = before
  expect(await joinByOpenKey(third.exchange())).toBeNull()
  await third.revoke(home.node())
  await exchange(world, [third])
  // In the copied storage `third` is a member and has even revoked `home`. Its head is now laid
  // into the live storage, where `home` and `second` must go on as they were and not list it.
  after.set(`heads/${third.node()}`, shared.files.get(`heads/${third.node()}`)!)
  shared.files = after
  await exchange(world, [home, second])
  expect(home.others()).toEqual([second.node()])
})

it('J3: whoever joins before the first device has written is told to wait', async () => {
  const { world, devices } = await startFleet(1)
  const [home] = devices as [Device]
  await storeOpenKey(home.exchange())
  const second = Device.create(world)
  // The open key is stored, but `home` has not exchanged yet, so there is nothing to begin from.
  // The same call succeeds after one exchange.
  expect(await joinByOpenKey(second.exchange())).toBe('no head')
  await exchange(world, [home])
  expect(await joinByOpenKey(second.exchange())).toBeNull()
})

it('J4, J5: a phrase lets in however it is typed, until there is another', async () => {
  const { world, devices } = await startFleet(2)
  const [home, other] = devices as [Device, Device]
  const page = newPage(home, 'words')
  const old = await makeKeyPhrase(home.exchange(), 'ru')
  const phrase = await makeKeyPhrase(home.exchange(), 'ru')
  expect(phrase.split(' ')).toHaveLength(8)
  await exchange(world, devices)

  const second = Device.create(world)
  expect(await joinByPhrase(second.exchange(), old)).toBe('wrong key')
  const typed = ` ${phrase.toUpperCase().replaceAll(' ', '\n ')} `
  expect(await joinByPhrase(second.exchange(), typed)).toBeNull()
  await exchange(world, [second, home])
  expect(textOf(second, page)).toContain('words')

  // A device that came in by the words could have kept them.
  await home.revoke(other.node())
  // `other` was in the fleet before the phrase was made, so revoking it leaves the phrase in use.
  // `second` came in by the phrase, and revoking it puts an end to that phrase.
  expect((await keyBackups(home.exchange())).wrapPhrase).toBe(true)
  await home.revoke(second.node())
  expect((await keyBackups(home.exchange())).wrapPhrase).toBe(false)
  await exchange(world, [home])
  expect(await joinByPhrase(Device.create(world).exchange(), phrase)).toBe('wrong key')
})

it('J7: whoever is overtaken while he founds is told, and stays what he was', async () => {
  const { world, devices } = await startFleet(1)
  const newcomer = Device.create(world)
  const manifest = world.shared.files.get('zelkora.json')!
  world.shared.files = new Map()
  const exchange = newcomer.exchange()
  // A server that doesn't look whether there is one.
  const writeIfAbsent = async (path: string) => {
    // The manifest of the other fleet lands here instead of the newcomer's, and the answer is
    // still `true`. So `foundFleet` can't go by that answer alone. The failed attempt must also
    // leave the newcomer able to join.
    world.shared.files.set(path, manifest)
    return true
  }
  const storage = { ...exchange.storage, writeIfAbsent }
  expect(await foundFleet({ ...exchange, storage })).toBe(false)
  expect(newcomer.isMember()).toBe(false)
  expect(await newcomer.join(devices[0]!)).toBe(true)
})

it('S6: files that a storage makes up hold nobody up, wherever they stand', async () => {
  const { world, devices } = await startFleet(1)
  const [home] = devices as [Device]
  // A few megabytes of these take seconds to be read.
  const brackets = Buffer.from(`[${'[],'.repeat(2_500_000)}0]`)
  // The right header lets a file pass for its kind, so a reader gets as far as the content, about
  // 7.5 million bytes of brackets.
  const made = (kind: FileKind, content: Uint8Array) => Buffer.concat([headerOf(kind), content])
  const length = Buffer.alloc(4)
  length.writeUInt32BE(brackets.length)
  const { files } = world.shared
  for (const step of ['asked', 'revealed']) files.set(`joins/made.${step}`, made('join', brackets))
  for (const name of ['open', 'phrase']) files.set(`keys/${name}`, made('key', brackets))
  files.set('heads/stranger', made('head', Buffer.concat([length, brackets, Buffer.alloc(64)])))

  // The limit is measured on the same machine: everything below together must take less processor
  // time than parsing one such file once, so none may be parsed whole. `user` comes in
  // microseconds, hence the division by 1000.
  const oneOfThem = cpuTimeOf(() => JSON.parse(String(brackets)))
  const before = process.cpuUsage()
  await lookForRequests(home.exchange())
  expect(await keyBackups(home.exchange())).toEqual({ cloudKey: false, wrapPhrase: false })
  expect(await home.cycle()).toBeNull()
  files.set('zelkora.json', brackets)
  expect(await home.cycle()).not.toBeNull()
  expect(process.cpuUsage(before).user / 1000).toBeLessThan(oneOfThem)
})
