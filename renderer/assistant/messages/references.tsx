import type { ReactNode } from 'react'

// "#t_abc12" and "zelkora://…" name items. A message shows them marked, and an answer opens them.
const REFERENCE = /(zelkora:\/\/[^\s<]+|#[tnmd]_[a-z0-9]+)/gi

// Read back where an answer is pressed.
export const REFERENCE_ATTR = 'data-zelkora-ref'

export function withReferences(text: string, isLink: boolean): ReactNode {
  const parts = text.split(REFERENCE)
  if (parts.length === 1) return text
  return parts.map((part, place) => {
    if (place % 2 === 0) return part
    const marks = { [REFERENCE_ATTR]: part, className: 'chat-ref' }
    return isLink ? (
      // biome-ignore lint/a11y/useSemanticElements: a button would not break with its line
      // biome-ignore lint/suspicious/noArrayIndexKey: the parts of one text keep their places
      <span key={place} role="link" tabIndex={0} {...marks}>
        {part}
      </span>
    ) : (
      // biome-ignore lint/suspicious/noArrayIndexKey: the parts of one text keep their places
      <span key={place} {...marks}>
        {part}
      </span>
    )
  })
}
