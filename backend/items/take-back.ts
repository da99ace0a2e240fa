import type { ItemChange } from '../../shared/records'
import { type ItemColumn, itemColumns, type StoredFields, toColumns } from './fields'
import type { ItemRow } from './rows'

type Fields = Partial<StoredFields>

// These mean something together alone.
const groups: readonly (readonly ItemColumn[])[] = [
  ['due_date', 'due_end_date', 'scheduled_at', 'scheduled_end_at', 'all_day', 'recurrence'],
  ['project_id', 'sidebar_folder_id'],
]

export function takenBack(now: ItemRow, former: ItemChange, left: ItemChange): ItemChange {
  const fields = fieldsToTakeBack(now, toColumns(former), toColumns(left))
  return Object.fromEntries(fields.map(field => [field, former[field]]))
}

// Which fields go back when a step is taken back that led from `before` to `after`: what was changed
// again since stays as it is `now`.
export function fieldsToTakeBack(now: StoredFields, before: Fields, after: Fields): ItemColumn[] {
  const isChanged = (field: ItemColumn) =>
    before[field] !== undefined && before[field] !== after[field]
  const isAsLeft = (field: ItemColumn) => after[field] === undefined || now[field] === after[field]
  const goesBack = (field: ItemColumn) =>
    isChanged(field) && (groups.find(group => group.includes(field)) ?? [field]).every(isAsLeft)
  // A rank says where an item stands in one column or folder, and a status in which column of one project.
  // In another the same one is another place: it goes back with them, also when it is equal.
  const places: Partial<Record<ItemColumn, () => boolean>> = {
    status: () => goesBack(isChanged('status') ? 'status' : 'project_id') && isAsLeft('status'),
    board_rank: () => goesBack('status'),
    sidebar_rank: () => {
      const folder = (['project_id', 'sidebar_folder_id'] as const).filter(isChanged)
      return folder.length > 0 ? folder.every(goesBack) : goesBack('sidebar_rank')
    },
  }
  return itemColumns.filter(
    field => before[field] !== undefined && (places[field] ?? (() => goesBack(field)))(),
  )
}
