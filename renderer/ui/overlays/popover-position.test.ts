/*
 * Checks where panels, menus and cards end up, without a DOM: plain objects give the sizes, a
 * stubbed window the bounds, and the tables pair each case with its exact position.
 */
import { describe, expect, it, vi } from 'vitest'
import {
  type AnchorRect,
  clampPopoverInContainer,
  computeContextMenuPosition,
  computePopoverPositionFromRect,
} from './popover-position'

// The right limit follows from this width: a panel 200 wide starts at 1000 - 200 - 8 = 792 at
// most.
vi.stubGlobal('window', { innerWidth: 1000, innerHeight: 600 })

function panel(width: number, height: number): Element {
  return { getBoundingClientRect: () => ({ width, height }) } as Element
}

/**
 * A box of 50 by 20, so below an anchor at 100 a panel starts at 100 + 20 + 4 = 124, and above one
 * at 500 at 500 - 4 - 100 = 396.
 */
function anchor(left: number, top: number): AnchorRect {
  return { left, top, right: left + 50, bottom: top + 20, width: 50 }
}

describe('a panel at its anchor', () => {
  it.each([
    ['lies below', anchor(100, 100), panel(200, 100), 'left', { top: 124, left: 100 }],
    ['ends with it', anchor(300, 100), panel(200, 100), 'right', { top: 124, left: 150 }],
    ['turns above', anchor(100, 500), panel(200, 100), 'left', { top: 396, left: 100 }],
    ['is pushed up', anchor(100, 300), panel(200, 400), 'left', { top: 192, left: 100 }],
    ['taller than the window', anchor(100, 300), panel(200, 700), 'left', { top: 8, left: 100 }],
    [
      'keeps off the right edge',
      anchor(940, 100),
      panel(200, 100),
      'left',
      { top: 124, left: 792 },
    ],
    ['keeps off the left edge', anchor(20, 100), panel(200, 100), 'right', { top: 124, left: 8 }],
    ['wider than the window', anchor(100, 100), panel(1200, 100), 'left', { top: 124, left: 8 }],
  ] as const)('%s', (_name, at, element, align, expected) => {
    expect(computePopoverPositionFromRect(at, element, align)).toEqual(expected)
  })

  // No gap is kept from the pointer: 590 - 100 = 490.
  it('ends at the pointer in the lower right corner', () => {
    expect(computeContextMenuPosition(990, 590, panel(200, 100))).toEqual({ top: 490, left: 792 })
  })
})

describe('a card in its container', () => {
  const container = { width: 500, height: 400 }
  const size = { width: 200, height: 100 }
  it.each([
    ['fits', { preferred: { left: 50, top: 60 } }, { left: 50, top: 60 }],
    ['falls back', { preferred: { left: 50, top: 350 }, fallbackTop: 200 }, { left: 50, top: 200 }],
    ['is pushed up', { preferred: { left: 450, top: 350 } }, { left: 292, top: 292 }],
    ['too large', { preferred: { left: 9, top: 9 }, size: container }, { left: 8, top: 8 }],
  ])('%s', (_name, placement, expected) => {
    // The row is spread last so that it can replace the common size. Pushed up, the card stops at
    // 500 - 200 - 8 and 400 - 100 - 8, both 292.
    expect(clampPopoverInContainer({ container, size, ...placement })).toEqual(expected)
  })
})
