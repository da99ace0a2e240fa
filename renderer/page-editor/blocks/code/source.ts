import { NOTE_CODE_DEFAULT_LINES } from '../../../text-editor'

// An empty block offers a few lines to write on. What is stored stays empty until somebody
// writes there.

export function noteCodeEmptyDocument(lines = NOTE_CODE_DEFAULT_LINES): string {
  return '\n'.repeat(Math.max(0, lines - 1))
}

// The text that the block's editor shows.
export function resolveNoteCodeDocument(source: string): string {
  return source === '' ? noteCodeEmptyDocument() : source.replace(/\r\n?/g, '\n')
}

export function noteCodeDocMatchesSource(doc: string, source: string): boolean {
  return doc === source || doc === resolveNoteCodeDocument(source)
}

export function isNoteCodePlaceholderDocument(doc: string): boolean {
  return doc === noteCodeEmptyDocument()
}
