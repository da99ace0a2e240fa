/*
 * Lets something dragged in the calendar be dropped onto a project or folder of the tree.
 * beginTreeDrag starts listening, each pointer move looks up the tree zone beneath, marks it and
 * sets the hint, and finishTreeDrag moves the item. The drag is held in module variables, so there
 * is one at a time. stopTreeDrag cleans up after it, but leaves isCancelled for whoever handles
 * the drop afterwards.
 */
import { hasSchedule } from '../../../shared/schedule/schedule'
import { ATTR_DROP_ZONE, classifyCrossSurfaceZone, type Point } from '../../dnd'
import {
  buildMoveTargetLabelMap,
  currentPlaces,
  itemById,
  itemTargetKey,
  moveToTree,
  useItemsStore,
} from '../../items'
import { translateCached as t } from '../../ui'
import { setCalendarDrag } from './calendar-drag'

// Events and the tasks beside the grid are dragged by the grid's own library, which knows nothing
// of the tree. This follows the pointer along with it.

export interface TreeDragItem {
  itemId: string
  onBoard: boolean
  recurring: boolean
}

interface TreeTarget {
  projectId: string
  folderId: string | null
  label: string
  element: Element
}

const DRAG_ATTR = 'data-calendar-drag'
const TARGET_ATTR = 'data-calendar-drop-target'
const OWNER_CLASS = 'calendar-drop-owner'

let dragged: TreeDragItem | null = null
/**
 * Taken once, as the drag begins. It also decides what counts as a target: a tree zone without a
 * label here is none.
 */
let labels: ReadonlyMap<string, string> = new Map()
let owner: TreeTarget | null = null
let listening: AbortController | null = null
// Escape can't stop the library's drag. What comes of it is undone instead.
let isCancelled = false

export function beginTreeDrag(item: TreeDragItem, { endsByItself = false } = {}): void {
  // Clears what an unfinished drag left behind. It has to run before `dragged` is set, as it
  // empties that too.
  stopTreeDrag()
  isCancelled = false
  dragged = item
  labels = buildMoveTargetLabelMap(currentPlaces())
  listening = new AbortController()
  // One signal for all listeners of the drag, so a single abort removes them together.
  const { signal } = listening
  document.addEventListener('pointermove', follow, { signal })
  document.addEventListener(
    'keydown',
    event => {
      // Heard while capturing, so an element further in that stops the key can't keep it from
      // getting here.
      if (event.key !== 'Escape') return
      isCancelled = true
      stopTreeDrag()
    },
    { signal, capture: true },
  )
  // For a drag that nobody else finishes: the release of the pointer does it here, and the result
  // is not needed.
  if (endsByItself) {
    document.addEventListener('pointerup', event => finishTreeDrag(pointOf(event)), { signal })
    document.addEventListener('pointercancel', stopTreeDrag, { signal })
  }
}

// True: the drop belongs to the tree, or to nobody. The grid must not take it.
export function finishTreeDrag(point: Point): boolean {
  const item = dragged
  // Looked up from the point of the drop, not taken from the last move, and before stopTreeDrag
  // empties `dragged`.
  const target = item && targetAt(point)
  stopTreeDrag()
  // Escape has already emptied `dragged`, so there is no target by now. Without this check first,
  // the answer would be false and the grid would take the drop.
  if (isCancelled) return true
  if (!target) return false
  // A repeating task isn't moved, but the answer is still true: the grid must not take it either.
  if (!item.recurring) {
    void moveToTree({
      itemId: item.itemId,
      projectId: target.projectId,
      folderId: target.folderId,
      clearSchedule: isScheduled(item),
      // The task may repeat by now.
      requireNoRecurrence: true,
    })
  }
  return true
}

/**
 * Asking uses the answer up: a second call gives false.
 */
export function takeCancelledDrag(): boolean {
  const wasCancelled = isCancelled
  isCancelled = false
  return wasCancelled
}

export function stopTreeDrag(): void {
  listening?.abort()
  listening = null
  dragged = null
  show(null)
  document.body.removeAttribute(DRAG_ATTR)
  for (const zone of document.querySelectorAll(`[${TARGET_ATTR}]`))
    zone.removeAttribute(TARGET_ATTR)
}

function follow(event: PointerEvent): void {
  markTargets()
  const target = targetAt(pointOf(event))
  // Every lookup makes a new object, so the elements are compared. Moves within one zone then
  // change nothing.
  if (target?.element !== owner?.element) show(target)
}

function show(target: TreeTarget | null): void {
  owner?.element.classList.remove(OWNER_CLASS)
  owner = target
  target?.element.classList.add(OWNER_CLASS)
  setCalendarDrag({ hint: target && dragged && hintFor(dragged, target) })
}

// Runs once in a drag, with its first move: a press alone shows nothing.
function markTargets(): void {
  // The attribute on the body is also the flag that the zones are marked; stopTreeDrag removes it
  // for the next drag.
  if (document.body.hasAttribute(DRAG_ATTR)) return
  document.body.setAttribute(DRAG_ATTR, '')
  for (const zone of document.querySelectorAll(`[${ATTR_DROP_ZONE}]`)) {
    if (targetOf(zone)) zone.setAttribute(TARGET_ATTR, '')
  }
}

function targetAt({ x, y }: Point): TreeTarget | null {
  return targetOf(document.elementFromPoint(x, y))
}

function targetOf(element: Element | null): TreeTarget | null {
  const zoneEl = element?.closest(`[${ATTR_DROP_ZONE}]`)
  const zone = zoneEl && classifyCrossSurfaceZone(zoneEl.getAttribute(ATTR_DROP_ZONE) ?? '', [])
  if (zone?.kind !== 'tree') return null
  const { projectId, folderId } = zone
  // Archived projects have none.
  const label = labels.get(itemTargetKey(projectId, folderId))
  return label === undefined ? null : { projectId, folderId, label, element: zoneEl! }
}

function hintFor(item: TreeDragItem, { label }: TreeTarget): string {
  if (item.recurring) return t('calendar.treeDropRecurring')
  const notes = [
    item.onBoard && t('calendar.treeDropLeavesBoard'),
    isScheduled(item) && t('calendar.treeDropClearsDate'),
  ].filter(Boolean)
  const place = t('calendar.treeDropTo', { where: label })
  return notes.length > 0 ? `${place} · ${notes.join(', ')}` : place
}

function isScheduled({ itemId }: TreeDragItem): boolean {
  const item = itemById(useItemsStore.getState().items, itemId)
  // An item that isn't in the store counts as scheduled, so the move is asked to clear its date.
  return item === undefined || hasSchedule(item)
}

function pointOf({ clientX, clientY }: PointerEvent): Point {
  return { x: clientX, y: clientY }
}
