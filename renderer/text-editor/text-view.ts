/*
 * Makes the editor of a text page and keeps the text on screen, the body known to the tab and the
 * undo history in step. Typing marks the text as pending and starts a timer; after a rest, or when
 * someone asks, it is read into `told`. A text from outside comes through `showBody`, which
 * refuses it while typing is pending and otherwise applies it as a marked change. A saved history
 * is first fitted to the present text, and steps that would bring back what already stands there
 * are cut off. The line break travels with the changes as an effect, so an undo restores it too.
 */
import {
  history,
  historyField,
  invertedEffects,
  isolateHistory,
  redo,
  redoDepth,
  undo,
  undoDepth,
} from '@codemirror/commands'
import {
  Annotation,
  type ChangeSet,
  type ChangeSpec,
  Compartment,
  EditorState,
  type Extension,
  type StateCommand,
  StateEffect,
  Text,
  Transaction,
} from '@codemirror/state'
import { EditorView } from '@codemirror/view'
import type { TextPageLanguage } from '../../shared/code/languages'
import { LARGE_CODE_BODY_CHARS } from '../../shared/limits'
import { textMark } from '../../shared/text/text-mark'
import { registerCodeSurface, translateCached } from '../ui'
import {
  type CodeHistoryState,
  type GivenText,
  placeBehind,
  type UndoCache,
  type WritingPlace,
} from '../workspace'
import type { CodeEditorHandle } from './editor/code-editor-handle'
import {
  createEditorState,
  forgetHistory,
  serializeCodeEditorState,
} from './editor/code-editor-state'
import { reconfigureLanguage } from './editor/code-language'
import {
  type CodeEditorStats,
  collectStats,
  computeHeavy,
  statsFromView,
} from './editor/editor-stats'
import { endWalkAt } from './editor/end-walk'
import { applyStoredFolds, serializeCodeFolds } from './editor/folding'
import { buildWrapCompartment } from './editor/line-wrap'
import { linesOf } from './editor/lines'
import {
  captureSearchState,
  openSearchAtFirstMatch,
  openSearchWithSelection,
  restoreSearchState,
} from './editor/open-search'
import { toggleSearchPanel } from './editor/search-panel'
import { type TextPageOptions, textPageExtension, textPageTools } from './page/page-features'
import { handleOfView } from './page/view-handle'
import { rememberView } from './page/view-memory'
import type { OnLintStatus } from './structure/lint'
import { applyLogFilter, logFilterField } from './structure/log-filter'
import { changedRanges, hasWindowsLineBreaks } from './text-change'
import { WrittenText } from './written-text'

// The editor of a text page, without React.

export interface TextViewOptions {
  body: string
  language: TextPageLanguage
  undoCache: UndoCache
  // At each key press: cheap.
  onEdit(): void
  // When the user rests.
  onBody(body: string): void
  /**
   * Called while the view is still being made, and later just when one of the two flags changes.
   */
  onHistory(depth: { canUndo: boolean; canRedo: boolean }): void
  /**
   * The first call comes before `createTextView` returns, so the receiver cannot count on having
   * the view yet.
   */
  onStatsChange(stats: CodeEditorStats): void
  onLintStatus?: OnLintStatus | undefined
  extensions?: Extension | undefined
  // Absent: the text is no page of its own.
  page?: TextPageOptions | undefined
}

export interface TextView {
  handle: CodeEditorHandle
  readBody(): string
  countHeavy(): void
  // A text from outside. One that the user has accepted can be undone.
  showBody(body: string, as?: GivenText | null): void
  configure(options: { editable: boolean; language: TextPageLanguage }): void
  undo(): void
  redo(): void
  toggleSearch(): void
  revealText(text: string): void
  focus(place?: WritingPlace): void
  textBeforeCaret(): string
  setCaretBehind(text: string): void
  destroy(): void
}

/**
 * Each edit starts the wait anew, so a run of key presses leads to one `onBody`, 250 ms after the
 * last.
 */
const REST_MS = 250

