/*
 * Drives the toast store through its own actions under fake timers: merging, pausing, winding up
 * and making room, then the undo by key and the place of the band. The store is one object for the
 * whole module, so toasts would leak from test to test. The hook after each test therefore
 * dismisses what is still shown, which also clears the countdowns while the fake timers are in
 * force.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { measureBand } from './layout-store'
import { newestUndo, undoBy } from './newest-undo'
import { TOAST_MAX_VISIBLE, useToastStore } from './toast-store'

/**
 * The store only ever replaces its list of toasts, so these actions stay valid for all tests. The
 * list itself must be read anew each time, as shown() does.
 */
const { push, dismiss, pauseTtl, resumeTtl } = useToastStore.getState()
const shown = () => useToastStore.getState().toasts
const undo = undoBy(() => {})

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  // Each dismissal sets a new array, so the loop runs over the old one and skips nothing.
  for (const { id } of shown()) dismiss(id)
  vi.useRealTimers()
})

describe('merging', () => {
  it('shows an identical message once and starts its time again', () => {
    const id = push('Сохранено', 'info', { durationMs: 1000 })
    vi.advanceTimersByTime(900)
    expect(push('Сохранено', 'info', { durationMs: 1000 })).toBe(id)
    expect(shown()).toMatchObject([{ id, revision: 1 }])
    // This ends 1899 ms after the first push, well past its 1000 ms: only a restarted timer keeps
    // the toast.
    vi.advanceTimersByTime(999)
    expect(shown()).toHaveLength(1)
    vi.advanceTimersByTime(1)
    expect(shown()).toHaveLength(0)
  })

  it('keeps toasts with buttons of their own apart', () => {
    push('Удалено', 'info', { actions: [undo] })
    push('Удалено', 'info', { actions: [undo] })
    // Without buttons the key is made of variant, level and message. The two before have their own
    // ids as keys, so nothing matches.
    push('Удалено')
    expect(shown()).toHaveLength(3)
  })

  it('replaces the toast of a group in place and keeps its handler', () => {
    const first = vi.fn()
    const id = push('Встреча', 'info', { group: 'reminder', actions: [undo], onDismiss: first })
    push('Другое')
    push('Отложить на', 'warn', { group: 'reminder' })
    // The merged toast keeps its id but moves to the end of the list, as the latest event.
    expect(shown().map(toast => toast.message)).toEqual(['Другое', 'Отложить на'])
    expect(shown()[1]).toMatchObject({ id, level: 'warn', actions: undefined })
    // A merge is not an end. The second push brought no handler, so the first one stays registered
    // until the dismissal below.
    expect(first).not.toHaveBeenCalled()
    dismiss(id)
    expect(first).toHaveBeenCalledOnce()
  })

  it('offers by the key what was done last, though its toast took the place of an older one', () => {
    const done: string[] = []
    const step = (name: string, group?: string) =>
      push(name, 'info', {
        ...(group && { group }),
        actions: [undoBy(() => done.push(name))],
      })
    step('first name', 'rename')
    step('deleted')
    step('second name', 'rename')
    // The rename toast kept the lower id of its first push, so an order by id would take back
    // "deleted" first. The first rename cannot be undone any more, since the merge replaced its
    // action.
    newestUndo()?.()
    newestUndo()?.()
    expect(done).toEqual(['second name', 'deleted'])
  })

  it('leaves a paused toast paused, with the whole new time ahead', () => {
    const id = push('Ошибка', 'error', { durationMs: 1000 })
    pauseTtl(id)
    push('Ошибка', 'error', { durationMs: 5000 })
    // Merging into a paused toast stores the 5000 ms without setting a timer, so even a minute
    // changes nothing before the resume.
    vi.advanceTimersByTime(60_000)
    expect(shown()).toHaveLength(1)
    resumeTtl(id)
    vi.advanceTimersByTime(4999)
    expect(shown()).toHaveLength(1)
    vi.advanceTimersByTime(1)
    expect(shown()).toHaveLength(0)
  })
})

it('runs on after a pause with the time that was left', () => {
  const id = push('Ошибка', 'error', { durationMs: 1000 })
  vi.advanceTimersByTime(600)
  pauseTtl(id)
  vi.advanceTimersByTime(10_000)
  resumeTtl(id)
  // Of 1000 ms, 600 had passed before the pause, so 400 are left. The 10 seconds of the pause do
  // not count.
  vi.advanceTimersByTime(399)
  expect(shown()).toHaveLength(1)
  vi.advanceTimersByTime(1)
  expect(shown()).toHaveLength(0)
})

it('winds a toast up exactly once, after it left the list', () => {
  const seen: number[] = []
  const id = push('Удалено', 'info', {
    durationMs: 1000,
    onDismiss() {
      // Records 0 because the toast is taken off the list before its handler runs. The nested
      // dismissal finds the handler already removed, which keeps this from recursing.
      seen.push(shown().length)
      dismiss(id)
    },
  })
  vi.advanceTimersByTime(5000)
  dismiss(id)
  expect(seen).toEqual([0])
})

it('makes room for a new toast by the one that is missed least, and winds it up', () => {
  const onDismiss = vi.fn(() => {
    throw new Error('fault of the caller')
  })
  // The handler's error is caught and logged by dismiss, so the push that caused it goes on. The
  // spy keeps that expected log out of the test output.
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  push('Удалено', 'info', { actions: [undo] })
  push('Не сохранено', 'error')
  push('Готово', 'info', { onDismiss })
  // Fills the list up to the limit with plain notes. Notes weigh 0, the error 1 and the toast with
  // a button 2, and of the notes "Готово" has been running longest, so it gives way.
  for (let n = shown().length; n < TOAST_MAX_VISIBLE; n++) push(`Сообщение ${n}`)
  push('Новое')
  expect(onDismiss).toHaveBeenCalledOnce()
  expect(shown()).toHaveLength(TOAST_MAX_VISIBLE)
  expect(shown().map(toast => toast.message)).toContain('Новое')
  expect(shown().map(toast => toast.message)).toContain('Не сохранено')
  logged.mockRestore()
})

it('keeps what waits to be read when many others come', () => {
  // The largest delay a timer can take, as it is kept in 32 signed bits. All toasts here have a
  // button and weigh the same, so the time left decides, and "Удалено 0" goes instead.
  push('Текст уступил', 'info', { actions: [undo], durationMs: 2 ** 31 - 1 })
  for (let n = 0; n < TOAST_MAX_VISIBLE; n++) push(`Удалено ${n}`, 'info', { actions: [undo] })
  expect(shown().map(toast => toast.message)).toContain('Текст уступил')
})

describe('the band', () => {
  const area = { left: 280, top: 40, bottom: 800, width: 1000, height: 760 }
  const bar = (top: number, bottom: number, width = 600) => ({
    left: 0,
    top,
    bottom,
    width,
    height: bottom - top,
  })
  // The expected numbers leave 16 around the band: 280 + 16 = 296, 1000 - 32 = 968 and 900 - 800 +
  // 16 = 116. A bar counts only if it has a width and reaches the area's bottom edge at 800; then
  // its top replaces that edge, 900 - 760 + 16 = 156.
  it.each([
    ['stands in the corner of the work area', [], 116],
    ['stays above a docked bar', [bar(760, 800)], 156],
    ['ignores a bar that floats higher', [bar(700, 760)], 116],
    ['ignores a hidden bar', [bar(760, 800, 0)], 116],
  ])('%s', (_name, insets, bottom) => {
    expect(measureBand(area, insets, 900)).toEqual({ left: 296, bottom, maxWidth: 968 })
  })
})
