import { CaptureUpdateAction, newElementWith } from '@excalidraw/excalidraw'
import type { ExcalidrawElement } from '@excalidraw/excalidraw/element/types'
import type { AppState, ExcalidrawImperativeAPI } from '@excalidraw/excalidraw/types'
import {
  type ExcalidrawScenePayload,
  isPlainObject,
  parseDiagramItemBody,
  stripExcalidrawAppStateForStorage,
  withoutPictures,
} from '../../../shared/pages/diagram-body'
import type { SceneSnapshot } from './save-gate'
import { canvasScene } from './scene'

// What another window or computer has drawn goes into the open canvas shape by shape. It is no step
// of this window's history: undoing goes on taking back what was done here.

export interface SceneNews {
  scene: ExcalidrawScenePayload
  // The ids of shapes that were changed, added or taken away.
  changed: ReadonlySet<string>
}

// Null: it needs a canvas of its own.
export function newsBetween(former: string, body: string): SceneNews | null {
  const old = parseDiagramItemBody(withoutPictures(former))
  const now = parseDiagramItemBody(body)
  if (old.kind === 'legacy' || now.kind === 'legacy') return null
  const [before, after] = [old, now].map(({ payload }) => shapesOf(payload))
  // The canvas gives doubled ones other ids, each time anew.
  if (!before || !after || after.size < now.payload.elements.length) return null
  const ids = [...new Set([...before.keys(), ...after.keys()])]
  const changed = ids.filter(id => before.get(id) !== after.get(id))
  return { scene: now.payload, changed: new Set(changed) }
}

function shapesOf({ elements }: ExcalidrawScenePayload): Map<string, string> {
  const shapes = elements.filter(isPlainObject)
  return new Map(shapes.map(shape => [String(shape.id), JSON.stringify(shape)]))
}

// Answers what the canvas holds then.
export function followScene(
  api: ExcalidrawImperativeAPI,
  { changed, scene }: SceneNews,
): SceneSnapshot {
  const { elements, files } = canvasScene(scene, {})
  const shapes = new Map<string, ExcalidrawElement>(
    api.getSceneElementsIncludingDeleted().map(shape => [shape.id, shape]),
  )
  const stored = new Map(elements.map(shape => [shape.id, shape]))
  const { newElement } = api.getAppState()
  for (const id of changed) {
    // It is being drawn, and half of it was stored.
    if (id === newElement?.id) continue
    const [now, next] = [shapes.get(id), stored.get(id)]
    if (next) shapes.set(id, now ? asNewer(next, now) : next)
    else if (now && !now.isDeleted) shapes.set(id, newElementWith(now, { isDeleted: true }))
  }
  api.addFiles(Object.values(files))
  const view = stripExcalidrawAppStateForStorage(scene.appState)
  api.updateScene({
    elements: [...shapes.values()].sort(byOrder),
    appState: view as Pick<AppState, 'viewBackgroundColor'>,
    captureUpdate: CaptureUpdateAction.NEVER,
  })
  return {
    elements: api.getSceneElementsIncludingDeleted(),
    appState: { ...api.getAppState(), ...view },
    files: api.getFiles(),
  }
}

// The canvas and its history see a change by the version alone.
function asNewer<Shape extends ExcalidrawElement>(next: Shape, now: ExcalidrawElement): Shape {
  return next.version > now.version ? next : { ...next, version: now.version + 1 }
}

function byOrder({ index: one }: ExcalidrawElement, { index: other }: ExcalidrawElement): number {
  if (!one || !other || one === other) return 0
  return one < other ? -1 : 1
}
