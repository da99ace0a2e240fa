/*
 * Inserts a new active project and fills in what the request leaves out: a colour, a place in the
 * order and labels in the user's language. The name and the folder are checked first, so a bad
 * request fails before anything is inserted.
 */
import type { ParsedPayloadOf } from '../../shared/channels/channel'
import type { projectChannels } from '../../shared/channels/projects'
import { normalizeProjectColor, pickAutoProjectColor } from '../../shared/projects/colors'
import { ENGLISH_LABEL_PALETTE } from '../../shared/projects/label-palette'
import type { Project } from '../../shared/records'
import type { Locale } from '../../shared/settings/record'
import type { Basis } from '../basis'
import { requireFolder } from '../folders/store'
import { newProjectId, nextProjectOrder, requireName, requireProject } from './store'

type NewProject = ParsedPayloadOf<(typeof projectChannels)['projects:create']>

// Inside a write.
export function createProject(
  { now, settings, store }: Pick<Basis, 'now' | 'settings' | 'store'>,
  project: NewProject,
): Project {
  const name = requireName(project.name)
  const folderId = project.folder_id ?? null
  if (folderId !== null) requireFolder(store, folderId)
  // `IS` matches null as well, so projects outside any folder are neighbours of each other.
  // Archived ones don't count, and the colours matter only when the request names none.
  const neighbours = store.all<{ color: string }>(
    `SELECT color FROM projects WHERE folder_id IS ? AND status = 'active'`,
    folderId,
  )
  const id = newProjectId(store, name)
  // One moment for both columns: `updated_at = created_at` is how an untouched first project is
  // recognised later.
  const time = now().toISOString()
  store.run(
    `INSERT INTO projects (id, name, goal, status, color, icon, due, folder_id, sort_order,
       label_palette, created_at, updated_at)
     VALUES (?, ?, ?, 'active', ?, ?, ?, ?, ?, ?, ?, ?)`,
    id,
    name,
    project.goal ?? null,
    project.color === undefined
      ? pickAutoProjectColor(neighbours.map(neighbour => neighbour.color))
      : normalizeProjectColor(project.color),
    project.icon ?? null,
    project.due ?? null,
    folderId,
    nextProjectOrder(store, folderId),
    paletteIn(settings.onDevice().uiLocale),
    time,
    time,
  )
  return requireProject(store, id)
}

// As it is stored.
export function paletteIn(locale: Locale): string | null {
  // Null stands for the default labels, which `normalizeLabelPalette` fills in on reading; only
  // English is written out.
  return locale === 'en' ? JSON.stringify(ENGLISH_LABEL_PALETTE) : null
}
