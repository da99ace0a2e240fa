// Scrolls a list while the pointer rests near its upper or lower edge.

export interface EdgeAutoScrollOptions {
  // How deep the edge is.
  edgePx: number
  // In each frame.
  maxSpeedPx: number
  // "ramp" (without a choice): faster towards the edge.
  speed?: 'ramp' | 'constant'
}

export interface EdgeAutoScroll {
  // `rerun` is called after each step: something else lies under the pointer now.
  update(scroller: Element | null, clientY: number, rerun?: () => void): void
  stop(): void
}

export function createEdgeAutoScroll(options: EdgeAutoScrollOptions): EdgeAutoScroll {
  let target: { scroller: Element; stepPx: number; rerun?: (() => void) | undefined } | null = null
  let frame: number | null = null

  function stop() {
    if (frame !== null) cancelAnimationFrame(frame)
    frame = null
    target = null
  }

  function scroll() {
    frame = null
    if (!target) return
    const { scroller, stepPx, rerun } = target
    const before = scroller.scrollTop
    scroller.scrollTop += stepPx
    if (scroller.scrollTop === before) {
      target = null
      return
    }
    frame = requestAnimationFrame(scroll)
    rerun?.()
  }

  return {
    update(scroller, clientY, rerun) {
      const stepPx = scroller ? edgeStepPx(scroller.getBoundingClientRect(), clientY, options) : 0
      if (!scroller || stepPx === 0) {
        stop()
        return
      }
      target = { scroller, stepPx, rerun }
      frame ??= requestAnimationFrame(scroll)
    },
    stop,
  }
}

// Upwards below 0. Outside the list nothing scrolls.
export function edgeStepPx(
  { top, bottom }: { top: number; bottom: number },
  clientY: number,
  { edgePx, maxSpeedPx, speed = 'ramp' }: EdgeAutoScrollOptions,
): number {
  const speedAt = (distance: number) => {
    if (distance < 0 || distance >= edgePx) return 0
    return speed === 'constant' ? maxSpeedPx : maxSpeedPx * (1 - distance / edgePx)
  }
  return -speedAt(clientY - top) || speedAt(bottom - clientY)
}
