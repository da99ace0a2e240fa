import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { Item } from '../../../shared/records'
import { adoptList, itemById, removeRow, replaceRows, setRow } from './item-list'
import {
  cancelDeferredItemsRefresh,
  refreshItemsOrDefer,
  suppressItemsRefresh,
} from './items-refresh'

const item = (id: string, title = id) =>
  ({ id, title, labels: [{ name: 'x', color: '#fff' }] }) as Item
const list = (...ids: string[]) => ids.map(id => item(id))
const titles = (items: readonly Item[]) => items.map(each => each.title).join(' ')

describe('the item list', () => {
  it('finds rows after every kind of change, in older lists too', () => {
    const first = list('a', 'b', 'c')
    const added = setRow(first, item('d'))
    const renamed = setRow(added, item('b', 'B'))
    const removed = removeRow(renamed, 'a')
    expect(titles(removed)).toBe('B c d')
    expect(itemById(removed, 'd')?.title).toBe('d')
    expect(itemById(removed, 'a')).toBeUndefined()
    expect(itemById(first, 'd')).toBeUndefined()
    expect(itemById(first, 'b')?.title).toBe('b')
  })

  it('replaces known rows only', () => {
    const rows = list('a', 'b')
    expect(titles(replaceRows(rows, [item('b', 'B'), item('x')]))).toBe('a B')
    expect(replaceRows(rows, [])).toBe(rows)
  })

  it('keeps the rows of open tabs and the identity of what did not change', () => {
    const before = list('a', 'b', 'open', 'gone')
    const after = adoptList(before, [item('b', 'B'), item('a')], ['open', 'a', 'unknown'])
    expect(titles(after)).toBe('B a open')
    expect(itemById(after, 'a')).toBe(itemById(before, 'a'))
    expect(adoptList(after, [item('b', 'B'), item('a')], ['open'])).toBe(after)
  })
})

describe('refreshes after a reorder of the board', () => {
  beforeEach(() => {
    vi.useFakeTimers()
  })
  afterEach(() => {
    cancelDeferredItemsRefresh()
    vi.useRealTimers()
  })

  it('become one, when the last reorder has settled', () => {
    const refresh = vi.fn()
    suppressItemsRefresh()
    for (let event = 0; event < 3; event++) refreshItemsOrDefer(refresh)
    vi.advanceTimersByTime(1500)
    suppressItemsRefresh()
    vi.advanceTimersByTime(1999)
    expect(refresh).not.toHaveBeenCalled()
    vi.advanceTimersByTime(1)
    expect(refresh).toHaveBeenCalledTimes(1)
    refreshItemsOrDefer(refresh)
    expect(refresh).toHaveBeenCalledTimes(2)
  })
})
