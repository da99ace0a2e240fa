import { useEffect, useRef, useState } from 'react'
import { MERMAID_RENDER_MAX_CHARS } from '../../../shared/limits'
import { renderMermaidSvg } from '../../document'
import type { ResolvedTheme } from '../../ui'
import type { PreviewSource } from './preview-session'

export type MermaidRenderState =
  | { status: 'empty' | 'over-cap' | 'pending' }
  | { status: 'ready'; svg: string }
  // With the last good picture, when there was one.
  | { status: 'error'; message: string; svg: string | null }

const MERMAID_PREVIEW_THROTTLE_MS = 200
// Drawing holds up the typing: what takes longer than this waits until the user rests.
const SLOW_DRAW_MS = 50
const REST_MS = 400

// Draws a diagram while it is written.
export function useMermaidPreviewRender(
  source: PreviewSource,
  theme: ResolvedTheme,
): MermaidRenderState {
  // The editor with the text may only come with this very rendering.
  const [state, setState] = useState<MermaidRenderState>({ status: 'pending' })
  // Kept when the theme changes: the old picture stays until the new one is there.
  const lastGood = useRef<string | null>(null)
  const lastDraw = useRef({ start: Number.NEGATIVE_INFINITY, cost: 0 })

  useEffect(() => {
    let shownText: string | null = null
    let timer: ReturnType<typeof setTimeout> | undefined
    let isDrawing = false
    let isGone = false

    function drawSoon() {
      clearTimeout(timer)
      if (isDrawing) return
      const { start, cost } = lastDraw.current
      const pause = start + MERMAID_PREVIEW_THROTTLE_MS - performance.now()
      timer = setTimeout(draw, Math.max(0, pause, cost > SLOW_DRAW_MS ? REST_MS : 0))
    }
    async function draw() {
      const text = source.text()
      const before = stateBefore(text)
      if (before.status !== 'pending') {
        shownText = null
        lastGood.current = null
        setState(before)
        return
      }
      if (text === shownText) return
      setState(now => (now.status === 'ready' || now.status === 'error' ? now : before))
      isDrawing = true
      const start = performance.now()
      const result = await renderMermaidSvg(text, theme)
      lastDraw.current = { start, cost: performance.now() - start }
      isDrawing = false
      if (isGone) return
      if (source.text() !== text) {
        drawSoon()
        return
      }
      shownText = text
      if (result.ok) lastGood.current = result.svg
      setState(
        result.ok
          ? { status: 'ready', svg: result.svg }
          : { status: 'error', message: result.error, svg: lastGood.current },
      )
    }

    void draw()
    const stop = source.onChange(drawSoon)
    return () => {
      isGone = true
      clearTimeout(timer)
      stop()
    }
  }, [source, theme])
  return state
}

function stateBefore(text: string): { status: 'empty' | 'over-cap' | 'pending' } {
  if (text.length > MERMAID_RENDER_MAX_CHARS) return { status: 'over-cap' }
  return { status: text.trim() === '' ? 'empty' : 'pending' }
}
