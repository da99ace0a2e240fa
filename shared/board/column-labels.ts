import { type MessageKey, type Translate, t } from '../translate'
import { isDefaultKanbanColumnLabel, type KanbanColumn, type KanbanSettings } from './columns'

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

// For the user a column of the same name is the same one. The ids say less: all spaces begin with equal
// ones, and rename their columns since.
export function columnLike(
  id: string,
  { columns }: KanbanSettings,
  others: readonly KanbanColumn[],
): KanbanColumn | undefined {
  const column = columns.find(each => each.id === id)
  const names = column ? namesOf(column) : []
  const isNamesake = (each: KanbanColumn) => namesOf(each).some(name => names.includes(name))
  const own = others.find(each => each.id === id)
  // Several can have one name.
  return own && isNamesake(own) ? own : (others.find(isNamesake) ?? own)
}

// A default name is also the English one.
function namesOf(column: KanbanColumn): string[] {
  return [column.label, kanbanColumnLabel(column, key => t('en', key))]
}
