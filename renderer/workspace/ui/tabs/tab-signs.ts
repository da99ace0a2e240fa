import { type LucideIcon, Network } from 'lucide-react'
import type { MessageKey } from '../../../../shared/messages'
import { PAGE_FORMAT_SIGN, pageFormatOfViewMode } from '../../../items'
import type { ViewMode } from '../../tab-record'

export function tabTypeIcon(viewMode?: ViewMode): LucideIcon {
  if (viewMode === 'diagram') return Network
  return PAGE_FORMAT_SIGN[pageFormatOfViewMode(viewMode ?? 'rich')].icon
}

// What tabs without a title are called in a bar whose active tab is of this kind.
export function tabPlaceholderKey(viewMode?: ViewMode): MessageKey {
  if (viewMode === 'diagram') return 'tabStrip.diagramName'
  return viewMode === 'code' ? 'tabStrip.fileName' : 'tabStrip.untitled'
}
