// What is far from the window waits until one scrolls there.

export const NEAR_PX = 600

const waiting = new Map<Element, () => void>()
let observer: IntersectionObserver | null = null

// Runs once. Answers how to stop waiting.
export function whenNear(element: Element, run: () => void): () => void {
  if (typeof IntersectionObserver === 'undefined') {
    run()
    return () => {}
  }
  const margin = `${NEAR_PX}px`
  observer ??= new IntersectionObserver(arrive, { rootMargin: margin, scrollMargin: margin })
  waiting.set(element, run)
  observer.observe(element)
  return () => stopWaiting(element)
}

function arrive(entries: readonly IntersectionObserverEntry[]): void {
  for (const { isIntersecting, target } of entries) {
    const run = isIntersecting && waiting.get(target)
    if (!run) continue
    stopWaiting(target)
    run()
  }
}

function stopWaiting(element: Element): void {
  waiting.delete(element)
  observer?.unobserve(element)
}
