// Asks again and again: each time after the pause in milliseconds that the last answer gave, until
// it gives null or the poll is ended. No two requests overlap.
export function startPoll(
  firstPauseMs: number,
  ask: (isOver: () => boolean) => Promise<number | null>,
): () => void {
  let isOver = false
  let timer = setTimeout(next, firstPauseMs)

  async function next() {
    const pauseMs = await ask(() => isOver)
    if (pauseMs !== null && !isOver) timer = setTimeout(next, pauseMs)
  }

  return () => {
    isOver = true
    clearTimeout(timer)
  }
}
