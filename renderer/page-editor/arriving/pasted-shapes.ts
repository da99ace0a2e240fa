import { Plugin } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { excalidrawBodyFromSceneJson } from '../../../shared/pages/diagram-body'
import { createOperations, itemById, useItemsStore } from '../../items'
import { followArrival } from '../../transfer'
import { insertAt } from '../commands'
import { forLines } from '../core/whole-lines'
import { bringBlockToLeftPage, nodeOf } from './left-pages'
import { keepPlace } from './places'

// What is copied on a whiteboard reaches other places as its own code. In a page it becomes a diagram
// that stands there.
export function shapesPastePlugin(itemId: string | null): Plugin {
  return new Plugin({
    props: {
      handlePaste(view, event) {
        const text = event.clipboardData?.getData('text/plain') ?? ''
        const body = COPIED_SHAPES.test(text) ? bodyOfShapes(text) : null
        const projectId = itemById(useItemsStore.getState().items, itemId ?? '')?.project_id
        if (!itemId || !body || !projectId) return false
        void followArrival(insertShapes(view, itemId, projectId, body))
        return true
      },
    },
  })
}

const COPIED_SHAPES = /^\s*\{\s*"type"\s*:\s*"excalidraw\/clipboard"/

function bodyOfShapes(text: string): string | null {
  return excalidrawBodyFromSceneJson(text.replace('excalidraw/clipboard', 'excalidraw'))
}

async function insertShapes(
  view: EditorView,
  itemId: string,
  projectId: string,
  body: string,
): Promise<void> {
  const { to } = forLines(view.state).selection
  const kept = keepPlace(view, to, to)
  const options = { background: true, skipFlush: true, templateBody: body }
  const created = await createOperations.createInProject('diagram', projectId, null, options)
  const place = kept.take()
  if (!created) return
  const block = { kind: 'insert-diagram' as const, diagramId: created.id }
  if (place) insertAt(view, place, nodeOf(block))
  else await bringBlockToLeftPage(itemId, kept.whenLeft(), block)
}
