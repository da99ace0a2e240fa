import {
  type ExcalidrawScenePayload,
  isPlainObject,
  parseDiagramItemBody,
  serializeExcalidrawDiagramBody,
  withoutPictures,
} from '../../../shared/pages/diagram-body'
import { textMark } from '../../../shared/text/text-mark'
import { workspacePorts } from '../../shell'
import { invoke } from '../../ui'

// The whiteboard keeps the pictures of erased shapes, since an undo may bring them back.

export function hasUnseenPictures(body: string): boolean {
  return withSeenPictures(withoutPictures(body)) !== null
}

// For a drawing that was closed, and has nothing to undo any more.
export function dropUnseenPictures(itemId: string): Promise<void> {
  return workspacePorts.writeInTurn(itemId, async () => {
    const began_text = (await invoke('items:get', { id: itemId }))?.body ?? ''
    const scene = withSeenPictures(began_text)
    if (!scene) return
    const body = serializeExcalidrawDiagramBody(scene)
    await invoke('items:update', { id: itemId, body, began_from: textMark(began_text), began_text })
  })
}

// Null: it has no others.
function withSeenPictures(body: string): ExcalidrawScenePayload | null {
  const scene = parseDiagramItemBody(body)
  if (scene.kind === 'legacy') return null
  const { elements, files } = scene.payload
  const shown = elements.filter(isPlainObject).filter(({ isDeleted }) => isDeleted !== true)
  const ids = new Set(shown.map(({ fileId }) => fileId))
  const seen = Object.entries(files).filter(([id]) => ids.has(id))
  if (seen.length === Object.keys(files).length) return null
  return { ...scene.payload, files: Object.fromEntries(seen) }
}
