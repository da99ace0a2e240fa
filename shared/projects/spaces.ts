import { z } from 'zod'
import {
  type KanbanSettings,
  KanbanSettingsSchema,
  normalizeKanbanSettings,
} from '../board/columns'
import type { Project, ProjectFolder } from '../records'
import { collator } from '../text/collator'
import { compareUnits } from '../text/compare-units'

// Projects are grouped into spaces. Every root folder is one; projects without a
// folder belong to the default space, which has none.
export const DEFAULT_SPACE_ID = '__default__'
export const DEFAULT_SPACE_NAME = 'Основной'

// Letters and numbers of any script, "_" and "-".
export const SLUG_ID_RE = /^[\p{L}\p{N}_-]+$/u

export const KANBAN_BY_SPACE_MAX = 50
export const KANBAN_COLUMNS_BY_PROJECT_MAX = 1000
const KANBAN_COLUMNS_PER_PROJECT_MAX = 20

export const KanbanSpaceKeySchema = z
  .string()
  .min(1)
  .max(64)
  .regex(SLUG_ID_RE, 'Недопустимый идентификатор спейса')

// Of a refused key the reader learns what is wrong with it, not "Invalid key in record".
const tellKeyFault: z.core.$ZodErrorMap = issue =>
  issue.code === 'invalid_key' ? issue.issues[0]?.message : undefined

export const KanbanBySpaceSchema = z
  .record(KanbanSpaceKeySchema, KanbanSettingsSchema, { error: tellKeyFault })
  .refine(sets => Object.keys(sets).length <= KANBAN_BY_SPACE_MAX, 'Не более 50 наборов колонок')
export type KanbanBySpace = z.infer<typeof KanbanBySpaceSchema>

export const KanbanProjectKeySchema = KanbanSpaceKeySchema

const COLUMN_ID_MAX_CHARS = 64
const KanbanSelectedColumnIdSchema = z
  .string()
  .min(1)
  .max(COLUMN_ID_MAX_CHARS)
  .regex(SLUG_ID_RE, 'Недопустимый идентификатор колонки')

export const KanbanSelectedListSchema = z
  .array(KanbanSelectedColumnIdSchema)
  .max(KANBAN_COLUMNS_PER_PROJECT_MAX)
  .refine(ids => new Set(ids).size === ids.length, 'Дубли выбранных колонок')

export const KanbanColumnsByProjectSchema = z
  .record(KanbanProjectKeySchema, KanbanSelectedListSchema, { error: tellKeyFault })
  .refine(
    lists => Object.keys(lists).length <= KANBAN_COLUMNS_BY_PROJECT_MAX,
    'Не более 1000 проектов со своей выборкой',
  )
export type KanbanColumnsByProject = z.infer<typeof KanbanColumnsByProjectSchema>

export interface WorkspaceSpace {
  id: string
  name: string
}

type Folder = Pick<ProjectFolder, 'id' | 'parent_id'>

// The root above a folder. A parent that doesn't exist counts as none, a circle of
// parents belongs to the default space.
export function spaceIdOfFolder(
  folderId: string | null | undefined,
  folders: readonly Folder[],
): string {
  return spaceFinder(folders)(folderId)
}

// For many questions about the same folders.
function spaceFinder(folders: readonly Folder[]): (id: string | null | undefined) => string {
  const byId = new Map(folders.map(folder => [folder.id, folder]))
  return folderId => {
    const visited = new Set<Folder>()
    let folder = byId.get(folderId ?? '')
    while (folder && !visited.has(folder)) {
      visited.add(folder)
      const parent = byId.get(folder.parent_id ?? '')
      if (!parent) return folder.id
      folder = parent
    }
    return DEFAULT_SPACE_ID
  }
}

export function spaceIdOfProject(
  project: Pick<Project, 'folder_id'>,
  folders: readonly Folder[],
): string {
  return spaceIdOfFolder(project.folder_id, folders)
}

function isSpaceRootFolder(folderId: string, folders: readonly Folder[]): boolean {
  return spaceIdOfFolder(folderId, folders) === folderId
}

const byName = collator(undefined, { sensitivity: 'base' })

function listRootFolders<F extends ProjectFolder>(folders: readonly F[]): F[] {
  const ids = new Set(folders.map(folder => folder.id))
  return folders
    .filter(folder => !folder.parent_id || !ids.has(folder.parent_id))
    .sort((a, b) => a.sort_order - b.sort_order || byName.compare(a.name, b.name))
}

