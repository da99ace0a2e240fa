/*
 * Runs whole devices against one shared map of files and checks who can still read, write and let
 * others in after a revocation. Each test starts a fleet of three, lets devices exchange in chosen
 * groups, and then looks at page texts, member lists or what a cycle returns. Leaving a device out
 * of an exchange keeps it ignorant of the news. Several tests go further and swap or trim the
 * shared map, so that devices decide without having seen each other's heads. The order of
 * revoking, swapping and exchanging is therefore what each case consists of.
 */
import { expect, it } from 'vitest'
import { readHeads } from '../../backend/sync/log/gather'
import { sealHead } from '../../backend/sync/log/head'
import { fleetOf, knowledgeOf } from '../../backend/sync/roster/knowledge'
import { devicesOf, returnDevice } from '../../backend/sync/roster/members'
import { ownSelf } from '../../backend/sync/self'
import { Device } from './device'
import { exchange, newPage, startFleet, textOf } from './fleet'

const DAY_MS = 24 * 60 * 60 * 1000

it('K2: a revoked device reads nothing new, says so, and catches up once it is back', async () => {
  const { world, devices } = await startFleet(3)
  const [home, lost, third] = devices as [Device, Device, Device]
  const page = newPage(home, 'first')
  await exchange(world, devices)
  await home.revoke(lost.node())
  home.write(page, 'text', 'second')
  // lost is left out of this round, so its own cycle below is where it first meets the revocation.
  await exchange(world, [home, third])

  expect(await lost.cycle()).toBe('revoked')
  expect(devicesOf(lost.exchange())[0]).toEqual({ node: lost.node(), isRevoked: true })
  expect(textOf(lost, page)).toContain('first')
  expect(textOf(third, page)).toContain('second')

  // The return is made by third, though home did the revoking: any remaining member may undo it.
  // third then takes a round alone before the others join in.
  await returnDevice(third.exchange(), lost.node())
  const other = newPage(lost, 'written outside')
  await exchange(world, [third])
  await exchange(world, devices)
  expect(textOf(lost, page)).toContain('second')
  expect(textOf(home, other)).toContain('written outside')
})

it('K1, K3: what a revoked device writes or whom it lets in is taken by nobody', async () => {
  const { world, devices } = await startFleet(3)
  const [home, lost, third] = devices as [Device, Device, Device]
  await exchange(world, devices)
  // Taken before the revocation, so a device made from this image knows nothing of it.
  const stolen = lost.image()
  await home.revoke(lost.node())
  await exchange(world, [home, third])

  // A changed program goes on with what it has, as if it had never heard of it.
  const { shared } = world
  // The filter builds a new map, so real keeps the full state while the copy and its guest write
  // elsewhere. With the heads of home and third gone, neither can learn of the revocation yet.
  const real = shared.files
  shared.files = new Map([...real].filter(([path]) => !path.endsWith(home.node())))
  shared.files.delete(`heads/${third.node()}`)
  const thief = Device.copyOf(world, stolen)
  const accomplice = Device.create(world)
  expect(await accomplice.join(thief)).toBe(true)
  const pages = [newPage(thief, 'by the thief'), newPage(accomplice, 'by the accomplice')]
  await exchange(world, [thief, accomplice])
  // Later entries win in a Map. real restores the members' files, and the two heads come last,
  // since an older file under the same path in real would otherwise replace them.
  shared.files = new Map([...shared.files, ...real, ...headsOf(shared.files, thief, accomplice)])

  await exchange(world, [home, third])
  for (const device of [home, third]) {
    for (const page of pages) expect(textOf(device, page)).toBe('')
    // One other device each: home and third count each other, but neither the copy nor the device
    // it let in.
    expect(device.others()).toHaveLength(1)
  }
  expect(await thief.cycle()).toBe('revoked')
  expect(await accomplice.cycle()).toBe('revoked')
})

it('K1, K2: whoever stays by one revocation but not by another learns that it is out', async () => {
  const { world, devices } = await startFleet(3)
  const [home, lost, third] = devices as [Device, Device, Device]
  await exchange(world, devices)
  const { shared } = world
  const before = new Map(shared.files)
  const guest = Device.create(world)
  expect(await guest.join(lost)).toBe(true)
  await exchange(world, [lost, guest, third])
  await third.revoke(lost.node())
  await exchange(world, [third, guest])

  const real = shared.files
  // home revokes against the state from before the guest joined and before third's revocation, so
  // the two revocations arise independently. The guest stays by third's, which was made after it
  // was known, but not by home's.
  shared.files = before
  await home.revoke(lost.node())
  shared.files = real
  await exchange(world, [home], 1)
  expect(await guest.cycle()).toBe('revoked')
  expect(await third.cycle()).toBeNull()
  expect(await guest.join(third)).toBe(true)
  const page = newPage(guest, 'let in again')
  await exchange(world, [guest, home])
  expect(textOf(home, page)).toContain('let in again')
})

it('K2: a key that a revoked device slipped in is used no more', async () => {
  const { world, devices } = await startFleet(3)
  const [home, lost, third] = devices as [Device, Device, Device]
  await exchange(world, devices)
  lost.store.run(
    'INSERT INTO sync_fleet_keys (key, number, without) VALUES (?, 1000, ?)',
    Buffer.alloc(32).toString('base64'),
    JSON.stringify(knowledgeOf(lost.store).statements.map(({ id }) => id)),
  )
  await exchange(world, [lost, third])
  // Takes the first key in the list as the one a device writes under.
  const writesUnder = (device: Device) => Buffer.from(fleetOf(device.store).keys[0]!)
  // Shows that the inserted key did reach third; without this the check after the revocation could
  // pass for no reason.
  expect(writesUnder(third)).toEqual(Buffer.alloc(32))

  await home.revoke(lost.node())
  await exchange(world, [home, third])
  for (const device of [home, third]) {
    // Compares with all the keys lost holds, not just the inserted one: the members must have
    // moved to a key that lost was not given.
    expect(fleetOf(lost.store).keys.map(Buffer.from)).not.toContainEqual(writesUnder(device))
  }
})

