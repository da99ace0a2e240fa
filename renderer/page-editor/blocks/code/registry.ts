import type { EditorView as CodeView } from '@codemirror/view'
import type { EditorView } from 'prosemirror-view'
import type { CodePane } from './code-pane'
import { placeInPanes } from './comparison-text'
import type { Sheet } from './maximize'

// The live panes of each block of the page that holds code: one, or the two of a comparison.
const sheetOfBlock = new WeakMap<Node, Sheet>()

export function registerCodePanes(block: Element, sheet: Sheet): () => void {
  sheetOfBlock.set(block, sheet)
  return () => sheetOfBlock.delete(block)
}

export function sheetOf(block: Node | null | undefined): Sheet | undefined {
  return block ? sheetOfBlock.get(block) : undefined
}

export function codePanesAt(view: EditorView, pos: number): readonly CodePane[] {
  return sheetOf(view.nodeDOM(pos))?.panes ?? []
}

// Where one comes when entering the block.
export function codeEditorAt(view: EditorView, pos: number): CodeView | null {
  return codePanesAt(view, pos)[0]?.code ?? null
}

// Where a stretch of the block's text is drawn.
export function codePlaceAt(
  view: EditorView,
  pos: number,
  range: { from: number; to: number },
): { pane: CodePane; from: number; to: number } | null {
  const panes = codePanesAt(view, pos)
  const place = placeInPanes(
    panes.map(pane => pane.attrs),
    range,
  )
  const pane = place && panes[place.index]
  return pane ? { ...place, pane } : null
}
