// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest'
import type { PageBridge } from '../../../bridge/page-bridge'
import type { Item } from '../../../shared/records'
import {
  ensureItemBody,
  invalidateItemBodyCache,
  MAX_ENTRIES,
  peekItemBody,
  publishItemBody,
  subscribeItemBodyCache,
} from './item-body-cache'

const item = (id: string, body = id) => ({ id, body }) as Item
/**
 * A timer runs after the promise callbacks that are already due, so the cache has dealt with an
 * answer by then.
 */
const nextTask = () => new Promise(resolve => setTimeout(resolve))

let requests: { id: string; answer(item: Item | null): void; fail(): void }[]
// The cache lives in its module and outlasts a test. Emptying it also makes it ignore answers to
// requests of earlier tests.
beforeEach(() => {
  invalidateItemBodyCache()
  requests = []
  window.api = {
    // Holds each request open, in the order of the calls, until the test answers it or lets it
    // fail.
    invoke: (_channel: string, { id }: { id: string }) =>
      new Promise((answer, fail) => requests.push({ id, answer, fail: () => fail(new Error()) })),
  } as unknown as PageBridge
})

it('loads an item once for all that embed it', async () => {
  const told = vi.fn()
  const unsubscribe = subscribeItemBodyCache(told)
  for (let embed = 0; embed < 10; embed++) ensureItemBody('a')
  expect(requests).toHaveLength(1)
  requests[0]!.answer(item('a'))
  await nextTask()
  expect(peekItemBody('a')).toEqual(item('a'))
  expect(told).toHaveBeenCalledTimes(1)
  // Emptying the cache doesn't remove subscribers.
  unsubscribe()
})

it('remembers that an item does not exist, but tries a failed request again', async () => {
  ensureItemBody('gone')
  ensureItemBody('failed')
  requests[0]!.answer(null)
  requests[1]!.fail()
  await nextTask()
  // Null is stored as an entry and keeps the item from being asked for again. A failure stores
  // nothing, so only `failed` makes a third request.
  expect([peekItemBody('gone'), peekItemBody('failed')]).toEqual([null, undefined])
  ensureItemBody('gone')
  ensureItemBody('failed')
  expect(requests.map(request => request.id)).toEqual(['gone', 'failed', 'failed'])
})

it('prefers what was saved while the request ran', async () => {
  ensureItemBody('a')
  publishItemBody(item('a', 'новое'))
  requests[0]!.answer(item('a', 'старое'))
  await nextTask()
  expect(peekItemBody('a')?.body).toBe('новое')
})

it('ignores answers from before it was emptied', async () => {
  ensureItemBody('a')
  invalidateItemBodyCache()
  requests[0]!.answer(item('a'))
  await nextTask()
  expect(peekItemBody('a')).toBeUndefined()
})

it('drops what was not used longest, never what is on screen', () => {
  // About 9.4 million characters against a limit of about 8.4 million: too large even alone, so it
  // stays only while it counts as being on screen.
  const huge = 'x'.repeat(9 * 1024 * 1024)
  publishItemBody(item('old'))
  publishItemBody(item('huge', huge))
  expect(peekItemBody('old')).toBeUndefined()
  expect(peekItemBody('huge')).toBeDefined()
  publishItemBody(item('next'))
  expect(peekItemBody('huge')).toBeDefined()
  // The peek above protects `huge` during this write, which then clears the marks. Nobody reads it
  // before the next write, so that one drops it.
  publishItemBody(item('next'))
  publishItemBody(item('next'))
  expect(peekItemBody('huge')).toBeUndefined()

  // Publishes 513 entries while `next` is still cached. `i511` pushes out `next`, and `i512`
  // pushes out `i0`.
  for (let count = 0; count <= MAX_ENTRIES; count++) publishItemBody(item(`i${count}`))
  expect(peekItemBody('i0')).toBeUndefined()
  expect(peekItemBody('i1')).toBeDefined()
})
