import {
  flushPendingEditorSaves,
  matchesSearchPaletteHotkey,
  onComing,
  registerArea,
  useAppStore,
} from '../shell'
import { FLOATING_POPOVER_ATTR, invoke, on, translateCached } from '../ui'
import { FindInFilePopover } from './find-in-file/find-in-file-popover'
import { followExtraction } from './find-in-file/follow-extraction'
import { openFindInFile } from './find-in-file/open-find-in-file'
import { QuickSearch } from './quick-search'
import { SearchButton } from './search-button'
import { endSearch } from './search-requests'
import { useSearchStore } from './search-store'

registerArea({
  id: 'search',
  keyGroup: 'search',
  topbarButton: SearchButton,
  overlays: [QuickSearch, FindInFilePopover],
  commands: {
    findInFile: (fileId, fileName, anchor) =>
      void openFindInFile(invoke, fileId, fileName, anchor, translateCached('extract.openFailed')),
  },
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
      followExtraction(),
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
