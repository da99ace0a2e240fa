// @vitest-environment jsdom
import { EditorState } from 'prosemirror-state'
import { EditorView } from 'prosemirror-view'
import { expect, it } from 'vitest'
import { zelkoraSchema } from '../../../../shared/editor/schema/schema'
import type { Item } from '../../../../shared/records'
import { convertCodeBlockToPage, pageTitleForCodeBlock } from './to-page'

// In the second case the source changes while the page is still being made, so the check after
// creation fails and the block stays.
it.each([
  ['nobody has touched', '', 'page_embed'],
  ['somebody wrote in meanwhile', ' и ещё', 'code_block'],
])('a block that %s', async (_name, added, left) => {
  const block = zelkoraSchema.node('code_block', { source: 'код', language: 'json' })
  const doc = zelkoraSchema.node('doc', null, [block, zelkoraSchema.node('paragraph')])
  const view = new EditorView(null, { state: EditorState.create({ doc }) })
  const getPos = () => 0
  // The edit is dispatched before the callback returns its item, so it lands between the
  // conversion's two looks at the block.
  await convertCodeBlockToPage(view, getPos, async source => {
    if (added) view.dispatch(view.state.tr.setNodeAttribute(0, 'source', source + added))
    return { id: 'new', title: 'Код.json' } as Item
  })
  expect(view.state.doc.firstChild?.type.name).toBe(left)
  // An embed has no source, so both sides are '' in the first case; in the second the block holds
  // 'код и ещё'.
  expect(view.state.doc.firstChild?.attrs.source ?? '').toBe(added && `код${added}`)
})

// 'unknown' has no extension of its own and falls back to that of plain text.
it.each([
  ['powershell', 'Код.txt'],
  ['batch', 'Код.txt'],
  ['dockerfile', 'Dockerfile'],
  ['unknown', 'Код.txt'],
])('a page of %s is called %s', (language, title) => {
  expect(pageTitleForCodeBlock(language)).toBe(title)
})
