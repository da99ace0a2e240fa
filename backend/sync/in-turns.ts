import { setImmediate as nextTurn } from 'node:timers/promises'
import type { Store } from '../store/store'

// Somebody's save can come at any moment and waits for the transaction under way, with its end.
const TRANSACTION_MS = 20

// Does `step` again and again until it answers false, many times in each transaction. A power cut
// may take the last of them: it has to be work that is then simply done again.
export async function inTurns(store: Store, step: () => boolean): Promise<void> {
  for (let isGoing = true; isGoing; ) {
    store.writeBehind(() => {
      const end = performance.now() + TRANSACTION_MS
      do isGoing = step()
      while (isGoing && performance.now() < end)
    })
    await nextTurn()
  }
}