it('S4: heads in another device’s name, and what a revoked one adds to its own, are refused', async () => {
  const { world, devices } = await startFleet(3)
  const [home, lost, third] = devices as [Device, Device, Device]
  await exchange(world, devices)
  const head = { number: 1, name: 'new', time: 0, before: [], segments: [], read: {} }
  const [known, thief] = [knowledgeOf(lost.store), ownSelf(lost.store)]
  // Sealed with what lost has, but under third's node, and filed below as third's head.
  const forged = sealHead(known, { ...thief, node: third.node() }, head)
  await home.revoke(lost.node())
  // Even if it had learned what the key has to name.
  const without = knowledgeOf(home.store).statements.map(({ id }) => id)
  const slipped = { key: Buffer.alloc(32).toString('base64'), number: 1000, without }
  const own = sealHead({ ...known, keys: [...known.keys, slipped] }, thief, head)

  const files = new Map([
    [third.node(), forged],
    [lost.node(), own],
  ])
  const before = knowledgeOf(home.store)
  const { known: after, heads } = readHeads(before, ownSelf(home.store), files)
  // The kinds follow the order of the map: the forged head is broken, while lost's own can be
  // read.
  expect([...heads.values()].map(({ kind }) => kind)).toEqual(['broken', 'whole'])
  // toBe asks for the very same object, so nothing from either head, the added key included, was
  // taken over.
  expect(after).toBe(before)

  // Nor can it make the others believe that they were revoked.
  await lost.revoke(home.node())
  const notice = new Map([[lost.node(), sealHead(knowledgeOf(lost.store), thief, head)]])
  expect(readHeads(before, ownSelf(home.store), notice).revoked).toEqual([])
})

it('K2: whoever was away reads on from any single head', async () => {
  const { world, devices } = await startFleet(3)
  const [home, lost, away] = devices as [Device, Device, Device]
  await exchange(world, devices)
  await home.revoke(lost.node())
  const newcomer = Device.create(world)
  expect(await newcomer.join(home)).toBe(true)
  const page = newPage(newcomer, 'by a device that nobody knew')
  await exchange(world, [home, newcomer])

  const { files } = world.shared
  // With these two heads gone, away must learn both the revocation and the unknown member from
  // what newcomer wrote.
  files.delete(`heads/${home.node()}`)
  files.delete(`heads/${lost.node()}`)
  await exchange(world, [away])
  expect(textOf(away, page)).toContain('by a device that nobody knew')
  expect(away.others().sort()).toEqual([home.node(), newcomer.node()].sort())
})

it('K4: a device that was shut out long ago shuts out nobody with its old keys', async () => {
  const { world, devices } = await startFleet(3)
  const [home, lost, third] = devices as [Device, Device, Device]
  await exchange(world, devices)
  const stolen = lost.image()
  await home.revoke(lost.node())
  await exchange(world, [home, third])
  world.time += 30 * DAY_MS
  const newcomer = Device.create(world)
  expect(await newcomer.join(home)).toBe(true)

  // A changed program says it in a head that all can open.
  const { shared } = world
  const real = shared.files
  shared.files = new Map()
  const thief = Device.copyOf(world, stolen)
  const before = knowledgeOf(thief.store)
  for (const device of [home, third]) expect(await thief.revoke(device.node())).toBe(true)
  const { statements } = knowledgeOf(thief.store)
  const head = { number: 1000, name: 'new', time: 0, before: [], segments: [], read: {} }
  // Joins the new statements to the keys held before the two revocations, since keys made by
  // revoking would be unknown to the members.
  const file = sealHead({ ...before, statements }, ownSelf(thief.store), head)
  shared.files = new Map([...real, [`heads/${thief.node()}`, file]])

  const members = [home, third, newcomer]
  await exchange(world, members)
  const page = newPage(home, 'among us')
  await exchange(world, members)
  for (const device of members) {
    expect(device.others()).toHaveLength(2)
    expect(textOf(device, page)).toContain('among us')
  }
})

it('K4: two devices that revoke each other are out, and a third returns one', async () => {
  const { world, devices } = await startFleet(3)
  const [home, one, other] = devices as [Device, Device, Device]
  await exchange(world, devices)
  const { shared } = world
  const before = new Map(shared.files)
  await one.revoke(other.node())
  await one.cycle()
  // Kept aside because the next line puts back the earlier map, so that other revokes without
  // having seen this head. Afterwards both heads lie side by side for home.
  const oneHead = shared.files.get(`heads/${one.node()}`)!
  shared.files = before
  await other.revoke(one.node())
  await other.cycle()
  shared.files.set(`heads/${one.node()}`, oneHead)

  await exchange(world, [home])
  expect(home.others()).toEqual([])
  expect([await one.cycle(), await other.cycle()]).toEqual(['revoked', 'revoked'])
  await returnDevice(home.exchange(), one.node())
  await exchange(world, [home])
  const page = newPage(one, 'back again')
  await exchange(world, [one, home])
  expect(textOf(home, page)).toContain('back again')
})

/**
 * Picks the entries of the given devices' heads, ready to spread into a Map. A device without a
 * head in files adds nothing.
 */
function headsOf(files: Map<string, Uint8Array>, ...devices: Device[]): [string, Uint8Array][] {
  const paths = devices.map(device => `heads/${device.node()}`)
  return [...files].filter(([path]) => paths.includes(path))
}
