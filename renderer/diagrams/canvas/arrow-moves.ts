import { CaptureUpdateAction } from '@excalidraw/excalidraw'
import type { ExcalidrawImperativeAPI } from '@excalidraw/excalidraw/types'

// What the arrow keys have moved the whiteboard doesn't note: an undo left it there, and took back
// something else. It is one step when the key is let go. Answers how to stop.
export function noteArrowMoves(api: ExcalidrawImperativeAPI): () => void {
  let note: (() => void) | null = null
  api.registerAction({
    // Of the names that it knows one that nobody asks for here. It does nothing.
    name: 'goToCollaborator',
    label: '',
    trackEvent: false,
    perform: () => false,
    keyTest({ key }, _appState, _elements, whiteboard) {
      if (key.startsWith('Arrow')) {
        note = () => whiteboard.syncActionResult({ captureUpdate: CaptureUpdateAction.IMMEDIATELY })
      }
      return false
    },
  })
  const onKeyUp = () => {
    note?.()
    note = null
  }
  // Behind the whiteboard, which listens at the document: it binds lines to what they have reached. And
  // before the next key, which is a step of its own.
  window.addEventListener('keyup', onKeyUp)
  return () => window.removeEventListener('keyup', onKeyUp)
}
