/*
 * Builds a fleet on a calm storage, moves the clock and runs the cycles, and gives tests short
 * ways to write and read pages.
 */
import { expect } from 'vitest'
import { BEGINNING_WANTED, textMark } from '../../shared/text/text-mark'
import { Device } from './device'
import { Random } from './random'
import { SharedFiles } from './shared-files'
import { createWorld, type World } from './world'

// Devices that already share a storage in which nothing fails.
export async function startFleet(count: number): Promise<{ world: World; devices: Device[] }> {
  // A fixed seed, so that each fleet starts from the same chance.
  const random = new Random(1)
  const shared = new SharedFiles(random)
  shared.isCalm = true
  const world = createWorld(random, shared)
  const devices = Array.from({ length: count }, () => Device.create(world))
  const [first, ...others] = devices as [Device, ...Device[]]
  // The first has to found the fleet before the others can join through it.
  expect(await first.found()).toBe(true)
  for (const other of others) expect(await other.join(first)).toBe(true)
  return { world, devices }
}

export async function exchange(world: World, devices: Device[], rounds = 3): Promise<void> {
  for (let round = 0; round < rounds; round++) {
    world.time += 60_000
    // A cycle that stops for any reason fails the test, so a test that expects a stop calls cycle
    // itself.
    for (const device of devices) expect(await device.cycle()).toBeNull()
  }
}

export function newPage(device: Device, text: string): string {
  return device.newItem(device.idsOf('projects')[0]!, text)
}

export function textOf(device: Device, id: string): string {
  // Empty for a missing page as well as for one without text.
  return device.invoke('items:get', { id })?.body ?? ''
}

// As the window does. Answers what the page says then.
export function saveAsPage(device: Device, id: string, began: string, body: string): string {
  const change = { id, body, began_from: textMark(began) }
  try {
    return device.invoke('items:update', change).body ?? ''
  } catch (error) {
    // The whole beginning is sent only when it is asked for; other errors go to the caller.
    if (!(error instanceof Error) || error.message !== BEGINNING_WANTED) throw error
    return device.invoke('items:update', { ...change, began_text: began }).body ?? ''
  }
}
