import { useEffect, useLayoutEffect } from 'react'
import { useAppStore } from '../shell'

const DEFAULT_REVEAL_MS = 800

// A scroll bar shows for a moment after its area moved, however it was moved.
export function useGlobalOverlayScrollbar(revealMs = DEFAULT_REVEAL_MS): void {
  useEffect(() => {
    const timers = new WeakMap<Element, ReturnType<typeof setTimeout>>()
    const reveal = ({ target }: Event) => {
      // The board draws its own.
      if (!(target instanceof Element) || target.classList.contains('board-scroll')) return
      target.classList.add('is-scrolling')
      clearTimeout(timers.get(target))
      timers.set(
        target,
        setTimeout(() => target.classList.remove('is-scrolling'), revealMs),
      )
    }
    // Scroll events don't bubble, but they can be caught on their way down.
    const options = { capture: true, passive: true }
    document.addEventListener('scroll', reveal, options)
    return () => document.removeEventListener('scroll', reveal, options)
  }, [revealMs])
}

// The sidebar folds in a narrow window and comes back in a wide one.
export function useSidebarAutoCollapse(): void {
  useLayoutEffect(() => {
    const root = document.documentElement
    const sync = () => useAppStore.getState().syncSidebarToWindowWidth(root.clientWidth)
    sync()
    const observer = new ResizeObserver(sync)
    observer.observe(root)
    return () => observer.disconnect()
  }, [])
}
