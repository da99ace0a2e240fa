/*
 * Checks, against the real toast store and with fake timers, that the newest undo still reaches
 * the earlier action while the progress toast is up, and that the import isn't cancelled by it.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { newestUndo, undoBy, useToastStore } from '../../ui'
import { createDropProgress } from './drop-progress'

afterEach(() => {
  vi.useRealTimers()
})

it('goes on when the key takes back what was done before', () => {
  vi.useFakeTimers()
  const takeBack = vi.fn()
  useToastStore.getState().push('Удалено', 'info', { actions: [undoBy(takeBack)] })
  const progress = createDropProgress(600)
  // Past the 1050 ms after which the progress toast comes.
  vi.advanceTimersByTime(1100)
  expect(useToastStore.getState().toasts).toHaveLength(2)
  newestUndo()?.()
  expect(takeBack).toHaveBeenCalledOnce()
  expect(progress.next()).toBe(true)
  progress.end()
})
