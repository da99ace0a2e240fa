import type { ExcalidrawImageElement } from '@excalidraw/excalidraw/element/types'
import {
  type ExcalidrawScenePayload,
  isPlainObject,
  parseDiagramItemBody,
  serializeExcalidrawDiagramBody,
} from '../../../shared/pages/diagram-body'
import { workspacePorts } from '../../shell'
import { invoke } from '../../ui'
import type { Whiteboard } from './undo-steps'

const LOOK_MS = 200
const PATIENCE_MS = 120_000

// A canvas that is left goes on reading the pictures that were dropped on it. They are put into what is
// stored, or their places there would stay empty. To be called before it has gone: then it forgets those
// that it has just got.
export async function storeLatePictures(
  whiteboard: Whiteboard,
  itemId: string,
  late: readonly ExcalidrawImageElement[],
): Promise<void> {
  const { files: got } = whiteboard
  const done = new Set<unknown>()
  const isRead = (element: ExcalidrawImageElement) => {
    const { fileId, isDeleted } = element
    const image = fileId && whiteboard.imageCache.get(fileId)?.image
    if (isDeleted || image instanceof HTMLImageElement) done.add(element)
    return done.has(element)
  }
  late.forEach(isRead)
  for (let waited = 0; !late.every(isRead) && waited < PATIENCE_MS; waited += LOOK_MS) {
    await new Promise(resolve => setTimeout(resolve, LOOK_MS))
  }
  const read = new Map(late.filter(isRead).map(element => [element.id, element]))
  await workspacePorts.writeInTurn(itemId, async () => {
    const item = await invoke('items:get', { id: itemId })
    const scene = parseDiagramItemBody(item?.body)
    if (!item || scene.kind !== 'excalidraw') return
    const files: Record<string, unknown> = { ...scene.payload.files }
    const elements = scene.payload.elements.map(element => {
      if (!isPlainObject(element) || String(element.fileId) in files) return element
      const picture = read.get(String(element.id))
      if (!picture) return element
      const { fileId } = picture
      if (fileId) files[fileId] = got[fileId] ?? whiteboard.files[fileId]
      return { ...element, ...picture, isDeleted: element.isDeleted }
    })
    // Nearly always the canvas has saved them itself. A stroke may come in this moment.
    if (elements.every((element, at) => element === scene.payload.elements[at])) return
    const payload = { ...scene.payload, elements, files } as ExcalidrawScenePayload
    await invoke('items:update', { id: itemId, body: serializeExcalidrawDiagramBody(payload) })
  })
}
