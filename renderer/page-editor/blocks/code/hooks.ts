import type { NoteCodeLanguage } from '../../../../shared/code/languages'

// What a code block asks of the page that holds it. A hook that is missing hides the control
// that needs it.
export interface NoteCodeHooks {
  // Text, language, folds or collapse have changed.
  onEdit?(): void
  syncAttrs?(attrs: Partial<NoteCodeAttrs>): void
  wrapCompare?(block: HTMLElement): void
  closeCompare?(wrapper: HTMLElement): void
  convertToPage?(): void
  getItemId?(): string | null
  caretAbove?(): void
  unwrapToText?(): void
}

export interface NoteCodeAttrs {
  language: NoteCodeLanguage
  langPinned: boolean
  folds: string | null
  collapsed: boolean
}
