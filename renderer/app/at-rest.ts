// The first pages, and whatever the user begins with, go before.
const START_MS = 1500

// Does each piece of work at a time when the window has nothing else to do. Answers how to stop.
export function atRest(works: readonly (() => unknown)[]): () => void {
  let isStopped = false
  async function run(): Promise<void> {
    for (const work of works) {
      await new Promise(resolve => requestIdleCallback(resolve))
      if (isStopped) return
      // One that fails will be tried again by whoever needs it.
      await Promise.resolve(work()).catch(() => {})
    }
  }
  const timer = setTimeout(run, START_MS)
  return () => {
    isStopped = true
    clearTimeout(timer)
  }
}
