import { create } from 'zustand'
import type { Item, ItemChange } from '../../shared/records'
import {
  boardLocationFeedback,
  captureBoardLocationSnapshot,
  itemById,
  itemOperations,
  tellOfSeries,
  useItemsStore,
} from '../items'
import {
  changeUnsaved,
  isUnsaved,
  nothingUnsaved,
  onlyFields,
  settleUnsaved,
  type Unsaved,
  useAppStore,
  withUnsaved,
} from '../shell'
import {
  isDisconnected,
  localizeIpcError,
  passUndo,
  translateCached as t,
  useToastStore,
} from '../ui'

// What was changed in an item's properties stands here until it is stored, and is shown and
// changed on as if it were: nothing waits for an answer, and no answer undoes what was typed
// meanwhile. The writes of an item go out one at a time, each with the newest values.

type ItemEdit = Unsaved<ItemChange>

// Others can change them at the same time, entry by entry.
const LISTS = ['labels', 'checklist'] as const

interface ItemEdits {
  edits: Readonly<Record<string, ItemEdit>>
}

const useItemEdits = create<ItemEdits>(() => ({ edits: {} }))

const writing = new Map<string, Promise<void>>()

// What failed is tried again after these pauses, then with the next change, once a lost connection
// is back, and before the end.
const RETRY_DELAYS_MS = [2000, 5000, 15_000]
const retries = new Map<string, ReturnType<typeof setTimeout>>()

// `isOffered`: a message offers the way back, or this is it.
export function editItem(id: string, change: ItemChange, isOffered = false): void {
  if (!isOffered) passUndo()
  const { edits } = useItemEdits.getState()
  const stored = itemById(useItemsStore.getState().items, id) ?? {}
  const edit = changeUnsaved<ItemChange>(edits[id] ?? nothingUnsaved, stored, change)
  useItemEdits.setState({ edits: { ...edits, [id]: edit } })
  void write(id)
}

// The item with what isn't stored yet.
export function useEditedItem<Row extends Pick<Item, 'id'>>(item: Row): Row {
  const edit = useItemEdits(state => state.edits[item.id])
  return edit ? withEdit(item, edit) : item
}

export function editedItem(id: string): Item | undefined {
  const item = itemById(useItemsStore.getState().items, id)
  const edit = useItemEdits.getState().edits[id]
  return item && edit ? withEdit(item, edit) : item
}

// Stores also edits that failed before. True when nothing is left.
export async function flushItemEdits(): Promise<boolean> {
  await Promise.all(Object.keys(useItemEdits.getState().edits).map(id => write(id)))
  return !hasItemEdits()
}

// Those of items that were deleted don't count.
export function hasItemEdits(): boolean {
  const { items } = useItemsStore.getState()
  return Object.keys(useItemEdits.getState().edits).some(id => itemById(items, id))
}

export function resumeItemEdits(): void {
  for (const id of Object.keys(useItemEdits.getState().edits))
    void write(id, RETRY_DELAYS_MS.length)
}

// The same record for the same item, so that what is worked out for it is kept.
const edited = new WeakMap<object, { edit: ItemEdit; item: object }>()

function withEdit<Row extends object>(item: Row, edit: ItemEdit): Row {
  const known = edited.get(item)
  if (known?.edit === edit) return known.item as Row
  // Of what an item has, the edit holds a part.
  const next = withUnsaved<object>(item, edit) as Row
  edited.set(item, { edit, item: next })
  return next
}

function write(id: string, retry = 0): Promise<void> {
  const running = writing.get(id) ?? writeAll(id, retry).finally(() => writing.delete(id))
  writing.set(id, running)
  return running
}

async function writeAll(id: string, retry: number): Promise<void> {
  clearTimeout(retries.get(id))
  for (;;) {
    const edit = useItemEdits.getState().edits[id]
    if (!edit) return
    // A page's lock refuses the checklist alone: it must not hold back the rest.
    const { checklist, ...others } = edit.mine
    const parts = [others, ...(checklist ? [{ checklist }] : [])]
    const stored = []
    for (const part of parts) {
      stored.push(
        Object.keys(part).length === 0 || (await store(id, { ...edit, mine: part }, retry)),
      )
    }
    if (!stored.includes(false)) continue
    const delay = RETRY_DELAYS_MS[retry]
    if (delay) retries.set(id, setTimeout(write, delay, id, retry + 1))
    return
  }
}

async function store(id: string, edit: ItemEdit, retry: number): Promise<boolean> {
  const { began, mine } = edit
  const lists = LISTS.filter(field => mine[field])
  const before = itemById(useItemsStore.getState().items, id)
  try {
    const item = await itemOperations.updateItem(id, {
      ...mine,
      ...(lists.length > 0 && { began: onlyFields<ItemChange>(began, lists) }),
    })
    if (before && mine.project_id) void offerFormerProject(before, item)
    if (before && mine.status) tellOfSeries([before])
  } catch (error) {
    // What a lock cut off is stored as soon as the store is open.
    if (useAppStore.getState().storageLocked) return false
    // A short break of the connection is worth no word.
    if (retry !== (isDisconnected(error) ? 2 : 0)) return false
    const message = localizeIpcError(error, t('editorStatusBar.saveError'))
    useToastStore.getState().push(message, 'error', { group: `item-edits:${id}` })
    return false
  }
  settle(id, edit)
  return true
}

async function offerFormerProject(before: Item, moved: Item): Promise<void> {
  const { project_id } = before
  if (moved.project_id === project_id) return
  const { buildReturnedToTreeMessage, undoAction } = boardLocationFeedback
  const message = await buildReturnedToTreeMessage(moved, 'location.movedToTree')
  const undo = undoAction(moved, captureBoardLocationSnapshot(before), { project_id })
  useToastStore.getState().push(message, 'info', { actions: [undo] })
}

// What was changed while the write was under way is still to be stored.
function settle(id: string, stored: ItemEdit): void {
  const { [id]: edit = nothingUnsaved, ...others } = useItemEdits.getState().edits
  const left = settleUnsaved<ItemChange>(edit, stored)
  useItemEdits.setState({ edits: isUnsaved(left) ? { ...others, [id]: left } : others })
}
