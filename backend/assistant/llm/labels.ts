/*
 * Turns label names into labels with colors, looking them up in the project's palette and
 * extending the palette by those found nowhere. The caller must hold the write, since reading the
 * palette and storing it again belong together.
 */
import { pickNextLabelColor } from '../../../shared/projects/label-colors'
import { normalizeLabelPalette } from '../../../shared/projects/label-palette'
import type { Label } from '../../../shared/records'
import type { Basis } from '../../basis'
import { requireProject, touchProject } from '../../projects/store'

// Labels by their names, as the project's palette has them. New ones join it. Inside a write.
export function labelsNamed(
  context: Basis,
  projectId: string,
  names: readonly string[],
  own: readonly Label[] = [],
): Label[] {
  const palette = normalizeLabelPalette(requireProject(context.store, projectId).label_palette)
  const labels = new Map<string, Label>()
  const added: Label[] = []
  for (const name of names.map(each => each.trim()).filter(Boolean)) {
    const isSame = (label: Label) => keyOf(label.name) === keyOf(name)
    // The palette wins over `own`, so its color counts. A label found only in `own` is used as it
    // is and doesn't join the palette.
    let label = palette.find(isSame) ?? own.find(isSame) ?? added.find(isSame)
    if (!label) {
      label = { name, color: pickNextLabelColor([...palette, ...added]) }
      added.push(label)
    }
    // "Bug" and " bug " share the key "bug" and give one label.
    labels.set(keyOf(name), label)
  }
  if (added.length > 0) {
    context.store.run(
      'UPDATE projects SET label_palette = ? WHERE id = ?',
      JSON.stringify([...palette, ...added]),
      projectId,
    )
    touchProject(context, projectId)
  }
  return [...labels.values()]
}

function keyOf(name: string): string {
  return name.trim().toLowerCase()
}