// The default space stands first, and only while something belongs to it.
export function listWorkspaceSpaces(
  folders: readonly ProjectFolder[],
  projects: readonly Pick<Project, 'folder_id'>[],
  defaultName = DEFAULT_SPACE_NAME,
): WorkspaceSpace[] {
  const roots = listRootFolders(folders)
  const spaces = roots.map(({ id, name }) => ({ id, name }))
  const spaceOf = spaceFinder(folders)
  const hasDefault =
    roots.length === 0 || projects.some(project => spaceOf(project.folder_id) === DEFAULT_SPACE_ID)
  if (hasDefault) {
    spaces.unshift({ id: DEFAULT_SPACE_ID, name: defaultName.trim() || DEFAULT_SPACE_NAME })
  }
  return spaces
}

export function normalizeActiveSpaceId(
  savedId: string | null | undefined,
  spaces: readonly WorkspaceSpace[],
): string {
  const space = spaces.find(each => each.id === savedId) ?? spaces[0]
  return space?.id ?? DEFAULT_SPACE_ID
}

export function filterProjectsBySpace<P extends Pick<Project, 'folder_id'>>(
  projects: readonly P[],
  folders: readonly Folder[],
  spaceId: string,
): P[] {
  const spaceOf = spaceFinder(folders)
  return projects.filter(project => spaceOf(project.folder_id) === spaceId)
}

// The folders below the space's own one. Folders are flat now: only old data has any.
export function filterFoldersBySpace<F extends Folder>(
  folders: readonly F[],
  spaceId: string,
): F[] {
  if (spaceId === DEFAULT_SPACE_ID) return []
  const spaceOf = spaceFinder(folders)
  return folders.filter(folder => folder.id !== spaceId && spaceOf(folder.id) === spaceId)
}

// The own columns of a folder that is no space any more are ignored.
function isSpaceOverrideActive(
  spaceId: string,
  kanbanBySpace: KanbanBySpace | undefined,
  folders: readonly Folder[],
): boolean {
  const set = ownEntry(kanbanBySpace, spaceId)
  if (!set || set.columns.length === 0) return false
  return spaceId === DEFAULT_SPACE_ID || isSpaceRootFolder(spaceId, folders)
}

export function resolveKanbanForSpace(
  sources: { kanbanBySpace?: KanbanBySpace | undefined },
  spaceId: string,
  folders: readonly Folder[],
): KanbanSettings {
  const isOwn = isSpaceOverrideActive(spaceId, sources.kanbanBySpace, folders)
  return normalizeKanbanSettings(isOwn ? ownEntry(sources.kanbanBySpace, spaceId) : null)
}

export function effectiveKanbanForProject(
  sources: { kanbanBySpace?: KanbanBySpace | undefined },
  project: Pick<Project, 'folder_id'>,
  folders: readonly Folder[],
): KanbanSettings {
  return resolveKanbanForSpace(sources, spaceIdOfProject(project, folders), folders)
}

function isColumnId(id: unknown): id is string {
  return typeof id === 'string' && id.length <= COLUMN_ID_MAX_CHARS && SLUG_ID_RE.test(id)
}

// A stored selection carries no order: columns always stand as their set has them.
export function resolveSelectedColumnIds(raw: unknown): string[] {
  if (!Array.isArray(raw)) return []
  return [...new Set(raw.filter(isColumnId))]
    .sort(compareUnits)
    .slice(0, KANBAN_COLUMNS_PER_PROJECT_MAX)
}

// A selection that fits no column of the set shows the whole set.
export function applySelectedColumns(kanban: KanbanSettings, selected: unknown): KanbanSettings {
  const ids = new Set(resolveSelectedColumnIds(selected))
  const columns = kanban.columns.filter(column => ids.has(column.id))
  return columns.length > 0 ? { columns } : kanban
}

export function isSelectionFailSafe(kanban: KanbanSettings, selected: unknown): boolean {
  const ids = resolveSelectedColumnIds(selected)
  return ids.length > 0 && !kanban.columns.some(column => ids.includes(column.id))
}

// Ids left over from another set.
export function inertSelectedColumnIds(kanban: KanbanSettings, selected: unknown): string[] {
  const known = new Set(kanban.columns.map(column => column.id))
  return resolveSelectedColumnIds(selected).filter(id => !known.has(id))
}

// What remains of a selection after the user changed it. Every column of the set
// chosen is the whole set, which needs no entry.
export function normalizeSelectionGesture(kanban: KanbanSettings, selected: unknown): string[] {
  const ids = resolveSelectedColumnIds(selected)
  if (inertSelectedColumnIds(kanban, ids).length > 0) return ids
  return kanban.columns.every(column => ids.includes(column.id)) ? [] : ids
}

function ownEntry(sets: KanbanBySpace | undefined, id: string): KanbanSettings | undefined {
  return sets && Object.hasOwn(sets, id) ? sets[id] : undefined
}
