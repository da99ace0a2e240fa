import type { EditorHistory } from '../../../shared/channels/editor-history'
import { EDITOR_HISTORY_STATE_LIMIT } from '../../../shared/limits'
import { type Item, isTextPage } from '../../../shared/records'
import { textMark } from '../../../shared/text/text-mark'
import { itemById, useItemsStore } from '../../items'
import { invoke } from '../../ui'
import { hasEditor, onEditorHistoryDropped } from '../editor-histories'
import { addStep } from './add-step'
import { giveText } from './given-text'
import { fitNoteHistoryPersistWindow, newestEntries } from './persist-window'

// An editor lives only while its tab is shown. Its undo history waits here for the next
// one, and in the backend for the next start. Keeping it there is best effort: an editor
// without a history starts with an empty one.

export type NoteHistoryState = Extract<EditorHistory, { kind: 'note' }>['state']
export type NoteHistoryEntry = NoteHistoryState['stack'][number]
export type CodeHistoryState = Extract<EditorHistory, { kind: 'code' }>['state']

// The page editor's own record of its steps. Only kept here, never read.
export interface NoteStepLog {
  html: string
  log: unknown
}

const noteHistories = new Map<string, NoteHistoryState>()
const noteStepLogs = new Map<string, NoteStepLog>()
const codeHistories = new Map<string, CodeHistoryState>()

// The text that was left for an older version, with its steps, and that version's text.
interface LeftText {
  body: string
  shown: string
  note: NoteHistoryState | undefined
  code: CodeHistoryState | undefined
}
const leftTexts = new Map<string, LeftText>()

onEditorHistoryDropped(itemId => {
  if (itemId === null) clearAllEditorSessionHistory()
  else {
    clearEditorSessionHistory(itemId)
    leftTexts.delete(itemId)
  }
})

export function getNoteHistory(itemId: string): NoteHistoryState | undefined {
  const state = noteHistories.get(itemId)
  return state && copyOf(state)
}

export function setNoteHistory(itemId: string, state: NoteHistoryState): void {
  const kept = copyOf(state)
  noteHistories.set(itemId, kept)
  persistSoon(itemId, { kind: 'note', state: kept }, () => {
    const fitted = fitNoteHistoryPersistWindow(newestEntries(kept))
    if (fitted) persistEditorHistory(itemId, { kind: 'note', state: fitted })
    else clearPersistedEditorHistory(itemId)
  })
}

// Before a page shows in its other editor. What was typed in this one is undone first: a document has
// it as one step, and a text begins anew.
export function noteConversion({ id, body, body_format }: Item): void {
  codeHistories.delete(id)
  const history = getNoteHistory(id)
  const left = history?.stack[history.pointer]
  if (body_format === 'text' || !left || left.html === body) return
  const cache = {
    getNoteHistory: () => history,
    setNoteHistory: (state: NoteHistoryState) => setNoteHistory(id, state),
  }
  addStep(cache, left.html, body ?? '')
}

// What the user has accepted for a page is one of his steps there. An editor that shows it notes that
// by itself. `withStep`: the history of a text page with that step.
export async function noteAcceptedText(
  page: Item,
  body: string,
  withStep: (
    saved: CodeHistoryState | undefined,
    before: string,
    after: string,
  ) => CodeHistoryState,
): Promise<void> {
  const { id } = page
  if (hasEditor(id)) return
  const stored = await loadPersistedEditorHistory(id)
  if (isTextPage(page)) {
    const left = codeHistories.get(id) ?? (stored?.kind === 'code' ? stored.state : undefined)
    setCodeHistory(id, withStep(left, page.body ?? '', body))
    return
  }
  const cache = {
    getNoteHistory: () =>
      getNoteHistory(id) ?? (stored?.kind === 'note' ? stored.state : undefined),
    setNoteHistory: (state: NoteHistoryState) => setNoteHistory(id, state),
  }
  addStep(cache, page.body ?? '', body)
}

export function getNoteStepLog(itemId: string): NoteStepLog | undefined {
  return noteStepLogs.get(itemId)
}

export function setNoteHistoryFromStepLog(
  itemId: string,
  log: NoteStepLog | null,
  state: NoteHistoryState | null,
): void {
  if (log) noteStepLogs.set(itemId, log)
  else noteStepLogs.delete(itemId)
  if (state) setNoteHistory(itemId, state)
}

