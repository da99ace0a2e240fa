/*
 * Decides which actions an item menu offers, from one ordered table. Each action first says by the
 * facts whether it applies; then its omissions can take it off a given surface.
 * buildItemActionMenu puts what is left into groups and translates it, while itemClusterActions
 * reads the same table for card buttons without looking at omissions. The label helpers at the end
 * build new lists and patches and leave their input as it was.
 */
import type { MessageKey } from '../../shared/messages'
import { dedupLabels } from '../../shared/projects/label-palette'
import type { Item, Label } from '../../shared/records'
import type { Translate } from '../../shared/translate'
import { type ContextMenuEntry, joinMenuGroups } from '../ui'

// What can be done with an item, for every menu that acts on one. A surface says what holds
// for its items and has a handler for each action that can appear on it; which ones do, in
// which order and under which name, is decided here.

export type ItemActionSurface =
  // The menu of an open page.
  | 'docActions'
  // Cards, rows of the task list, and the tasks beside the calendar.
  | 'boardMenu'
  // Events of the calendar.
  | 'calendarMenu'

/**
 * For a selection most facts go unread, since the actions test for a single item first; canArchive
 * is the one that still counts there.
 */
export interface ItemActionFacts {
  selectionCount: number
  onBoard: boolean
  canOpenFullscreen: boolean
  canMoveToTree: boolean
  canMoveToBoard: boolean
  canArchive: boolean
  // Of a single item. False for a selection.
  done: boolean
  recurring: boolean
  hasSchedule: boolean
  canDuplicate: boolean
  // Moving to the board from this surface takes the date away.
  moveToBoardClearsDate: boolean
}

/**
 * The union type is derived from this list, so a new action has to be added here before the table
 * can use its id.
 */
const ITEM_ACTION_IDS = [
  'open',
  'open-fullscreen',
  'complete',
  'to-board',
  'return-to-tree',
  'due-today',
  'due-tomorrow',
  'due-next-week',
  'due-clear',
  'unschedule-series',
  'duplicate',
  'move-to-tree',
  'copy-link',
  'archive',
  'delete',
] as const
export type ItemActionId = (typeof ITEM_ACTION_IDS)[number]

/**
 * The order of groups in a menu. Within a group, rows keep the order of ITEM_ACTIONS.
 */
const GROUP_ORDER = ['open', 'schedule', 'structure', 'danger'] as const

interface Omission {
  surface: ItemActionSurface
  // Absent: always.
  when?: (facts: ItemActionFacts) => boolean
  /**
   * Tells the maintainer why; the choice of actions depends on surface and when alone.
   */
  reason: string
}

export interface ItemAction {
  id: ItemActionId
  group: (typeof GROUP_ORDER)[number]
  /**
   * A function of the facts, because the same action is worded differently for a series, a
   * selection or a move that clears the date.
   */
  label(facts: ItemActionFacts): MessageKey
  // What doesn't apply isn't shown.
  applicable(facts: ItemActionFacts): boolean
  omit?: readonly Omission[]
  // The action is also a button on the card itself.
  cluster?: { icon: string }
  danger?: true
}

const isSingle = (facts: ItemActionFacts) => !isGroupSelection(facts)
/**
 * A selection is never worded as a series, even if recurring is set.
 */
const isSingleSeries = (facts: ItemActionFacts) => isSingle(facts) && facts.recurring
const always = (key: MessageKey) => () => key
const ofSeries = (series: MessageKey, other: MessageKey) => (facts: ItemActionFacts) =>
  isSingleSeries(facts) ? series : other

const OPEN_ALREADY = 'the page is open already'
const HAS_PROPERTIES = 'the page shows its date among the task properties beside it'

// Never for a series: moving one occurrence and moving all of them are different things.
function quickDate(id: ItemActionId, label: MessageKey): ItemAction {
  return {
    id,
    group: 'schedule',
    label: always(label),
    // The due-clear action replaces this test with its own and has to repeat the exclusion of
    // series.
    applicable: facts => isSingle(facts) && !facts.recurring,
    omit: [{ surface: 'docActions', reason: HAS_PROPERTIES }],
  }
}

