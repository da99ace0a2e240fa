/*
 * Registers search with the shell: its top bar button, two overlays, a palette entry, two commands
 * and the listeners.
 */
import { matchesSearchPaletteHotkey, registerArea, useAppStore } from '../shell'
import { invoke, translateCached } from '../ui'
import { FindInFilePopover } from './find-in-file/find-in-file-popover'
import { followExtraction } from './find-in-file/follow-extraction'
import { closeFindInFile, openFindInFile } from './find-in-file/open-find-in-file'
import { followSearch, openSearch } from './open-search'
import { QuickSearch } from './quick-search'
import { SearchButton } from './search-button'
import { useSearchStore } from './search-store'

registerArea({
  id: 'search',
  keyGroup: 'search',
  topbarButton: SearchButton,
  overlays: [QuickSearch, FindInFilePopover],
  // The quick search goes by its flag in the app store, the file panel through its own close,
  // which drops just the question if one is waiting there.
  closeOverlays() {
    useAppStore.getState().setSearchOpen(false)
    closeFindInFile(invoke)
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
  commands: {
    // The query is stored first, so the search opens with it already in place.
    search(query) {
      useSearchStore.getState().setQuery(query)
      openSearch()
    },
    findInFile: (fileId, fileName, anchor) =>
      void openFindInFile(invoke, fileId, fileName, anchor, translateCached('extract.openFailed')),
  },
  // The caller gets one function that stops both followers.
  listen() {
    const stops = [followSearch(), followExtraction()]
    return () => {
      for (const stop of stops) stop()
    }
  },
})
