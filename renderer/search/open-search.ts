import { flushPendingEditorSaves, useAppStore } from '../shell'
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

// Before the first search, and after the input is there: a long page takes a moment.
const SAVE_DELAY_MS = 50

// What was typed just now is found as well. The editor tells of a failure.
function saveWhatIsOpen(): void {
  flushPendingEditorSaves().catch(() => {})
}

// Whoever opens or closes it. Answers how to stop.
export function followSearch(): () => void {
  const { clearHistory } = useSearchStore.getState()
  const stops = [
    useAppStore.subscribe(({ searchOpen }, before) => {
      if (searchOpen === before.searchOpen) return
      if (searchOpen) setTimeout(saveWhatIsOpen, SAVE_DELAY_MS)
      else endSearch()
    }),
    on('storage:locked', clearHistory),
    on('data:cleared', clearHistory),
    on('data:restored', clearHistory),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
