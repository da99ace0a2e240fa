import type { AssistantAction } from '../../../shared/assistant/schemas'
import { itemById, useItemsStore } from '../../items'

// Names the item that would change: nobody knows it by its id.
export function TargetLine({ action }: { action: AssistantAction }) {
  const id = action.action === 'update_item' ? action.id : null
  const title = useItemsStore(({ items }) => itemById(items, id)?.title)
  return title && <span className="text-muted">«{title}»</span>
}
