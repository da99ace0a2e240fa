import { expect, it } from 'vitest'
import { Device } from './device'
import { exchange } from './fleet'
import { Random } from './random'
import { SharedFiles } from './shared-files'
import { createWorld } from './world'

it('two devices that both have the example have it once, and either can remove it', async () => {
  const random = new Random(1)
  const shared = new SharedFiles(random)
  shared.isCalm = true
  const world = createWorld(random, shared)
  const [one, other] = [Device.create(world), Device.create(world)]
  one.invoke('demo:seed')
  const { items, projects } = one.invoke('demo:stats')
  // Its meetings lie around the day on which it was made.
  world.time += 3 * 24 * 60 * 60 * 1000
  other.invoke('demo:seed')
  expect(await one.found()).toBe(true)
  expect(await other.join(one)).toBe(true)
  await exchange(world, [one, other])
  for (const device of [one, other]) {
    expect(device.invoke('demo:stats')).toEqual({ items, projects, keptProjects: [] })
  }

  const [task] = other.invoke('items:list', { projectId: 'homelab' })
  other.invoke('items:update', { id: task?.id ?? '', due_date: '2026-02-03' })
  await exchange(world, [one, other])
  expect(one.invoke('demo:stats').keptProjects).toEqual(['Домашний сервер'])
  expect(one.invoke('demo:remove').removedIds).toHaveLength(projects - 1)
})
