import type { MessageKey, Translate } from '../translate'
import { isDefaultKanbanColumnLabel, type KanbanColumn } from './columns'

const defaultLabelKeys: Readonly<Record<string, MessageKey>> = {
  todo: 'kanban.default.todo',
  in_progress: 'kanban.default.in_progress',
  done: 'kanban.default.done',
}

// A default name follows the language; a name of the user's own stands as typed.
export function kanbanColumnLabel(
  { id, label }: Pick<KanbanColumn, 'id' | 'label'>,
  translate: Translate,
): string {
  const key = defaultLabelKeys[id]
  return key && isDefaultKanbanColumnLabel(id, label) ? translate(key) : label
}