export function createTextView(parent: HTMLElement, options: TextViewOptions): TextView {
  const { undoCache, onEdit, onBody, onHistory, onStatsChange, onLintStatus, page } = options
  // The compartments belong to the view and not to one state, so a state that is built later for a
  // restored history can still be reconfigured through them.
  const editing = new Compartment()
  const languageCompartment = new Compartment()
  const wrap = new Compartment()
  const lineEnds = new Compartment()
  // Judged once, by the text the page opens with; for a long one the costly counts are put off.
  const isLarge = options.body.length > LARGE_CODE_BODY_CHARS
  const initialHeavy = isLarge ? null : computeHeavy(options.body)
  let { language } = options
  const getLanguage = () => language

  // Used for the first state and again when a history is taken over. `handle` goes in as a
  // function, because it is made from a view that does not exist yet at the first call.
  const stateOf = (doc: string, kept?: CodeHistoryState) =>
    createEditorState(doc, language, {
      languageCompartment,
      onStatsChange,
      ...(onLintStatus && { onLintStatus }),
      onDocChange({ startState, state, transactions, changes }) {
        written.note(changes)
        // Another line break alters the text at the end of each line, and `changes` says nothing
        // of that, so the noted text is begun anew.
        if (state.lineBreak !== startState.lineBreak) written.begin('')
        tellHistory(historyDepth(state))
        // Set before the return below, because a change from outside moves the steps of the
        // history too and has to be kept.
        isHistoryNew = true
        // One transaction without the mark is enough to count the whole update as typing.
        if (transactions.every(transaction => transaction.annotation(fromOutside))) return
        isPending = true
        onEdit()
        clearTimeout(restTimer)
        restTimer = setTimeout(tell, REST_MS)
      },
      readText: state => written.read(state),
      initialHeavy: doc === options.body ? initialHeavy : null,
      deferHeavy: isLarge,
      restoredJson: kept,
      extraExtensions: [
        lineEnds.of(lineEndsBy(kept?.lineBreak === '\r\n' ? kept.lineBreak : lineBreakOf(doc))),
        followLineBreak(lineEnds),
        editing.of([]),
        wrap.of(buildWrapCompartment(doc, wrap).extension),
        options.extensions ?? [],
        page ? textPageExtension(page, getLanguage, () => handle) : [],
      ],
    })

  // What the tab has, and whether the user has typed since.
  let told = options.body
  const written = new WrittenText(told)
  // Undefined at first, so that the first depth is reported even when there is nothing to undo or
  // redo.
  let toldDepth: ReturnType<typeof historyDepth> | undefined
  let isPending = false
  let isHistoryNew = false
  let isGone = false
  let restTimer: ReturnType<typeof setTimeout> | undefined

  endWalkAt(parent)
  const view = new EditorView({
    parent,
    state: stateOf(options.body, historyOf(options.body, undoCache.getCodeHistory())),
  })
  onStatsChange(statsFromView(view, initialHeavy))
  const handle = handleOfView(view, wrap, onStatsChange)
  tellHistory(historyDepth(view.state))
  const stopRemembering = page && rememberView(view, page.itemId)
  // The history in memory goes first; the stored one is asked for when that gave no step.
  if (!hasHistory()) void takePersistedHistory()
  const stopFlushing = undoCache.onFlush(keepHistory)
  const leaveContextMenu = registerCodeSurface(
    view,
    () => openSearchWithSelection(view),
    page && textPageTools(page, getLanguage, handle),
  )

  async function takePersistedHistory(): Promise<void> {
    const saved = await undoCache.loadPersisted()
    // Much may have happened during the wait. Typing that was already read is no longer pending,
    // but it shows as history, so both are checked. Null or a history of another kind ends here as
    // well.
    if (isGone || isPending || hasHistory() || saved?.kind !== 'code') return
    takeHistory(saved.state)
  }

  // A new state drops folds, search, log filter, scroll position and the editing flags, so all are
  // read before `setState` and put back after it. The state is built from `told`: call this with
  // nothing pending, or the latest typing is lost.
  function takeHistory(saved: CodeHistoryState | undefined): void {
    const kept = historyOf(told, saved)
    if (!kept) return
    const { selection } = view.state
    const scroll = view.scrollSnapshot()
    const folds = serializeCodeFolds(view.state)
    const search = captureSearchState(view)
    const logFilter = view.state.field(logFilterField, false)
    const hadFocus = view.hasFocus
    // A new state starts with this compartment empty, so without this a read-only page would
    // become editable.
    const configured = editing.get(view.state) ?? []
    // A redo leads back to where the caret was left.
    view.setState(stateOf(told, kept).update({ selection }).state)
    applyStoredFolds(view, folds)
    restoreSearchState(view, search)
    if (logFilter) applyLogFilter(view, logFilter)
    view.dispatch({ effects: [scroll, editing.reconfigure(configured)] })
    if (hadFocus) view.focus()
    tellHistory(historyDepth(view.state))
  }

  // Most letters change nothing here, and a render for each of them costs more than they do.
  function tellHistory(depth: ReturnType<typeof historyDepth>): void {
    // Against an undefined `toldDepth` the first comparison fails, and the depth is told.
    if (depth.canUndo === toldDepth?.canUndo && depth.canRedo === toldDepth.canRedo) return
    toldDepth = depth
    onHistory(depth)
  }

  function hasHistory(): boolean {
    const { canUndo, canRedo } = historyDepth(view.state)
    return canUndo || canRedo
  }

  function keepHistory(): void {
    // A flush without a change since the last one writes nothing.
    if (!isHistoryNew) return
    isHistoryNew = false
    // Put together from its lines once more, a long text would take long to read.
    undoCache.setCodeHistory({
      ...serializeCodeEditorState(view.state),
      doc: isPending ? written.read(view.state) : told,
      // What is left may be a single line, and an undo brings the others back.
      lineBreak: view.state.lineBreak,
    })
  }

  // The text is put together once after each run of edits, and later calls return the same string.
  // The timer goes on, so the tab still hears of the text through `onBody`.
  function readBody(): string {
    if (isPending) {
      isPending = false
      told = written.read(view.state)
    }
    return told
  }

  function tell(): void {
    clearTimeout(restTimer)
    onBody(readBody())
  }

  return {
    handle,
    readBody,
    countHeavy: () => onStatsChange(collectStats(view)),
    // The next undo step is looked at before the change is applied, since both must start from the
    // same document. A text that is 'restored' or 'returned' ends the history in any case, others
    // when that step would repeat what they brought; 'returned' then tries the history in the
    // cache.
    showBody(body, as = null) {
      // What the user types now is newer than any text from outside.
      if (body === told || isPending) return
      told = body
      // A text that differs in its line breaks alone changes no position in the document, so the
      // flag is not left to the change handler.
      isHistoryNew = true
      const changes = view.state.changes(changesTo(body, view.state))
      const step = nextStep(view.state, undo)
      const isOther = as === 'restored' || as === 'returned'
      const isOver = isOther || (step !== undefined && isThereAgain(step, changes))
      view.dispatch({
        changes,
        effects: withLineBreakOf(body),
        annotations: [
          fromOutside.of(true),
          as === 'accepted' ? isolateHistory.of('full') : Transaction.addToHistory.of(false),
        ],
      })
      // After the dispatch, because the change handler notes the same changes and may begin anew
      // with an empty text.
      written.begin(body)
      if (!isOver) return
      forgetHistory(view)
      tellHistory(historyDepth(view.state))
      if (as === 'returned') takeHistory(undoCache.getCodeHistory())
    },
    configure(next) {
      const { editable } = next
      const flags = [
        EditorState.readOnly.of(!editable),
        EditorView.editable.of(editable),
        EditorView.contentAttributes.of({ 'aria-label': translateCached('noteEditor.bodyAria') }),
      ]
      view.dispatch({ effects: editing.reconfigure(flags) })
      if (next.language === language) return
      // Set before the reconfiguration, as `getLanguage` reads this variable.
      language = next.language
      reconfigureLanguage(view, languageCompartment, language, onLintStatus)
    },
    undo: () => void undo(view),
    redo: () => void redo(view),
    toggleSearch: () => void toggleSearchPanel(view),
    revealText: text => void openSearchAtFirstMatch(view, text),
    focus(place) {
      const { doc, selection } = view.state
      // With 'end' the caret goes behind the last letter, with any other place a selection shrinks
      // to its head, and without one it stays as it is.
      if (place) {
        view.dispatch({ selection: { anchor: place === 'end' ? doc.length : selection.main.head } })
      }
      view.focus()
    },
    textBeforeCaret: () => view.state.sliceDoc(0, view.state.selection.main.head),
    // If nothing is lost, only the caret moves. Text that is put in has no outside mark, so it
    // reaches the tab like typing, though an undo does not take it away.
    setCaretBehind(text) {
      const { place, lost } = placeBehind(view.state.sliceDoc(), text)
      view.dispatch({
        changes: { from: place, insert: lost },
        selection: { anchor: place + lost.length },
        scrollIntoView: true,
        annotations: Transaction.addToHistory.of(false),
      })
    },
    destroy() {
      // Nothing waits here when a tab is left: its text was asked for before.
      if (isPending) tell()
      // Stops a stored history that arrives later from being put into a destroyed view.
      isGone = true
      clearTimeout(restTimer)
      // Has to come before the view is destroyed and while the cache is still the one to write to.
      keepHistory()
      stopRemembering?.()
      stopFlushing()
      leaveContextMenu()
      view.destroy()
    },
  }
}

