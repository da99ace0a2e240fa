import type { ReactNode } from 'react'
import { withReferences } from './references'

// Code, bold text and links within a line. They don't lie in one another, and anything else is
// plain text: markup of an answer can do nothing.
//
// A "[" ends the search for the end of an earlier one, so that a row of them costs no more than
// its length.
const TOKEN = /(`[^`]+`|\*\*[^*]+\*\*|\[[^[\]]*\]\([^()]*(?:\([^()]*\)[^()]*)*\))/
const LINK = /^\[([^[\]]*)\]\((.*)\)$/s
const WEB_ADDRESS = /^https?:\/\//i

export function inlineText(line: string): ReactNode {
  const parts = line.split(TOKEN)
  if (parts.length === 1) return withReferences(line, true)
  // biome-ignore lint/suspicious/noArrayIndexKey: the parts of one line keep their places
  return parts.map((part, place) => <InlinePart key={place} part={part} isToken={place % 2 > 0} />)
}

function InlinePart({ part, isToken }: { part: string; isToken: boolean }) {
  if (!isToken) return withReferences(part, true)
  if (part.startsWith('`')) return <code>{part.slice(1, -1)}</code>
  if (part.startsWith('**')) return <strong>{withReferences(part.slice(2, -2), true)}</strong>
  const [, text = '', target = ''] = LINK.exec(part) ?? []
  if (!WEB_ADDRESS.test(target)) return withReferences(part, true)
  return (
    <a href={target} draggable={false}>
      {text}
    </a>
  )
}
