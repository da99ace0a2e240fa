import type { EditorView as CodeView } from '@codemirror/view'
import type { EditorView } from 'prosemirror-view'

// The live editor of each code block on the page.
const nodeViewEditorRegistry = new WeakMap<Node, CodeView>()

export function registerNodeViewCodeEditor(block: Element, code: CodeView): void {
  nodeViewEditorRegistry.set(block, code)
}

export function unregisterNodeViewCodeEditor(block: Element): void {
  nodeViewEditorRegistry.delete(block)
}

export function codeEditorAt(view: EditorView, pos: number): CodeView | null {
  const block = view.nodeDOM(pos)
  return (block && nodeViewEditorRegistry.get(block)) ?? null
}
