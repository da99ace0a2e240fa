import { dedupLabels, normalizeLabelPalette } from '../../../shared/projects/label-palette'
import type { Item, Label, Project } from '../../../shared/records'
import { collator } from '../../../shared/text/collator'

// Names are compared without regard to case. Of several spellings the first one met
// stays, with its colour.

type WithPalette = Pick<Project, 'label_palette'>
type WithLabels = Pick<Item, 'project_id' | 'labels'>

export function mergeProjectPalettes(projects: readonly WithPalette[]): Label[] {
  return dedupLabels(projects.flatMap(project => normalizeLabelPalette(project.label_palette)))
}

// The labels that tasks use, and pages on the board, for its filter: as the palettes of their projects
// spell and order them, then the others by name.
export function collectTaskLabelFilters(
  items: readonly (WithLabels & Pick<Item, 'type' | 'on_board'>)[],
  projects: readonly (WithPalette & Pick<Project, 'id'>)[],
): Label[] {
  const tasks = items.filter(item => item.type === 'task' || item.on_board)
  const owners = new Set(tasks.map(task => task.project_id))
  const palette = mergeProjectPalettes(projects.filter(project => owners.has(project.id)))
  const used = dedupLabels(tasks.flatMap(task => task.labels ?? []))
  const usedNames = new Set(used.map(nameKey))
  const paletteNames = new Set(palette.map(nameKey))
  return [
    ...palette.filter(label => usedNames.has(nameKey(label))),
    ...used
      .filter(label => !paletteNames.has(nameKey(label)))
      .sort((a, b) => russianOrder.compare(a.name, b.name)),
  ]
}

// What a project offers, and behind it what its items use besides.
export function buildEffectiveLabelPalette(
  palette: readonly Label[],
  projectId: string,
  items: readonly WithLabels[],
): Label[] {
  const own = items.filter(item => item.project_id === projectId)
  return dedupLabels([...palette, ...own.flatMap(item => item.labels ?? [])])
}

const nameKey = (label: Label) => label.name.trim().toLowerCase()
const russianOrder = collator('ru')