const ITEM_ACTIONS: readonly ItemAction[] = [
  {
    id: 'open',
    group: 'open',
    label: always('itemAction.open'),
    applicable: isSingle,
    omit: [{ surface: 'docActions', reason: OPEN_ALREADY }],
  },
  {
    id: 'open-fullscreen',
    group: 'open',
    label: always('itemAction.openFullscreen'),
    applicable: facts => isSingle(facts) && facts.canOpenFullscreen,
    omit: [{ surface: 'docActions', reason: OPEN_ALREADY }],
  },
  {
    id: 'complete',
    group: 'open',
    // The selection is tested first, so with three items the plural wording wins whatever
    // recurring says.
    label: facts =>
      isGroupSelection(facts)
        ? 'itemAction.completeMany'
        : ofSeries('itemAction.completeSeries', 'itemAction.complete')(facts),
    // A selection can be completed whatever its onBoard and done say; a single item has to be on
    // the board and undone.
    applicable: facts => isGroupSelection(facts) || canCompleteCalendarEvent(facts),
    cluster: { icon: 'circle-check' },
  },
  {
    id: 'to-board',
    group: 'open',
    label: facts =>
      facts.moveToBoardClearsDate ? 'itemAction.moveToBoardClearsDate' : 'location.moveToBoard',
    // Excludes return-to-tree by onBoard: an open page shows at most one of the two.
    applicable: facts => isSingle(facts) && !facts.onBoard && facts.canMoveToBoard,
    omit: [{ surface: 'boardMenu', reason: 'all that it shows is on the board' }],
  },
  {
    id: 'return-to-tree',
    group: 'open',
    label: always('location.returnToTree'),
    applicable: facts => isSingle(facts) && facts.onBoard,
    omit: [
      { surface: 'boardMenu', reason: 'move-to-tree asks for the place' },
      { surface: 'calendarMenu', reason: 'move-to-tree asks for the place' },
    ],
  },
  quickDate('due-today', 'scheduleSlot.today'),
  quickDate('due-tomorrow', 'scheduleSlot.tomorrow'),
  quickDate('due-next-week', 'scheduleSlot.nextWeek'),
  {
    ...quickDate('due-clear', 'scheduleSlot.clear'),
    // Has to stand after the spread to replace the test from quickDate. It adds that there must be
    // a date to clear.
    applicable: facts => isSingle(facts) && facts.hasSchedule && !facts.recurring,
  },
  {
    id: 'unschedule-series',
    group: 'schedule',
    label: always('itemAction.unscheduleSeries'),
    // The counterpart of due-clear for series: one needs recurring, the other its absence, so they
    // never appear together.
    applicable: facts => isSingleSeries(facts) && facts.hasSchedule,
    omit: [
      { surface: 'boardMenu', reason: 'the board leaves the dates of a series alone' },
      { surface: 'docActions', reason: HAS_PROPERTIES },
    ],
  },
  {
    id: 'duplicate',
    group: 'structure',
    label: always('itemAction.duplicate'),
    applicable: facts => isSingle(facts) && facts.canDuplicate,
    omit: [
      {
        surface: 'calendarMenu',
        // Only series lose the row in the calendar; a single event there keeps it if canDuplicate
        // holds.
        when: facts => facts.recurring,
        reason: 'the copy would land on the first day of the series, not on the one clicked',
      },
    ],
  },
  {
    id: 'move-to-tree',
    group: 'structure',
    label: always('itemAction.moveToTree'),
    applicable: facts => isSingle(facts) && facts.canMoveToTree,
    omit: [{ surface: 'docActions', reason: 'return-to-tree and to-board do it there' }],
  },
  {
    id: 'copy-link',
    group: 'structure',
    label: always('itemAction.copyLink'),
    applicable: isSingle,
    omit: [{ surface: 'docActions', reason: 'the page has a button for it' }],
  },
  {
    id: 'archive',
    group: 'structure',
    label: ofSeries('itemAction.archiveSeries', 'itemAction.archive'),
    // Not limited to single items, so a selection can be archived too.
    applicable: facts => facts.canArchive,
  },
  {
    id: 'delete',
    group: 'danger',
    label: ofSeries('itemAction.deleteSeries', 'itemAction.delete'),
    applicable: () => true,
    danger: true,
  },
]

/**
 * A count of 0 is treated like 1, as a single item.
 */
