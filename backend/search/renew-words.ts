import { setImmediate as nextTurn } from 'node:timers/promises'
import type { ItemRow } from '../items/rows'
import { enterWords } from '../items/write'
import type { Store } from '../store/store'

// A step of the store names the items whose words the index holds in an older form.
const KEY = 'words-to-renew'

export async function renewWords(store: Store, isStopped: () => boolean): Promise<void> {
  const named = store.get<{ value: string }>('SELECT value FROM meta WHERE key = ?', KEY)
  for (const row of named ? (JSON.parse(named.value) as number[]) : []) {
    // Between them the user's own requests have their turn.
    await nextTurn()
    if (isStopped()) return
    store.writeBehind(() => {
      const item = store.get<ItemRow>('SELECT * FROM items WHERE row = ?', row)
      if (item) enterWords(store, item)
    })
  }
  if (named) store.write(() => store.run('DELETE FROM meta WHERE key = ?', KEY))
}
