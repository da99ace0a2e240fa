import type { TodayItem } from '../../shared/items/lists'
import type { Item, Project } from '../../shared/records'
import { PackedRows } from '../../shared/wire/recurring'
import type { StoreFollower } from '../store/follower'
import type { Store } from '../store/store'

type Card = Pick<Item, 'on_board' | 'status' | 'updated_at'>

interface ProjectLists {
  // In the tree: rows as the database writes them.
  pages: string
  diagrams: string
  // On the board.
  cards: Card[]
  // What was made of them.
  treeRows: Kept<Partial<Record<'pages' | 'diagrams', PackedRows<TodayItem>>>>
  cardCount: Kept<number>
}

// What the tree shows of each project. The tree of the whole store is asked for after each change:
// only projects in which something changed are read again, and no row is made into an object.
export class TreeLists implements StoreFollower {
  private projects: Map<string, ProjectLists> | null = null

  constructor(private readonly store: Store) {}

  read(): ReadonlyMap<string, ProjectLists> {
    const { store } = this
    if (!this.projects) {
      for (const statement of CHANGE_NOTES) store.run(statement)
      store.run('DELETE FROM changed_projects')
      this.projects = new Map()
      this.readInto(this.projects, 'TRUE')
      return this.projects
    }
    const changed = store.all<{ id: string }>('SELECT id FROM changed_projects')
    if (changed.length === 0) return this.projects
    const ids = changed.map(({ id }) => id)
    for (const id of ids) this.projects.delete(id)
    this.readInto(
      this.projects,
      'project_id IN (SELECT value FROM json_each(?))',
      JSON.stringify(ids),
    )
    store.run('DELETE FROM changed_projects')
    return this.projects
  }

  // The notes of changes went with the connection.
  storeRecoded(): void {
    this.projects = null
  }

  storeReplaced(): void {
    this.projects = null
  }

  storeLocked(): void {
    this.projects = null
  }

  private readInto(
    projects: Map<string, ProjectLists>,
    condition: string,
    ...values: string[]
  ): void {
    const listsOf = (id: string) => {
      const lists = projects.get(id) ?? {
        ...{ pages: '', diagrams: '', cards: [] },
        ...{ treeRows: keep(), cardCount: keep() },
      }
      projects.set(id, lists)
      return lists
    }
    const trees = this.store.all<{ project_id: string; kind: 'pages' | 'diagrams'; rows: string }>(
      `SELECT project_id, IIF(type = 'diagram', 'diagrams', 'pages') AS kind,
         group_concat(${ROW}, ',' ORDER BY sidebar_rank, id) AS rows
       FROM items WHERE deleted_at IS NULL AND on_board = 0 AND ${condition}
       GROUP BY project_id, kind`,
      ...values,
    )
    for (const { project_id, kind, rows } of trees) listsOf(project_id)[kind] = rows
    const cards = this.store.all<Omit<Card, 'on_board'> & { project_id: string }>(
      `SELECT project_id, status, updated_at FROM items
       WHERE deleted_at IS NULL AND on_board = 1 AND ${condition}`,
      ...values,
    )
    for (const { project_id, status, updated_at } of cards) {
      listsOf(project_id).cards.push({ on_board: true, status, updated_at })
    }
  }
}

// The same object until something in it is new: the connection then knows without a look at its text.
export function treeRows(
  lists: ProjectLists,
  { id, name, color }: Project,
): Partial<Record<'pages' | 'diagrams', PackedRows<TodayItem>>> {
  return lists.treeRows(JSON.stringify([name, color]), () => {
    const usual = { ...USUAL, project_id: id, project_name: name, project_color: color }
    const pack = (rows: string) => new PackedRows<TodayItem>(FIELDS, usual, rows)
    return {
      ...(lists.pages && { pages: pack(lists.pages) }),
      ...(lists.diagrams && { diagrams: pack(lists.diagrams) }),
    }
  })
}

// Makes a value again only when it is made of something else than the last time.
type Kept<Value> = (of: string, make: () => Value) => Value

function keep<Value>(): Kept<Value> {
  let last: { of: string; value: Value } | undefined
  return (of, make) => {
    if (last?.of !== of) last = { of, value: make() }
    return last.value
  }
}

const USUAL = {
  type: 'note',
  body_format: 'html',
  due_date: null,
  scheduled_at: null,
  all_day: true,
  locked: false,
} satisfies Partial<TodayItem>

const FIELDS = [
  ...(['id', 'title', 'sidebar_rank', 'sidebar_folder_id', 'status'] as const),
  ...(Object.keys(USUAL) as (keyof typeof USUAL)[]),
]

const ALWAYS = 'id, title, sidebar_rank, sidebar_folder_id, status'

const ROW = `IIF(
  type = 'note' AND body_format = 'html' AND due_date IS NULL AND scheduled_at IS NULL
    AND all_day AND NOT locked,
  json_array(${ALWAYS}),
  json_array(${ALWAYS}, type, body_format, due_date, scheduled_at,
    json(IIF(all_day, 'true', 'false')), json(IIF(locked, 'true', 'false')))
)`

// They live as long as the connection, and a write that is taken back takes its notes along.
const CHANGE_NOTES = [
  'CREATE TEMP TABLE IF NOT EXISTS changed_projects (id TEXT PRIMARY KEY) WITHOUT ROWID',
  ...[
    ['INSERT', 'NEW'],
    ['UPDATE', 'NEW'],
    ['UPDATE', 'OLD'],
    ['DELETE', 'OLD'],
  ].map(
    ([event, row]) =>
      `CREATE TEMP TRIGGER IF NOT EXISTS note_project_${event}_${row} AFTER ${event} ON main.items
       BEGIN
         INSERT OR REPLACE INTO changed_projects (id) VALUES (${row}.project_id);
       END`,
  ),
]
