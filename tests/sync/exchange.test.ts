/*
 * Runs whole sync cycles between a few devices and checks what each holds afterwards and what
 * became of the files in the storage. A test mostly starts a fleet, writes on one device, lets
 * exchange run the cycles in the order given, and compares the texts. The map world.shared.files
 * holds the bytes by path, so tests can empty or damage it directly, and world.time is moved by
 * hand. To cross two cycles or break one off, a test hangs work on a device's meanwhile, which
 * runs during its cycle, or sets stepsToLive to 0.
 */
import { setImmediate as nextTurn } from 'node:timers/promises'
import { expect, it } from 'vitest'
import { runCycle } from '../../backend/sync/cycle'
import { takeNewIdentity } from '../../backend/sync/identity'
import { Device } from './device'
import { exchange, newPage, startFleet, textOf } from './fleet'
import { protectedBy } from './passwords'

const DAY_MS = 24 * 60 * 60 * 1000

it('S5: where nobody wrote, a cycle reads one small file a device', async () => {
  const { world, devices } = await startFleet(3)
  // Dealt out in turn, 100 pages a device, so that each ends with 200 that came from the others.
  for (let page = 0; page < 300; page++) newPage(devices[page % 3]!, 'words')
  await exchange(world, devices)
  expect(devices.map(device => device.items().length)).toEqual([300, 300, 300])

  const { shared } = world
  const { writes } = shared
  // Emptied after the fleet has come to rest, so that the list holds the reads of the next cycle
  // alone. The count of writes is a plain number and stays as it was.
  shared.reads = []
  await devices[0]!.cycle()
  // Three heads, the device's own among them, and the manifest: four reads for 300 pages. Both
  // lists are sorted because the order of reading doesn't matter.
  const heads = devices.map(device => `heads/${device.node()}`)
  expect(shared.reads.sort()).toEqual([...heads, 'zelkora.json'].sort())
  expect(shared.writes).toBe(writes)
})

it('W3, F4: a log stays small, however often something changes', async () => {
  const { world, devices } = await startFleet(2)
  const [writer, reader] = devices as [Device, Device]
  const pages = Array.from({ length: 20 }, () => newPage(writer, 'words '.repeat(100)))
  for (let edit = 0; edit < 150; edit++) {
    // The edits go round the first 7 pages only. The other 13 are written once, so their texts
    // must outlive whatever is cleared from the log in the 30 days that 150 steps of a fifth of a
    // day make.
    writer.write(pages[edit % 7]!, 'text', `edit ${edit}`)
    world.time += DAY_MS / 5
    await writer.cycle()
  }
  world.time += 8 * DAY_MS
  await exchange(world, [writer])
  const log = [...world.shared.files].filter(([path]) => path.startsWith('logs/'))
  // One file kept for each of the 150 cycles would already break this bound.
  expect(log.length).toBeLessThan(60)
  expect(log.reduce((sum, [, file]) => sum + file.length, 0)).toBeLessThan(80_000)

  // The reader has run no cycle since it joined, so all 20 pages must still be readable from what
  // is left of the log.
  await exchange(world, [reader])
  for (const page of pages) expect(textOf(reader, page)).toBe(textOf(writer, page))
})

it('texts that fill more than one segment all arrive', async () => {
  const { world, devices } = await startFleet(2)
  const [writer, reader] = devices as [Device, Device]
  // Together 5.1 million letters, which are to make exactly two segments.
  const pages = ['a', 'b', 'c'].map(letter => newPage(writer, letter.repeat(1_700_000)))
  // One round is enough, as the writer comes first and the reader's cycle follows in the same
  // round.
  await exchange(world, devices, 1)
  const log = `logs/${writer.node()}/`
  const segments = [...world.shared.files.keys()].filter(path => path.startsWith(log))
  expect(segments.length).toBe(2)
  for (const page of pages) expect(textOf(reader, page)).toBe(textOf(writer, page))
})