function isGroupSelection({ selectionCount }: ItemActionFacts): boolean {
  return selectionCount > 1
}

/**
 * Narrows a plain string, such as the id of a clicked row, to a known action. The cast only widens
 * the tuple so that includes accepts any string.
 */
export function isItemActionId(id: string): id is ItemActionId {
  return (ITEM_ACTION_IDS as readonly string[]).includes(id)
}

function itemActionsFor(surface: ItemActionSurface, facts: ItemActionFacts): ItemAction[] {
  return ITEM_ACTIONS.filter(
    action => action.applicable(facts) && !omissionFor(action, surface, facts),
  )
}

function omissionFor(
  { omit = [] }: ItemAction,
  surface: ItemActionSurface,
  facts: ItemActionFacts,
): Omission | undefined {
  // An omission without a condition holds for its whole surface. One whose condition fails doesn't
  // end the search, so a later entry for that surface can still match.
  return omit.find(omission => omission.surface === surface && (omission.when?.(facts) ?? true))
}

export function buildItemActionMenu(
  surface: ItemActionSurface,
  facts: ItemActionFacts,
  t: Translate,
): ContextMenuEntry[] {
  const actions = itemActionsFor(surface, facts)
  // The danger key is left out entirely unless set, rather than passed as undefined.
  const rowOf = ({ id, label, danger }: ItemAction): ContextMenuEntry => ({
    id,
    label: t(label(facts)),
    ...(danger && { danger }),
  })
  // Every group is passed on, also an empty one: for selected cards the schedule group is an empty
  // array.
  return joinMenuGroups(
    GROUP_ORDER.map(group => actions.filter(action => action.group === group).map(rowOf)),
  )
}

// The buttons on a card.
export function itemClusterActions(facts: ItemActionFacts): ItemAction[] {
  // No surface is known here, so an omit entry on an action with a cluster would have no effect on
  // the buttons.
  return ITEM_ACTIONS.filter(action => action.cluster && action.applicable(facts))
}

/**
 * Shared by the menu row and the shift-click, so that both allow completion in the same cases.
 */
function canCompleteCalendarEvent(facts: Pick<ItemActionFacts, 'onBoard' | 'done'>): boolean {
  return facts.onBoard && !facts.done
}

// What a click on an event does while keys are held.
export function resolveCalendarClickAction(
  { shiftKey, deleteHeld }: { shiftKey: boolean; deleteHeld: boolean },
  facts: Pick<ItemActionFacts, 'onBoard' | 'done'>,
): 'delete' | 'complete' | 'open' {
  // Delete wins over shift when both are held. Shift on an event that is done or off the board
  // falls through to opening it.
  if (deleteHeld) return 'delete'
  return shiftKey && canCompleteCalendarEvent(facts) ? 'complete' : 'open'
}

// Changes of many items at once. Labels are told apart by name, whatever its case.

type Labelled = Pick<Item, 'id' | 'labels'>

export function addLabelToItem(labels: readonly Label[] | undefined, label: Label): Label[] {
  const own = [...(labels ?? [])]
  // If the name is there in any case, the present label stays with its own spelling and colour,
  // and existing duplicates aren't merged.
  return own.some(isNamed(label.name)) ? own : dedupLabels([...own, label])
}

export function removeLabelFromItem(
  labels: readonly Label[] | undefined,
  labelName: string,
): Label[] {
  const isWanted = isNamed(labelName)
  // Takes out every label that matches, not just the first.
  return (labels ?? []).filter(label => !isWanted(label))
}

export function buildAddLabelPatches(items: readonly Labelled[], label: Label) {
  // Each item gets a patch, also one whose labels stay the same.
  return items.map(({ id, labels }) => ({ id, labels: addLabelToItem(labels, label) }))
}

export function buildRemoveLabelPatches(items: readonly Labelled[], labelName: string) {
  return items.map(({ id, labels }) => ({ id, labels: removeLabelFromItem(labels, labelName) }))
}

export function buildPriorityPatch(priority: Item['priority']): Pick<Item, 'priority'> {
  return { priority }
}

function isNamed(name: string): (label: Label) => boolean {
  // Lowered once for the whole list. Only case is ignored: surrounding spaces still make names
  // differ.
  const wanted = name.toLowerCase()
  return label => label.name.toLowerCase() === wanted
}
