// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { startTestBackend, type TestBackend } from '../../../backend/testing'
import { createOperations, useItemsStore } from '../../items'
import { useProjectsStore } from '../../projects'
import { connectPage } from '../../shell/testing'
import { useEditorStore } from '../editor-store'
import { syncOpenTabsFromRefetch } from '../open-tabs-sync'
import { installEditorWorkspace } from '../save/install'
import { tabOf } from '../state'
import { openNoteEditor } from './open-item'

/**
 * Runs an edit and the making of a new page against a test backend whose writes fail in one of two
 * ways, then lets them through. Time is faked, so a minute of failure and the later recovery pass
 * by advancing the clock. The failing handler sits only between page and backend: calls to
 * `backend.invoke` go around it, so setup and final checks work while the page's writes fail.
 */
const editor = useEditorStore.getState
let backend: TestBackend
// What happens to a request that writes.
let trouble: 'none' | 'refused' | 'answer lost'
let stop: () => void

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  backend = startTestBackend()
  trouble = 'none'
  connectPage((channel, payload) => {
    const isWrite = /^items:(create|update)$/.test(channel)
    // Refused before the backend is asked, so nothing is stored.
    if (isWrite && trouble === 'refused') throw new Error('На диске нет места')
    const answer = backend.request(channel, payload)
    // Here the backend has already carried out the write, and only the page believes that it
    // failed.
    if (isWrite && trouble === 'answer lost') throw new Error('Связь прервалась')
    return answer
  })
  useItemsStore.setState({ items: [] })
  useProjectsStore.getState().setProjects(backend.invoke('projects:list'))
  stop = installEditorWorkspace()
})
// Tabs close while the workspace is still installed and the backend still answers. Real timers
// return last.
afterEach(async () => {
  editor().closeAllTabs()
  stop()
  await backend.close()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * Sorted, so the order of the list doesn't matter. A page made twice would show as one text too
 * many.
 */
const texts = () =>
  backend
    .invoke('items:list')
    .map(({ id }) => backend.invoke('items:get', { id })?.body)
    .sort()

it.each(['refused', 'answer lost'] as const)(
  'words for a new page have their place when its request is %s, and it is made once',
  async kind => {
    const { projectId: project_id } = backend
    const fields = { type: 'note', title: 'Дневник', project_id, body: 'вчера' } as const
    const before = backend.invoke('items:create', { ...fields, prepend_note_date: false })
    await openNoteEditor(before.id)
    editor().updateTabBody(before.id, 'вчера и сегодня')

    // Only now, with the first page open: its changed text meets the same trouble as the new page.
    trouble = kind
    await createOperations.createInProject('note', project_id, null)
    const id = editor().activeTabId!
    expect(id).not.toBe(before.id)
    editor().updateTabBody(id, 'новое')
    await vi.advanceTimersByTimeAsync(60_000)
    // When refused, the backend doesn't know this id. For a tab never saved that must not count as
    // deleted.
    await syncOpenTabsFromRefetch()
    expect(tabOf(editor(), id)).toMatchObject({ body: 'новое', saveFailed: true })
    expect(tabOf(editor(), id)?.isDeleted).toBeUndefined()

    trouble = 'none'
    // Nothing more is typed: the waiting text has to be saved without a new edit.
    await vi.advanceTimersByTimeAsync(30_000)
    expect(tabOf(editor(), id)).toMatchObject({ dirty: false, saveFailed: false })
    // After a lost answer the page was stored already, so a second create would give three texts
    // here.
    expect(texts()).toEqual(['вчера и сегодня', 'новое'])
  },
)
