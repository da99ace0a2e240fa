import type { Node } from 'prosemirror-model'
import { AttrStep, type Step } from 'prosemirror-transform'
import type { NoteHistoryEntry, NoteHistoryState } from '../../workspace'
import { normalizeDocumentInvariants } from '../core/document-rules'

// The undo history of a page. Old states, out of an earlier session, are texts
// (`snaps`); from the baseline on it knows the steps of every change (`groups`), and what
// was undone before the page was opened are texts again (`redoSnaps`). The states are
// numbered through, `position` is the one that is shown:
//
//   snaps[0..S-1] | baseline = S | groups: S+1..S+G | redoSnaps: S+G+1..

const NOTE_STEP_HISTORY_MAX_DEPTH = 50

export type HistorySelection = {
  anchor: number
  head: number
}

type Snapshot = NoteHistoryEntry

export interface NoteStepGroup {
  steps: readonly Step[]
  // For each step its inverse, in the same order.
  inverted: readonly Step[]
  selectionBefore: HistorySelection | null
  selectionAfter: HistorySelection | null
  // Later changes with the same key join the group.
  key: string | null
}

export interface NoteHistoryChange extends NoteStepGroup {
  docBefore: Node
}

// How to turn what is shown into the wanted state.
export type NoteHistoryApplication = { selection: HistorySelection | null } & (
  | { kind: 'steps'; steps: readonly Step[] }
  | { kind: 'doc'; doc: Node }
  | { kind: 'html'; html: string }
)

export interface NoteHistoryLog {
  snaps: readonly Snapshot[]
  baselineDoc: Node
  baselineSelection: HistorySelection | null
  groups: readonly NoteStepGroup[]
  redoSnaps: readonly Snapshot[]
  position: number
}

interface Options {
  serializeDoc(doc: Node): string
  // Null: not readable.
  parseHtml(html: string): Node | null
}

export type NoteStepHistory = ReturnType<typeof createNoteStepHistory>

// Logs are values: every change makes a new one.
export function createNoteStepHistory({ serializeDoc, parseHtml }: Options) {
  let log: NoteHistoryLog | null = null

  function reset(doc: Node, selection: HistorySelection | null = null): NoteHistoryLog {
    log = {
      snaps: [],
      baselineDoc: doc,
      baselineSelection: selection,
      groups: [],
      redoSnaps: [],
      position: 0,
    }
    return log
  }

  function push(change: NoteHistoryChange): void {
    const cut = withoutRedo(log ?? reset(change.docBefore), change, serializeDoc)
    const { steps, inverted, selectionBefore, selectionAfter, key } = change
    const last = cut.groups.at(-1)
    if (last && key !== null && last.key === key) {
      log = { ...cut, groups: [...cut.groups.slice(0, -1), joined(last, change)] }
      return
    }
    const group = { steps, inverted, selectionBefore, selectionAfter, key }
    const groups = [...cut.groups, group]
    log = withinDepth({ ...cut, groups, position: cut.snaps.length + groups.length })
  }

  function move(dir: -1 | 1): NoteHistoryApplication | null {
    if (!log || (dir < 0 ? log.position === 0 : log.position === topOf(log))) return null
    const from = log.position
    log = { ...log, position: from + dir }
    return application(log, from)
  }

  return {
    reset(doc: Node, selection: HistorySelection | null = null): void {
      reset(doc, selection)
    },
    record(change: NoteHistoryChange): void {
      log ??= reset(change.docBefore)
      if (change.steps.length > 0) push(change)
    },
    // Puts a change that nobody made by hand into the newest undo step.
    amend(change: NoteHistoryChange): void {
      if (change.steps.length === 0) return
      const count = log ? log.position - log.snaps.length : -1
      const isNewest = log?.position === (log && topOf(log)) && log?.redoSnaps.length === 0
      // Attributes move no positions: what was undone can still be redone behind them.
      const hasAttributes = change.steps.every(step => step instanceof AttrStep)
      const isText = log !== null && (count < 0 || count > log.groups.length)
      // Whole texts take the place of all that is there.
      if (isText && hasAttributes) return
      if (!log || isText || !(isNewest || hasAttributes)) {
        push({ ...change, key: null })
        return
      }
      const { groups } = log
      const last = groups[count - 1]
      if (last) log = { ...log, groups: groups.with(count - 1, joined(last, change)) }
      else log = { ...log, baselineDoc: applyGroup(log.baselineDoc, change) }
    },
    // What a plugin added to an undo or redo. The steps that lead on don't know it: they take it
    // back first.
    takeIn(change: NoteHistoryChange): void {
      const count = log ? log.position - log.snaps.length : -1
      // Whole texts take the place of all that is there.
      if (!log || count < 0 || count > log.groups.length) return
      const [last, next] = [log.groups[count - 1], log.groups[count]]
      const groups = [...log.groups]
      if (last) groups[count - 1] = joined(last, change)
      if (next) {
        const steps = [...change.inverted.toReversed(), ...next.steps]
        const inverted = [...change.steps.toReversed(), ...next.inverted]
        groups[count] = { ...next, steps, inverted }
      }
      const baselineDoc = last ? log.baselineDoc : applyGroup(log.baselineDoc, change)
      log = { ...log, baselineDoc, groups }
    },
    undo: () => move(-1),
    redo: () => move(1),
    canUndo: () => log !== null && log.position > 0,
    canRedo: () => log !== null && log.position < topOf(log),
    docAtCurrent: () => log && currentDoc(log),
    exportLog: (): NoteHistoryLog | null => log,
    importLog(exported: NoteHistoryLog): void {
      // Typing is counted anew: it must not join an old group by its number.
      const groups = exported.groups.map(group => ({ ...group, key: null }))
      const position = clamp(exported.position, 0, topOf(exported))
      log = { ...exported, groups, position }
    },
    restoreFromState(state: NoteHistoryState, html: string, doc: Node): boolean {
      const stack = Array.isArray(state.stack) ? state.stack.filter(Boolean) : []
      if (stack.length === 0 || !Number.isInteger(state.pointer)) return false
      const pointer = clamp(state.pointer, 0, stack.length - 1)
      const index = indexOfCurrent(stack, pointer, html, doc, parseHtml)
      if (index === null) return false
      const shown = stack[index]
      const snaps = withoutRepeats(stack.slice(0, index).reverse(), shown).reverse()
      log = {
        snaps,
        baselineDoc: doc,
        baselineSelection: shown?.selection ?? null,
        groups: [],
        redoSnaps: withoutRepeats(stack.slice(index + 1), shown),
        position: snaps.length,
      }
      return true
    },
    // The history as texts, as many around the current state as `limit` letters hold.
    materialize(
      html: string,
      selection: HistorySelection | null,
      limit: number,
    ): NoteHistoryState | null {
      if (!log) return null
      try {
        return materialized(log, { html, selection }, limit, serializeDoc)
      } catch {
        return null
      }
    },
  }
}

