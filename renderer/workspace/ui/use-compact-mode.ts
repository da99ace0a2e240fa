import { useCallback, useState } from 'react'

// A row that has just been folded needs this much more room to unfold: at the border it
// would flicker.
const UNFOLD_MARGIN_PX = 32

export function useCompactMode(belowPx: number) {
  const [compact, setCompact] = useState(false)
  const ref = useCallback(
    (element: HTMLElement | null) => {
      if (!element) return
      // A hidden row has no width and says nothing.
      const follow = (width: number) =>
        setCompact(now => width > 0 && width < belowPx + (now ? UNFOLD_MARGIN_PX : 0))
      follow(element.clientWidth)
      const observer = new ResizeObserver(() => follow(element.clientWidth))
      observer.observe(element)
      return () => observer.disconnect()
    },
    [belowPx],
  )
  return { ref, compact }
}
