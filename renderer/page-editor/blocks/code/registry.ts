import type { Compartment } from '@codemirror/state'
import type { EditorView } from '@codemirror/view'
import type { NoteCodeHooks } from './hooks'

// The live editor of each code block on the page, with the places of its state that are
// exchanged while it lives.
export interface NoteCodeEditorEntry {
  view: EditorView
  language: Compartment
  diff: Compartment
  // The search: small in the page, whole at full size.
  pageGrade: Compartment
  wrap: Compartment
  hooks: NoteCodeHooks
}

// Editors mounted over markup.
export const editorRegistry = new WeakMap<Element, NoteCodeEditorEntry>()
// Those of the document's own code blocks.
export const nodeViewEditorRegistry = new WeakMap<Element, NoteCodeEditorEntry>()

export function registerNodeViewCodeEditor(block: Element, entry: NoteCodeEditorEntry): void {
  nodeViewEditorRegistry.set(block, entry)
}

export function unregisterNodeViewCodeEditor(block: Element): void {
  nodeViewEditorRegistry.delete(block)
}

export function getBlockEditorEntry(block: Element): NoteCodeEditorEntry | undefined {
  return editorRegistry.get(block) ?? nodeViewEditorRegistry.get(block)
}

export function getNoteCodeEditor(block: Element): EditorView | undefined {
  return getBlockEditorEntry(block)?.view
}
