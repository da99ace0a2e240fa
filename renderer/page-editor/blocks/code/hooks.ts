import type { CodeBlockAttrs } from '../../../../shared/editor/schema/code-block'

// What a code block asks of the page that holds it. A hook that is missing hides the control
// that needs it.
export interface NoteCodeHooks {
  syncAttrs(attrs: Partial<Omit<CodeBlockAttrs, 'source'>>): void
  // A new text in one step of the history, apart from what is typed around it.
  replaceSource(source: string): void
  togglePreview(): void
  convertToPage?(): void
  unwrapToText?(): void
}
