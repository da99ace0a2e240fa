/*
 * Ties a CodeMirror editor to the context menu. A secondary press on the scroller is caught in the
 * capture phase, and the selection of that moment is armed as a snapshot together with the
 * surface; for the keyboard, the surface builds a snapshot on demand from the caret. Both ways
 * share one snapshot builder. Between opening and choosing, the counters behind `live` tell
 * whether the text or the selection has changed. The function handed back takes away both the
 * listener and the registration.
 */
import type { EditorView } from '@codemirror/view'
import { uiPlatform } from '../../hotkey-labels'
import {
  armContextSnapshot,
  type ContextMenuSnapshot,
  type ContextMenuSurface,
  isSecondaryPointerGesture,
  type PlainCaretTools,
  type PlainSelectionTools,
  registerContextMenuSurface,
} from './surfaces'

// What a text page offers besides.
export interface CodeSurfaceTools {
  isLocked(): boolean
  selectionTools(): PlainSelectionTools
  caretTools(): PlainCaretTools
  // Carries out a row of these.
  run(id: string): void
}

// Makes an editor of plain text or code a place for which the context menu opens. `find`
// looks for what is selected; a text without a search of its own has none. Answers how to
// stop.
export function registerCodeSurface(
  view: EditorView,
  find?: () => void,
  tools?: CodeSurfaceTools,
): () => void {
  // Nothing listens for edits: `live` compares the state of now with the one it saw last. Three
  // edits between two calls add one, which is enough to tell that something changed.
  let seen = view.state
  let [docVersion, selectionVersion] = [0, 0]

  function snapshot(pressedAt: number | null): Omit<ContextMenuSnapshot, 'invokedBy'> {
    const { empty, from, to } = view.state.selection.main
    // Both ends count as inside: with 3 to 7 selected, a press at 7 is about the selection, one at
    // 8 is not. Null means that no place was pressed.
    const isInside = pressedAt === null || (from <= pressedAt && pressedAt <= to)
    return {
      selection: {
        empty,
        wholeBlocks: false,
        hasTextSelection: !empty,
        clickedInsideSelection: !empty && isInside,
        hasCellSelection: false,
      },
      locked: tools?.isLocked() ? 'session-unlocked' : 'no',
      surface: find
        ? {
            kind: 'plain',
            selectionTools: tools?.selectionTools() ?? NO_SELECTION_TOOLS,
            caretTools: tools?.caretTools() ?? NO_CARET_TOOLS,
          }
        : { kind: 'field' },
    }
  }

  const surface: ContextMenuSurface = {
    buildKeyboardSnapshot() {
      if (!view.hasFocus) return null
      const caret = view.coordsAtPos(view.state.selection.main.head)
      // `coordsAtPos` gives null for a caret that is not drawn, as when it is scrolled far away;
      // the rectangle is then all zeros.
      const { left = 0, top = 0, right = 0, bottom = 0 } = caret ?? {}
      const caretRect = { x: left, y: top, width: right - left, height: bottom - top }
      return { invokedBy: 'keyboard', caretRect, ...snapshot(null) }
    },
    live() {
      const { state } = view
      if (state.doc !== seen.doc) docVersion += 1
      // An edit counts for the selection too, even where the offsets stay equal: the first edit
      // leads from 0 and 0 to 1 and 1, a mere caret move after it to 1 and 2.
      if (state.doc !== seen.doc || !state.selection.eq(seen.selection)) selectionVersion += 1
      seen = state
      return { docVersion, selectionVersion }
    },
    execute(id) {
      if (id === 'edit.selectAll') {
        view.dispatch({ selection: { anchor: 0, head: view.state.doc.length } })
      } else if (id === 'plain.findInDoc') find?.()
      else tools?.run(id)
    },
    surfaceEl: () => view.contentDOM,
    paste: { kind: 'dom-event', target: () => view.contentDOM },
  }

  // The press itself moves the caret: what was selected before is looked at first.
  const arm = (event: MouseEvent) => {
    if (!isSecondaryPointerGesture(event, uiPlatform())) return
    const client = { x: event.clientX, y: event.clientY }
    // With `false`, a press beside the text yields the nearest position instead of null, which
    // would read as the keyboard.
    const pressedAt = view.posAtCoords(client, false)
    armContextSnapshot({
      snapshot: { invokedBy: 'mouse', ...snapshot(pressedAt) },
      surface,
      client,
    })
  }
  view.scrollDOM.addEventListener('mousedown', arm, true)
  const unregister = registerContextMenuSurface(surface)
  return () => {
    // The capture flag must match the one given when adding, or the listener stays.
    view.scrollDOM.removeEventListener('mousedown', arm, true)
    unregister()
  }
}

/**
 * Stands in for an editor that has a search but no tools: a selection there offers the search row
 * and none of the others.
 */
const NO_SELECTION_TOOLS: PlainSelectionTools = {
  canDecodeJwt: false,
  canDecodeBase64: false,
  canDecodeUrl: false,
  canHash: false,
  canFormatJson: false,
  canUnescapeJson: false,
}
const NO_CARET_TOOLS: PlainCaretTools = { canFormatDoc: false, canFold: false, isLog: false }