/**
 * Tells a change by `showBody` from typing, so that it is not sent back to the tab as an edit.
 */
const fromOutside = Annotation.define<boolean>()

function changesTo(body: string, { doc }: EditorState): ChangeSpec[] {
  // Both sides are compared as plain lines, so other line breaks alone make no change. From 'a\nb'
  // to 'a\r\nb\r\nc' just the last line with its break is added.
  const changes = changedRanges(doc.toString(), linesOf(body).toString())
  return changes.map(change => ({ ...change, insert: linesOf(change.insert) }))
}

// Of another text it would undo into nonsense. What others have changed since it leaves alone.
function historyOf(body: string, saved: CodeHistoryState | undefined) {
  if (!saved) return undefined
  // One that was stored only names a long text.
  const isSame = saved.docMark ? saved.docMark === textMark(body) : saved.doc === body
  // The text is put in because a history with a mark may come without it.
  if (isSame) return { ...saved, doc: body }
  // A mark can tell that the text is another one but not what it was, so there is nothing to
  // compute a change from.
  return saved.docMark ? undefined : historyBehind(saved, body)
}

// With a text that the user has accepted while no editor showed the page, as a step of his own.
export function withAcceptedStep(
  saved: CodeHistoryState | undefined,
  before: string,
  after: string,
): CodeHistoryState {
  // The history is first brought to the text before the step; if that fails, the step begins a
  // history of its own.
  const kept = historyOf(before, saved)
  const config = { extensions: history() }
  const left = kept
    ? EditorState.fromJSON(kept, config, { history: historyField })
    : EditorState.create({ ...config, doc: before })
  const changes = changesTo(after, left)
  const { state } = left.update({ changes, annotations: isolateHistory.of('full') })
  // `after` is stored as it came, with its own line breaks, because `historyOf` later compares it
  // letter by letter.
  return { ...serializeCodeEditorState(state), doc: after }
}

