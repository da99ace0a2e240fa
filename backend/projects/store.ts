/*
 * Reads projects through one shared query and makes the small writes and checks that go with them.
 * Rows come joined with their origin and pass through `toProject`. New ids are drawn at random
 * until `isUsed` finds none like them, which reserves nothing: an id counts as taken once it
 * stands in one of the tables read there.
 */
import type { Label, Project } from '../../shared/records'
import type { Basis } from '../basis'
import { UserError } from '../errors'
import { randomId, readableId } from '../ids'
import type { Store } from '../store/store'

interface ProjectRow extends Omit<Project, 'label_palette' | 'origin' | 'file_path'> {
  label_palette: string | null
  origin: Project['origin']
}

/**
 * Ends inside the FROM clause, so a query can go on with a further JOIN or with WHERE. The LEFT
 * JOIN keeps projects that have no origin row; their origin is null.
 */
const columns = `projects.*, project_origin.origin
  FROM projects LEFT JOIN project_origin ON project_origin.project_id = projects.id`

// Spaces in their order, the default space first; inside by the user's order.
export function listProjects(store: Store): Project[] {
  return store
    .all<ProjectRow>(
      `SELECT ${columns} LEFT JOIN folders ON folders.id = projects.folder_id
       ORDER BY folders.id IS NOT NULL, folders.sort_order, folders.name, folders.id,
         projects.sort_order, projects.name, projects.id`,
    )
    .map(toProject)
}

export function requireProject(store: Store, id: string): Project {
  const row = store.get<ProjectRow>(`SELECT ${columns} WHERE projects.id = ?`, id)
  if (!row) throw new UserError('refusal.noProject')
  return toProject(row)
}

export function hasProject(store: Store, id: string): boolean {
  return store.get('SELECT 1 FROM projects WHERE id = ?', id) !== undefined
}

/**
 * The palette is stored as JSON. For null the key is left out of the record altogether.
 */
function toProject({ label_palette, ...row }: ProjectRow): Project {
  const project: Project = row
  if (label_palette !== null) project.label_palette = JSON.parse(label_palette) as Label[]
  return project
}

// Readable, because it stands in addresses, and never given twice.
export function newProjectId(store: Store, name: string): string {
  // A name that gives nothing readable still gets an id, which then starts with "project-".
  const start = readableId(name, 40) || 'project'
  for (;;) {
    const id = `${start}-${randomId(6)}`
    if (!isUsed(store, id)) return id
  }
}

export function newFolderId(store: Store): string {
  for (;;) {
    const id = `f_${randomId(12)}`
    if (!isUsed(store, id)) return id
  }
}

/**
 * Projects and folders share this check, so neither gets an id of the other. Items count too:
 * their project id stays taken even if the project's own row is gone.
 */
function isUsed(store: Store, id: string): boolean {
  return (
    store.get(
      `SELECT 1 FROM used_ids WHERE id = :id UNION ALL SELECT 1 FROM projects WHERE id = :id
       UNION ALL SELECT 1 FROM folders WHERE id = :id
       UNION ALL SELECT 1 FROM items WHERE project_id = :id`,
      { id },
    ) !== undefined
  )
}

export function rememberUsedId(store: Store, id: string): void {
  store.run('INSERT OR IGNORE INTO used_ids (id) VALUES (?)', id)
}

/**
 * `IS ?` also matches null, which `=` never does, so projects without a folder are counted as a
 * group of their own.
 */
export function nextProjectOrder(store: Store, folderId: string | null): number {
  const last = store.get<{ last: number | null }>(
    'SELECT MAX(sort_order) AS last FROM projects WHERE folder_id IS ?',
    folderId,
  )
  // MAX over no rows gives null, so the first project gets 0. After a highest order of 4 comes 5;
  // gaps aren't filled.
  return (last?.last ?? -1) + 1
}

// A project of the demo workspace that its user changed is the user's own from then on.
export function touchProject({ store, now }: Pick<Basis, 'store' | 'now'>, id: string): void {
  store.run('UPDATE projects SET updated_at = ? WHERE id = ?', now().toISOString(), id)
  // Changes an existing row only: a project without an origin gets none here.
  store.run(`UPDATE project_origin SET origin = 'demo-kept' WHERE project_id = ?`, id)
}

// Inside a write.
export function writeStatus(
  context: Pick<Basis, 'store' | 'now'>,
  id: string,
  status: Project['status'],
): void {
  context.store.run('UPDATE projects SET status = ? WHERE id = ?', status, id)
  touchProject(context, id)
}

/**
 * Callers have to store what this returns, since the argument may still have spaces around it.
 */
export function requireName(name: string): string {
  const trimmed = name.trim()
  if (trimmed === '') throw new UserError('refusal.nameMissing')
  return trimmed
}
