import { setImmediate as nextTurn } from 'node:timers/promises'
import type { Store } from '../../store/store'

// Somebody's save can come at any moment and waits for the transaction under way, with its end.
const TRANSACTION_MS = 10

// Does `step` again and again until it answers false, many times in each transaction. After 'pause'
// others come first. A power cut may take the last transactions: it has to be work that is then
// simply done again.
export async function inTurns(store: Store, step: () => boolean | 'pause'): Promise<void> {
  for (let answer: ReturnType<typeof step> = true; answer; ) {
    store.writeBehind(() => {
      const end = performance.now() + TRANSACTION_MS
      do answer = step()
      while (answer === true && performance.now() < end)
    })
    await nextTurn()
    await store.waitForLog()
  }
}
