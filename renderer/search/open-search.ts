import { useAppStore } from '../shell'
import { FLOATING_POPOVER_ATTR, on } from '../ui'
import { endSearch } from './search-requests'
import { useSearchStore } from './search-store'

export function openSearch(): void {
  // An open popover would lie over it. It closes as at a press elsewhere.
  if (document.querySelector(`[${FLOATING_POPOVER_ATTR}]`)) {
    document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  }
  useAppStore.getState().setSearchOpen(true)
}

// Whoever opens or closes it. Answers how to stop.
export function followSearch(): () => void {
  const { clearHistory } = useSearchStore.getState()
  const stops = [
    useAppStore.subscribe(({ searchOpen }, before) => {
      if (before.searchOpen && !searchOpen) endSearch()
    }),
    on('storage:locked', clearHistory),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
