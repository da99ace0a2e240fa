import { registerArea } from '../shell'
import { VersionsPopover } from './versions-popover'

registerArea({ id: 'versions', pageButton: VersionsPopover })