/**
 * Reads the saved state, drops the steps that no longer fit, and applies the difference as a
 * change outside the history, which moves the remaining steps to their new places. A history that
 * cannot be read gives undefined, and the page goes on without it.
 */
function historyBehind(saved: CodeHistoryState, body: string): CodeHistoryState | undefined {
  try {
    const read = (kept: CodeHistoryState) =>
      EditorState.fromJSON(kept, { extensions: history() }, { history: historyField })
    const left = read(saved)
    const changes = left.changes(changesTo(body, left))
    // So `historyField` writes them, the newest last.
    const { done, undone } = saved.history as { done: unknown[]; undone: unknown[] }
    // The nearest steps are at the end: of two with one that fits, `slice(2 - 1)` keeps the newer.
    // Counting from the length also holds for none, where `slice(-0)` would keep them all.
    const kept = {
      done: done.slice(done.length - stepsBehind(left, undo, changes)),
      undone: undone.slice(undone.length - stepsBehind(left, redo, changes)),
    }
    const annotations = Transaction.addToHistory.of(false)
    const { state } = read({ ...saved, history: kept }).update({ changes, annotations })
    return { ...serializeCodeEditorState(state), doc: body }
  } catch (error) {
    console.warn('Не удалось восстановить undo-историю код-страницы:', error)
    return undefined
  }
}

