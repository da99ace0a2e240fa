import { registerArea } from '../shell'
import { HistoryDrawerHost } from './history-drawer-host'
import { VersionCheckoutBanner } from './version-banner'
import { VersionsPopover } from './versions-popover'

registerArea({
  id: 'versions',
  pageButton: VersionsPopover,
  pageBanner: VersionCheckoutBanner,
  overlays: [HistoryDrawerHost],
})