it('W7: what is megabytes long does not go up with each change, and keeps nothing else', async () => {
  const { world, devices } = await startFleet(2)
  const [writer, reader] = devices as [Device, Device]
  const [long, short] = ['a'.repeat(3_000_000), 'words'].map(text => newPage(writer, text))
  // One exchange object serves all three saves, since what rests in it has to last from one cycle
  // to the next and is cleared by hand below.
  const going = writer.exchange()
  const save = async (words: string) => {
    for (const id of [long!, short!]) {
      writer.invoke('items:update', { id, body: textOf(writer, id) + words })
    }
    await runCycle(going)
    await exchange(world, [reader], 1)
    // Splitting at the words gives one piece more than there are occurrences: 0 means they haven't
    // arrived, 1 that they came once, and 2 would mean they were doubled.
    return [long!, short!].map(id => textOf(reader, id).split(words).length - 1)
  }
  expect(await save('<p>one</p>')).toEqual([1, 1])
  // The short page goes up at once, while the long one stays as the first save left it.
  expect(await save('<p>two</p>')).toEqual([0, 1])
  expect(textOf(reader, long!)).toContain('one')
  // With nothing resting any more, the third save takes the long page along. Its body is the whole
  // text, so the words held back before arrive with it.
  going.resting.clear()
  expect(await save('<p>three</p>')).toEqual([1, 1])
  expect(textOf(reader, long!)).toContain('two')
})

it('F5, W4: what got damaged in a log is written anew, also when its length is right', async () => {
  const { world, devices } = await startFleet(2)
  const [writer, reader] = devices as [Device, Device]
  const { files } = world.shared
  // What lay there before stays whole: only log files that the next exchange adds are damaged.
  const others = new Set(files.keys())
  const page = newPage(writer, 'words')
  await exchange(world, [writer], 1)
  for (const [path, { length }] of files) {
    // Zeros of the same length, so that the size alone can't give the damage away. Setting a path
    // that exists adds no entry to the map, so the loop still ends.
    if (path.startsWith('logs/') && !others.has(path)) files.set(path, Buffer.alloc(length))
  }
  await exchange(world, devices, 1)
  expect(textOf(reader, page)).toBe('')
  // One round a day. The writer goes first, so what it writes anew can reach the reader on the
  // same day.
  for (let day = 0; day < 3; day++) {
    world.time += DAY_MS
    await exchange(world, devices, 1)
  }
  expect(textOf(reader, page)).toContain('words')
})

it('N1, N2: two programs with one home become two devices, and neither overwrites the other', async () => {
  const { world, devices } = await startFleet(2)
  const [home, other] = devices as [Device, Device]
  const page = newPage(home, 'first')
  await exchange(world, devices)

  // The image is that of the whole store, so at first both programs take themselves for the same
  // device.
  const copy = Device.copyOf(world, home.image())
  home.write(page, 'text', 'home')
  // Sets the two writes a second apart, so that they don't happen at the same moment.
  world.time += 1000
  copy.write(page, 'text', 'copy')
  await exchange(world, [home, copy, other], 5)

  expect(home.node()).not.toBe(copy.node())
  for (const device of [home, copy, other]) {
    // Which text wins is left open. All three must show the same one, and the loop below wants
    // both texts kept everywhere.
    expect(textOf(device, page)).toBe(textOf(other, page))
    for (const text of ['copy', 'home']) {
      expect(device.kept(page)).toContain(text)
    }
  }
})

it('N2: an old backup brings no conflicts about what this device alone wrote since', async () => {
  const { world, devices } = await startFleet(2)
  const home = devices[0]!
  const pages = ['first', 'second', 'third'].map(text => newPage(home, text))
  const write = async (page: string, edits: number) => {
    for (let edit = 0; edit < edits; edit++) {
      world.time += 60_000
      home.write(page, 'text', `edit ${edit}`)
      await home.cycle()
    }
  }
  // Each edit has a cycle of its own: 120 of them lie before the image and 250 after it, so the
  // restored store is far behind what this device itself has sent.
  await write(newPage(home, 'today'), 120)
  const yesterday = home.image()
  await write(pages[0]!, 250)
  // Written after the image, so once it is restored the last texts are to be had only from outside
  // the device.
  for (const page of pages) home.write(page, 'text', `last of ${page}`)
  await exchange(world, devices)
  home.restore(yesterday)
  await exchange(world, devices, 5)
  for (const device of devices) {
    // Having the right text isn't enough: the device's own later writes must not come back as a
    // rival to its older state.
    expect(device.textsInConflict()).toEqual([])
    for (const page of pages) expect(textOf(device, page)).toBe(`<p>last of ${page}</p>`)
  }
})

