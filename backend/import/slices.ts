import { setImmediate as nextTurn } from 'node:timers/promises'
import { isDiskFull } from '../errors'
import type { Store } from '../store/store'

// A save of the user waits for one slice at most. Short ones cost more time as a whole.
const SLICE_MS = 25
const SLICE_BESIDE_USER_MS = 5

// Writes many things, as many in a transaction as fit into a moment. Between two of them other
// requests have their turn. What can't be written is handed to `failed`, and the rest goes on.
export async function writeInSlices<T>(
  store: Store,
  things: readonly T[],
  {
    write,
    written,
    failed,
    isStopped,
  }: {
    write(thing: T): void
    // After the transaction has ended well.
    written?(things: readonly T[]): void
    failed?(thing: T, error: unknown): void
    isStopped(): boolean
  },
): Promise<void> {
  let at = 0
  let alone = 0
  while (at < things.length && !isStopped()) {
    let end = at
    const endsAt = performance.now() + (store.isBusy ? SLICE_BESIDE_USER_MS : SLICE_MS)
    try {
      store.writeBehind(() => {
        do write(things[end++] as T)
        while (end < things.length && alone === 0 && performance.now() < endsAt)
      })
      written?.(things.slice(at, end))
      at = end
      alone = Math.max(0, alone - 1)
    } catch (error) {
      if (!failed || isDiskFull(error)) throw error
      // One of these is to blame: they are tried again one by one.
      if (end - at > 1) alone = end - at
      else {
        failed(things[at] as T, error)
        at = end
        alone = Math.max(0, alone - 1)
      }
    }
    await nextTurn()
  }
}
