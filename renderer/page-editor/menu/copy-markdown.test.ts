// @vitest-environment jsdom
import { EditorState, TextSelection } from 'prosemirror-state'
import { CellSelection } from 'prosemirror-tables'
import { expect, it } from 'vitest'
import { NoteReader } from '../../../shared/editor/read-html'
import type { Item, Project } from '../../../shared/records'
import { useItemsStore } from '../../items'
import { useProjectsStore } from '../../projects'
import { selectionAsMarkdown } from './copy-markdown'

const reader = new NoteReader(document.implementation.createHTMLDocument(''))
const stateOf = (html: string) => EditorState.create({ doc: reader.htmlToDoc(html) })

it('writes a selection so that it can be read elsewhere, and tells what it gave up', () => {
  // The title has spaces around it, yet the link below reads "Схема: Сеть". Only d_1 is in the
  // store, so every reference to n_9 has to come out as plain text.
  const item = { id: 'd_1', type: 'diagram', title: ' Сеть ', slug: 'net', project_id: 'p_1' }
  // Only these fields are read.
  useItemsStore.setState({ items: [item as Item] })
  useProjectsStore.setState({ projects: [{ id: 'p_1' } as Project] })
  // Both stored addresses end in "old". The expected text has p_1 and net instead, which shows
  // that the address comes from the stores and not from the page.
  const state = stateOf(
    '<p>до <a href="zelkora://p/note/old" data-zelkora-item-id="n_9">нет</a> <a href="zelkora://p/diagram/old" data-zelkora-item-id="d_1">есть</a></p>' +
      '<div class="note-diagram-embed" data-diagram-id="d_1"></div>' +
      '<div class="note-page-embed" data-page-id="n_9"></div>' +
      '<figure class="note-img-figure"><img src="data:image/png;base64,AA" data-attachment-id="" alt="кот"></figure><p>после</p>',
  )
  const { doc } = state
  // The first paragraph opens at 0 and "до " fills 1 to 4, so the selection starts right before
  // "нет". Three back from the end skips the closing of the last paragraph and "ле", which leaves
  // "пос".
  const selection = TextSelection.between(doc.resolve(4), doc.resolve(doc.content.size - 3))
  const losses = new Set<never>()
  expect(selectionAsMarkdown(state.apply(state.tr.setSelection(selection)), losses)).toBe(
    'нет [есть](zelkora://p_1/diagram/net)\n\n[Схема: Сеть](zelkora://p_1/diagram/net)\n\nбез заголовка\n\nкот\n\nпос',
  )
  expect([...losses]).toEqual(['richEditor.mdNoteUnsavedImage'])
})

it('writes selected cells as a table of their own', () => {
  const state = stateOf('<table><tr><td>а</td><td>б</td></tr><tr><td>в</td><td>г</td></tr></table>')
  const cells: number[] = []
  state.doc.descendants((node, pos) => {
    if (node.type.name === 'table_cell') cells.push(pos)
  })
  // Cells are gathered in document order, so 1 and 3 are "б" and "г", the second column.
  const column = CellSelection.create(state.doc, cells[1] ?? 0, cells[3])
  // Neither cell is a header, so the written table starts with an empty header row.
  expect(selectionAsMarkdown(state.apply(state.tr.setSelection(column)), new Set())).toBe(
    '|  |\n| --- |\n| б |\n| г |',
  )
})
