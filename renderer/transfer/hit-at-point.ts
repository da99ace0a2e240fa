interface Area {
  getElements(): readonly (Element | null)[]
}

// Of the areas that lie under a point, the smallest: the edges count.
export function smallestHitAt<Entry extends Area>(
  x: number,
  y: number,
  entries: Iterable<Entry>,
): { entry: Entry; element: Element } | null {
  let best: { entry: Entry; element: Element } | null = null
  let bestSize = Number.POSITIVE_INFINITY
  for (const entry of entries) {
    for (const element of entry.getElements()) {
      if (!element?.isConnected) continue
      const { left, right, top, bottom, width, height } = element.getBoundingClientRect()
      const isHit = x >= left && x <= right && y >= top && y <= bottom
      const size = width * height
      if (!isHit || size === 0 || size >= bestSize) continue
      best = { entry, element }
      bestSize = size
    }
  }
  return best
}
