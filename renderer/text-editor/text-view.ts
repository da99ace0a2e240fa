import {
  defaultKeymap,
  history,
  historyField,
  historyKeymap,
  indentWithTab,
  redo,
  redoDepth,
  undo,
  undoDepth,
} from '@codemirror/commands'
import { indentUnit } from '@codemirror/language'
import {
  closeSearchPanel,
  findNext,
  openSearchPanel,
  SearchQuery,
  search,
  searchKeymap,
  searchPanelOpen,
  setSearchQuery,
} from '@codemirror/search'
import {
  Annotation,
  Compartment,
  EditorState,
  type Extension,
  Transaction,
} from '@codemirror/state'
import {
  drawSelection,
  EditorView,
  highlightActiveLine,
  highlightActiveLineGutter,
  keymap,
  lineNumbers,
} from '@codemirror/view'
import { WRAP_MAX_LINE_CHARS } from '../../shared/limits'
import { registerCodeSurface } from '../ui'
import type { CodeHistoryState, UndoCache } from '../workspace'
import { changedRange, hasWindowsLineBreaks } from './text-change'
import { textViewTheme } from './text-view-theme'

// The editor of a text page, without React.

export interface TextViewOptions {
  body: string
  undoCache: UndoCache
  // At each key press: cheap.
  onEdit(): void
  // When the user rests.
  onBody(body: string): void
  onHistory(depth: { canUndo: boolean; canRedo: boolean }): void
}

export interface TextView {
  readBody(): string
  countLines(): number
  // A text from outside.
  showBody(body: string): void
  configure(options: { editable: boolean; phrases: Record<string, string> }): void
  undo(): void
  redo(): void
  toggleSearch(): void
  revealText(text: string): void
  focus(): void
  destroy(): void
}

const REST_MS = 250

export function createTextView(parent: HTMLElement, options: TextViewOptions): TextView {
  const { undoCache, onEdit, onBody, onHistory } = options
  const settings = new Compartment()
  const extensions: Extension[] = [
    hasWindowsLineBreaks(options.body) ? EditorState.lineSeparator.of('\r\n') : [],
    settings.of([]),
    history(),
    lineNumbers(),
    highlightActiveLine(),
    highlightActiveLineGutter(),
    drawSelection(),
    search({ top: true }),
    indentUnit.of('  '),
    // The browser would need seconds to break such a line.
    hasEndlessLine(options.body) ? [] : EditorView.lineWrapping,
    keymap.of([...defaultKeymap, ...historyKeymap, ...searchKeymap, indentWithTab]),
    textViewTheme,
    EditorView.updateListener.of(update => {
      if (!update.docChanged) return
      onHistory(historyDepth(update.state))
      isHistoryNew = true
      if (update.transactions.every(transaction => transaction.annotation(fromOutside))) return
      isPending = true
      onEdit()
      clearTimeout(restTimer)
      restTimer = setTimeout(tell, REST_MS)
    }),
  ]

  // What the tab has, and whether the user has typed since.
  let told = options.body
  let isPending = false
  let isHistoryNew = false
  let isGone = false
  let restTimer: ReturnType<typeof setTimeout> | undefined

  const view = new EditorView({
    parent,
    state:
      restored(undoCache.getCodeHistory()) ?? EditorState.create({ doc: options.body, extensions }),
  })
  onHistory(historyDepth(view.state))
  if (!hasHistory()) void takePersistedHistory()
  const stopFlushing = undoCache.onFlush(keepHistory)
  const leaveContextMenu = registerCodeSurface(view, () => openSearchPanel(view))

  function restored(saved: CodeHistoryState | undefined): EditorState | null {
    // Of another text it would undo into nonsense.
    if (saved?.doc !== told) return null
    try {
      return EditorState.fromJSON(saved, { extensions }, { history: historyField })
    } catch (error) {
      console.warn('An undo history could not be read:', error)
      return null
    }
  }

  async function takePersistedHistory(): Promise<void> {
    const saved = await undoCache.loadPersisted()
    if (isGone || isPending || hasHistory() || saved?.kind !== 'code') return
    const selection = view.state.selection.toJSON()
    const state = restored({ ...saved.state, selection })
    if (!state) return
    const scroll = view.scrollSnapshot()
    const configured = settings.get(view.state) ?? []
    view.setState(state)
    view.dispatch({ effects: [scroll, settings.reconfigure(configured)] })
    onHistory(historyDepth(view.state))
  }

  function hasHistory(): boolean {
    const { canUndo, canRedo } = historyDepth(view.state)
    return canUndo || canRedo
  }

  function keepHistory(): void {
    if (!isHistoryNew) return
    isHistoryNew = false
    undoCache.setCodeHistory(view.state.toJSON({ history: historyField }))
  }

  function readBody(): string {
    if (isPending) {
      isPending = false
      told = view.state.sliceDoc()
    }
    return told
  }

  function tell(): void {
    clearTimeout(restTimer)
    onBody(readBody())
  }

  return {
    readBody,
    countLines: () => view.state.doc.lines,
    showBody(body) {
      // What the user types now is newer than any text from outside.
      if (body === told || isPending) return
      told = body
      const changes = changedRange(view.state.doc.toString(), view.state.toText(body).toString())
      if (!changes) return
      view.dispatch({
        changes,
        annotations: [fromOutside.of(true), Transaction.addToHistory.of(false)],
      })
    },
    configure({ editable, phrases }) {
      const next = [
        EditorState.readOnly.of(!editable),
        EditorView.editable.of(editable),
        EditorState.phrases.of(phrases),
      ]
      view.dispatch({ effects: settings.reconfigure(next) })
    },
    undo: () => void undo(view),
    redo: () => void redo(view),
    toggleSearch() {
      if (searchPanelOpen(view.state)) closeSearchPanel(view)
      else openSearchPanel(view)
    },
    revealText(text) {
      openSearchPanel(view)
      view.dispatch({
        selection: { anchor: 0 },
        effects: setSearchQuery.of(new SearchQuery({ search: text, literal: true })),
      })
      findNext(view)
    },
    focus: () => view.focus(),
    destroy() {
      // Nothing waits here when a tab is left: its text was asked for before.
      if (isPending) tell()
      isGone = true
      clearTimeout(restTimer)
      keepHistory()
      stopFlushing()
      leaveContextMenu()
      view.destroy()
    },
  }
}

const fromOutside = Annotation.define<boolean>()

function historyDepth(state: EditorState) {
  return { canUndo: undoDepth(state) > 0, canRedo: redoDepth(state) > 0 }
}

function hasEndlessLine(text: string): boolean {
  if (text.length <= WRAP_MAX_LINE_CHARS) return false
  let start = 0
  for (let end = text.indexOf('\n'); end >= 0; end = text.indexOf('\n', start)) {
    if (end - start > WRAP_MAX_LINE_CHARS) return true
    start = end + 1
  }
  return text.length - start > WRAP_MAX_LINE_CHARS
}