it('N2: what was deleted for good stays deleted when a device takes another id', async () => {
  const { world, devices } = await startFleet(2)
  const [home, other] = devices as [Device, Device]
  const page = newPage(other, 'first')
  await exchange(world, devices)
  home.delete(page)
  // They keep what else lies in that part of the log there.
  for (const text of ['second', 'third']) newPage(home, text)
  await exchange(world, devices)
  other.deleteForGood(page)
  await exchange(world, devices)

  // Of two equal stamps the one with the lesser id counts as older.
  const [image, former] = [home.image(), home.node()]
  // The ids are equal at first, so at least one change takes place. Each try starts from the same
  // image, so the store has gone through just one change when a lesser id turns up.
  while (home.node() >= former) {
    home.restore(image)
    await takeNewIdentity(home.exchange(), '')
  }
  await exchange(world, devices)
  for (const device of devices) expect(device.idsOf('items')).not.toContain(page)
})

it('N2: a device that was killed while it took another id goes on with that', async () => {
  const { world, devices } = await startFleet(2)
  const [home, other] = devices as [Device, Device]
  const pages = Array.from({ length: 250 }, () => newPage(home, 'first'))
  await exchange(world, devices)
  const copy = Device.copyOf(world, home.image())
  // The copy was made before this, and its own writes follow without a cycle between. So each of
  // the 250 pages has two texts, neither of which knows of the other.
  for (const page of pages) home.write(page, 'text', `${page} at home.`)
  await exchange(world, [home])
  for (const page of pages) copy.write(page, 'text', `${page} in the copy.`)

  // Not awaited: the loop looks into the store between turns of the event loop until a former id
  // is noted there, and the image is taken at that moment, halfway through the change.
  const cycle = copy.cycle()
  while (!copy.store.get('SELECT 1 FROM sync_self WHERE former_node IS NOT NULL')) await nextTurn()
  const image = copy.image()
  copy.stepsToLive = 0
  // The cycle has to end before the image takes the place of the store, which it would otherwise
  // still be using.
  await cycle
  copy.restore(image)
  // Written before the interrupted change is taken up again, so it tests that new work isn't lost
  // between the two ids.
  const since = newPage(copy, 'written since')
  await exchange(world, [copy, home, other], 5)
  expect(home.node()).not.toBe(copy.node())
  for (const device of [home, copy, other]) {
    expect(device.kept(since)).toContain('written since')
    for (const page of pages) {
      expect(device.kept(page)).toContain(`${page} at home.`)
      expect(device.kept(page)).toContain(`${page} in the copy.`)
    }
  }
})

it('P4, S3: an emptied storage stops the exchange and deletes nothing', async () => {
  const { world, devices } = await startFleet(2)
  const [home, other] = devices as [Device, Device]
  const page = newPage(home, 'words')
  await exchange(world, devices)

  const { shared } = world
  const manifest = shared.files.get('zelkora.json')!
  shared.files = new Map()
  // No file at all and a manifest without the rest are told apart. In the second case the size of
  // 1 shows that the cycle has written nothing.
  expect(await home.cycle()).toBe('no storage')
  shared.files.set('zelkora.json', manifest)
  expect(await home.cycle()).toBe('emptied')
  expect(shared.files.size).toBe(1)

  await home.setUpAgain()
  await exchange(world, [home])
  await other.setUpAgain()
  await exchange(world, devices)
  for (const device of devices) expect(textOf(device, page)).toContain('words')
})

