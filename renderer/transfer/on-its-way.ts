// Files and pictures on their way into the store, and from there into their pages. Whoever is about
// to close the window or to lock the store waits for them: what comes from this machine is stored
// within moments, a large file is not waited for.

const PATIENCE_MS = 5000

// Each with how long it is waited for.
const underWay = new Map<Promise<unknown>, number>()

export function followArrival<T>(arrival: Promise<T>, patienceMs = PATIENCE_MS): Promise<T> {
  const followed = arrival.finally(() => underWay.delete(followed))
  underWay.set(followed, patienceMs)
  return followed
}

export async function allArrived(): Promise<void> {
  const begin = Date.now()
  for (;;) {
    const awaited = [...underWay].flatMap(([arrival, patienceMs]) => {
      const leftMs = begin + patienceMs - Date.now()
      return leftMs > 0 ? { arrival, leftMs } : []
    })
    if (awaited.length === 0) return
    const leftMs = Math.min(...awaited.map(each => each.leftMs))
    await Promise.race([
      Promise.allSettled(awaited.map(({ arrival }) => arrival)),
      new Promise(resolve => setTimeout(resolve, leftMs)),
    ])
    // The next file of the same drop sets out right after.
    await new Promise(resolve => setTimeout(resolve))
  }
}
