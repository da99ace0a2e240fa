import { isInSightAt } from '../ui'

interface Area {
  getElements(): readonly (Element | null)[]
}

// Of the areas that are seen at a point, the smallest.
export function smallestHitAt<Entry extends Area>(
  x: number,
  y: number,
  entries: Iterable<Entry>,
): { entry: Entry; element: Element } | null {
  let best: { entry: Entry; element: Element } | null = null
  let bestSize = Number.POSITIVE_INFINITY
  for (const entry of entries) {
    for (const element of entry.getElements()) {
      if (!element || !isInSightAt(element, x, y)) continue
      const { width, height } = element.getBoundingClientRect()
      const size = width * height
      if (size >= bestSize) continue
      best = { entry, element }
      bestSize = size
    }
  }
  return best
}
