/*
 * Remembers how each board is looked at, as one JSON object under a single key, with a map by
 * scope for each setting. Reading goes through load, which drops whatever it doesn't recognise, so
 * callers get usable values or the default. Writing goes through save, which reads everything
 * anew, changes one entry and puts the whole back.
 */
import { places } from '../shell'

// How each board is looked at: kept in the window, for a project or for all of them.

const STORAGE_KEY = 'zelkora.kanban-board.v1'

export type BoardView = 'board' | 'list'

const LIST_SORT_KEYS = ['title', 'project', 'due', 'priority'] as const
export type ListSortKey = (typeof LIST_SORT_KEYS)[number]

export interface ListSort {
  key: ListSortKey
  dir: 'asc' | 'desc'
}

type ByScope<Value> = Readonly<Record<string, Value>>

export interface KanbanBoardUiState {
  collapsedColumnsByScope: ByScope<readonly string[]>
  // A missing one is the board.
  viewByScope: ByScope<BoardView>
  // A missing one: as on the board.
  listSortByScope: ByScope<ListSort>
  listCollapsedGroupsByScope: ByScope<readonly string[]>
}

type CollapsedField = 'collapsedColumnsByScope' | 'listCollapsedGroupsByScope'

export function kanbanBoardScopeKey(projectId: string | null): string {
  // All projects together need a key too, since null can't be one. It is part of what is stored:
  // another word would lose the settings kept under it.
  return projectId ?? '__all__'
}

export function loadBoardViewMode(scopeKey: string): BoardView {
  return load().viewByScope[scopeKey] ?? 'board'
}

export function saveBoardViewMode(scopeKey: string, view: BoardView): void {
  // The default isn't stored; choosing it removes the entry.
  save('viewByScope', scopeKey, view === 'board' ? null : view)
}

export function loadListSort(scopeKey: string): ListSort | null {
  return load().listSortByScope[scopeKey] ?? null
}

export function saveListSort(scopeKey: string, sort: ListSort | null): void {
  save('listSortByScope', scopeKey, sort)
}

// Columns that are gone are forgotten.
export function loadCollapsed(
  field: CollapsedField,
  scopeKey: string,
  validIds: readonly string[],
): ReadonlySet<string> {
  return new Set((load()[field][scopeKey] ?? []).filter(id => validIds.includes(id)))
}

export function toggleCollapsed(
  field: CollapsedField,
  scopeKey: string,
  columnId: string,
  validIds: readonly string[],
): ReadonlySet<string> {
  // Starts from the valid ids only, so saving also clears out columns that are gone. The copy is
  // needed because the loaded set is read-only.
  const next = new Set(loadCollapsed(field, scopeKey, validIds))
  // delete tells whether the id was there: {a, b} with 'a' becomes {b}, and with 'c' {a, b, c}. An
  // empty result takes the entry away.
  if (!next.delete(columnId)) next.add(columnId)
  save(field, scopeKey, next.size > 0 ? [...next] : null)
  return next
}

function normalizeState(parsed: unknown): KanbanBoardUiState {
  const strings = (value: unknown) =>
    Array.isArray(value) ? value.filter(entry => typeof entry === 'string') : null
  return {
    collapsedColumnsByScope: entriesOf(parsed, 'collapsedColumnsByScope', strings),
    viewByScope: entriesOf(parsed, 'viewByScope', value =>
      value === 'board' || value === 'list' ? value : null,
    ),
    listSortByScope: entriesOf(parsed, 'listSortByScope', value => {
      // Null would throw when taken apart; other odd values just give undefined fields, which the
      // next line turns down.
      const { key, dir } = (value ?? {}) as Partial<ListSort>
      const isKnown = LIST_SORT_KEYS.some(each => each === key) && (dir === 'asc' || dir === 'desc')
      return isKnown ? ({ key, dir } as ListSort) : null
    }),
    listCollapsedGroupsByScope: entriesOf(parsed, 'listCollapsedGroupsByScope', strings),
  }
}

/**
 * Checks entry by entry, so one bad value costs its own scope and not the rest. A null from read
 * means unusable.
 */
function entriesOf<Value>(
  parsed: unknown,
  field: keyof KanbanBoardUiState,
  read: (value: unknown) => Value | null,
): ByScope<Value> {
  const map = (parsed as Partial<Record<string, unknown>> | null)?.[field]
  const clean: Record<string, Value> = {}
  for (const [scope, value] of Object.entries(map ?? {})) {
    const known = read(value)
    if (known !== null) clean[scope] = known
  }
  return clean
}

function load(): KanbanBoardUiState {
  try {
    return normalizeState(JSON.parse(places.getItem(STORAGE_KEY) ?? 'null'))
  } catch {
    // Text that can't be parsed counts as nothing stored, and every setting falls back to its
    // default.
    return normalizeState(null)
  }
}

// Null takes the scope's entry away.
function save<Field extends keyof KanbanBoardUiState>(
  field: Field,
  scopeKey: string,
  value: KanbanBoardUiState[Field][string] | null,
): void {
  // Read right before writing, so that the other settings and scopes are kept. Entries that
  // normalizeState dropped are gone from storage after this.
  const state = load()
  const { [scopeKey]: _old, ...others } = state[field] as ByScope<unknown>
  const entries = value === null ? others : { ...others, [scopeKey]: value }
  places.setItem(STORAGE_KEY, JSON.stringify({ ...state, [field]: entries }))
}
