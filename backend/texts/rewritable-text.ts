/*
 * Writes a stored page as Markdown and reads a changed text back into a page. With a former page,
 * its blocks, the same blocks read back from Markdown and the new ones are brought together, and
 * what the text couldn't hold is restored afterwards. Without one the text becomes a page by
 * itself.
 */
import type { Node } from 'prosemirror-model'
import {
  canonicalizeNoteDocForPersist,
  docToMarkdown,
  markdownToDoc,
  zelkoraSchema,
} from '../../shared/editor'
import type { MessageKey } from '../../shared/messages'
import { outsideHtmlToDoc, storedHtmlToDoc } from './outside-html'
import { Unwritable } from './rewriting/fitting'
import { PageParts } from './rewriting/page-parts'
import { PageRewriting } from './rewriting/rewritten-page'

// A page as Markdown that an assistant can write anew, and what he made of it.

export function pageToRewritable(html: string): string {
  return written(new PageParts(storedHtmlToDoc(html)).told)
}

export type Rewritten = { body: string } | { refusal: MessageKey }

// `former`: the page that the text was made of; null for a new one.
export function rewrittenPage(text: string, former: string | null): Rewritten {
  const now = read(text)
  if (former === null) return { body: canonicalizeNoteDocForPersist(now) }
  try {
    return { body: rewritten(storedHtmlToDoc(former), now) }
  } catch (error) {
    // Only a text that can't be fitted to the page becomes a refusal; other errors reach the
    // caller.
    if (error instanceof Unwritable) return { refusal: error.key }
    throw error
  }
}

function rewritten(page: Node, text: Node): string {
  const parts = new PageParts(page)
  // Sends blocks through Markdown and back, so that what this way alone changes isn't taken for a
  // change in the text.
  const readBack = (blocks: readonly Node[]) =>
    parts.found(read(written(zelkoraSchema.node('doc', null, blocks)))).children
  const now = parts.found(text)
  const { children } = parts.told
  const rewriting = new PageRewriting(parts, readBack, now)
  const blocks = rewriting.blocks(children, readBack(children), now.children)
  const whole = parts.restored(zelkoraSchema.node('doc', null, blocks), rewriting.isKept)
  return canonicalizeNoteDocForPersist(zelkoraSchema.node('doc', null, whole))
}

function written(page: Node): string {
  const resolvers = { resolveItemLink: (_id: string, href: string | null) => href }
  return docToMarkdown(page, { ...resolvers, comesBack: true }).markdown
}

const HTML_START =
  /^\s*<(?:!doctype|html|body|p|h[1-6]|[uo]l|div|table|blockquote|pre|section|article)\b/i

function read(text: string): Node {
  // Only a block tag at the start makes it HTML: a text that begins with <b> is read as Markdown.
  return HTML_START.test(text)
    ? outsideHtmlToDoc(text)
    : markdownToDoc(text, { keepsItemLinks: true, keepsUnusedAddresses: true, isNote: true })
}
