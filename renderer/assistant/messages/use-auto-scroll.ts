import { type RefObject, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'

const NEAR_END_PX = 48

// Keeps the newest words in sight for as long as the reader stays at the end.
export function useAutoScroll(area: RefObject<HTMLElement | null>, messageCount: number) {
  // How many messages there were when he left it. Null: he is there.
  const [countAtLeaving, setCountAtLeaving] = useState<number | null>(null)
  const isFollowing = countAtLeaving === null || messageCount === 0
  const lastTop = useRef(0)

  function jumpToLatest() {
    if (area.current) area.current.scrollTop = area.current.scrollHeight
    setCountAtLeaving(null)
  }
  const followGrowth = useEffectEvent(() => {
    if (isFollowing && area.current) area.current.scrollTop = area.current.scrollHeight
  })
  const onScroll = useEffectEvent(() => {
    if (!area.current) return
    const { clientHeight, scrollHeight, scrollTop } = area.current
    // What has grown since it was scrolled to its end isn't at its end either. Only the reader
    // goes up.
    const hasGoneUp = scrollTop < lastTop.current
    lastTop.current = scrollTop
    if (scrollHeight - clientHeight - scrollTop <= NEAR_END_PX) setCountAtLeaving(null)
    else if (hasGoneUp && isFollowing) setCountAtLeaving(messageCount)
  })

  useLayoutEffect(() => {
    const element = area.current
    if (!element) return
    followGrowth()
    const observer = new ResizeObserver(() => followGrowth())
    for (const observed of [element, ...element.children]) observer.observe(observed)
    element.addEventListener('scroll', onScroll, { passive: true })
    return () => {
      observer.disconnect()
      element.removeEventListener('scroll', onScroll)
    }
  }, [area])

  return {
    isFollowing,
    jumpToLatest,
    unseenCount: isFollowing ? 0 : Math.max(0, messageCount - (countAtLeaving ?? 0)),
  }
}
