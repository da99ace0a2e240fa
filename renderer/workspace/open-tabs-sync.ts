import { type Item, toItemSummary } from '../../shared/records'
import { isOutdatedItem, itemById, useItemsStore } from '../items'
import { invoke, pageBridge } from '../ui'
import { useEditorStore } from './editor-store'
import { useItemLockStore, withoutMaskedBody } from './item-lock-store'
import { watchWrites } from './save/write-queue'
import { heldTabs } from './state'

let newestRun = 0
// Pages that were in the store at some time.
const made = new Set<string>()

// After the item list changed: brings the open tabs up to what is stored now. A newer run
// or a newer list ends it; the run for that one reads everything again.
export async function syncOpenTabsFromRefetch(): Promise<void> {
  newestRun += 1
  const run = newestRun
  if (!pageBridge()) return
  const { listVersion } = useItemsStore.getState()
  const isStale = () => run !== newestRun || useItemsStore.getState().listVersion !== listVersion

  const { setTabDeleted } = useEditorStore.getState()
  const read: { item: Item; row: Item | undefined; isOvertaken(): boolean }[] = []
  for (const { freshDraft, itemId } of heldTabs(useEditorStore.getState())) {
    const isOvertaken = watchWrites(itemId)
    const row = rowOf(itemId)
    const item = await invoke('items:get', { id: itemId }).catch(() => undefined)
    if (isStale()) return
    if (item) made.add(itemId)
    if (item !== undefined && !isOvertaken()) {
      // One that was never saved may not be made yet.
      setTabDeleted(itemId, item === null && (!freshDraft || made.has(itemId)))
    }
    if (item) read.push({ item, row, isOvertaken })
  }
  const current = read.flatMap(({ item, row, isOvertaken }) => {
    // The dates alone can come from a wrong clock, here or on another device.
    const isOutdated = rowOf(item.id) !== row && isOutdatedItem(item)
    return isOvertaken() || isOutdated ? [] : item
  })
  adoptOpenTabRows(current)
  for (const item of current) {
    const { unlockedIds, forget } = useItemLockStore.getState()
    // The backend hides the text again: the lock was put back elsewhere.
    if (item.locked && item.body === null && unlockedIds.has(item.id)) forget(item.id)
    if (held.has(item.id) || comesAfterWord(syncOpenTabsSoon)) continue
    const known = useItemLockStore.getState().unlockedIds
    useEditorStore.getState().syncItemFromRemote(withoutMaskedBody(item, known))
  }
}

const rowOf = (id: string) => itemById(useItemsStore.getState().items, id)

const held = new Set<string>()

// For an editor that another text would take away from under the user's hands: until the answer is
// called, none comes from elsewhere.
export function holdOpenTab(itemId: string): () => void {
  held.add(itemId)
  return () => {
    held.delete(itemId)
    syncOpenTabsSoon()
  }
}

let composedIn: EventTarget | null = null
const afterWord = new Set<() => void>()

// While an input method composes a word no text comes from elsewhere. A line that is drawn anew ends
// the word, and the method, which knows nothing of it, writes it a second time. True: `take` is called
// when the word is finished.
export function comesAfterWord(take: () => void): boolean {
  const isComposing = composedIn instanceof Node && composedIn.isConnected
  if (isComposing) afterWord.add(take)
  return isComposing
}

export function followCompositions(): () => void {
  const begin = ({ target }: CompositionEvent) => {
    composedIn = target
  }
  const end = () => {
    composedIn = null
    const takes = [...afterWord]
    afterWord.clear()
    // The editor reads the word first.
    for (const take of takes) setTimeout(take)
  }
  document.addEventListener('compositionstart', begin, true)
  document.addEventListener('compositionend', end, true)
  return () => {
    document.removeEventListener('compositionstart', begin, true)
    document.removeEventListener('compositionend', end, true)
  }
}

// Every open tab has a row in the item list, also when its project isn't listed.
export function adoptOpenTabRows(items: readonly Item[]): void {
  const { items: rows, updateLocal, updateLocalMany } = useItemsStore.getState()
  const summaries = items.map(toItemSummary)
  for (const row of summaries) if (!itemById(rows, row.id)) updateLocal(row)
  updateLocalMany(summaries.filter(row => itemById(rows, row.id)))
}

const EXPANDED_SYNC_DELAY_MS = 400
let timer: ReturnType<typeof setTimeout> | undefined

// After each new list of items. In the expanded editor the user is writing: there it waits
// for the last of several.
export function syncOpenTabsSoon(): void {
  clearTimeout(timer)
  const editor = useEditorStore.getState()
  if (heldTabs(editor).length === 0) return
  if (editor.workspaceOpen) timer = setTimeout(syncOpenTabsFromRefetch, EXPANDED_SYNC_DELAY_MS)
  else void syncOpenTabsFromRefetch()
}
