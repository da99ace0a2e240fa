// @vitest-environment jsdom
import { act, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { PANEL_WIDTH, ResizeHandle, useHorizontalResize } from './resize'

// React expects this flag wherever act is used and warns without it.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
// jsdom has no pointer capture, and the handle calls it on every press.
Element.prototype.setPointerCapture = () => {}

function Panel({ onCollapse }: { onCollapse?: () => void }) {
  const [width, setWidth] = useState(280)
  const { min, max } = PANEL_WIDTH.sidebar
  const resize = useHorizontalResize({ width, onWidthChange: setWidth, min, max, onCollapse })
  return (
    <div title={String(width)}>
      <ResizeHandle side="right" {...resize} />
    </div>
  )
}

// Each drag starts at 280, with limits of 140 and 400. Collapsing needs a width below 140 - 64 =
// 76: moving by -200 gives 80 and only clamps, -205 gives 75 and collapses. Going back to -180
// gives 100, which calls the collapse off.
it.each([
  ['follows the pointer', [30], { width: 310, collapses: 0 }],
  ['stops at its largest width', [900], { width: 400, collapses: 0 }],
  ['stops at its smallest width', [-200], { width: 140, collapses: 0 }],
  ['collapses past it and keeps its old width', [-205], { width: 280, collapses: 1 }],
  ['does not collapse when drawn back in time', [-205, -180], { width: 140, collapses: 0 }],
])('a panel %s', (_name, moves, expected) => {
  const onCollapse = vi.fn()
  const host = document.body.appendChild(document.createElement('div'))
  const root = createRoot(host)
  act(() => root.render(<Panel onCollapse={onCollapse} />))

  const handle = host.querySelector('[role=separator]')!
  // A MouseEvent carries the clientX and the button 0 that the hook reads. It must bubble, since
  // the hook listens on the document.
  const fire = (type: string, clientX: number) =>
    act(() => void handle.dispatchEvent(new MouseEvent(type, { clientX, bubbles: true })))
  fire('pointerdown', 280)
  for (const by of moves) fire('pointermove', 280 + by)
  // The position of the release is not read: the last move decides.
  fire('pointerup', 280)

  const width = Number(host.querySelector<HTMLElement>('[title]')?.title)
  expect({ width, collapses: onCollapse.mock.calls.length }).toEqual(expected)
  act(() => root.unmount())
})