// A blank typed last, or an empty line at the end, makes a step of its own, but isn't stored: as
// texts both states are one, and a key that led from one to the other would do nothing.
function withoutRepeats(snaps: readonly Snapshot[], shown: Snapshot | undefined): Snapshot[] {
  return snaps.filter(({ html }, at) => html !== (at > 0 ? snaps[at - 1] : shown)?.html)
}

// The page that is shown. Null where the steps don't lead there.
export function currentDoc({ snaps, baselineDoc, groups, position }: NoteHistoryLog): Node | null {
  const count = position - snaps.length
  if (count < 0 || count > groups.length) return null
  try {
    return groups.slice(0, count).reduce(applyGroup, withInvariants(baselineDoc))
  } catch {
    return null
  }
}

function applyStepsToDoc(doc: Node, steps: readonly Step[]): Node {
  return steps.reduce((current, step) => {
    const { doc: next, failed } = step.apply(current)
    if (!next) throw new Error(failed ?? 'шаг истории не применился')
    return next
  }, doc)
}

function withInvariants(doc: Node): Node {
  return normalizeDocumentInvariants(doc, doc.type.schema) ?? doc
}

function applyGroup(doc: Node, { steps }: Pick<NoteStepGroup, 'steps'>): Node {
  return withInvariants(applyStepsToDoc(withInvariants(doc), steps))
}

function topOf({ snaps, groups, redoSnaps }: NoteHistoryLog): number {
  return snaps.length + groups.length + redoSnaps.length
}

function clamp(value: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, value))
}

// A code block tells its whole text with every key: of such a row of steps only the
// newest text and the one before the first are kept.
function joined(group: NoteStepGroup, change: NoteHistoryChange): NoteStepGroup {
  const steps = [...group.steps]
  const inverted = [...group.inverted]
  change.steps.forEach((step, at) => {
    const last = steps.at(-1)
    const isSameValue =
      step instanceof AttrStep &&
      last instanceof AttrStep &&
      step.pos === last.pos &&
      step.attr === last.attr
    const inverse = change.inverted[at]
    if (isSameValue) steps[steps.length - 1] = step
    else if (inverse) {
      steps.push(step)
      inverted.push(inverse)
    }
  })
  return { ...group, steps, inverted, selectionAfter: change.selectionAfter }
}

