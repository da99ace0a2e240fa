/*
 * Removes a label by its name from a project's items and then from its palette. The items are
 * worked through in batches, and one closing write takes care of those labelled meanwhile, so that
 * no item still has the label when the palette loses it.
 */
import { normalizeLabelPalette } from '../../shared/projects/label-palette'
import type { Label, Project } from '../../shared/records'
import type { Basis } from '../basis'
import { requireProject, touchProject } from '../projects/store'
import { inBatches } from '../store/in-turns'
import { changeItem } from './write'

// Takes a label off every item, and out of the project at last: when the program ends in between, it
// can be removed once more.
export async function removeLabel(
  context: Basis,
  projectId: string,
  labelName: string,
): Promise<Project> {
  const { store } = context
  const isRemoved = (label: Label) => sameLabel(label.name, labelName)
  const takeOff = ({ id }: { id: string }) => {
    // Read anew, because the item can have changed since it was listed. One that is gone counts as
    // having no labels and is skipped.
    const item = store.get<{ labels: string }>(
      'SELECT labels FROM items WHERE id = ? AND project_id = ? AND deleted_at IS NULL',
      ...[id, projectId],
    )
    const labels: Label[] = item ? JSON.parse(item.labels) : []
    if (!labels.some(isRemoved)) return
    changeItem(context, id, { labels: labels.filter(label => !isRemoved(label)) })
  }
  // SQL only sorts out empty lists; the names are compared here, by the same rule as everywhere
  // else in the removal.
  const labelled = () =>
    store
      .all<{ id: string; labels: string }>(
        `SELECT id, labels FROM items
         WHERE project_id = ? AND labels <> '[]' AND deleted_at IS NULL`,
        projectId,
      )
      .filter(({ labels }) => (JSON.parse(labels) as Label[]).some(isRemoved))

  requireProject(store, projectId)
  await inBatches(store, labelled(), batch => batch.forEach(takeOff))
  return store.write(() => {
    // Somebody can have given it to others meanwhile.
    for (const item of labelled()) takeOff(item)
    // Read inside the write, so that changes made to the palette during the batches are kept.
    const palette = normalizeLabelPalette(requireProject(store, projectId).label_palette)
    store.run(
      'UPDATE projects SET label_palette = ? WHERE id = ?',
      JSON.stringify(palette.filter(label => !isRemoved(label))),
      projectId,
    )
    touchProject(context, projectId)
    return requireProject(store, projectId)
  })
}

/**
 * "Bug " and "bug" are the same label.
 */
function sameLabel(a: string, b: string): boolean {
  return a.trim().toLowerCase() === b.trim().toLowerCase()
}
