import type { Node } from 'prosemirror-model'
import { AttrStep, type Step } from 'prosemirror-transform'
import type { NoteHistoryEntry, NoteHistoryState } from '../../workspace'
import {
  applyGroup,
  currentDoc,
  type HistorySelection,
  type NoteHistoryLog,
  type NoteStepGroup,
  withInvariants,
} from './history-log'
import { logOfStored, readAll, withNewer, withOlder } from './stored-states'

const NOTE_STEP_HISTORY_MAX_DEPTH = 50

export interface NoteHistoryChange extends NoteStepGroup {
  docBefore: Node
}

// How to turn what is shown into the wanted state.
export type NoteHistoryApplication = { selection: HistorySelection | null } & (
  | { kind: 'steps'; steps: readonly Step[] }
  | { kind: 'doc'; doc: Node }
  // Others have changed the same place since.
  | { kind: 'nothing' }
)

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
    const nothing = { older: [], groups: [], newer: [] }
    log = { ...nothing, baselineDoc: doc, baselineSelection: selection, position: 0 }
    return log
  }

  function push(change: NoteHistoryChange): void {
    // What was undone is gone once something new is written.
    const known = { ...(log ?? reset(change.docBefore)), newer: [] }
    const done = known.groups.slice(0, known.position)
    const { steps, inverted, selectionBefore, selectionAfter, key } = change
    const last = done.at(-1)
    if (last && key !== null && last.key === key) {
      log = { ...known, groups: [...done.slice(0, -1), joined(last, change)] }
      return
    }
    const groups = [...done, { steps, inverted, selectionBefore, selectionAfter, key }]
    log = withinDepth({ ...known, groups, position: groups.length })
  }

  function move(dir: -1 | 1): NoteHistoryApplication | null {
    if (!log) return null
    if (dir < 0 && log.position === 0) log = withOlder(log, parseHtml)
    if (dir > 0 && log.position === log.groups.length) log = withNewer(log, parseHtml)
    const at = dir < 0 ? log.position - 1 : log.position
    const group = log.groups[at]
    if (!group) return null
    if (group.steps.length === 0) {
      log = { ...log, groups: log.groups.toSpliced(at, 1), position: at }
      return { kind: 'nothing', selection: null }
    }
    log = { ...log, position: log.position + dir }
    return application(log, dir)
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
      const isNewest = log?.position === log?.groups.length && !log?.newer.length
      // Attributes move no positions: what was undone can still be redone behind them.
      const hasAttributes = change.steps.every(step => step instanceof AttrStep)
      if (!log || !(isNewest || hasAttributes)) {
        push({ ...change, key: null })
        return
      }
      const { groups } = log
      const at = lastDone(log)
      const last = groups[at]
      if (last) log = { ...log, groups: groups.with(at, joined(last, change)) }
      else log = { ...log, baselineDoc: applyGroup(log.baselineDoc, change) }
    },
    // What is no step, like the id of a block that somebody has linked to: each state that has the block
    // has it.
    mark(step: Step): void {
      if (log && step instanceof AttrStep) log = marked(readAll(log, parseHtml), step)
    },
    // What a plugin added to an undo or redo. The steps that lead on don't know it: they take it
    // back first.
    takeIn(change: NoteHistoryChange): void {
      if (!log) return
      const { position } = log
      const groups = [...log.groups]
      const at = lastDone(log)
      const nextAt = groups.findIndex(({ steps }, place) => place >= position && steps.length > 0)
      const [last, next] = [groups[at], groups[nextAt]]
      if (last) groups[at] = joined(last, change)
      if (next) {
        const steps = [...change.inverted.toReversed(), ...next.steps]
        const inverted = [...change.steps.toReversed(), ...next.inverted]
        groups[nextAt] = { ...next, steps, inverted }
      }
      const baselineDoc = last ? log.baselineDoc : applyGroup(log.baselineDoc, change)
      log = { ...log, baselineDoc, groups }
    },
    undo: () => move(-1),
    redo: () => move(1),
    canUndo: () => log !== null && log.position + log.older.length > 0,
    canRedo: () => log !== null && log.position < log.groups.length + log.newer.length,
    docAtCurrent: () => log && currentDoc(log),
    exportLog: (): NoteHistoryLog | null => log,
    // With a step for each state.
    readLog: (): NoteHistoryLog | null => log && readAll(log, parseHtml),
    importLog(exported: NoteHistoryLog): void {
      // Typing is counted anew: it must not join an old group by its number.
      const groups = exported.groups.map(group => ({ ...group, key: null }))
      log = { ...exported, groups }
    },
    restoreFromState(state: NoteHistoryState, html: string, doc: Node): boolean {
      const stored = logOfStored(state, html, doc, parseHtml)
      log = stored ?? log
      return stored !== null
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

// Steps without anything lead nowhere: what belongs to the newest one doesn't go into them.
function lastDone({ groups, position }: NoteHistoryLog): number {
  return groups.findLastIndex(({ steps }, at) => at < position && steps.length > 0)
}

// A code block tells its whole text with every key: of such a row of steps only the
// newest text and the one before the first are kept. Letters typed one after another become one
// step: of a long page each step costs a copy, many times over when others have changed it.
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
    const lastInverse = inverted.at(-1)
    const [typed, untyped] = [last?.merge(step), lastInverse && inverse?.merge(lastInverse)]
    if (isSameValue) steps[steps.length - 1] = step
    else if (typed && untyped) {
      steps[steps.length - 1] = typed
      inverted[inverted.length - 1] = untyped
    } else if (inverse) {
      steps.push(step)
      inverted.push(inverse)
    }
  })
  return { ...group, steps, inverted, selectionAfter: change.selectionAfter }
}

