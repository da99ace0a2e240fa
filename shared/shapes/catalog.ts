/*
 * Turns the set specs into templates, either set by set or as one flat list. The owners of all
 * shapes are indexed when the module loads, and a borrowed item is looked up there, so its
 * template is built from the owner's spec and carries the owner's set id. The flat list relies on
 * that id to leave borrowed copies out.
 */
import { ARCHITECTURE_SET } from './sets/architecture'
import { BASIC_SET } from './sets/basic'
import { BPMN_SET } from './sets/bpmn'
import { C4_SET } from './sets/c4'
import { DB_SET } from './sets/db'
import { FLOWCHART_SET } from './sets/flowchart'
import { NETWORK_SET } from './sets/network'
import type { ShapeRef, ShapeSetId, ShapeSetSpec, ShapeSpec } from './shape-spec'
import { buildTemplate, type ShapeTemplate } from './template'

export interface ShapeCatalogSet {
  id: ShapeSetId
  title: { ru: string; en: string }
  shapes: readonly ShapeTemplate[]
}

const SET_SPECS: readonly ShapeSetSpec[] = [
  BASIC_SET,
  FLOWCHART_SET,
  C4_SET,
  BPMN_SET,
  DB_SET,
  ARCHITECTURE_SET,
  NETWORK_SET,
]

// As it is shown: what a set borrows stands in it too, under the set that owns it.
export function buildShapeCatalog(): ShapeCatalogSet[] {
  return SET_SPECS.map(({ id, title, items }) => ({
    id,
    title,
    shapes: items.map(item => {
      const { set, spec } = ownerOf(item, id)
      return buildTemplate(set, spec)
    }),
  }))
}

// Every shape once.
export function buildShapeList(catalog = buildShapeCatalog()): ShapeTemplate[] {
  // flow.document also stands in basic, but its template says flowchart, so it is kept only there.
  return catalog.flatMap(({ id, shapes }) => shapes.filter(shape => shape.set === id))
}

interface Owner {
  set: ShapeSetId
  spec: ShapeSpec
}

/**
 * Keyed by shape id across all sets, so ids must not repeat between them: a later one would
 * replace the earlier. References are left out, so a reference cannot point to another reference.
 */
const OWNERS = new Map<string, Owner>(
  SET_SPECS.flatMap(({ id, items }) =>
    items.flatMap(item => (isRef(item) ? [] : [[item.id, { set: id, spec: item }] as const])),
  ),
)

function ownerOf(item: ShapeSpec | ShapeRef, set: ShapeSetId): Owner {
  if (!isRef(item)) return { set, spec: item }
  const owner = OWNERS.get(item.ref)
  if (!owner) throw new Error(`плитка-ссылка указывает на неизвестную фигуру ${item.ref}`)
  return owner
}

function isRef(item: ShapeSpec | ShapeRef): item is ShapeRef {
  return 'ref' in item
}
