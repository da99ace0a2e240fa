import { type RefObject, useLayoutEffect, useState } from 'react'
import { observeSize } from './observe-size'

export interface AutosizeOptions {
  minRows?: number
  maxRows?: number
  // In pixels.
  lineHeight?: number
}

export interface AutosizeResult {
  height: number
  scrollable: boolean
}

function calcAutosizeHeight({
  scrollHeight,
  lineHeight,
  minRows,
  maxRows,
}: Required<AutosizeOptions> & { scrollHeight: number }): AutosizeResult {
  const content = Math.max(scrollHeight, minRows * lineHeight)
  const highest = maxRows * lineHeight
  return { height: Math.min(content, highest), scrollable: content > highest }
}

// Lets a text area grow with its text, up to its largest number of rows.
export function useAutosize(
  ref: RefObject<HTMLTextAreaElement | null>,
  value: string,
  { minRows = 1, maxRows = 6, lineHeight = 20 }: AutosizeOptions = {},
): AutosizeResult {
  const [result, setResult] = useState({ height: minRows * lineHeight, scrollable: false })

  // biome-ignore lint/correctness/useExhaustiveDependencies: another text has another height
  useLayoutEffect(() => {
    const element = ref.current
    if (!element) return
    function measure() {
      if (!element) return
      element.style.height = 'auto'
      const { scrollHeight } = element
      const next = calcAutosizeHeight({ scrollHeight, lineHeight, minRows, maxRows })
      element.style.height = `${next.height}px`
      element.style.overflowY = next.scrollable ? 'auto' : 'hidden'
      const isSame = (now: AutosizeResult) =>
        now.height === next.height && now.scrollable === next.scrollable
      setResult(now => (isSame(now) ? now : next))
    }
    measure()
    return observeSize([element], measure)
  }, [ref, value, minRows, maxRows, lineHeight])

  return result
}
