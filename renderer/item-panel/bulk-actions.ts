/*
 * Completes, moves, labels, archives and deletes the items chosen on the board or elsewhere.
 * Nearly all of it runs through `change`, which first stores pending edits, then does the work and
 * turns an error into a message and `false`. An action either offers a way back in its message or
 * calls `passUndo` first, so that the undo key does not reach past it to something older. Deleting
 * several items goes its own way, as some may fail while others succeed.
 */
import { ARCHIVED_STATUS } from '../../shared/board/columns'
import { sortBoardItems } from '../../shared/board/order-keys'
import type { MessageKey } from '../../shared/messages'
import type { Item, Label } from '../../shared/records'
import {
  buildAddLabelPatches,
  buildPriorityPatch,
  buildRemoveLabelPatches,
  itemOperations,
  tellOfSeries,
  useItemsStore,
} from '../items'
import { flushBeforeItemChange, useAppStore, workspacePorts } from '../shell'
import {
  invoke,
  localizeIpcError,
  passUndo,
  type ToastAction,
  translateCached as t,
  undoBy,
  useToastStore,
} from '../ui'
import { flushItemEdits } from './item-edits'
import { type BulkLabelState, taskCount } from './task-texts'

// Changes of several items at once. Each tells its own outcome, and answers whether it came off.

const DELETE_UNDO_MS = 8_000

// In another column they stand as they did, one below the other.
const inOrder = sortBoardItems<Item>

/**
 * Each resolves to true or false, so a caller can tell a failure without catching anything.
 */
export const bulkActions = {
  complete: (items: readonly Item[]) =>
    change('bulk.completeFailed', async () => {
      // The items as they are afterwards are kept for the way back, which needs both states.
      const completed = await itemOperations.completeItemsBulk(idsOf(inOrder(items)))
      tellWithWayBack('bulk.completed', items, completed)
    }),

  // Without a word, as below: the cards are seen moving.
  finish: (item: Item) =>
    change('bulk.completeFailed', async () => {
      // No way back is offered here. Without this call the undo key would take back an older
      // change while this one stayed.
      passUndo()
      await itemOperations.completeItem(item.id)
      tellOfSeries([item])
    }),

  move: (items: readonly Item[], status: string) =>
    change('item.moveFailed', async () => {
      passUndo()
      // Sorted first, as the chosen items may come in any order and should not be shuffled in the
      // new column.
      const updates = inOrder(items).map(({ id }) => ({ id, patch: { status } }))
      await itemOperations.updateItemsBulk(updates)
      tellOfSeries(items)
    }),

  setPriority: (items: readonly Item[], priority: string) =>
    change('bulk.priorityFailed', async () => {
      passUndo()
      const patch = buildPriorityPatch(priority)
      await itemOperations.updateItemsBulk(items.map(({ id }) => ({ id, patch })))
      tell('bulk.priorityUpdated', { tasks: taskCount(items.length, 'genitive') })
    }),

  // Taken from all when all have it, else given to those that lack it.
  toggleLabel: (items: readonly Item[], label: Label, state: BulkLabelState) =>
    change('bulk.labelsFailed', async () => {
      passUndo()
      const isRemoved = state === 'all'
      const patches = isRemoved
        ? buildRemoveLabelPatches(items, label.name)
        : buildAddLabelPatches(items, label)
      // The labels from which the patches were worked out go along with each update; an item
      // without labels began with an empty list.
      const began = new Map(items.map(item => [item.id, { labels: item.labels ?? [] }]))
      await itemOperations.updateItemsBulk(
        patches.map(({ id, labels }) => ({ id, patch: { labels }, began: began.get(id) })),
      )
      // The number is that of the chosen items, including those that already had the label.
      tell(isRemoved ? 'bulk.labelRemoved' : 'bulk.labelAdded', {
        label: label.name,
        tasks: taskCount(items.length, 'genitive'),
      })
    }),

  archive: (items: readonly Item[]) =>
    change('bulk.archiveFailed', async () => {
      const patch = { status: ARCHIVED_STATUS }
      const archived = await itemOperations.updateItemsBulk(items.map(({ id }) => ({ id, patch })))
      tellWithWayBack('bulk.archived', items, archived)
    }),

  delete: deleteItems,
}

const SUBTLE = { variant: 'subtle' } as const
const { push } = useToastStore.getState()

function tell(key: MessageKey, params: Record<string, string>, action?: ToastAction): void {
  // A message with a button stays for eight seconds, to leave time to press it; one without is
  // only a quiet note.
  const options = action ? { durationMs: DELETE_UNDO_MS, actions: [action] } : SUBTLE
  push(t(key, params), 'info', options)
}