it('B1: an attachment that was cut off goes up whole after the storage was emptied', async () => {
  const { world, devices } = await startFleet(2)
  const [home, other] = devices as [Device, Device]
  const page = newPage(home, 'words')
  await exchange(world, devices)
  home.addFile(page, 'film', 1)
  const parts = () => [...world.shared.files.keys()].filter(path => path.startsWith('blobs/'))
  // Breaks the upload off once the first part has arrived, so that one of the two parts is
  // missing.
  home.meanwhile = async () => {
    if (parts().length > 0) home.stepsToLive = 0
  }
  await home.cycle()
  expect(parts()).toHaveLength(1)

  // Has to come off first: the old hook would stop home again as soon as a part lies there.
  home.meanwhile = async () => {}
  world.shared.files = new Map()
  for (const device of devices) await device.setUpAgain()
  await exchange(world, devices)
  expect(parts()).toHaveLength(2)
  expect(other.missingAttachments(devices)).toEqual([])
})

it('W2: devices that both set sync up again do not each rely on what the other drops', async () => {
  const { world, devices } = await startFleet(2)
  const [home, other] = devices as [Device, Device]
  const page = newPage(home, 'words')
  await exchange(world, devices)

  // Both fill the storage at once, so that the page lies in both logs.
  await home.setUpAgain()
  await other.setUpAgain()
  // Clears what setting up may have written and keeps the manifest, so that neither device finds
  // anything of the other's when the cycles begin.
  for (const path of world.shared.files.keys()) {
    if (path !== 'zelkora.json') world.shared.files.delete(path)
  }
  const before = world.shared.writes
  // Waits for home's first write, then runs the other's cycle inside home's. The hook takes itself
  // off before it awaits, so that this happens just once.
  home.meanwhile = async () => {
    if (world.shared.writes === before) return
    home.meanwhile = async () => {}
    await other.cycle()
  }
  await exchange(world, devices)

  // One after the other, each with a cycle of its own. If each relied on the other's copy, both
  // would drop the page and no log would hold it.
  for (const device of devices) {
    await device.setUpAgain()
    await exchange(world, [device], 1)
  }
  for (const device of devices) newPage(device, 'written since')
  await exchange(world, devices)
  const newest = Device.create(world)
  expect(await newest.join(home)).toBe(true)
  // Only the newcomer runs a cycle here, so it has to find the page in what the others have
  // already stored.
  await exchange(world, [newest])
  expect(textOf(newest, page)).toContain('words')
})

it('W2: nor where both read at once, and a third one has locked the page', async () => {
  const { world, devices } = await startFleet(3)
  const [home, other, gone] = devices as [Device, Device, Device]
  gone.protection = protectedBy('password')
  const page = newPage(gone, 'words')
  gone.setLocked(page, true)
  await exchange(world, devices)
  // These stay the map and the list in use, because the test deletes from the map and doesn't
  // replace it.
  const { files, reads } = world.shared
  for (const path of files.keys()) if (path !== 'zelkora.json') files.delete(path)
  for (const device of [home, other]) await device.setUpAgain()
  // Runs the other's cycle once within home's, at the first moment for which the condition holds.
  const meetAt = async (isMoment: () => boolean) => {
    home.meanwhile = async () => {
      if (!isMoment()) return
      home.meanwhile = async () => {}
      await other.cycle()
    }
    await home.cycle()
  }
  const { size } = files
  await meetAt(() => files.size > size)
  // The second meeting comes when home's latest read was in the other's log.
  await meetAt(() => reads.at(-1)?.startsWith(`logs/${other.node()}`) ?? false)
  const homes = [home, other].map(({ store }) =>
    store.get<{ home: string }>('SELECT home FROM sync_records WHERE id = ?', `item/${page}`),
  )
  // The one forbidden outcome: home names the other as the page's home while the other names home,
  // so that each relies on a log that the other may clear.
  expect(homes).not.toEqual([{ home: other.node() }, { home: home.node() }])
})

