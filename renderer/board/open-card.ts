import type { Item } from '../../shared/records'
import { type OpenItemOptions, useAppStore } from '../shell'

// The board follows into the card's project, so that the way back leads there.
export function openCard({ id, project_id }: Item, options?: OpenItemOptions): void {
  const { setCurrentProjectId, openItem } = useAppStore.getState()
  setCurrentProjectId(project_id)
  openItem(id, options)
}
