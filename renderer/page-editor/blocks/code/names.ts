// Classes and attributes of a code block's element. Most of them are part of stored pages.

export const NOTE_CODE_BLOCK_CLASS = 'note-code-block'
export const NOTE_CODE_MOUNT_CLASS = 'note-code-mount'
export const NOTE_CODE_COMPARE_CLASS = 'note-code-compare'
export const NOTE_CODE_PREVIEW_CLASS = 'note-code-preview'
export const NOTE_CODE_PREVIEW_DIAGRAM_CLASS = 'note-code-preview-diagram'

export const NOTE_CODE_PREVIEW_ATTR = 'data-preview'

export function noteCodeLangClass(language: string): string {
  return `note-code-${language}`
}

// Only the lines in sight are drawn. Bubbles when they become others.
export const CODE_DRAWN_EVENT = 'note-code-viewport-change'
