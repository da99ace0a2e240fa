import type { ItemType } from '../records'

export interface NavigateEvents {
  'navigate:item': { id: string; projectId: string; type: ItemType; anchor?: string }
  'navigate:project': { projectId: string }
  // Without a tab: the one last shown.
  'navigate:settings': { tab?: string }
}
