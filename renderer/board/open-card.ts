import type { Item } from '../../shared/records'
import { type OpenItemOptions, useAppStore } from '../shell'
import { runWithoutCapture } from '../workspace'

// The board follows into the card's project. The way back leads to what it showed before.
export function openCard({ id, project_id }: Item, options?: OpenItemOptions): void {
  const { setCurrentProjectId, openItem } = useAppStore.getState()
  runWithoutCapture(() => setCurrentProjectId(project_id))
  openItem(id, options)
}
