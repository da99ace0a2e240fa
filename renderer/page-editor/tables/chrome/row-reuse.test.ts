// @vitest-environment jsdom
import { Selection } from 'prosemirror-state'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { NOTE_BASE_FONT_PX } from '../../core/active-format'
import { EditorSession } from '../../editor/editor-session'

/**
 * The rows run from 150 down to 1, so sorting upwards moves nearly each of them. The window of
 * jsdom is 768 high, room for 23 rows of 34, so most have to wait.
 */
const COUNT = 150
const ROWS = `<tr><th>x</th></tr>${Array.from({ length: COUNT }, (_, at) => `<tr><td>${COUNT - at}</td></tr>`).join('')}`
let session: EditorSession
/**
 * Callbacks are gathered here and don't run by themselves: rows put off stay put off until a test
 * acts.
 */
let frames: FrameRequestCallback[] = []

beforeEach(() => {
  frames = []
  vi.stubGlobal('requestAnimationFrame', (next: FrameRequestCallback) => frames.push(next))
  // Below the upper edge of the window, where the rest of a long table can wait.
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockReturnValue(new DOMRect(0, 100, 9, 9))
  session = open(`<table data-table-sort="true">${ROWS}</table>`)
})
// Tests that need another table destroy the first session themselves and assign the new one, which
// is then destroyed here.
afterEach(() => {
  session.destroy()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

function open(value: string) {
  return new EditorSession(document.body.appendChild(document.createElement('div')), {
    itemId: 'note-1',
    value,
    baseFontPx: NOTE_BASE_FONT_PX,
    undoCache: null,
    events: { onChange: () => {} },
    getScrollContainer: () => null,
  })
}
const sort = () => session.view.dom.querySelector<HTMLElement>('.note-table-sort')?.click()
/**
 * Cells of the head are th and don't count. The numbers come in the order of the elements on the
 * page, not of the document.
 */
const shown = (row = 'tr') =>
  [...session.view.dom.querySelectorAll(`.tableWrapper > table ${row} > td p`)].map(cell =>
    Number(cell.textContent),
  )
const sorted = Array.from({ length: COUNT }, (_, at) => at + 1)

it.each([
  ['a key', new KeyboardEvent('keydown', { key: 'End', bubbles: true })],
  ['scrolling', new Event('scroll')],
])('puts every row in its place before %s can lead to another one', (_name, event) => {
  // The row with 1. It must be the same element after sorting, moved and not drawn anew.
  const last = session.view.dom.querySelector('tr:last-child')
  sort()
  expect(shown()).not.toEqual(sorted)
  expect(shown().slice(0, 20)).toEqual(sorted.slice(0, 20))
  // The scroll event doesn't bubble. The window hears it because it listens in the capture phase.
  session.view.dom.dispatchEvent(event)
  expect(shown()).toEqual(sorted)
  expect(session.view.dom.querySelector('tr:nth-child(2)')).toBe(last)
  // Frames asked for before the event must not disturb the finished order.
  for (const next of frames.splice(0)) next(0)
  expect(shown()).toEqual(sorted)
})

it('leaves no row for later that is in sight, since a filter hides those between', () => {
  session.destroy()
  session = open(
    `<table data-table-sort="true" data-note-filters='["1"]' data-table-filter="true">${ROWS}</table>`,
  )
  sort()
  expect(shown()).not.toEqual(sorted)
  // 1, 10 to 19, 21, 31 and so on to 91, then 100: the twentieth row in sight is the hundredth of
  // the table, far behind the first 23.
  const fitting = sorted.filter(number => `${number}`.includes('1'))
  expect(shown('tr:not(.note-table-row-hidden)').slice(0, 20)).toEqual(fitting.slice(0, 20))
})

it('moves no row later that has the caret, also in a table that stands in columns', () => {
  session.destroy()
  const table = `<table data-table-sort="true" data-note-filters='["9"]' data-table-filter="true">${ROWS}</table>`
  session = open(
    `<div class="note-layout"><div class="note-layout-row"><div class="note-layout-col">${table}</div></div></div>`,
  )
  // No key, scroll or frame follows, so the click alone must bring the whole order.
  sort()
  expect(shown()).toEqual(sorted)
})

it('moves no row later in which somebody writes while another window sorts the table, also in columns', () => {
  session.destroy()
  const table = `<table data-table-sort="true">${ROWS}</table><p>y</p>`
  session = open(
    `<div class="note-layout"><div class="note-layout-row"><div class="note-layout-col">${table}</div></div></div>`,
  )
  const { doc, tr } = session.view.state
  // A quarter of the way into the document lies far below the second row, so the table isn't taken
  // as being at its top.
  session.view.dispatch(tr.setSelection(Selection.near(doc.resolve(doc.content.size >> 2))))
  const rows = session.getValue().match(/<tr><td.*?<\/tr>/g) ?? []
  session.showValue(session.getValue().replace(rows.join(''), rows.toReversed().join('')))
  expect(shown()).toEqual(sorted)
})

it('leaves the rows to the library where its record looks different', () => {
  const frame = session.view.dom.querySelector('.note-table-frame') as HTMLElement
  const { children } = (frame as unknown as { pmViewDesc: { children: { node: unknown }[] } })
    .pmViewDesc
  // Without node in the entries no row is found by its content. The list of elements comes out
  // empty, its size differs from the number of rows, and reuseMovedRows returns before it touches
  // anything.
  Object.defineProperty(frame, 'pmViewDesc', {
    value: { children: children.map(({ node }) => ({ content: node })) },
  })
  sort()
  expect(shown()).toEqual(sorted)
})
