import type { EditorView as CodeView } from '@codemirror/view'
import type { EditorView } from 'prosemirror-view'

interface LiveCodeBlock {
  code: CodeView
  // Also when it is collapsed, or shown as a drawing.
  showSource(): void
}

// The live editor of each code block on the page.
const nodeViewEditorRegistry = new WeakMap<Node, LiveCodeBlock>()

export function registerNodeViewCodeEditor(block: Element, live: LiveCodeBlock): void {
  nodeViewEditorRegistry.set(block, live)
}

export function unregisterNodeViewCodeEditor(block: Element): void {
  nodeViewEditorRegistry.delete(block)
}

export function codeEditorAt(view: EditorView, pos: number): CodeView | null {
  return liveBlockAt(view, pos)?.code ?? null
}

export function showCodeSourceAt(view: EditorView, pos: number): void {
  liveBlockAt(view, pos)?.showSource()
}

function liveBlockAt(view: EditorView, pos: number): LiveCodeBlock | undefined {
  const block = view.nodeDOM(pos)
  return block ? nodeViewEditorRegistry.get(block) : undefined
}