function marked(log: NoteHistoryLog, { pos, attr, value }: AttrStep): NoteHistoryLog {
  let place = pos
  for (const [at, group] of [...log.groups.slice(0, log.position).entries()].reverse()) {
    const former = placeBefore(group, place, attr)
    if (former === null) {
      const steps = [...group.steps, new AttrStep(place, attr, value)]
      const inverted = [...group.inverted, new AttrStep(place, attr, null)]
      return { ...log, groups: log.groups.with(at, { ...group, steps, inverted }) }
    }
    place = former
  }
  const steps = [new AttrStep(place, attr, value)]
  return { ...log, baselineDoc: applyGroup(log.baselineDoc, { steps }) }
}

// Null: the group has made the block that stands there, or given it another value.
function placeBefore(group: NoteStepGroup, place: number, attr: string): number | null {
  let former = place
  for (const [at, step] of [...group.steps.entries()].reverse()) {
    const found = group.inverted[at]?.getMap().mapResult(former)
    const isSet = step instanceof AttrStep && step.pos === former && step.attr === attr
    if (!found || found.deletedAfter || isSet) return null
    former = found.pos
  }
  return former
}

function withinDepth(log: NoteHistoryLog): NoteHistoryLog {
  let { groups, baselineDoc, baselineSelection, position } = log
  const room = Math.max(0, NOTE_STEP_HISTORY_MAX_DEPTH - groups.length)
  const older = room > 0 ? log.older.slice(-room) : []
  while (groups.length > NOTE_STEP_HISTORY_MAX_DEPTH) {
    const [oldest, ...others] = groups
    if (!oldest) break
    baselineDoc = applyGroup(baselineDoc, oldest)
    baselineSelection = oldest.selectionAfter
    groups = others
    position -= 1
  }
  return { ...log, older, groups, baselineDoc, baselineSelection, position }
}

// The step to the state that `log` already stands on.
function application(log: NoteHistoryLog, dir: -1 | 1): NoteHistoryApplication | null {
  const { groups, position, baselineSelection } = log
  const group = groups[dir < 0 ? position : position - 1]
  if (!group) return null
  if (dir > 0) return { kind: 'steps', steps: group.steps, selection: group.selectionAfter }
  const selection =
    group.selectionBefore ?? groups[position - 1]?.selectionAfter ?? baselineSelection
  return { kind: 'steps', steps: group.inverted.toReversed(), selection }
}

function materialized(
  log: NoteHistoryLog,
  current: NoteHistoryEntry,
  limit: number,
  serializeDoc: Options['serializeDoc'],
): NoteHistoryState {
  const { older, groups, newer, position } = log
  const docs = [withInvariants(log.baselineDoc)]
  const docAt = (count: number): Node => {
    for (let known = docs.length; known <= count; known++) {
      const [before, group] = [docs[known - 1], groups[known - 1]]
      if (before && group) docs.push(applyGroup(before, group))
    }
    return docs[count] ?? log.baselineDoc
  }
  // The texts stand before the first of these, and behind the last.
  const entryAt = (state: number): NoteHistoryEntry | undefined => {
    if (state === position) return current
    if (state < 0) return older.at(state)
    if (state > groups.length) return newer[state - groups.length - 1]
    const selection = state === 0 ? log.baselineSelection : groups[state - 1]?.selectionAfter
    return { html: serializeDoc(docAt(state)), selection: selection ?? null }
  }
  const sizeOf = ({ html, selection }: NoteHistoryEntry) =>
    JSON.stringify({ html, selection }).length

  let left = limit - sizeOf(current)
  const neighbours = (dir: -1 | 1): NoteHistoryEntry[] => {
    const taken: NoteHistoryEntry[] = []
    for (let state = position + dir; ; state += dir) {
      const entry = entryAt(state)
      if (!entry || sizeOf(entry) > left) break
      left -= sizeOf(entry)
      taken.push(entry)
    }
    return taken
  }
  const before = neighbours(-1).reverse()
  return { stack: [...before, current, ...neighbours(1)], pointer: before.length }
}
