import type { Item, Label } from '../../../shared/records'

// Labels are told apart by name, whatever its case. The rules of a project's own
// palette stand in shared/projects/label-palette.

export { pickNextLabelColor } from '../../../shared/projects/label-colors'

type Labelled = Pick<Item, 'labels'>

function itemHasLabel(item: Labelled, name: string): boolean {
  return paletteHasLabel(item.labels ?? [], name)
}

// No names: every item passes.
export function itemHasAnyLabel(item: Labelled, names: readonly string[]): boolean {
  return names.length === 0 || names.some(name => itemHasLabel(item, name))
}

export function paletteHasLabel(palette: readonly Label[], name: string): boolean {
  const wanted = name.toLowerCase()
  return palette.some(label => label.name.toLowerCase() === wanted)
}
