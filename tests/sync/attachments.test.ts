import { expect, it } from 'vitest'
import { FILM } from './attachments'
import type { Device } from './device'
import { exchange, newPage, startFleet } from './fleet'

const HOUR_MS = 60 * 60 * 1000

it('F5: what a shut-out device sealed under a key of its own goes up again once it is back', async () => {
  const { world, devices } = await startFleet(3)
  const [home, lost, third] = devices as [Device, Device, Device]
  const page = newPage(lost, 'with a file')
  await exchange(world, devices)
  const { shared } = world
  const before = new Map(shared.files)
  await home.revoke(lost.node())
  await exchange(world, [home], 1)

  // Nobody has told it, and it makes a new key.
  const real = shared.files
  shared.files = before
  await lost.revoke(third.node())
  lost.addFile(page, 'file')
  await exchange(world, [lost])
  const blobs = [...before].filter(([path]) => path.startsWith('blobs/'))
  expect(blobs).toHaveLength(1)
  shared.files = new Map([...real, ...blobs])
  expect(await lost.cycle()).toBe('revoked')
  expect(await lost.join(home)).toBe(true)
  await exchange(world, devices, 15)
  for (const device of [home, third]) {
    expect(device.idsOf('files')).toHaveLength(1)
    expect(device.missingAttachments([lost])).toEqual([])
  }
})

it('F5: what got damaged there goes up again, but not for ever where everything is damaged', async () => {
  const { world, devices } = await startFleet(2)
  const [home, other] = devices as [Device, Device]
  const { shared } = world
  const page = newPage(home, 'with a file')
  await exchange(world, devices)
  home.addFile(page, 'file')
  await exchange(world, [home])
  const blob = [...shared.files.keys()].find(path => path.startsWith('blobs/'))!
  const damaged = Buffer.alloc(shared.files.get(blob)!.length)

  let uploads = 0
  for (let hours = 0; hours < 60 * 24; hours += 8) {
    shared.files.set(blob, damaged)
    world.time += 8 * HOUR_MS
    other.write(page, 'text', `after ${hours} hours`)
    await exchange(world, [other, home], 1)
    if (shared.files.get(blob) !== damaged) uploads++
  }
  expect(uploads).toBe(6)

  world.time += 40 * 24 * HOUR_MS
  other.write(page, 'text', 'much later')
  await exchange(world, [other, home])
  expect(other.missingAttachments([home])).toEqual([])
  const { writes } = shared
  await exchange(world, devices)
  expect(shared.writes).toBe(writes)
})

it.each([
  ['goes on with its next part', false],
  ['goes on there also after the program was killed', true],
])('B3: a large one that is cut off %s', async (_name, isKilled) => {
  const { world, devices } = await startFleet(2)
  const [home, other] = devices as [Device, Device]
  const { shared } = world
  home.addFile(newPage(home, 'with a film'), 'film', FILM)
  await exchange(world, [home], 2)
  const parts = [...shared.files].filter(([path]) => path.startsWith('blobs/'))
  expect(parts).toHaveLength(4)
  const [fourth, third, second] = parts as [string, Uint8Array][]
  const late = [fourth!, third!]
  for (const [path] of late) shared.files.delete(path)
  await exchange(world, [other], 1)
  expect(other.missingAttachments([home])).toHaveLength(1)

  for (const part of late) shared.files.set(...part)
  if (isKilled) {
    let image = other.image()
    other.meanwhile = async () => {
      if (shared.reads.at(-1) === fourth![0]) image = other.image()
    }
    await exchange(world, [other], 1)
    other.meanwhile = async () => {}
    other.restore(image)
    expect(other.missingAttachments([home])).toHaveLength(1)
  }
  shared.reads = []
  await exchange(world, [other], 1)
  expect(other.missingAttachments([home])).toEqual([])
  expect(shared.reads).toContain(third![0])
  expect(shared.reads).not.toContain(second![0])
  expect(other.idsOf('(SELECT hash AS id FROM blobs)')).toHaveLength(1)
})
