import type { TodayItem } from '../../../shared/items/lists'

// A page or a diagram in the tree.
export interface SidebarEntry extends TodayItem {
  entryType: 'note' | 'diagram'
  // Null: the project's root.
  sidebar_folder_id: string | null
}
