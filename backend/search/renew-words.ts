import { setImmediate as nextTurn, setTimeout as sleep } from 'node:timers/promises'
import type { ItemRow } from '../items/rows'
import { enterWords } from '../items/write'
import type { Store } from '../store/store'
import { asTyped } from '../texts/body-text'
import { enterFileWords } from './bring-words'

// A step of the store names the items whose words the index holds in an older form.
const ITEMS_KEY = 'words-to-renew'
// The last text of a file that may have such words. Those below it come after it.
const FILES_KEY = 'file-words-to-renew'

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
  for (let row = Number(markOf(store, FILES_KEY) ?? 0); row > 0; ) {
    await userGoesFirst(store, isStopped)
    if (isStopped()) return
    row = renewFile(store, row)
  }
  forget(store, FILES_KEY)
}

// While he types, each of his saves would wait for one of ours. And a copy of the store that is to take
// its place has the index as it was in the beginning.
async function userGoesFirst(store: Store, isStopped: () => boolean): Promise<void> {
  await nextTurn()
  while (!isStopped() && (store.isBusy || store.isBeingCopied)) {
    await sleep(200, undefined, { ref: false })
  }
}

// Answers where to go on; 0: there is no further one.
function renewFile(store: Store, last: number): number {
  const part = store.get<{ row: number; name: string; text: string }>(
    `SELECT file_texts.row, name, text FROM file_texts JOIN files ON files.id = file_id
     WHERE file_texts.row = (SELECT max(row) FROM file_texts WHERE row <= ?)`,
    last,
  )
  if (!part) return 0
  const { name, row, text } = part
  if (asTyped(name) !== name || asTyped(text) !== text) {
    store.writeBehind(() => {
      store.run('DELETE FROM file_index WHERE rowid = ?', row)
      enterFileWords(store, row, name, text)
      store.run('UPDATE meta SET value = ? WHERE key = ?', String(row - 1), FILES_KEY)
    })
  }
  return row - 1
}

function markOf(store: Store, key: string): string | undefined {
  return store.get<{ value: string }>('SELECT value FROM meta WHERE key = ?', key)?.value
}

function forget(store: Store, key: string): void {
  if (markOf(store, key) !== undefined) {
    store.write(() => store.run('DELETE FROM meta WHERE key = ?', key))
  }
}
