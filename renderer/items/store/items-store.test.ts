/*
 * Tests the functions of the item list on plain arrays, without the store, and the delay of
 * refreshes on a fake clock. Many checks use `toBe`, because keeping the identity of rows and
 * lists is part of what these functions promise.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { Item } from '../../../shared/records'
import { adoptList, faceOf, isListed, itemById, removeRow, replaceRows, setRow } from './item-list'
import {
  cancelDeferredItemsRefresh,
  refreshItemsOrDefer,
  suppressItemsRefresh,
} from './items-refresh'

/**
 * Builds new labels at each call, so two items with the same id and title are equal in value but
 * never the same object.
 */
const item = (id: string, title = id) =>
  ({ id, title, labels: [{ name: 'x', color: '#fff' }] }) as Item
const list = (...ids: string[]) => ids.map(id => item(id))
const titles = (items: readonly Item[]) => items.map(each => each.title).join(' ')

describe('the item list', () => {
  it('finds rows after every kind of change, in older lists too', () => {
    const first = list('a', 'b', 'c')
    const added = setRow(first, item('d'))
    const renamed = setRow(added, item('b', 'B'))
    // Every later row moves up by one: `d` was noted at place 3 and is now found at 2.
    const removed = removeRow(renamed, 'a')
    expect(titles(removed)).toBe('B c d')
    expect(itemById(removed, 'd')?.title).toBe('d')
    expect(itemById(removed, 'a')).toBeUndefined()
    expect(itemById(first, 'd')).toBeUndefined()
    expect(itemById(first, 'b')?.title).toBe('b')
  })

  // Checks a long chain of random changes against a plain search through the array.
  it('finds every row, and no other, however often lists have changed', () => {
    // A fixed seed makes each run take the same steps, so a failure can be repeated.
    let seed = 1
    const random = (below: number) => {
      seed = (seed * 48_271) % 0x7fffffff
      return seed % below
    }
    const ids = Array.from({ length: 400 }, (_, number) => `${number}`)
    const some = () => ids[random(ids.length)]!
    // The order counts: the first four are the usual changes, the last two can move rows further
    // than noted places are handed on.
    const changes: ((items: readonly Item[]) => readonly Item[])[] = [
      items => setRow(items, item(some(), `${random(9)}`)),
      items => replaceRows(items, [item(some(), `${random(9)}`), item(some())]),
      items => removeRow(items, some()),
      // The backend's list: changed ones stand in front, others have come or gone.
      items => {
        const [first, second, gone] = [some(), some(), some()]
        const others = items.filter(({ id }) => ![first, second, gone].includes(id))
        // `gone` is missing from the new list but named as an open tab, so a row that was there
        // has to come back at the end.
        return adoptList(items, [item(first), item(second), ...others], [gone, some()])
      },
      items => adoptList(items, items.slice(random(150)), []),
      items => adoptList(items, items.toReversed(), []),
    ]
    let former: readonly Item[] = []
    let items: readonly Item[] = list(...ids.slice(100))
    for (let round = 0; round < 2000; round++) {
      // About one round in twenty picks from all six, the others from the first four. So small
      // shifts can add up over many rounds before a large one forces a new count.
      const next = changes[random(random(20) === 0 ? 6 : 4)]!(items)
      former = items
      items = next
      // The former list is asked again, for its noted places must still hold after the next list
      // took them over.
      for (const each of [items, former]) {
        for (const id of [some(), some(), each[0]?.id ?? '', each.at(-1)?.id ?? '']) {
          expect(itemById(each, id)).toBe(each.find(row => row.id === id))
        }
      }
    }
  })

  it('replaces known rows only', () => {
    const rows = list('a', 'b')
    expect(titles(replaceRows(rows, [item('b', 'B'), item('x')]))).toBe('a B')
    expect(replaceRows(rows, [])).toBe(rows)
  })

  it('keeps the rows of open tabs and the identity of what did not change', () => {
    const before = list('a', 'b', 'open', 'gone')
    // `open` stays for its tab, `a` is in the new list already, `unknown` is in neither, and
    // `gone` has no tab and goes.
    const after = adoptList(before, [item('b', 'B'), item('a')], ['open', 'a', 'unknown'])
    expect(titles(after)).toBe('B a open')
    expect(itemById(after, 'a')).toBe(itemById(before, 'a'))
    expect(adoptList(after, [item('b', 'B'), item('a')], ['open'])).toBe(after)
    expect(after.filter(isListed).map(row => row.id)).toEqual(['b', 'a'])
    // Once the backend names `open` again, its fresh row replaces the unlisted copy, though both
    // say the same.
    expect(adoptList(after, list('open'), ['open']).filter(isListed)).toHaveLength(1)
  })

  it('shows the same face while somebody writes in the page, until anything else is new', () => {
    const at = (time: string, title = 'a') => ({ ...item('a', title), updated_at: time })
    const [first, saved, renamed, nextDay] = [
      at('2026-03-05T12:00'),
      at('2026-03-05T12:01'),
      at('2026-03-05T12:02', 'A'),
      at('2026-03-06T09:00', 'A'),
    ] as const
    let rows = setRow([], first)
    const faces = [saved, at('2026-03-05T12:01:30'), renamed, nextDay].map(row => {
      rows = setRow(rows, row)
      return faceOf(itemById(rows, 'a')!)
    })
    // Both saves on the first day keep face 0. The new title gives face 1, and the next day gives
    // face 2 although only the time differs.
    expect(faces.map(face => [first, renamed, nextDay].indexOf(face))).toEqual([0, 0, 1, 2])
  })
})

describe('refreshes after a reorder of the board', () => {
  beforeEach(() => {
    vi.useFakeTimers()
  })
  // Cancels before the real clock returns, as the pending timer belongs to the fake one.
  afterEach(() => {
    cancelDeferredItemsRefresh()
    vi.useRealTimers()
  })

  it('become one, when the last reorder has settled', () => {
    const refresh = vi.fn()
    suppressItemsRefresh()
    for (let event = 0; event < 3; event++) refreshItemsOrDefer(refresh)
    vi.advanceTimersByTime(1500)
    // Extends the wait from 2000 to 3500 ms and sets the timer anew: at 3499 nothing has run, at
    // 3500 the one refresh does.
    suppressItemsRefresh()
    vi.advanceTimersByTime(1999)
    expect(refresh).not.toHaveBeenCalled()
    vi.advanceTimersByTime(1)
    expect(refresh).toHaveBeenCalledTimes(1)
    // The wait is over, so this one runs at once.
    refreshItemsOrDefer(refresh)
    expect(refresh).toHaveBeenCalledTimes(2)
  })
})
