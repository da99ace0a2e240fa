import type { Node } from 'prosemirror-model'
import type { EditorState } from 'prosemirror-state'
import type { ReplaceStep } from 'prosemirror-transform'
import type { EditorView } from 'prosemirror-view'
import { canonicalizeNoteDocForPersist } from '../../../shared/editor/canonical'
import { EDITOR_HISTORY_STATE_LIMIT } from '../../../shared/limits'
import { passUndo, translateCached, useToastStore } from '../../ui'
import type { NoteHistoryState } from '../../workspace'
import { htmlToDoc } from '../core/page-reader'
import type { Stage } from '../core/separate-changes'
import type { PageUndoCache } from '../core/undo-cache-port'
import { applyNoteHistoryApplication } from './apply-history'
import { currentDoc, type NoteHistoryLog } from './history-log'
import { createNoteHistoryRecorder, type RecordedBatch, selectionOf } from './history-recorder'
import { behindOutsideChange } from './outside-change'
import { createNoteStepHistory, type NoteHistoryApplication } from './step-history'
import { changesIn } from './steps-between'
import { createTypingStepTracker } from './typing-steps'

export interface HistoryAvailability {
  canUndo: boolean
  canRedo: boolean
}

interface Options {
  getView(): EditorView | null
  // The page as it would be stored now.
  captureHtml(): string
  onChange(availability: HistoryAvailability): void
}

// The undo history of one editor, and its way into the cache and back.
export function createNoteEditorHistory({ getView, captureHtml, onChange }: Options) {
  const engine = createNoteStepHistory({
    serializeDoc: canonicalizeNoteDocForPersist,
    parseHtml: parseHtmlSafe,
  })
  const tracker = createTypingStepTracker()
  const recorder = createNoteHistoryRecorder(engine, tracker)
  let told: HistoryAvailability = { canUndo: false, canRedo: false }
  // Before each page that opens, all editors are asked to save, and most have nothing new.
  let isSaved = false

  // After every change.
  function tell() {
    isSaved = false
    const now = { canUndo: engine.canUndo(), canRedo: engine.canRedo() }
    if (now.canUndo === told.canUndo && now.canRedo === told.canRedo) return
    told = now
    onChange(now)
  }

  function restart(view: EditorView) {
    engine.reset(view.state.doc, selectionOf(view.state.selection))
  }

  function resetFromView() {
    const view = getView()
    if (!view) return
    restart(view)
    tracker.reset()
    recorder.reset()
    tell()
  }

  function apply(application: NoteHistoryApplication | null): boolean {
    const view = getView()
    if (!view || !application) return false
    passUndo()
    if (application.kind === 'nothing') {
      const text = translateCached('undo.changedElsewhere')
      useToastStore.getState().push(text, 'warn', { variant: 'subtle' })
      return true
    }
    if (applyNoteHistoryApplication(view, application)) return true
    const doc = engine.docAtCurrent()
    const { selection } = application
    if (doc && applyNoteHistoryApplication(view, { kind: 'doc', doc, selection })) return true
    restart(view)
    return false
  }

  return {
    resetFromView,
    outsideChange(stages: readonly Stage[]): void {
      const log = engine.readLog()
      const doc = getView()?.state.doc
      const kept = doc && log && behindOutsideChange(log, changesIn(stages), doc)
      resetFromView()
      if (!kept) return
      engine.importLog(kept)
      tell()
    },
    // One that the user has accepted can be undone, all steps with the same key together.
    acceptedChange(step: ReplaceStep, before: EditorState, key: string): void {
      const view = getView()
      if (!view) return
      engine.record({
        steps: [step],
        inverted: [step.invert(before.doc)],
        selectionBefore: selectionOf(before.selection),
        selectionAfter: selectionOf(view.state.selection),
        docBefore: before.doc,
        key,
      })
      recorder.reset()
      tell()
    },
    recordTransactions(batch: RecordedBatch): void {
      try {
        recorder.record(batch)
      } catch (error) {
        console.warn('Запись истории отказала — история сброшена:', error)
        engine.reset(batch.after.doc, selectionOf(batch.after.selection))
      }
      tell()
    },
    notifyCompositionEnd: () => tracker.compositionEnd(),
    // The steps lead on only from the page with all that isn't stored of it: `isAsLeft`.
    restoreCached(cache: PageUndoCache, isAsLeft: boolean): void {
      const view = getView()
      if (!view) return
      const html = captureHtml()
      const live = cache.getNoteStepLog()
      const stored = cache.getNoteHistory()
      const isLive = isAsLeft && live?.html === html && Boolean(live.log)
      if (isLive) engine.importLog(live.log as NoteHistoryLog)
      else if (!stored || !engine.restoreFromState(stored, html, view.state.doc)) restart(view)
      tracker.reset()
      recorder.reset()
      tell()
      isSaved = isLive
    },
    saveToCache(cache: PageUndoCache): void {
      const view = getView()
      if (!view || isSaved) return
      const html = captureHtml()
      const log = engine.exportLog()
      const selection = selectionOf(view.state.selection)
      const state = engine.materialize(html, selection, EDITOR_HISTORY_STATE_LIMIT)
      cache.setNoteHistoryFromStepLog(log && { html, log }, state)
      isSaved = true
    },
    // What was stored gives way to what was done meanwhile.
    importPersisted(state: NoteHistoryState): boolean {
      const view = getView()
      if (!view || engine.canUndo() || engine.canRedo()) return false
      const isTaken = engine.restoreFromState(state, captureHtml(), view.state.doc)
      if (isTaken) recorder.reset()
      tell()
      return isTaken
    },
    undo(): boolean {
      const isApplied = apply(getView() && engine.undo())
      tell()
      return isApplied
    },
    redo(): boolean {
      const isApplied = apply(getView() && engine.redo())
      tell()
      return isApplied
    },
    canUndo: () => engine.canUndo(),
    canRedo: () => engine.canRedo(),
  }
}

// The page as it was left a moment ago, and its text. That alone has lost the space that one typed
// last and the empty lines at the end, and the steps of the history would miss their places.
export function leftDocument(cache: PageUndoCache): { doc: Node; html: string } | null {
  const { html, log } = cache.getNoteStepLog() ?? {}
  const doc = html !== undefined && log ? currentDoc(log as NoteHistoryLog) : null
  return doc && canonicalizeNoteDocForPersist(doc) === html ? { doc, html } : null
}

function parseHtmlSafe(html: string): Node | null {
  try {
    return htmlToDoc(html)
  } catch {
    return null
  }
}
