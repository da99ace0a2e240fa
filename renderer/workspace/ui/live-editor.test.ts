/*
 * Checks the way out of a live editor against the real editor store, with a plain object as the
 * handle instead of a mounted editor. Each row of the table opens a tab, marks it as edited,
 * flushes and compares the tab's body.
 */
import { beforeEach, expect, it } from 'vitest'
import { createEmptyDiagramBody } from '../../../shared/pages/diagram-body'
import type { Item } from '../../../shared/records'
import { useEditorStore } from '../editor-store'
import { tabOf } from '../state'
import { acceptsDiagramEmission, flushEditor } from './live-editor'

const editor = useEditorStore.getState
const item = (fields: Partial<Item>) =>
  ({ id: 'a', type: 'note', title: 'A', project_id: 'p', body: '', ...fields }) as Item

// The store outlives a test, and both tests open a tab under the id 'a'.
beforeEach(() => editor().closeAllTabs())

const CODE = '<div class="note-code-block"></div>'

it.each([
  ['takes what the editor holds', '<p>a</p>', '<p>b</p>', '<p>b</p>'],
  ['takes an emptied page', '<p>a</p>', '', ''],
  ['takes no empty page for one with code: it wasn’t read', CODE, ' ', CODE],
])('%s', (_name, stored, held, expected) => {
  editor().openTabFromItem(item({ body: stored }))
  // flushEditor returns early for a tab that isn't dirty: without this mark the first row would
  // keep '<p>a</p>'.
  editor().markTabPendingEdit('a')
  flushEditor({
    handle: { itemId: 'a', readBody: () => held, focus() {} },
    take: body => editor().updateTabBody('a', body),
  })
  expect(tabOf(editor(), 'a')?.body).toBe(expected)
})

it('a canvas speaks for its own scene only', () => {
  editor().openTabFromItem(item({ type: 'diagram', body: createEmptyDiagramBody() }))
  expect(acceptsDiagramEmission(tabOf(editor(), 'a'), 0)).toBe(true)
  // The tab's epoch moves on from 0, so a canvas mounted at 0 is turned away although the body is
  // still a scene.
  editor().bumpDiagramBodyEpoch('a')
  expect(acceptsDiagramEmission(tabOf(editor(), 'a'), 0)).toBe(false)
  editor().updateTabBody('a', 'graph TD')
  expect(acceptsDiagramEmission(tabOf(editor(), 'a'), 1)).toBe(false)
})
