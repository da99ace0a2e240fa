import type { LinkTarget } from '../../shared/editor'
import type { Locale } from '../../shared/settings/record'
import { type DocumentText, documentToText } from './document-to-text'
import type { OwnPictures } from './outside-html'
import type { Rewritten } from './rewritable-text'
import type { TextBody } from './text-to-document'

export type DocumentWork =
  | { to: 'html'; body: TextBody }
  | { to: 'text'; html: string }
  // HTML of other programs becomes the body of a page. Of its pictures only these stay, by their
  // address there, with the attributes that they have in the page.
  | { to: 'page'; html: string; pictures: OwnPictures; locale: Locale }
  // For other programs. Of the items that the page names, only these are told.
  | { to: 'markdown'; html: string; items: ReadonlyMap<string, LinkTarget> }
  // For the assistant, and what it wrote.
  | { to: 'rewritable'; html: string }
  | { to: 'rewritten'; text: string; former: string | null }

export type DocumentAnswer<Work extends DocumentWork> = Work['to'] extends 'text'
  ? DocumentText
  : Work['to'] extends 'rewritten'
    ? Rewritten
    : string

// All but the way to a text bring a DOM or much of the editor, so they are loaded late.
export async function convertDocument(work: DocumentWork): Promise<unknown> {
  switch (work.to) {
    case 'text':
      return documentToText(work.html)
    case 'html':
      return (await import('./text-to-document')).textToDocument(work.body)
    case 'page':
      return (await import('./outside-html')).outsideHtmlToPage(
        work.html,
        work.pictures,
        work.locale,
      )
    case 'markdown':
      return (await import('./outside-html')).pageToMarkdown(work.html, work.items)
    case 'rewritable':
      return (await import('./rewritable-text')).pageToRewritable(work.html)
    case 'rewritten':
      return (await import('./rewritable-text')).rewrittenPage(work.text, work.former)
  }
}
