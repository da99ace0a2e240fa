/*
 * Registers the version history with the shell as a side effect of being imported: a page button,
 * a menu row, a banner, an overlay and a palette command. The menu row and the command both open
 * the history through the same store action.
 */
import { itemById, useItemsStore, usePageActionsStore } from '../items'
import { registerArea } from '../shell'
import { useEditorStore } from '../workspace'
import { HistoryDrawerHost } from './history-drawer-host'
import { VersionCheckoutBanner } from './version-banner'
import { VersionsPopover } from './versions-popover'

registerArea({
  id: 'versions',
  pageButton: VersionsPopover,
  pageMenuRow: {
    title: 'history.allVersions',
    run: itemId => usePageActionsStore.getState().openHistory(itemId),
  },
  pageBanner: VersionCheckoutBanner,
  overlays: [HistoryDrawerHost],
  palette: [
    {
      id: 'open-versions',
      group: 'page',
      title: 'palette.openVersions',
      isApplicable: () => pageInFront() !== undefined,
      run() {
        // Looked up again, because the active tab may have changed since isApplicable was asked.
        const page = pageInFront()
        if (page) usePageActionsStore.getState().openHistory(page.id)
      },
    },
  ],
})

function pageInFront() {
  return itemById(useItemsStore.getState().items, useEditorStore.getState().activeTabId)
}
