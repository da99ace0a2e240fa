import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { BarTab } from './bar-tabs'

// Room beside the tabs, in pixels, before the create menu comes back into the strip. It
// left when the tabs no longer fitted, and would flicker at the border.
export const NAV_CONTROLS_RESERVE_PX = 64

function resolveNavControlsVisible(
  wasDocked: boolean,
  { overflowing, sparePx }: { overflowing: boolean; sparePx: number },
): boolean {
  return !overflowing && (wasDocked || sparePx >= NAV_CONTROLS_RESERVE_PX)
}

interface StripFit {
  overflowing: boolean
  hiddenCount: number
  afterTabsDocked: boolean
}

// Whether the tabs fit their strip, and how many of them are out of sight.
export function useTabOverflow(tabs: readonly BarTab[], activeTabId: string | null) {
  const strip = useRef<HTMLDivElement>(null)
  const emptyZone = useRef<HTMLDivElement>(null)
  const [fit, setFit] = useState<StripFit>({
    overflowing: false,
    hiddenCount: 0,
    afterTabsDocked: true,
  })
  const [measure] = useState(() => () => {
    const element = strip.current
    if (!element) return
    const overflowing = element.scrollWidth > element.clientWidth + 1
    const sparePx = emptyZone.current?.offsetWidth ?? 0
    const hiddenCount = overflowing ? countHiddenTabs(element) : 0
    setFit(now => {
      const afterTabsDocked = resolveNavControlsVisible(now.afterTabsDocked, {
        overflowing,
        sparePx,
      })
      const isSame =
        now.overflowing === overflowing &&
        now.hiddenCount === hiddenCount &&
        now.afterTabsDocked === afterTabsDocked
      return isSame ? now : { overflowing, hiddenCount, afterTabsDocked }
    })
  })

  const signature = JSON.stringify(tabs.map(tab => [tab.itemId, tab.title]))
  // biome-ignore lint/correctness/useExhaustiveDependencies: other names need other room
  useLayoutEffect(measure, [signature])

  useEffect(() => {
    const element = strip.current
    if (!element) return
    const observer = new ResizeObserver(() => {
      measure()
      revealActiveTab(element)
    })
    observer.observe(element)
    if (emptyZone.current) observer.observe(emptyZone.current)
    element.addEventListener('scroll', measure, { passive: true })
    return () => {
      observer.disconnect()
      element.removeEventListener('scroll', measure)
    }
  }, [measure])

  // Again when the overflow button takes its place, or a tab that is still being restored: they
  // push the last tab out of sight.
  const activeIndex = tabs.findIndex(({ itemId }) => itemId === activeTabId)
  // biome-ignore lint/correctness/useExhaustiveDependencies: they move the tabs
  useLayoutEffect(() => {
    if (strip.current) revealActiveTab(strip.current)
  }, [activeTabId, activeIndex, fit.overflowing, fit.afterTabsDocked])

  return { strip, emptyZone, ...fit }
}

function countHiddenTabs(strip: Element): number {
  const box = strip.getBoundingClientRect()
  return [...strip.querySelectorAll('[data-workspace-tab]')].filter(tab => {
    const { left, right, width } = tab.getBoundingClientRect()
    return width > 0 && Math.min(right, box.right) - Math.max(left, box.left) < width / 2
  }).length
}

// The edge of the strip fades where it goes on: the active tab stays clear of it.
const FADE_PX = 20

// By the shortest way, and without moving anything but the strip.
function revealActiveTab(strip: Element): void {
  const tab = strip.querySelector('[data-tab-active]')
  if (!tab) return
  const [box, own] = [strip.getBoundingClientRect(), tab.getBoundingClientRect()]
  const roomPx = Math.min(FADE_PX, Math.max(0, box.width - own.width) / 2)
  const [left, right] = [own.left - roomPx, own.right + roomPx]
  if (left < box.left) strip.scrollLeft -= box.left - left
  else if (right > box.right) {
    // To the very end, where the strip stays when a tab closes: the next cross comes under the pointer.
    const isLast = !tab.nextElementSibling?.matches('[data-workspace-tab]')
    strip.scrollLeft += isLast ? strip.scrollWidth : Math.min(right - box.right, left - box.left)
  }
}
