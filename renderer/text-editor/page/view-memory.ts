import { ChangeSet, type Text } from '@codemirror/state'
import { EditorView } from '@codemirror/view'
import { applyStoredFolds, serializeCodeFolds } from '../editor/folding'
import { linesOf } from '../editor/lines'
import { changedRanges } from '../text-change'
import { getCodeViewState, saveCodeViewState } from './code-view-state'

const SCROLL_REST_MS = 100
// Longer texts aren't held for the caret's sake.
const HELD_MAX_CHARS = 500_000

// A page that is shown again looks as it was left: caret, folds and place. To be stopped while
// the editor is still there.
export function rememberView(view: EditorView, itemId: string): () => void {
  const left = getCodeViewState(itemId)
  const { doc } = view.state
  const { length } = doc
  if (left?.foldsDocLength === length) applyStoredFolds(view, left.folds)
  if (left?.scrollDoc && left.selection && !left.scrollDoc.eq(doc)) {
    const anchor = followText(left.scrollDoc, doc, left.selection.head)
    const effects = EditorView.scrollIntoView(anchor, { y: 'center' })
    view.dispatch({ selection: { anchor }, effects })
  } else if (left?.scrollDocLength === length && left.scrollSnapshot) {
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
      scrollDoc: view.state.doc.length > HELD_MAX_CHARS ? undefined : view.state.doc,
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

// Where the words at a place in the text stand now. Behind one that has changed itself.
function followText(left: Text, now: Text, place: number): number {
  const ranges = changedRanges(left.toString(), now.toString())
  const isChanged = ranges.some(({ from, to }) => from < place && place <= to)
  const changes = ranges.map(range => ({ ...range, insert: linesOf(range.insert) }))
  return ChangeSet.of(changes, left.length).mapPos(place, isChanged ? 1 : -1)
}
