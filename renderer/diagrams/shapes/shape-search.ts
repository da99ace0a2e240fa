/*
 * Finds shapes by their names and synonyms, then sorts the finds into the sets of the catalogue.
 */
import type { ShapeCatalogSet } from '../../../shared/shapes/catalog'
import type { ShapeTemplate } from '../../../shared/shapes/template'
import { foldCase } from '../../../shared/text/fold-letters'

// In both languages, whatever the interface speaks. The same list when nothing is asked for.
export function searchShapes(
  shapes: readonly ShapeTemplate[],
  query: string,
): readonly ShapeTemplate[] {
  // Query and names go through the same folding, or they couldn't match. A query of spaces alone
  // counts as empty.
  const wanted = normalizeShapeQuery(query)
  if (wanted === '') return shapes
  return shapes.filter(shape => haystack(shape).some(text => text.includes(wanted)))
}

export interface ShapeGroup {
  set: ShapeCatalogSet
  shapes: readonly ShapeTemplate[]
}

export function groupShapesBySet(
  catalog: readonly ShapeCatalogSet[],
  shapes: readonly ShapeTemplate[],
): ShapeGroup[] {
  // Follows the order of the catalogue, and within a set that of the given shapes. Sets left empty
  // drop out.
  return catalog
    .map(set => ({ set, shapes: shapes.filter(shape => shape.set === set.id) }))
    .filter(group => group.shapes.length > 0)
}

function haystack({ name, synonyms }: ShapeTemplate): string[] {
  return [name.ru, name.en, ...synonyms.ru, ...synonyms.en].map(normalizeShapeQuery)
}

function normalizeShapeQuery(text: string): string {
  return foldCase(text).trim()
}
