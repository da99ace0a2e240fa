import { setImmediate as nextTurn, setTimeout as sleep } from 'node:timers/promises'
import { type ItemRow, readBody } from '../items/rows'
import { enterWords } from '../items/write'
import type { Store } from '../store/store'
import { enterFileWords } from './bring-words'

// A step of the store names the items whose words the index holds in an older form.
const ITEMS_KEY = 'words-to-renew'
// The last item, and the last text of a file, that may have such words. Those below it come after it.
const LAST_ITEM_KEY = 'last-item-to-renew'
const FILES_KEY = 'file-words-to-renew'
// Marks on Latin letters, and signs and figures that nobody types. ё was always found as е.
const HELD_OTHERWISE =
  /[\u0300-\u036f]|[\u00ad²³¹\u00c0-\u024f\u1e00-\u1eff\u200b\u2060⁰⁴-⁹₀-₉\ufeff]/

export async function renewWords(store: Store, isStopped: () => boolean): Promise<void> {
  for (const row of JSON.parse(markOf(store, ITEMS_KEY) ?? '[]') as number[]) {
    await userGoesFirst(store, isStopped)
    if (isStopped()) return
    store.writeBehind(() => {
      const item = store.get<ItemRow>('SELECT * FROM items WHERE row = ?', row)
      if (item) enterWords(store, item)
    })
  }
  forget(store, ITEMS_KEY)
  await renewDown(store, LAST_ITEM_KEY, renewItem, isStopped)
  await renewDown(store, FILES_KEY, renewFile, isStopped)
}

// Until then such words aren't found, not even as they are written.
export function hasItemsToRenew(store: Store): boolean {
  return markOf(store, LAST_ITEM_KEY) !== undefined
}

// One step answers where to go on; 0: there is no further one.
async function renewDown(
  store: Store,
  key: string,
  step: (store: Store, last: number) => number,
  isStopped: () => boolean,
): Promise<void> {
  for (let row = Number(markOf(store, key) ?? 0); row > 0; ) {
    await userGoesFirst(store, isStopped)
    if (isStopped()) return
    row = step(store, row)
  }
  forget(store, key)
}

// While he types, each of his saves would wait for one of ours. And a copy of the store that is to take
// its place has the index as it was in the beginning.
async function userGoesFirst(store: Store, isStopped: () => boolean): Promise<void> {
  await nextTurn()
  while (!isStopped() && (store.isBusy || store.isBeingCopied)) {
    await sleep(200, undefined, { ref: false })
  }
}

function renewItem(store: Store, last: number): number {
  const item = store.get<ItemRow>(
    'SELECT * FROM items WHERE row = (SELECT max(row) FROM items WHERE row <= ?)',
    last,
  )
  if (!item) return 0
  const { checklist, id, row, title } = item
  if (HELD_OTHERWISE.test(title + checklist + readBody(store, id))) {
    store.writeBehind(() => {
      enterWords(store, item)
      goOnFrom(store, LAST_ITEM_KEY, row - 1)
    })
  }
  return row - 1
}

function renewFile(store: Store, last: number): number {
  const part = store.get<{ row: number; name: string; text: string }>(
    `SELECT file_texts.row, name, text FROM file_texts JOIN files ON files.id = file_id
     WHERE file_texts.row = (SELECT max(row) FROM file_texts WHERE row <= ?)`,
    last,
  )
  if (!part) return 0
  const { name, row, text } = part
  if (HELD_OTHERWISE.test(name + text)) {
    store.writeBehind(() => {
      store.run('DELETE FROM file_index WHERE rowid = ?', row)
      enterFileWords(store, row, name, text)
      goOnFrom(store, FILES_KEY, row - 1)
    })
  }
  return row - 1
}

function goOnFrom(store: Store, key: string, row: number): void {
  store.run('UPDATE meta SET value = ? WHERE key = ?', String(row), key)
}

function markOf(store: Store, key: string): string | undefined {
  return store.get<{ value: string }>('SELECT value FROM meta WHERE key = ?', key)?.value
}

function forget(store: Store, key: string): void {
  if (markOf(store, key) !== undefined) {
    store.write(() => store.run('DELETE FROM meta WHERE key = ?', key))
  }
}
