import {
  flushPendingEditorSaves,
  matchesSearchPaletteHotkey,
  onComing,
  registerArea,
  useAppStore,
} from '../shell'
import { FLOATING_POPOVER_ATTR, on } from '../ui'
import { QuickSearch } from './quick-search'
import { SearchButton } from './search-button'
import { endSearch } from './search-requests'
import { useSearchStore } from './search-store'

registerArea({
  id: 'search',
  keyGroup: 'search',
  topbarButton: SearchButton,
  overlays: [QuickSearch],
  palette: [
    {
      id: 'open-search',
      group: 'view',
      title: 'palette.openSearch',
      hotkey: {
        action: 'hotkeys.global.search',
        matches: matchesSearchPaletteHotkey,
        isFirst: true,
      },
      run: openSearch,
    },
  ],
  listen() {
    const { clearHistory } = useSearchStore.getState()
    const stops = [
      useAppStore.subscribe(({ searchOpen }, before) => {
        if (searchOpen === before.searchOpen) return
        if (!searchOpen) endSearch()
        // What was typed a moment ago is found as well. The editor tells of a failure.
        else flushPendingEditorSaves().catch(() => {})
      }),
      on('storage:locked', clearHistory),
      onComing('data:cleared', clearHistory),
      onComing('data:restored', clearHistory),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  },
})

function openSearch(): void {
  // An open popover would lie over it. It closes as at a press elsewhere.
  if (document.querySelector(`[${FLOATING_POPOVER_ATTR}]`)) {
    document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  }
  useAppStore.getState().setSearchOpen(true)
}
