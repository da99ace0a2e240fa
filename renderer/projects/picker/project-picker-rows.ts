/*
 * Turns projects and folders into the rows of the project picker. Rows are built and sorted first,
 * then narrowed by the search, then grouped by folder name. Each step keeps the order it gets, so
 * the sorting done at the start decides what the user sees.
 */
import { normalizeProjectColor } from '../../../shared/projects/colors'
import type { Project, ProjectFolder } from '../../../shared/records'
import { collator } from '../../../shared/text/collator'
import { foldCase } from '../../../shared/text/fold-letters'

export interface PickerProjectRow {
  id: string
  name: string
  color: string
  folderId: string | null
  // Null: no folder, or an unknown one.
  folderName: string | null
}

export interface PickerProjectGroup {
  group: string | null
  rows: readonly PickerProjectRow[]
}

// Sorted by folder, those without one last. Null allows every active project.
export function buildPickerProjects(
  projects: readonly Project[],
  folders: readonly Pick<ProjectFolder, 'id' | 'name'>[],
  allowedProjectIds: readonly string[] | null,
): PickerProjectRow[] {
  // An id missing here gives a null folder name, so a project of an unknown folder is listed with
  // those that have none.
  const folderNames = new Map(folders.map(({ id, name }) => [id, name]))
  return projects
    .filter(({ id, status }) => status === 'active' && (allowedProjectIds?.includes(id) ?? true))
    .map(({ id, name, color, folder_id }) => ({
      id,
      name,
      color: normalizeProjectColor(color),
      folderId: folder_id ?? null,
      folderName: folderNames.get(folder_id ?? '') ?? null,
    }))
    .sort((a, b) => compareFolderNames(a, b) || russian.compare(a.name, b.name))
}

export function filterPickerProjects(
  rows: readonly PickerProjectRow[],
  query: string,
): readonly PickerProjectRow[] {
  // A query of spaces alone counts as empty. A match on the folder's name keeps all its rows:
  // "раб" finds everything in "Работа".
  const wanted = foldCase(query.trim())
  if (!wanted) return rows
  return rows.filter(({ name, folderName }) =>
    [name, folderName ?? ''].some(text => foldCase(text).includes(wanted)),
  )
}

// Folders of the same name share a group.
export function groupPickerProjects(rows: readonly PickerProjectRow[]): PickerProjectGroup[] {
  // A Map keeps the order of first insertion and takes null as a key. Rows of one group must
  // already be adjacent, or the picker's index, counted through the flat rows, would jump about on
  // screen.
  const groups = new Map<string | null, PickerProjectRow[]>()
  for (const row of rows) {
    const group = groups.get(row.folderName)
    if (group) group.push(row)
    else groups.set(row.folderName, [row])
  }
  return [...groups].map(([group, members]) => ({ group, rows: members }))
}

const russian = collator('ru')

function compareFolderNames(a: PickerProjectRow, b: PickerProjectRow): number {
  // With only a's folder missing this is 1 - 0 = 1, which puts a last. With both missing it is 0,
  // and the project names decide.
  if (a.folderName === null || b.folderName === null) {
    return Number(a.folderName === null) - Number(b.folderName === null)
  }
  return russian.compare(a.folderName, b.folderName)
}
