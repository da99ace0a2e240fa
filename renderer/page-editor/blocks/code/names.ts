// Classes and attributes of a code block's element. Most of them are part of stored pages.

export const NOTE_CODE_BLOCK_CLASS = 'note-code-block'
// The oldest form.
export const NOTE_CODE_LEGACY_CLASS = 'note-code'
export const NOTE_CODE_MOUNT_CLASS = 'note-code-mount'
export const NOTE_CODE_COMPARE_CLASS = 'note-code-compare'
export const NOTE_CODE_PREVIEW_CLASS = 'note-code-preview'
export const NOTE_CODE_PREVIEW_DIAGRAM_CLASS = 'note-code-preview-diagram'
export const NOTE_CODE_SOURCE_STORE_CLASS = 'note-code-source-store'

export const NOTE_CODE_PREVIEW_ATTR = 'data-preview'
export const NOTE_CODE_LANG_PINNED_ATTR = 'data-lang-pinned'
export const WIRED_ATTR = 'data-code-wired'

export function noteCodeLangClass(language: string): string {
  return `note-code-${language}`
}

// Only the lines in sight are drawn. Bubbles when they become others.
export const CODE_DRAWN_EVENT = 'note-code-viewport-change'
