// @vitest-environment jsdom
import { beforeEach, expect, it } from 'vitest'
import { createDragController } from './drag-controller'
import type { DragHover } from './drag-state'
import type { DragSource } from './zone-ids'

const page: DragSource = { kind: 'note', id: 'n_1', zoneId: 'entries:alpha:__none__', index: 0 }

// What happened to the drag, one word for each step.
let log: string[]
/**
 * One controller serves all the cases, so each gesture has to leave it idle for the next.
 */
const controller = createDragController({
  // Left of 100 nothing, from 100 on a place that takes it, from 200 on one that refuses.
  hoverAt: (_source, { x }): DragHover | null =>
    x < 100
      ? null
      : {
          hoveredZoneId: 'project-row:beta',
          insertIndex: 0,
          band: 'inside',
          hoverAllowed: x < 200,
        },
  onCommit: ({ source, pointer }) => log.push(`drop ${source.id} at ${pointer.x}`),
  onStateChange: ({ phase }) => {
    // A single move can publish 'dragging' twice, at the start of the drag and again with its
    // hover. Repeats are dropped, so the log holds just the changes of phase.
    if (log.at(-1) !== phase) log.push(phase)
  },
})

/**
 * Sent straight to the window, where the controller listens. The button counts as held by default,
 * because a move with buttons 0 ends the drag.
 */
const point = (type: string, clientX: number, clientY = 0, more: PointerEventInit = {}) => {
  const init = { clientX, clientY, pointerId: 1, buttons: 1, bubbles: true, ...more }
  window.dispatchEvent(new PointerEvent(type, init))
}
/**
 * Tells whether the controller heard the key: its listener calls preventDefault, which shows only
 * on a cancelable event.
 */
const pressEscape = () => {
  const event = new KeyboardEvent('keydown', { key: 'Escape', cancelable: true })
  window.dispatchEvent(event)
  return event.defaultPrevented
}

beforeEach(() => {
  log = []
  // Publishes nothing when no press is open, so the log is still empty as the gesture starts. The
  // 5 px are measured from this point.
  controller.beginPending(page, { clientX: 0, clientY: 0, pointerId: 1 })
})

it.each<[string, () => void, string[]]>([
  [
    'a press with a trembling hand stays a click',
    () => {
      // hypot(3, 3.9) is about 4.92, below the threshold of 5, so the release logs 'idle' alone.
      point('pointermove', 3, 3.9)
      point('pointerup', 3, 3.9)
    },
    ['idle'],
  ],
  [
    'after 5 px it is a drag, and the drop lands where it is released',
    () => {
      // hypot(3, 4) is exactly 5 and the controller turns away only what is less, so the drag
      // starts here.
      point('pointermove', 3, 4)
      point('pointermove', 120)
      point('pointerup', 150)
    },
    ['dragging', 'drop n_1 at 150', 'idle'],
  ],
  [
    'a refused place takes nothing, nor does one that was shown as refused',
    () => {
      // Here hoverAllowed is false. The place at 150 would take the drop, but the state before the
      // release has to allow it too.
      point('pointermove', 220)
      point('pointerup', 150)
    },
    ['dragging', 'idle'],
  ],
  [
    'Escape ends it without a drop',
    () => {
      point('pointermove', 120)
      expect(pressEscape()).toBe(true)
      point('pointerup', 120)
    },
    ['dragging', 'idle'],
  ],
  [
    'a cancelled pointer ends it without a drop',
    () => {
      point('pointermove', 120)
      point('pointercancel', 120)
      point('pointerup', 120)
    },
    ['dragging', 'idle'],
  ],
  [
    'a button released unheard outside the window ends it when the pointer comes back',
    () => {
      point('pointermove', 120)
      point('pointermove', 130, 0, { buttons: 0 })
      point('pointerup', 130)
    },
    ['dragging', 'idle'],
  ],
  [
    'another finger neither drags nor drops',
    () => {
      point('pointermove', 120)
      // isPrimary is false unless set, so a move under id 2 is ignored. A primary pointer would be
      // followed under any id.
      point('pointermove', 10, 0, { pointerId: 2 })
      point('pointerup', 10, 0, { pointerId: 2 })
      point('pointerup', 130)
    },
    ['dragging', 'drop n_1 at 130', 'idle'],
  ],
])('%s', (_name, gesture, expected) => {
  gesture()
  expect(log).toEqual(expected)
  // Nothing listens any more.
  expect(pressEscape()).toBe(false)
})

it('right after a drop a button can be pressed by a key', () => {
  point('pointermove', 120)
  point('pointerup', 120)
  // dispatchEvent answers false for a cancelled event. Both clicks go out before the timeout that
  // ends the suppression can run.
  const isHeard = (detail: number) =>
    window.dispatchEvent(new MouseEvent('click', { detail, cancelable: true }))
  // The first one is the release.
  expect([1, 0].map(isHeard)).toEqual([false, true])
})
