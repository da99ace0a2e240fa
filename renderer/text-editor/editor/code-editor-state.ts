import {
  defaultKeymap,
  history,
  historyField,
  historyKeymap,
  insertTab,
  isolateHistory,
  redoSelection,
  undoSelection,
} from '@codemirror/commands'
import { foldKeymap } from '@codemirror/language'
import {
  search,
  searchKeymap,
  selectNextOccurrence,
  selectSelectionMatches,
} from '@codemirror/search'
import {
  Compartment,
  EditorState,
  type Extension,
  Prec,
  StateEffect,
  type Transaction,
} from '@codemirror/state'
import {
  type Command,
  EditorView,
  highlightActiveLineGutter,
  highlightSpecialChars,
  type KeyBinding,
  keymap,
  rectangularSelection,
  ViewPlugin,
  type ViewUpdate,
} from '@codemirror/view'
import { NOTE_CODE_BLOCK_ESCALATE_CHARS } from '../../../shared/limits'
import { isFocusReturning } from '../../ui'
import type { CodeHistoryState } from '../../workspace'
import type { OnLintStatus } from '../structure/lint'
import { countText } from '../structure/text-work'
import { caretRoom } from './caret-room'
import { noteCodeLanguageExtension, textPageLanguage } from './code-language'
import { selectionDrawing } from './drawn-selection'
import { type CodeEditorStats, type HeavyStats, statsFromView } from './editor-stats'
import {
  braceFoldService,
  codeFoldingWithPlaceholder,
  moveFoldedDown,
  moveFoldedUp,
  noteCodeFoldListener,
} from './folding'
import { hexSwatchExtension } from './hex-swatches'
import { indentGuides } from './indent-guides'
import { indentAsAbove, moveLinesIn, moveLinesOut } from './indentation'
import './library-faults'
import { lineGutter } from './line-gutter'
import { leaveSearch } from './open-search'
import { translatedPhrases } from './phrases'
import {
  codeSearchPanel,
  findNextMatch,
  findPreviousMatch,
  toggleReplaceRow,
  toggleSearchPanel,
} from './search-panel'
import { searchRoom } from './search-room'
import { codeColors, editorSurfaceTheme, noteCodeBlockTheme } from './themes'

// The states of the two code editors: that of a text page, and that of a block in a document.
// The compartments belong to the caller and live as long as its view. Wrapping is passed among
// `extraExtensions`, in a compartment filled by `buildWrapCompartment`.

interface SharedOptions {
  languageCompartment: Compartment
  extraExtensions?: Extension
}

export interface TextPageStateOptions extends SharedOptions {
  // After every edit. Writing out a long text takes a while: `state.sliceDoc()` can wait.
  onDocChange(update: ViewUpdate): void
  // Whoever keeps the text has a quicker way to it.
  readText?(state: EditorState): string
  onStatsChange(stats: CodeEditorStats): void
  onLintStatus?: OnLintStatus
  // Made by `serializeCodeEditorState` from the same text.
  restoredJson?: unknown
  // Of this text, when they are known.
  initialHeavy?: HeavyStats | null
  // Words and sizes are counted on request only (`collectStats`).
  deferHeavy?: boolean
  readOnly?: boolean
}

export function createEditorState(
  doc: string,
  language: string,
  options: TextPageStateOptions,
): EditorState {
  const { languageCompartment, onLintStatus, restoredJson } = options
  const { readOnly = false, extraExtensions = [] } = options
  const extensions = [
    sharedStart(),
    highlightActiveLineGutter(),
    findAndReplace(),
    keymap.of([...editingKeymap, ...searchKeymap, ...foldKeymap]),
    readOnly ? [] : insertSpacesKeymap,
    codeColors,
    editorSurfaceTheme,
    hexSwatchExtension(),
    languageCompartment.of(textPageLanguage(language, onLintStatus)),
    reportChanges(options),
    readOnly ? readOnlyExtensions : [],
    extraExtensions,
  ]
  if (typeof restoredJson === 'object' && restoredJson !== null) {
    try {
      const state = EditorState.fromJSON(restoredJson, { extensions }, { history: historyField })
      // It has the history's field beside them as well, where `forgetHistory` can't take it away.
      return state.update({ effects: StateEffect.reconfigure.of(extensions) }).state
    } catch (error) {
      console.warn('Не удалось восстановить undo-историю код-страницы:', error)
    }
  }
  return EditorState.create({ doc, extensions })
}

