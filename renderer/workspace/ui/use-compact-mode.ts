import { useCallback, useState } from 'react'
import { flushSync } from 'react-dom'

// A row that has just been folded needs this much more room to unfold: at the border it
// would flicker.
const UNFOLD_MARGIN_PX = 32

export function useCompactMode(belowPx: number) {
  const [compact, setCompact] = useState(false)
  const ref = useCallback(
    (element: HTMLElement | null) => {
      if (!element) return
      // For another limit it is decided anew.
      let margin = 0
      const follow = () => {
        const width = element.clientWidth
        const unfoldsAt = belowPx + margin
        // A hidden row has no width and says nothing.
        setCompact(now => width > 0 && width < (now ? unfoldsAt : belowPx))
        margin = UNFOLD_MARGIN_PX
      }
      // The observer also tells the first width, before anything is painted: asked for here, it
      // would have the whole new page laid out once more.
      const observer = new ResizeObserver(() => flushSync(follow))
      observer.observe(element)
      return () => observer.disconnect()
    },
    [belowPx],
  )
  return { ref, compact }
}
