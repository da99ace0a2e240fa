import {
  type ExcalidrawScenePayload,
  isPlainObject,
  parseDiagramItemBody,
  serializeExcalidrawDiagramBody,
} from '../pages/diagram-body'
import { type Fields, followHolders, type Shapes, type Sides } from '../pages/held-places'

// Two drawings that both went on from a third one become one: each shape as whoever changed it left
// it, and all that was added. Which of the two comes first makes no difference, so that two devices
// get the same. Null: both wrote in the same shape, or one of them is no drawing.
export function mergeDiagrams(base: string, one: string, other: string): string | null {
  const [old, mine, theirs] = [base, ...[one, other].sort()].map(sceneOf)
  if (!old || !mine || !theirs) return null
  const elements = mergeShapes(shapesOf(old), shapesOf(mine), shapesOf(theirs))
  if (!elements) return null
  return serializeExcalidrawDiagramBody({
    type: 'excalidraw',
    elements,
    appState: mergeFields(old.appState, mine.appState, theirs.appState),
    files: { ...theirs.files, ...mine.files },
  })
}

// A drawing with all that was erased of the one that it went on from.
export function withErased(older: string, now: string): string {
  const [old, scene] = [older, now].map(sceneOf)
  if (!old || !scene) return now
  const shapes = new Map(shapesOf(scene))
  for (const [id, shape] of shapesOf(old)) if (isErased(shapes.get(id))) shapes.set(id, shape)
  return serializeExcalidrawDiagramBody({ ...scene, elements: [...shapes.values()] })
}

// Whether all that one drawing shows stands in another too: each shape with its words, and as it was
// left last.
export function holdsDiagram(whole: string, part: string): boolean {
  const [all, wanted] = [whole, part].map(sceneOf)
  if (!all || !wanted) return whole === part
  const shapes = shapesOf(all)
  return [...shapesOf(wanted).values()]
    .filter(shape => !isErased(shape))
    .every(shape => {
      const found = shapes.get(shape.id)
      if (!found || isErased(found) || textsOn(found) !== textsOn(shape)) return false
      return isSame(found, shape) || Number(found.version) >= Number(shape.version)
    })
}

function sceneOf(body: string): ExcalidrawScenePayload | null {
  const scene = parseDiagramItemBody(body)
  return scene.kind === 'excalidraw' ? scene.payload : null
}

function shapesOf({ elements }: ExcalidrawScenePayload): Shapes {
  return new Map(elements.filter(isPlainObject).map(shape => [shape.id, shape]))
}

function mergeShapes(old: Shapes, mine: Shapes, theirs: Shapes): Fields[] | null {
  const [changed, otherChanged] = [mine, theirs].map(now => changedIn(old, now)) as [Ids, Ids]
  const merged: Fields[] = []
  const sides = new Map<unknown, Sides>()
  for (const id of new Set([...theirs.keys(), ...mine.keys()])) {
    const [one, other] = [mine.get(id), theirs.get(id)]
    if (isErased(one) !== isErased(other)) {
      const [left, erased, ids] = isErased(one) ? [other, one, otherChanged] : [one, other, changed]
      // Whoever went on with it didn't know that it was erased.
      const shape = ids.has(id) || ids.has(left?.containerId) ? left : erased
      if (shape) merged.push(shape)
      sides.set(id, left === one ? [mine, theirs] : [theirs, mine])
    } else if (isErased(one) || !one || !other) {
      merged.push(one ?? other ?? {})
    } else {
      const before = old.get(id) ?? {}
      const newer = newerOf(before, one, other)
      if (!newer) return null
      merged.push(mergeShape(before, newer, newer === one ? other : one))
      sides.set(id, newer === one ? [mine, theirs] : [theirs, mine])
    }
  }
  const shapes = followHolders(merged, old, sides)
  // By it the canvas knows which lies over which.
  const hasOrder = shapes.every(({ index }) => typeof index === 'string')
  return hasOrder ? shapes.sort((a, b) => (String(a.index) < String(b.index) ? -1 : 1)) : shapes
}

type Ids = ReadonlySet<unknown>

// A shape and the words in it are one.
function changedIn(old: Shapes, now: Shapes): Ids {
  const ids = new Set<unknown>()
  for (const [id, shape] of now) {
    const isChanged = !isErased(shape) && !isUntouched(old.get(id) ?? {}, shape)
    if (isChanged) ids.add(id).add(shape.containerId ?? id)
  }
  return ids
}

// Erased shapes leave the drawing when it is loaded anew.
function isErased(shape: Fields | undefined): boolean {
  return !shape || shape.isDeleted === true
}

// Null: both wrote in it.
function newerOf(before: Fields, one: Fields, other: Fields): Fields | null {
  const [isWritten, isOtherWritten] = [one, other].map(shape => textsOn(shape) !== textsOn(before))
  if (isWritten && isOtherWritten && textsOn(one) !== textsOn(other)) return null
  // The lines that a text is drawn in belong to its words.
  const isOtherNewer =
    isWritten === isOtherWritten ? Number(one.version) < Number(other.version) : isOtherWritten
  return isOtherNewer ? other : one
}

function mergeShape(before: Fields, newer: Fields, older: Fields): Fields {
  const shape = mergeFields(before, newer, older)
  // The arrows that hold on to it.
  const [arrows, more] = [newer.boundElements, older.boundElements]
  if (Array.isArray(arrows) && Array.isArray(more)) {
    const isKnown = (arrow: Fields) => arrows.some(({ id }) => id === arrow.id)
    shape.boundElements = [...arrows, ...more.filter(arrow => !isKnown(arrow))]
  }
  return shape
}

function textsOn({ originalText, text, name, link }: Fields): string {
  return JSON.stringify([originalText ?? text, name, link])
}

// What both changed is as the first of them says.
function mergeFields(before: Fields, first: Fields, second: Fields): Fields {
  const merged = { ...second, ...first }
  for (const key in merged) if (isSame(first[key], before[key])) merged[key] = second[key]
  return merged
}

// The canvas fills in some fields when it loads a drawing, and gives a shape another version when
// somebody changes it.
function isUntouched(before: Fields, shape: Fields): boolean {
  const isSameVersion = before.version !== undefined && before.version === shape.version
  return isSameVersion || isSame(before, shape)
}

function isSame(one: unknown, other: unknown): boolean {
  return one === other || JSON.stringify(one) === JSON.stringify(other)
}
