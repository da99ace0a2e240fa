import type { EditorView } from '@codemirror/view'
import { applyStoredFolds, serializeCodeFolds } from '../editor/folding'
import { getCodeViewState, saveCodeViewState } from './code-view-state'

const SCROLL_REST_MS = 100

// A page that is shown again looks as it was left: caret, folds and place. To be stopped while
// the editor is still there.
export function rememberView(view: EditorView, itemId: string): () => void {
  const left = getCodeViewState(itemId)
  const { length } = view.state.doc
  if (left?.foldsDocLength === length) applyStoredFolds(view, left.folds)
  if (left?.scrollDocLength === length && left.scrollSnapshot) {
    const { selection, scrollSnapshot } = left
    view.dispatch({ ...(selection && { selection }), effects: scrollSnapshot })
  }

  let timer: ReturnType<typeof setTimeout> | undefined
  const keepPlace = () => {
    // Out of sight it stands at the top.
    if (!view.scrollDOM.offsetParent) return
    const { anchor, head } = view.state.selection.main
    saveCodeViewState(itemId, {
      selection: { anchor, head },
      scrollSnapshot: view.scrollSnapshot(),
      scrollDocLength: view.state.doc.length,
    })
  }
  const keepPlaceSoon = () => {
    clearTimeout(timer)
    timer = setTimeout(keepPlace, SCROLL_REST_MS)
  }
  view.scrollDOM.addEventListener('scroll', keepPlaceSoon, { passive: true })
  return () => {
    clearTimeout(timer)
    view.scrollDOM.removeEventListener('scroll', keepPlaceSoon)
    keepPlace()
    saveCodeViewState(itemId, {
      folds: serializeCodeFolds(view.state),
      foldsDocLength: view.state.doc.length,
    })
  }
}
