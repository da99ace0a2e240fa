export { VersionCreateDialog } from './version-save-dialog'
export { VersionsPopover } from './versions-popover'