// What was made unreadable must not come back by an undo.
export function dropNoteHistoryAfterIrreversibleEdit(itemId: string): void {
  leftTexts.delete(itemId)
  noteHistories.delete(itemId)
  noteStepLogs.delete(itemId)
  stopWaiting(itemId)
  clearPersistedEditorHistory(itemId)
}

export function getCodeHistory(itemId: string): CodeHistoryState | undefined {
  return codeHistories.get(itemId)
}

export function setCodeHistory(itemId: string, state: CodeHistoryState): void {
  codeHistories.set(itemId, state)
  persistSoon(itemId, { kind: 'code', state }, () => {
    const { doc, ...steps } = state
    const isTooLarge = doc.length + JSON.stringify(steps).length > EDITOR_HISTORY_STATE_LIMIT
    // The text tells later what others have changed since. But to write out megabytes once more would
    // hold up whoever writes in the next page by now.
    const kept =
      doc.length > MOST_KEPT_CHARS ? { ...steps, doc: '', docMark: textMark(doc) } : state
    if (!isTooLarge) return persistEditorHistory(itemId, { kind: 'code', state: kept })
    if (codeHistories.get(itemId) === state) codeHistories.delete(itemId)
    clearPersistedEditorHistory(itemId)
  })
}

const MOST_KEPT_CHARS = 256 * 1024

// A tab that is left hands its history over, and writing out megabytes takes longer than showing
// the next tab: that comes first.
const PERSIST_DELAY_MS = 1000

interface Waiting {
  history: EditorHistory
  write(): void
  timer: ReturnType<typeof setTimeout>
}

const waiting = new Map<string, Waiting>()

function persistSoon(itemId: string, history: EditorHistory, write: () => void): void {
  stopWaiting(itemId)
  const timer = setTimeout(() => persistNow(itemId), PERSIST_DELAY_MS)
  waiting.set(itemId, { history, write, timer })
}

function persistNow(itemId: string): void {
  stopWaiting(itemId)?.write()
}

function stopWaiting(itemId: string) {
  const stopped = waiting.get(itemId)
  clearTimeout(stopped?.timer)
  waiting.delete(itemId)
  return stopped
}

// Before the window closes.
export function persistWaitingHistories(): void {
  for (const itemId of [...waiting.keys()]) persistNow(itemId)
}

// Another version takes the place of the text `from`. Whoever only looked at it has his steps again when
// he comes back.
export function giveVersion(itemId: string, from: string, body: string): void {
  const known = leftTexts.get(itemId)
  const [note, code] = [noteHistories.get(itemId), codeHistories.get(itemId)]
  const left = known?.shown === from ? known : { body: from, note, code }
  clearEditorSessionHistory(itemId)
  const isBack = left.body === body
  giveText(itemId, body, isBack ? 'returned' : 'restored')
  if (isBack) {
    leftTexts.delete(itemId)
    if (left.note) noteHistories.set(itemId, left.note)
    if (left.code) codeHistories.set(itemId, left.code)
  } else leftTexts.set(itemId, { ...left, shown: body })
}

// The stored history stays.
export function clearEditorSessionHistory(itemId: string): void {
  noteHistories.delete(itemId)
  noteStepLogs.delete(itemId)
  codeHistories.delete(itemId)
}

export function clearAllEditorSessionHistory(): void {
  leftTexts.clear()
  noteHistories.clear()
  noteStepLogs.clear()
  codeHistories.clear()
}

export async function loadPersistedEditorHistory(itemId: string): Promise<EditorHistory | null> {
  const held = waiting.get(itemId)?.history
  if (held) return held.kind === 'note' ? { ...held, state: copyOf(held.state) } : held
  return invoke('editorHistory:get', { itemId }).catch(() => null)
}

// Old texts of a page with a lock are as secret as the page.
export function persistEditorHistory(itemId: string, history: EditorHistory): void {
  if (itemById(useItemsStore.getState().items, itemId)?.locked) return
  invoke('editorHistory:set', { itemId, ...history }).catch(() => {})
}

export function clearPersistedEditorHistory(itemId: string): void {
  invoke('editorHistory:clear', { itemId }).catch(() => {})
}

function copyOf({ stack, pointer }: NoteHistoryState): NoteHistoryState {
  return {
    stack: stack.map(entry => ({
      ...entry,
      selection: entry.selection && { ...entry.selection },
    })),
    pointer,
  }
}