it('W2: nor do devices that were killed before they knew that their head is out', async () => {
  const { world, devices } = await startFleet(3)
  const [home, other, gone] = devices as [Device, Device, Device]
  const page = newPage(gone, 'words')
  await exchange(world, devices)
  const { files } = world.shared
  // Both fill the storage again, at the same time.
  for (const path of files.keys()) if (path !== 'zelkora.json') files.delete(path)
  for (const device of [home, other]) await device.setUpAgain()
  const exchangeAtOnce = async (isKilled: boolean) => {
    const { size } = files
    let hasBegun = false
    for (const device of [home, other]) {
      const path = `heads/${device.node()}`
      const before = files.get(path)
      device.meanwhile = async () => {
        // A head that is no longer the same object has been written anew. The device is stopped
        // right then, before the cycle can go on.
        if (isKilled && files.get(path) !== before) device.stepsToLive = 0
        if (device === other || hasBegun || files.size === size) return
        hasBegun = true
        await other.cycle()
      }
    }
    await home.cycle()
    for (const device of [home, other]) device.meanwhile = async () => {}
    // Without this the test could pass though the two cycles never crossed.
    expect(hasBegun).toBe(true)
  }
  await exchangeAtOnce(true)
  await exchangeAtOnce(false)
  for (const device of [home, other]) newPage(device, 'written since')
  await exchange(world, [home, other])
  const newest = Device.create(world)
  expect(await newest.join(home)).toBe(true)
  await exchange(world, [newest])
  expect(textOf(newest, page)).toContain('words')
})

it('D8: a backup whose own state was to count gives way all the same when that of the others does', async () => {
  const { world, devices } = await startFleet(2)
  const [home, other] = devices as [Device, Device]
  const page = newPage(home, 'words')
  await exchange(world, devices)
  const first = home.image()
  home.write(page, 'title', 'spoiled')
  await exchange(world, devices)
  await home.bringBack(first, 'own')
  // Taken before the next cycle, so it holds a state that was brought back as the one to count and
  // hasn't gone out yet.
  const second = home.image()
  await exchange(world, devices)
  other.write(page, 'title', 'written since')
  await exchange(world, devices)
  await home.bringBack(second, 'others')
  await exchange(world, devices)
  for (const { invoke } of devices) {
    expect(invoke('items:get', { id: page })?.title).toBe('written since')
  }
})

it('D8: what was written right before a backup gives way, too, where the state of the others is to count', async () => {
  const { world, devices } = await startFleet(2)
  const [home, other] = devices as [Device, Device]
  const page = newPage(home, 'words')
  await exchange(world, devices)
  home.write(page, 'title', 'not sent yet')
  // Lies between the write and its exchange: in the image the title is still unsent, though the
  // storage gets it right afterwards.
  const backup = home.image()
  await exchange(world, devices)
  other.write(page, 'title', 'written since')
  await exchange(world, devices)
  await home.bringBack(backup, 'others')
  await exchange(world, devices)
  for (const { invoke } of devices) {
    expect(invoke('items:get', { id: page })?.title).toBe('written since')
  }
})

// The parameter is the choice for the first backup; the second is brought back as 'own' in both
// runs.
it.each(['own', 'others'] as const)(
  'D8: a second backup right after one leaves alone what neither has changed: %s',
  async first => {
    const { world, devices } = await startFleet(2)
    const [home, other] = devices as [Device, Device]
    const page = newPage(home, 'words')
    await exchange(world, devices)
    const backup = home.image()
    newPage(home, 'made since')
    await exchange(world, devices)
    // Nobody at home has heard of it.
    other.write(page, 'title', 'written since')
    // Whatever is stamped while the backup comes back is a minute later than the other's title,
    // and would win over it if untouched pages were stamped too.
    world.time += 60_000
    await home.bringBack(backup, first)
    await home.bringBack(backup, 'own')
    await exchange(world, devices)
    for (const { invoke } of devices) {
      expect(invoke('items:get', { id: page })?.title).toBe('written since')
    }
  },
)