// The search of a whole page, with its panel over the text.
export function findAndReplace(): Extension {
  return [
    search({ top: true, createPanel: codeSearchPanel }),
    keymap.of([
      { key: 'Mod-f', run: toggleSearchPanel, preventDefault: true },
      { key: 'Mod-h', run: toggleReplaceRow, preventDefault: true },
      { key: 'F3', run: findNextMatch, shift: findPreviousMatch, preventDefault: true },
      { key: 'Mod-g', run: findNextMatch, shift: findPreviousMatch, preventDefault: true },
      // Else it would only give up what is selected, and the key that opens the search close it.
      { key: 'Escape', run: leaveSearch },
    ]),
    searchRoom,
  ]
}

export function serializeCodeEditorState(state: EditorState): CodeHistoryState {
  return state.toJSON({ history: historyField })
}

// All but what is typed is to be undone by itself.
export type CodeEditKind = 'typed' | 'erased' | 'command'

export interface CodeEdit {
  before: EditorState
  after: EditorState
  kind: CodeEditKind
}

export interface NoteCodeStateOptions extends SharedOptions {
  onDocChange(edit: CodeEdit): void
  // After each folding and unfolding.
  onFoldsChange?(folds: string): void
  // Answers whether the language has a formatter.
  formatBlock?(): boolean
  // "Select all" in a block that is wholly selected: answers whether the page takes over.
  onSelectAllEscalate?(): boolean
}

export function createNoteCodeState(
  doc: string,
  language: string,
  options: NoteCodeStateOptions,
): EditorState {
  const { languageCompartment, onDocChange, onFoldsChange } = options
  const { formatBlock, onSelectAllEscalate, extraExtensions = [] } = options
  const isLarge = doc.length > NOTE_CODE_BLOCK_ESCALATE_CHARS
  return EditorState.create({
    doc,
    extensions: [
      sharedStart(),
      occurrenceSelectKeymap,
      keymap.of([...editingKeymap, ...foldKeymap]),
      EditorView.domEventHandlers({
        keydown: event => isFormatKeyDown(event) && (formatBlock?.() ?? false),
      }),
      noteCodeSelectKeymap(onSelectAllEscalate),
      insertSpacesKeymap,
      isLarge ? [] : indentGuides(),
      EditorView.domEventObservers({
        mousedown: (_event, view) => {
          if (!view.hasFocus) view.focus()
        },
      }),
      codeColors,
      noteCodeBlockTheme,
      hexSwatchExtension(),
      languageCompartment.of(noteCodeLanguageExtension(language, { noLint: isLarge })),
      EditorView.updateListener.of(({ docChanged, startState, state, transactions }) => {
        if (docChanged) {
          onDocChange({ before: startState, after: state, kind: kindOf(transactions) })
        }
      }),
      noteCodeFoldListener(onFoldsChange),
      extraExtensions,
    ],
  })
}

function kindOf(transactions: readonly Transaction[]): CodeEditKind {
  if (transactions.some(tr => tr.annotation(isolateHistory))) return 'command'
  let isErased = false
  for (const tr of transactions) {
    // A word goes back as a whole, also when something gave way to its first letter. One that is being
    // composed is written anew with each key.
    if (tr.isUserEvent('input.type')) continue
    tr.changes.iterChangedRanges((from, to) => {
      isErased ||= to > from
    })
  }
  return isErased ? 'erased' : 'typed'
}

// Not by a keymap: on macOS Option+F types a letter of its own.
export function isFormatKeyDown(event: KeyboardEvent): boolean {
  const { shiftKey, altKey, ctrlKey, metaKey, code } = event
  return shiftKey && altKey && !ctrlKey && !metaKey && code === 'KeyF'
}

// All but the tab, which shows as white space.
const specialCharsWithoutTab =
  /[\0-\x08\x0a-\x1f\x7f-\x9f\xad\u061c\u200b-\u200f\u2028\u2029\ufeff\ufff9-\ufffc]/g

const undoHistory = new Compartment()

export function forgetHistory(view: EditorView): void {
  for (const extension of [[], history()]) {
    view.dispatch({ effects: undoHistory.reconfigure(extension) })
  }
}

const sharedStart = (): Extension => [
  translatedPhrases(),
  lineGutter,
  undoHistory.of(history()),
  EditorState.tabSize.of(2),
  indentAsAbove,
  EditorState.allowMultipleSelections.of(true),
  selectionDrawing(),
  rectangularSelection(),
  codeFoldingWithPlaceholder,
  braceFoldService,
  highlightSpecialChars({ specialChars: specialCharsWithoutTab }),
  caretRoom(),
  EditorView.domEventObservers({
    // The browser puts the caret before all text, and in a busy window the next letter comes
    // before the editor mends it.
    focus: (_event, view) => {
      if (isFocusReturning) view.focus()
    },
    // Nobody around the editor listens to its letters but React, which looks for who might.
    input: stopHere,
    textInput: stopHere,
    keypress: stopHere,
  }),
]

