// @vitest-environment jsdom
import { TextSelection } from 'prosemirror-state'
import { expect, it, vi } from 'vitest'
import type { EditorSession } from '../editor/editor-session'
import { openPage } from '../editor/testing'

/**
 * These builders write both the page that is opened and the value expected from it, so their
 * markup must equal the editor's output to the letter.
 */
const section = (...lines: string[]) =>
  `<div class="note-section" data-collapsed="false"><div class="note-section-header"><span class="note-section-title">Имя</span></div><div class="note-section-body">${p(...lines)}</div></div>`
const columns = (...cells: string[]) =>
  `<div class="note-layout" data-layout="two-equal"><div class="note-layout-row">${cells.map(cell => `<div class="note-layout-col">${p(cell)}</div>`).join('')}</div></div>`
/**
 * Each array is a row. The expected values write '<br>' for the content of an empty cell.
 */
const grid = (...rows: string[][]) =>
  `<table class="note-table"><tbody>${rows.map(row => `<tr>${row.map(cell => `<td>${p(cell)}</td>`).join('')}</tr>`).join('')}</tbody></table>`
const list = (...lines: string[]) => `<ul>${lines.map(line => `<li>${p(line)}</li>`).join('')}</ul>`
/**
 * Declared last, yet usable above: the other builders call it only once the cases below are
 * listed.
 */
const p = (...lines: string[]) => lines.map(line => `<p>${line}</p>`).join('')

// "[" and "]" are the ends of what is selected, "|" is where it is dropped.
it.each([
  [
    'lines out of a section leave its frame behind',
    section('раз', 'д[ва') + p('тр]и', '|'),
    section('раз', 'ди') + p('ва', 'тр'),
  ],
  ['so does a line alone', section('р[аз]', 'два') + p('|'), section('р', 'два') + p('аз')],
  [
    'so do lines into one, and nothing behind them goes into a frame',
    p('р[аз') + section('дв]а', 'три') + p('не|бо'),
    p('ра') + section('три') + p('неаз', 'двбо'),
  ],
  [
    'a section that is selected to its end comes along, and takes in nothing',
    p('р[аз') + section('два]') + p('не|бо'),
    p('р', 'неаз') + section('два') + p('бо'),
  ],
  [
    'so does one that loses its last line to the words before: its title would be gone',
    p('р[аз') + section('два', 'тр]и') + p('не|бо'),
    p('ри', 'неаз') + section('два', 'тр') + p('бо'),
  ],
  [
    'also when the lines before it leave their frame behind',
    section('[раз') + section('два', 'тр]и').replace('Имя', 'Дом') + p('не|бо'),
    section('и') + p('нераз') + section('два', 'тр').replace('Имя', 'Дом') + p('бо'),
  ],
  [
    'columns stay columns',
    columns('р[аз', 'дв]а') + p('|'),
    columns('р', 'а') + columns('аз', 'дв'),
  ],
  [
    'values of a table keep their columns, in both places',
    grid(['а', 'б[б', 'в'], ['г', 'д', 'е']) + p('т]ри', '|'),
    grid(['а', 'б', '<br>'], ['<br>', '<br>', '<br>']) +
      p('ри') +
      grid(['<br>', 'б', 'в'], ['г', 'д', 'е']) +
      p('т'),
  ],
  [
    'a list goes behind the section that it is dropped in, also when the selection begins there',
    section('р|аз', 'д[ва') + list('три', 'че]т'),
    section('раз', 'дт') + p('ва') + list('три', 'че'),
  ],
  [
    'what is dropped where it stands stays as it is',
    p('р[аз') + section('д|в]а') + p('три'),
    p('раз') + section('два') + p('три'),
  ],
])('dragged, %s', (_name, marked, expected) => {
  // Without an offset the drop lands exactly where "|" stood, inside a line.
  expect(drag(marked)).toBe(expected)
})

/**
 * Only the first "false" is replaced, which is the one in data-collapsed.
 */
const folded = (line: string) => section(line).replace('false', 'true')

it.each([
  [
    'lines go into a section',
    p('р[аз', 'дв]а') + section('|три'),
    p('ра') + section('аз', 'дв', 'три'),
  ],
  [
    'lines go behind a folded one',
    p('р[аз', 'дв]а') + folded('|три'),
    p('ра') + folded('три') + p('аз', 'дв'),
  ],
  [
    'a list goes behind it',
    list('р[аз', 'дв]а') + section('|три'),
    list('ра') + section('три') + list('аз', 'дв'),
  ],
])('dropped at its edge, %s', (_name, marked, expected) => {
  // One position before the start of the text is the edge before its paragraph, still inside the
  // section's body. So the drop falls between blocks and splits no line.
  expect(drag(marked, -1)).toBe(expected)
})

// `aside`: how far from the sign.
function drag(marked: string, aside = 0): string {
  const session = openPage(marked)
  // The order is that of the signs in takeSigns. Each case must hold all three signs once, or a
  // position is undefined here.
  const [from, to, target] = takeSigns(session) as [number, number, number]
  const { view } = session
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, from, to)))
  const dataTransfer = { files: [], clearData() {}, setData() {}, getData: () => '' }
  // jsdom has no layout, so coordinates can't be turned into positions; the spy answers in its
  // place and clientX and clientY don't matter.
  const pointer = vi.spyOn(view, 'posAtCoords')
  // The drag has to begin within the selection for the selection to be what is dragged. With at
  // least one character selected, from + 1 is never past its end.
  for (const [type, pos] of [
    ['dragstart', from + 1],
    ['drop', target + aside],
  ] as const) {
    pointer.mockReturnValue({ pos, inside: -1 })
    const event = new Event(type, { bubbles: true, cancelable: true })
    // The fields are put on a plain Event, which stands in for a real drag event.
    view.dom.dispatchEvent(Object.assign(event, { dataTransfer, clientX: 0, clientY: 0 }))
  }
  const value = session.getValue()
  session.destroy()
  return value
}

// Answers where they stood.
function takeSigns({ view }: EditorSession): number[] {
  const places: number[] = []
  // One walk for each sign, so the answer is ordered start, end, target, wherever "|" stands in
  // the page.
  for (const sign of '[]|') {
    // The walk goes over the document as it was before the deletion. Its positions hold because a
    // sign occurs once, so nothing is deleted after the first find.
    view.state.doc.descendants((node, pos) => {
      const at = node.text?.indexOf(sign) ?? -1
      if (at < 0) return
      const { tr } = view.state
      view.dispatch(tr.delete(pos + at, pos + at + 1))
      // Places found earlier move when a later sign before them goes. In a paragraph "|a[b]" at
      // the top of the page, "[" and "]" are found at 3 and 4; deleting "|" at 1 moves them to 2
      // and 3, around "b".
      places.forEach((place, index) => {
        places[index] = tr.mapping.map(place)
      })
      places.push(pos + at)
    })
  }
  return places
}
