import { z } from 'zod'
import { normalizeProjectColor } from '../projects/colors'
import { normalizeIconName } from '../projects/icon-catalog'
import { newTimedId } from '../settings/timed-id'

// The columns of a board are the workflow of its tasks: a task's status is the id
// of its column, the first column receives new tasks, the last one holds what is done.

export const KANBAN_COLUMN_LABEL_MAX_LENGTH = 40

const KanbanColumnSchema = z.object({
  id: z.string().min(1),
  label: z.string().min(1).max(KANBAN_COLUMN_LABEL_MAX_LENGTH),
  color: z.string(),
  icon: z.string().optional(),
  wipLimit: z.int().min(1).max(999).optional(),
})
export type KanbanColumn = z.infer<typeof KanbanColumnSchema>

// Who edits a board can add up to ten. Devices that each did so have more of them together.
export const BOARD_LIST_MAX = 100

export const KanbanSettingsSchema = z.object({
  columns: z.array(KanbanColumnSchema).min(1).max(BOARD_LIST_MAX),
})
export type KanbanSettings = z.infer<typeof KanbanSettingsSchema>

const DEFAULT_KANBAN_COLUMNS: KanbanColumn[] = [
  { id: 'todo', label: 'Бэклог', color: '#64748b', icon: 'ListTodo' },
  { id: 'in_progress', label: 'В работе', color: '#3b82f6', icon: 'LoaderCircle' },
  { id: 'done', label: 'Сделано', color: '#22c55e', icon: 'CircleCheck' },
]
export const DEFAULT_KANBAN_SETTINGS: KanbanSettings = { columns: DEFAULT_KANBAN_COLUMNS }

// Older data holds the default labels in capitals.
const HISTORICAL_DEFAULT_COLUMN_LABELS: Readonly<Record<string, string>> = {
  todo: 'БЭКЛОГ',
  in_progress: 'В РАБОТЕ',
  done: 'СДЕЛАНО',
}

// The status of an archived task. It is no column.
export const ARCHIVED_STATUS = 'archived'

export type LabelCheck = { ok: true; value: string } | { ok: false; error: string }

export function validateKanbanColumnLabel(raw: string): LabelCheck {
  const value = raw.trim()
  if (value === '') return { ok: false, error: 'Введите название' }
  if (value.length > KANBAN_COLUMN_LABEL_MAX_LENGTH) {
    return {
      ok: false,
      error: `Слишком длинное название (макс. ${KANBAN_COLUMN_LABEL_MAX_LENGTH})`,
    }
  }
  return { ok: true, value }
}

export function normalizeKanbanColumnWipLimit(raw: unknown): number | undefined {
  if (typeof raw !== 'number' || !Number.isFinite(raw)) return undefined
  const limit = Math.trunc(raw)
  return limit >= 1 && limit <= 999 ? limit : undefined
}

export function isKanbanWipLimitExceeded(itemCount: number, wipLimit: number | undefined): boolean {
  return wipLimit !== undefined && itemCount > wipLimit
}

export function updateKanbanColumnWipLimit(
  settings: KanbanSettings,
  columnId: string,
  wipLimit: unknown,
): KanbanSettings {
  const limit = normalizeKanbanColumnWipLimit(wipLimit)
  return changeColumn(settings, columnId, ({ wipLimit: _old, ...column }) =>
    limit === undefined ? column : { ...column, wipLimit: limit },
  )
}

export function updateKanbanColumnLabel(
  settings: KanbanSettings,
  columnId: string,
  label: string,
): KanbanSettings {
  const checked = validateKanbanColumnLabel(label)
  if (!checked.ok) return settings
  return changeColumn(settings, columnId, column => ({ ...column, label: checked.value }))
}

// Any stored set as the board can use it. Empty labels stay empty here: the user may
// be about to type one.
export function normalizeKanbanSettings(raw: unknown): KanbanSettings {
  const columns: KanbanColumn[] = []
  const ids = new Set<string>()
  for (const column of listOf(raw, 'columns')) {
    const id = textOf(column.id)
    if (id === '' || ids.has(id)) continue
    ids.add(id)
    const kept: KanbanColumn = {
      id,
      label: textOf(column.label),
      color: normalizeProjectColor(column.color),
    }
    const icon = normalizeIconName(column.icon)
    if (icon) kept.icon = icon
    const wipLimit = normalizeKanbanColumnWipLimit(column.wipLimit)
    if (wipLimit !== undefined) kept.wipLimit = wipLimit
    columns.push(kept)
  }
  return columns.length > 0 ? { columns } : DEFAULT_KANBAN_SETTINGS
}

export function sanitizeKanbanSettingsForSave(raw: unknown): KanbanSettings {
  return {
    columns: normalizeKanbanSettings(raw).columns.map((column, index) =>
      column.label === '' ? { ...column, label: `Колонка ${index + 1}` } : column,
    ),
  }
}

export function isDefaultKanbanColumnLabel(id: string, label: string): boolean {
  const text = label.trim()
  const column = DEFAULT_KANBAN_COLUMNS.find(each => each.id === id)
  return (
    column !== undefined && (text === column.label || text === HISTORICAL_DEFAULT_COLUMN_LABELS[id])
  )
}

export function getBoardColumnIds(settings: KanbanSettings): string[] {
  return settings.columns.map(column => column.id)
}

// Every set has at least one column.
export function getFirstColumnId(settings: KanbanSettings): string {
  return settings.columns[0]?.id ?? ''
}

export function getLastColumnId(settings: KanbanSettings): string {
  return settings.columns.at(-1)?.id ?? ''
}

// Other columns or another order: only this moves cards.
export function isKanbanColumnsStructuralChange(
  prev: KanbanSettings,
  next: KanbanSettings,
): boolean {
  return (
    prev.columns.length !== next.columns.length ||
    prev.columns.some((column, index) => column.id !== next.columns[index]?.id)
  )
}

export function createKanbanColumnId(): string {
  return newTimedId('col_')
}

function changeColumn(
  settings: KanbanSettings,
  columnId: string,
  change: (column: KanbanColumn) => KanbanColumn,
): KanbanSettings {
  return {
    columns: settings.columns.map(column => (column.id === columnId ? change(column) : column)),
  }
}

// The entries of a stored list whose form nobody has checked yet.
export function listOf(raw: unknown, key: string): Record<string, unknown>[] {
  const list = isRecord(raw) ? raw[key] : undefined
  return Array.isArray(list) ? list.filter(isRecord) : []
}

export function textOf(value: unknown): string {
  return typeof value === 'string' ? value.trim() : ''
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null
}
