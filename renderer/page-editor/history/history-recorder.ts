import type { EditorState, Selection, Transaction } from 'prosemirror-state'
import { CellSelection } from 'prosemirror-tables'
import { AttrStep, type Step } from 'prosemirror-transform'
import { passUndo } from '../../ui'
import {
  ADDED_SIGNS_TR,
  ANCHOR_ASSIGN_TR,
  COLOR_GESTURE_TR,
  FILE_BOUND_TR,
  FILES_TR,
  NOTE_CODE_LOOKS_TR,
  NOTE_CODE_RUN_TR,
  NOTE_HISTORY_APPLY_TR,
  NOTE_HISTORY_IRREVERSIBLE_TR,
  PASTE_ROOM_TR,
  PENDING_IMAGE_TR,
  PICTURE_TAKEN_OVER_TR,
  UNSTORED_TR,
} from '../core/transaction-metas'
import type { HistorySelection } from './history-log'
import type { NoteStepHistory } from './step-history'
import { PROGRAMMATIC, type TypingInput, type TypingStepTracker } from './typing-steps'

// Attributes that an undo leaves to each block that it leaves.
const LASTING_METAS = [ANCHOR_ASSIGN_TR, PICTURE_TAKEN_OVER_TR, FILE_BOUND_TR]
// Changes that nobody wants to undo by themselves.
const BACKGROUND_METAS = [PENDING_IMAGE_TR, NOTE_CODE_LOOKS_TR, UNSTORED_TR, ADDED_SIGNS_TR]

// Of cells the places before the first and the last: no text begins there.
export function selectionOf(selection: Selection): HistorySelection {
  if (selection instanceof CellSelection) {
    return { anchor: selection.$anchorCell.pos, head: selection.$headCell.pos }
  }
  return { anchor: selection.anchor, head: selection.head }
}

export interface RecordedBatch {
  // The one that was dispatched; plugins add to it.
  root: Transaction
  transactions: readonly Transaction[]
  before: EditorState
  after: EditorState
  input: TypingInput
}

export interface NoteHistoryRecorder {
  record(batch: RecordedBatch): void
  reset(): void
}

// Tells the history what changed, and to which undo step it belongs.
export function createNoteHistoryRecorder(
  engine: NoteStepHistory,
  tracker: TypingStepTracker,
): NoteHistoryRecorder {
  let lastGesture: string | null = null
  let lastSelection: HistorySelection | null = null
  let lastRun: object | null = null
  // Of the step that a paste belongs to.
  let pasteKey: string | null = null

  function restart(state: EditorState) {
    engine.reset(state.doc, selectionOf(state.selection))
  }

  return {
    record({ root, transactions, before, after, input }) {
      const selectionBefore = selectionOf(before.selection)
      const selectionAfter = selectionOf(after.selection)
      const isApplied = Boolean(root.getMeta(NOTE_HISTORY_APPLY_TR))
      const isIrreversible = Boolean(root.getMeta(NOTE_HISTORY_IRREVERSIBLE_TR))
      const changed = transactions.filter(tr => tr.docChanged && !(isApplied && tr === root))
      const steps = changed.flatMap(tr => tr.steps)
      const inverted = changed.flatMap(tr =>
        tr.steps.map((step, at) => step.invert(tr.docs[at] ?? tr.before)),
      )
      const change = { steps, inverted, selectionBefore, selectionAfter, docBefore: before.doc }
      if (isApplied || isIrreversible) {
        if (isIrreversible) restart(after)
        else if (steps.length > 0) engine.takeIn({ ...change, key: null })
        tracker.next(PROGRAMMATIC)
        lastSelection = selectionAfter
        return
      }
      if (changed.length === 0) return
      const hasMoved =
        lastSelection?.anchor !== selectionBefore.anchor ||
        lastSelection.head !== selectionBefore.head
      if (hasMoved) tracker.next(PROGRAMMATIC)
      lastSelection = selectionAfter

      if (LASTING_METAS.some(meta => root.getMeta(meta))) {
        const count = root.steps.length
        for (const step of root.steps) engine.mark(step)
        const added = { steps: steps.slice(count), inverted: inverted.slice(count) }
        engine.amend({ ...change, ...added, key: null })
        return
      }
      // Whoever looks into a fold can still redo what was undone.
      const isLook = engine.canRedo() && steps.every(isFolding)
      if (isLook || BACKGROUND_METAS.some(meta => root.getMeta(meta))) {
        engine.amend({ ...change, key: null })
        return
      }
      // The newest thing done is this step.
      passUndo()
      // The caret in a block of code is none of the page's.
      const run = root.getMeta(NOTE_CODE_RUN_TR) ?? null
      if (run !== lastRun) tracker.next(PROGRAMMATIC)
      lastRun = run
      const gesture = root.getMeta(FILES_TR) ?? root.getMeta(COLOR_GESTURE_TR) ?? null
      if (gesture !== null && gesture !== lastGesture) tracker.next(PROGRAMMATIC)
      lastGesture = gesture
      const typed = typedForRule(root, before)
      if (typed) {
        const plain = { ...typed, selectionBefore, docBefore: before.doc }
        engine.record({ ...plain, key: `typing:${tracker.next(input)}` })
        tracker.next(PROGRAMMATIC)
        engine.record({
          steps: [...typed.inverted, ...steps],
          inverted: [...typed.steps, ...inverted],
          selectionBefore: typed.selectionAfter,
          selectionAfter,
          docBefore: typed.docAfter,
          key: null,
        })
        return
      }
      const own = gesture === null ? `typing:${tracker.next(input)}` : `gesture:${gesture}`
      const key = pasteKey ?? own
      pasteKey = root.getMeta(PASTE_ROOM_TR) ? key : null
      engine.record({ ...change, key })
    },
    reset() {
      lastGesture = null
      lastSelection = null
      pasteKey = null
    },
  }
}

function isFolding(step: Step): boolean {
  return step instanceof AttrStep && step.attr === 'collapsed'
}

// Signs that turned into something as they were typed: undo first gives them back as they were.
function typedForRule(root: Transaction, before: EditorState) {
  // So the library marks its plugin, for whoever undoes a rule.
  const rules = before.plugins.find(({ spec }) => spec.isInputRules)
  const typed: { from: number; to: number; text: string } | undefined = rules && root.getMeta(rules)
  if (!typed?.text) return null
  const { steps, docs, doc, selection } = before.tr.insertText(typed.text, typed.from, typed.to)
  return {
    steps,
    inverted: steps.map((step, at) => step.invert(docs[at] ?? before.doc)),
    selectionAfter: selectionOf(selection),
    docAfter: doc,
  }
}
