/*
 * Turns the text of a page into the stored HTML of a document. Regular CSV becomes a Markdown
 * table and is read as Markdown is; code becomes one block, other text a paragraph for each line.
 * Each way ends in the same canonical form.
 */
import type { Node } from 'prosemirror-model'
import { attachmentHashOf, parseAttachmentUrl } from '../../shared/attachments/names'
import { isNoteCodeLanguage, type TextPageLanguage } from '../../shared/code/languages'
import {
  canonicalizeNoteDocForPersist,
  type MarkdownRenderContext,
  markdownToDoc,
  plainText,
  zelkoraSchema,
} from '../../shared/editor'
import { csvToMarkdown, isRegularCsv } from './csv-table'

export interface TextBody {
  text: string
  language: TextPageLanguage
  isPinned: boolean
  // Its name says so.
  isCsv?: boolean
}

// A text page as the stored HTML of a document.
export function textToDocument({ text, language, isPinned, isCsv }: TextBody): string {
  // Goes before the language: irregular CSV gives null and is treated as its language says.
  const table =
    isCsv && isRegularCsv(text) ? csvToMarkdown(text, cell => plainText(cell, false)) : null
  if (table !== null || language === 'markdown') {
    return canonicalizeNoteDocForPersist(markdownToDoc(table ?? text, ownMarkdown))
  }
  // "a\r\nb" gives two paragraphs, not three, since \r\n is matched as one break.
  const blocks: Node[] = isNoteCodeLanguage(language)
    ? [zelkoraSchema.node('code_block', { language, source: text, langPinned: isPinned })]
    : text.split(/\r\n?|\n/).map(lineToParagraph)
  return canonicalizeNoteDocForPersist(zelkoraSchema.node('doc', null, blocks))
}

// Pages copied as Markdown name their pictures and other pages by address.
const ownMarkdown: MarkdownRenderContext = {
  keepsItemLinks: true,
  keepsUnusedAddresses: true,
  isNote: true,
  resolveImage(url) {
    const attachmentId = attachmentHashOf(parseAttachmentUrl(url)?.filename ?? '')
    return attachmentId ? { url, attachmentId } : null
  },
}

/**
 * ProseMirror refuses empty text nodes, so a blank line has no content; its spaces are dropped.
 */
function lineToParagraph(line: string): Node {
  return zelkoraSchema.node('paragraph', null, line.trim() ? zelkoraSchema.text(line) : [])
}