// What was undone is gone once something new is written.
function withoutRedo(
  log: NoteHistoryLog,
  { docBefore, selectionBefore }: NoteHistoryChange,
  serializeDoc: Options['serializeDoc'],
): NoteHistoryLog {
  const { snaps, groups, redoSnaps, position } = log
  if (position === topOf(log) && redoSnaps.length === 0) return log
  const count = position - snaps.length
  if (count > 0 && count <= groups.length) {
    return { ...log, groups: groups.slice(0, count), redoSnaps: [] }
  }
  const older =
    count <= 0
      ? snaps.slice(0, position)
      : [
          ...snaps,
          {
            html: serializeDoc(withInvariants(log.baselineDoc)),
            selection: log.baselineSelection,
          },
          ...redoSnaps.slice(0, count - groups.length - 1),
        ]
  return {
    snaps: older,
    baselineDoc: docBefore,
    baselineSelection: selectionBefore,
    groups: [],
    redoSnaps: [],
    position: older.length,
  }
}

function withinDepth(log: NoteHistoryLog): NoteHistoryLog {
  let { snaps, groups, baselineDoc, baselineSelection, position } = log
  while (snaps.length + groups.length > NOTE_STEP_HISTORY_MAX_DEPTH) {
    const oldest = groups[0]
    if (snaps.length > 0) {
      snaps = snaps.slice(1)
    } else if (oldest) {
      baselineDoc = applyGroup(baselineDoc, oldest)
      baselineSelection = oldest.selectionAfter
      groups = groups.slice(1)
    }
    position -= 1
  }
  return { ...log, snaps, groups, baselineDoc, baselineSelection, position }
}

// The step from state `from` to the neighbour that `log` already stands on.
function application(log: NoteHistoryLog, from: number): NoteHistoryApplication | null {
  const { snaps, groups, position, baselineSelection } = log
  const base = snaps.length
  const isUndo = position < from
  const group = groups[Math.min(from, position) - base]
  if (group && Math.min(from, position) >= base) {
    if (!isUndo) return { kind: 'steps', steps: group.steps, selection: group.selectionAfter }
    const before =
      group.selectionBefore ??
      (position === base ? baselineSelection : groups[position - base - 1]?.selectionAfter)
    return { kind: 'steps', steps: group.inverted.toReversed(), selection: before ?? null }
  }
  if (position === base) return { kind: 'doc', doc: log.baselineDoc, selection: baselineSelection }
  const snap = snaps[position] ?? log.redoSnaps[position - base - groups.length - 1]
  return snap ? { kind: 'html', ...snap } : null
}

function indexOfCurrent(
  stack: readonly NoteHistoryEntry[],
  pointer: number,
  html: string,
  doc: Node,
  parseHtml: Options['parseHtml'],
): number | null {
  const newestFirst = stack.map((_, index) => index).reverse()
  const order = [pointer, ...newestFirst.filter(index => index !== pointer)]
  const byText = order.find(index => stack[index]?.html === html)
  return byText ?? order.find(index => parseHtml(stack[index]?.html ?? '')?.eq(doc)) ?? null
}

function materialized(
  log: NoteHistoryLog,
  current: Snapshot,
  limit: number,
  serializeDoc: Options['serializeDoc'],
): NoteHistoryState {
  const { snaps, groups, redoSnaps, position } = log
  const base = snaps.length
  const docs = [withInvariants(log.baselineDoc)]
  const docAt = (count: number): Node => {
    for (let known = docs.length; known <= count; known++) {
      const [before, group] = [docs[known - 1], groups[known - 1]]
      if (before && group) docs.push(applyGroup(before, group))
    }
    return docs[count] ?? log.baselineDoc
  }
  const entryAt = (state: number): Snapshot | undefined => {
    if (state < base) return snaps[state]
    if (state === position) return current
    const count = state - base
    if (count > groups.length) return redoSnaps[count - groups.length - 1]
    const selection = count === 0 ? log.baselineSelection : groups[count - 1]?.selectionAfter
    return { html: serializeDoc(docAt(count)), selection: selection ?? null }
  }
  const sizeOf = ({ html, selection }: Snapshot) => JSON.stringify({ html, selection }).length

  const shown = entryAt(position) ?? current
  let left = limit - sizeOf(shown)
  const neighbours = (dir: -1 | 1): Snapshot[] => {
    const taken: Snapshot[] = []
    for (let state = position + dir; state >= 0 && state <= topOf(log); state += dir) {
      const entry = entryAt(state)
      if (!entry || sizeOf(entry) > left) break
      left -= sizeOf(entry)
      taken.push(entry)
    }
    return taken
  }
  const older = neighbours(-1).reverse()
  return { stack: [...older, shown, ...neighbours(1)], pointer: older.length }
}
