/*
 * Measures the element before the browser paints, then again whenever observeSize calls back, and
 * hands the result out as state.
 */
import { type RefObject, useLayoutEffect, useState } from 'react'
import { observeSize } from '../../ui'
import type { Size } from './viewport-fit'

// Null until the element has a size. A hidden one keeps its last.
export function useSize(place: RefObject<HTMLElement | null>): Size | null {
  const [size, setSize] = useState<Size | null>(null)
  useLayoutEffect(() => {
    const element = place.current
    if (!element) return
    const measure = () => {
      const { clientWidth: width, clientHeight: height } = element
      if (width === 0 || height === 0) return
      // Equal numbers keep the old object, so React sees no change and memos that depend on the
      // size hold.
      setSize(now => (now?.width === width && now.height === height ? now : { width, height }))
    }
    measure()
    return observeSize([element], measure)
  }, [place])
  return size
}
