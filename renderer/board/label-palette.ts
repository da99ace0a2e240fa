/*
 * Gathers the labels that can be offered for one project or for a set of items. For one project,
 * its own palette is joined with the cards of the board that is shown; for several, the palettes
 * of their projects are merged.
 */
import { normalizeLabelPalette } from '../../shared/projects/label-palette'
import type { Item, Label } from '../../shared/records'
import { buildEffectiveLabelPalette, findProject, mergeProjectPalettes } from '../projects'
import { shownBoard } from './board-store'

// What a project offers, and what its cards use besides.
export function labelPaletteOf(projectId: string): Label[] {
  const palette = normalizeLabelPalette(findProject(projectId)?.label_palette)
  // With no board shown, the list of cards is empty and the project's own palette is all there is
  // to go by.
  return buildEffectiveLabelPalette(palette, projectId, shownBoard()?.boardTasks ?? [])
}

export function labelPaletteOfAll(items: readonly Item[]): Label[] {
  // Each project counts once, however many items it has. Ids without a known project fall out, as
  // `flatMap` drops the empty array.
  const projects = [...new Set(items.map(item => item.project_id))].flatMap(
    id => findProject(id) ?? [],
  )
  return mergeProjectPalettes(projects)
}