// After a slip nobody knows any more which of the cards there came from where.
function tellWithWayBack(key: MessageKey, before: readonly Item[], after: readonly Item[]): void {
  // A single item of a series has had its message by now, and a second is not added. With several,
  // the count and the way back still follow.
  if (tellOfSeries(before) && before.length === 1) return
  const undo = undoBy(() => void bringBack(before, after))
  tell(key, { tasks: taskCount(before.length) }, undo)
}

/**
 * The order matters: edits not yet stored go first, or the work would run on older data. If
 * storing them fails, `run` is not started. Since errors end here, `bringBack` can be called
 * without waiting for it.
 */
async function change(failure: MessageKey, run: () => Promise<void>): Promise<boolean> {
  try {
    await flushItemEdits()
    await flushBeforeItemChange()
    await run()
    return true
  } catch (error) {
    push(localizeIpcError(error, t(failure)), 'error')
    return false
  }
}

// Each to where it stood before.
function bringBack(items: readonly Item[], moved: readonly Item[]): Promise<boolean> {
  return change('item.undoMoveFailed', async () => {
    // Pairs the old place of each item with its state after the change. An item missing from
    // `moved` was not changed and is skipped: of three chosen with two returned, two are taken
    // back. A rank is passed on only if there was one.
    const steps = items.flatMap(({ id, status, board_rank }) => {
      const after = moved.find(item => item.id === id)
      const before = { status, ...(board_rank != null && { board_rank }) }
      return after ? [{ before, after }] : []
    })
    await itemOperations.takeBackMany(steps)
  })
}

async function deleteItems(items: readonly Item[]): Promise<boolean> {
  // All open tabs are saved before anything is deleted. If one cannot be, nothing is deleted, not
  // even the items that were saved.
  const saved = await Promise.all(items.map(({ id }) => workspacePorts.saveTab(id)))
  const unsaved = items.filter((_, index) => !saved[index])
  if (unsaved.length > 0) {
    push(unsavedText(items, unsaved), 'error')
    return false
  }
  const [first] = items
  if (items.length === 1 && first) {
    return change('bulk.deleteFailed', async () => {
      await itemOperations.deleteItem(first.id, first)
      // Only after the deletion, so that a failure leaves the item open.
      leave(first.id)
    })
  }
  // Each deletion stands by itself. If one of five fails, four disappear from the page, the
  // message offers those four back, and an error and `false` follow.
  const results = await Promise.allSettled(items.map(({ id }) => invoke('items:delete', { id })))
  const deleted = items.filter((_, index) => results[index]?.status === 'fulfilled')
  for (const { id } of deleted) {
    useItemsStore.getState().removeLocal(id)
    leave(id)
  }
  if (deleted.length > 0) {
    // The backend gives an id for taking back each deletion; a result without one cannot be
    // restored from here.
    const undoIds = results.flatMap(result =>
      result.status === 'fulfilled' && result.value.undoId ? [result.value.undoId] : [],
    )
    const undo = undoBy(() => void restore(undoIds))
    tell('bulk.deleted', { tasks: taskCount(deleted.length) }, undo)
  }
  if (deleted.length === items.length) return true
  push(t('bulk.deleteFailed'), 'error')
  return false
}

// What shows an item that is gone closes.
function leave(id: string): void {
  // An item selected meanwhile stays open: only the one that is gone is closed.
  const { selectedItemId, closeItem } = useAppStore.getState()
  if (selectedItemId === id) closeItem()
  workspacePorts.closeTab(id)
}

async function restore(undoIds: readonly string[]): Promise<void> {
  // A failed request becomes null, so the others still return. With three ids and one failure, two
  // items reappear and the warning speaks of one.
  const answers = await Promise.all(
    undoIds.map(undoId => invoke('items:restore-deleted', { undoId }).catch(() => null)),
  )
  for (const item of answers) if (item) useItemsStore.getState().updateLocal(item)
  const lost = answers.filter(item => !item).length
  if (lost > 0) push(t('bulk.restoreFailed', { tasks: taskCount(lost, 'accusative') }), 'warn')
}

function unsavedText(items: readonly Item[], unsaved: readonly Item[]): string {
  if (items.length > 1) {
    return t('bulk.deleteBlockedUnsaved', { tasks: taskCount(unsaved.length, 'genitive') })
  }
  // Completes the message key for a single item. A diagram is asked for first, so it is called one
  // even when it is on the board.
  const kind = items[0]?.type === 'diagram' ? 'Diagram' : items[0]?.on_board ? 'Task' : 'Page'
  return t(`item.deleteBlockedUnsaved${kind}`)
}

function idsOf(items: readonly Item[]): string[] {
  return items.map(({ id }) => id)
}