// How many steps lead back, or forth, behind a change from outside: up to the first that would bring
// what stands there again by now.
function stepsBehind(left: EditorState, command: StateCommand, outside: ChangeSet): number {
  let [state, changes] = [left, outside]
  for (let count = 0; ; count++) {
    const step = nextStep(state, command)
    if (!step || isThereAgain(step, changes)) return count
    // The outside change is carried over the step, so that it fits the document in which the next
    // step begins.
    changes = changes.map(step.changes)
    state = step.state
  }
}

/**
 * Catches the transaction that the command would dispatch instead of applying it, so the state
 * stays as it is. Undefined means there is no step.
 */
function nextStep(state: EditorState, command: StateCommand): Transaction | undefined {
  const steps: Transaction[] = []
  command({ state, dispatch: step => steps.push(step) })
  return steps[0]
}

function isThereAgain({ changes, startState }: Transaction, outside: ChangeSet): boolean {
  // `outside` has to start from the same document as the step, or it cannot be applied.
  const now = outside.apply(startState.doc)
  let isThere = false
  changes.iterChanges((from, to, _from, _to, inserted) => {
    // A word that was written anew may hold the former one.
    if (!outside.touchesRange(from, to)) return
    const text = inserted.toString().trim()
    // The sides -1 and 1 take in what was inserted right at the edges. 'дома' found in 'домам'
    // counts, as 5 is less than 8; 'да' in 'когда' does not, as 5 is not less than 4. A step that
    // merely deletes never counts.
    const there = now.sliceString(outside.mapPos(from, -1), outside.mapPos(to, 1)).trim()
    // A letter or two can stand in any other words that came.
    isThere ||= text !== '' && there.includes(text) && there.length < 2 * text.length
  })
  return isThere
}

// The editor splits what comes in at these alone: other line breaks would stand inside of a line.
const windowsLineEnds: Extension = [
  EditorState.lineSeparator.of('\r\n'),
  EditorView.clipboardInputFilter.of(text => text.replace(/\r\n?|\n/g, '\r\n')),
  EditorState.transactionFilter.of(transaction => {
    // Commands may insert text with a bare line feed inside of a line. Each insertion is cut again
    // at such characters, and the transaction is replaced only if that gives more lines.
    const changes: ChangeSpec[] = []
    let isSplit = true
    transaction.changes.iterChanges((from, to, _start, _end, text) => {
      // As long as it was, or the selection would miss its place.
      const insert = Text.of(text.toString().split(/[\r\n]/))
      isSplit &&= insert.lines === text.lines
      changes.push({ from, to, insert })
    })
    // The transaction itself goes on, with all its annotations.
    if (isSplit) return transaction
    const { newSelection: selection, effects, scrollIntoView } = transaction
    // A plain description takes no annotation along by itself, so the user event is copied by
    // hand.
    const userEvent = transaction.annotation(Transaction.userEvent)
    return { changes, selection, effects, scrollIntoView, ...(userEvent && { userEvent }) }
  }),
]

/**
 * A text with mixed line breaks counts as one with `\n`.
 */
const lineBreakOf = (text: string) => (hasWindowsLineBreaks(text) ? '\r\n' : '\n')
/**
 * For `\n` nothing is set, since CodeMirror by default splits at each kind of break and joins with
 * `\n`.
 */
const lineEndsBy = (lineBreak: string) => (lineBreak === '\r\n' ? windowsLineEnds : [])

const lineBreakEffect = StateEffect.define<string>()

// A text that takes the place of another one keeps its line breaks, and so does that when it comes back.
export const withLineBreakOf = (text: string) => lineBreakEffect.of(lineBreakOf(text))

function followLineBreak(lineEnds: Compartment): Extension {
  // The extender switches the compartment in the same transaction that carries the effect, so text
  // and line break change together. For the undo the break from before is noted as the same kind
  // of effect, which passes through the extender again when the step is undone or redone.
  return [
    EditorState.transactionExtender.of(({ effects }) => {
      const given = effects.find(effect => effect.is(lineBreakEffect))
      return given ? { effects: lineEnds.reconfigure(lineEndsBy(given.value)) } : null
    }),
    invertedEffects.of(({ effects, startState }) =>
      effects.some(effect => effect.is(lineBreakEffect))
        ? [lineBreakEffect.of(startState.lineBreak)]
        : [],
    ),
  ]
}

function historyDepth(state: EditorState) {
  return { canUndo: undoDepth(state) > 0, canRedo: redoDepth(state) > 0 }
}
