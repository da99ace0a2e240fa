import type { TodayItem } from '../../shared/items/lists'
import type { Item, Project } from '../../shared/records'
import { compareUnits } from '../../shared/text/compare-units'
import { PackedRows } from '../../shared/wire/recurring'
import type { StoreFollower } from '../store/follower'
import { noteChangedItems } from '../store/note-items'
import type { Store } from '../store/store'

type Card = Pick<Item, 'on_board' | 'status' | 'updated_at'>

interface ProjectLists {
  // In the tree: rows as the database writes them, one or several in each text, in the user's order.
  // Each has a comma before it.
  pages: readonly string[]
  diagrams: readonly string[]
  // On the board.
  cards: Card[]
  // What was made of them.
  treeRows: Kept<Partial<Record<'pages' | 'diagrams', PackedRows<TodayItem>>>>
  cardCount: Kept<number>
}

interface Row {
  id: string
  project_id: string
  kind: 'pages' | 'diagrams' | 'card'
  sidebar_rank: string
  text: string
  status: string
  updated_at: string
}

// What the tree shows of each project. The tree of the whole store is asked for after each change:
// only what has changed is read again, and no row is made into an object.
export class TreeLists implements StoreFollower {
  private projects: Map<string, ProjectLists> | null = null
  // Of projects in which something has changed: there it goes on. In order.
  private readonly rows = new Map<string, readonly Row[]>()

  constructor(private readonly store: Store) {}

  read(): ReadonlyMap<string, ProjectLists> {
    const { store } = this
    if (!this.projects) {
      noteChangedItems(store, 'changed_tree_items', ['id', 'project_id'])
      store.run('DELETE FROM changed_tree_items')
      this.projects = this.readAll()
      return this.projects
    }
    const changed = store.all<{ id: string; project_id: string }>(
      'SELECT * FROM changed_tree_items',
    )
    if (changed.length === 0) return this.projects
    const changedProjects = new Set(changed.map(({ project_id }) => project_id))
    const unread = [...changedProjects].filter(id => !this.rows.has(id))
    const known = changed.filter(({ project_id }) => this.rows.has(project_id))
    const changedIds = new Set(changed.map(({ id }) => id))
    const fresh = new Map(
      [
        ...this.readRows('project_id', unread),
        ...this.readRows('id', [...new Set(known.map(({ id }) => id))]),
      ].map(row => [row.id, row]),
    )
    for (const id of changedProjects) {
      const own = [...fresh.values()].filter(row => row.project_id === id)
      const others = (this.rows.get(id) ?? []).filter(row => !changedIds.has(row.id))
      // Most of them are in order already.
      const rows = [...others, ...own].sort(inOrder)
      this.rows.set(id, rows)
      if (rows.length > 0) this.projects.set(id, listsOf(rows))
      else this.projects.delete(id)
    }
    store.run('DELETE FROM changed_tree_items')
    return this.projects
  }

  // The notes of changes went with the connection.
  storeRecoded(): void {
    this.forget()
  }

  storeReplaced(): void {
    this.forget()
  }

  storeLocked(): void {
    this.forget()
  }

  private forget(): void {
    this.projects = null
    this.rows.clear()
  }

  private readRows(column: 'id' | 'project_id', values: readonly string[]): Row[] {
    if (values.length === 0) return []
    return this.store.all<Row>(
      `SELECT id, project_id, ${KIND} AS kind, sidebar_rank,
         IIF(on_board, '', ${ROW}) AS text, status, updated_at
       FROM items WHERE deleted_at IS NULL AND ${column} IN (SELECT value FROM json_each(?))`,
      JSON.stringify(values),
    )
  }

  // The database joins the rows of a whole store many times as quickly.
  private readAll(): Map<string, ProjectLists> {
    const projects = new Map<string, ProjectLists>()
    const listsIn = (id: string) => {
      const lists = projects.get(id) ?? listsOf([])
      projects.set(id, lists)
      return lists
    }
    const trees = this.store.all<{ project_id: string; kind: 'pages' | 'diagrams'; rows: string }>(
      `SELECT project_id, ${KIND} AS kind, group_concat(${ROW}, '' ORDER BY sidebar_rank, id) AS rows
       FROM items WHERE deleted_at IS NULL AND on_board = 0 GROUP BY project_id, kind`,
    )
    for (const { project_id, kind, rows } of trees) listsIn(project_id)[kind] = [rows]
    const cards = this.store.all<Omit<Card, 'on_board'> & { project_id: string }>(
      `SELECT project_id, status, updated_at FROM items
       WHERE deleted_at IS NULL AND on_board = 1`,
    )
    for (const { project_id, status, updated_at } of cards) {
      listsIn(project_id).cards.push({ on_board: true, status, updated_at })
    }
    return projects
  }
}

function inOrder(a: Row, b: Row): number {
  return compareUnits(a.sidebar_rank, b.sidebar_rank) || compareUnits(a.id, b.id)
}

function listsOf(rows: readonly Row[]): ProjectLists {
  const textsOf = (kind: Row['kind']) => rows.flatMap(row => (row.kind === kind ? row.text : []))
  const cards = rows.filter(({ kind }) => kind === 'card')
  return {
    pages: textsOf('pages'),
    diagrams: textsOf('diagrams'),
    cards: cards.map(({ status, updated_at }) => ({ on_board: true, status, updated_at })),
    treeRows: keep(),
    cardCount: keep(),
  }
}

// The same object until something in it is new: the connection then knows without a look at its text.
export function treeRows(
  lists: ProjectLists,
  { id, name, color }: Project,
): Partial<Record<'pages' | 'diagrams', PackedRows<TodayItem>>> {
  return lists.treeRows(JSON.stringify([name, color]), () => {
    const usual = { ...USUAL, project_id: id, project_name: name, project_color: color }
    const pack = (rows: readonly string[]) => new PackedRows<TodayItem>(FIELDS, usual, rows)
    return {
      ...(lists.pages.length > 0 && { pages: pack(lists.pages) }),
      ...(lists.diagrams.length > 0 && { diagrams: pack(lists.diagrams) }),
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

const ROW = `',' || IIF(
  type = 'note' AND body_format = 'html' AND due_date IS NULL AND scheduled_at IS NULL
    AND all_day AND NOT locked,
  json_array(${ALWAYS}),
  json_array(${ALWAYS}, type, body_format, due_date, scheduled_at,
    json(IIF(all_day, 'true', 'false')), json(IIF(locked, 'true', 'false')))
)`

const KIND = "CASE WHEN on_board THEN 'card' WHEN type = 'diagram' THEN 'diagrams' ELSE 'pages' END"
