import { setImmediate as nextTurn } from 'node:timers/promises'
import type { Store } from './store'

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

// The same for many things, as many at once as fit into a moment: together they cost the database far
// less than one by one.
export async function inBatches<T>(
  store: Store,
  things: readonly T[],
  write: (batch: readonly T[]) => void,
): Promise<void> {
  let size = LEAST_BATCH
  for (let at = 0; at < things.length; ) {
    const start = performance.now()
    const batch = things.slice(at, at + size)
    store.writeBehind(() => write(batch))
    at += batch.length
    const tookMs = performance.now() - start
    if (tookMs < TRANSACTION_MS / 2) size *= 2
    // On a busy machine nothing fits.
    else if (tookMs > TRANSACTION_MS) size = Math.max(LEAST_BATCH, size / 2)
    await nextTurn()
    await store.waitForLog()
  }
}

const LEAST_BATCH = 8