function stopHere(event: Event): void {
  event.stopPropagation()
}

const insertSpacesKeymap = keymap.of([
  {
    key: 'Tab',
    run: view => {
      const { state, dispatch } = view
      if (hasSelectedLines(state)) return moveLinesIn(view)
      dispatch(state.update(state.replaceSelection('  '), { userEvent: 'input' }))
      return true
    },
    shift: view => (hasSelectedLines(view.state) ? moveLinesOut : insertTab)(view),
  },
])

function hasSelectedLines({ doc, selection }: EditorState): boolean {
  return selection.ranges.some(({ from, to }) => doc.lineAt(from).to < to)
}

// The whole window uses these: the way back and forth, and how a split lies.
const WINDOW_KEYS = new Set(['Alt-ArrowLeft', 'Alt-ArrowRight', 'Shift-Mod-\\'])

// Meant to undo selections, they take back text when there is none left, and the key for
// underlined text is one of them.
const SELECTION_UNDO = new Set<Command | undefined>([undoSelection, redoSelection])

const editingKeymap: KeyBinding[] = [
  { key: 'Alt-ArrowUp', run: moveFoldedUp },
  { key: 'Alt-ArrowDown', run: moveFoldedDown },
  { key: 'Mod-]', run: moveLinesIn },
  { key: 'Mod-[', run: moveLinesOut },
  ...defaultKeymap.filter(({ key = '' }) => !WINDOW_KEYS.has(key)),
  ...historyKeymap.filter(({ run }) => !SELECTION_UNDO.has(run)),
  // The browser would show the source of the window.
  { key: 'Mod-u', run: () => true },
]

// The two that pages have from the search keymap.
const occurrenceSelectKeymap = keymap.of([
  { key: 'Mod-d', run: selectNextOccurrence, preventDefault: true },
  { key: 'Mod-Shift-l', run: selectSelectionMatches },
])

// The first press selects the block, the second hands over to the page.
function noteCodeSelectKeymap(onEscalate?: () => boolean): Extension {
  const run: KeyBinding['run'] = ({ state, dispatch }) => {
    const { doc, selection } = state
    const { from, to } = selection.main
    const isAll = selection.ranges.length === 1 && from === 0 && to === doc.length
    if (doc.length > 0 && isAll && onEscalate?.()) return true
    dispatch(state.update({ selection: { anchor: 0, head: doc.length }, userEvent: 'select' }))
    return true
  }
  return Prec.highest(
    keymap.of([
      { key: 'Ctrl-a', run },
      { key: 'Mod-a', run },
    ]),
  )
}

// Commands write by themselves whatever the flag says; what remains of the keymaps asks it.
const readOnlyExtensions: Extension = [
  EditorState.readOnly.of(true),
  EditorView.editable.of(false),
  // The keyboard still gets here, to scroll, to fold and to search.
  EditorView.contentAttributes.of({ tabindex: '0' }),
]

const HEAVY_STATS_DEBOUNCE_MS = 300

function reportChanges(options: TextPageStateOptions): Extension {
  const { onDocChange, onStatsChange, deferHeavy = false } = options
  const { readText = state => state.sliceDoc() } = options
  let heavy = options.initialHeavy ?? null

  const countWhenResting = ViewPlugin.define(view => {
    let isGone = false
    const count = () => {
      const { doc } = view.state
      countText(readText(view.state), found => {
        // Another count follows a change.
        if (isGone || view.state.doc !== doc) return
        heavy = found
        onStatsChange(statsFromView(view, heavy))
      })
    }
    const countSoon = () => setTimeout(count, HEAVY_STATS_DEBOUNCE_MS)
    let timer = heavy ? undefined : countSoon()
    return {
      update({ docChanged }) {
        if (!docChanged) return
        clearTimeout(timer)
        timer = countSoon()
      },
      destroy() {
        isGone = true
        clearTimeout(timer)
      },
    }
  })

  return [
    deferHeavy ? [] : countWhenResting,
    EditorView.updateListener.of(update => {
      const { docChanged, selectionSet, view } = update
      if (docChanged) {
        if (deferHeavy) heavy = null
        onDocChange(update)
      }
      if (docChanged || (selectionSet && !deferHeavy)) onStatsChange(statsFromView(view, heavy))
    }),
  ]
}
