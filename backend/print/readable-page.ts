import { attachmentPath } from '../../shared/attachments/path'
import { detectCodeLanguage } from '../../shared/code/detection'
import { escapeText } from '../../shared/editor/html-text'
import { isCleanNoteHtml, sanitizeNoteHtml } from '../../shared/editor/note-sanitizer'
import { withTotals } from '../../shared/editor/written-totals'
import type { Basis } from '../basis'
import { documentOf } from '../items/conversions'
import { findItem, type ItemRow, readBody } from '../items/rows'
import type { PaperPage } from '../ports'

// A stored page as others see it, who can open nothing from here.
export interface ReadablePage {
  title: string
  // Clean, with the stored addresses of its pictures.
  html: string
  hasDiagrams: boolean
  // Attached files of which only the names are there.
  fileCount: number
}

export async function readablePage(context: Basis, item: ItemRow): Promise<ReadablePage> {
  const body = readBody(context.store, item.id)
  const { title } = item
  if (item.body_format === 'text' && !isMarkdown(item, body)) {
    const html = `<div class="note-code-block"><span class="note-code-source-store">${escapeText(body)}</span></div>`
    return { title, html, hasDiagrams: false, fileCount: 0 }
  }
  const document = item.body_format === 'text' ? await documentOf(item, body) : body
  const clean = await cleaned(document)
  return {
    title,
    html: withNamesOfEmbeds(context, withTotals(clean, context.settings.get().uiLocale)),
    hasDiagrams: clean.includes('data-diagram-id='),
    fileCount: clean.split('class="note-file-chip"').length - 1,
  }
}

export function paperPage({ title, html }: ReadablePage): PaperPage {
  const withPaths = html.replace(
    /(<img[^>]* src=")(zelkora-attachment:[^"]*)(?=")/gi,
    (_, start: string, address: string) => start + (attachmentPath(address) ?? ''),
  )
  return { title, html: `<h1 class="paper-title">${escapeText(title)}</h1>${withPaths}` }
}

// Only what is fit to be shown. The cleaning would have every list count from one: the number that
// it begins with passes as data.
async function cleaned(body: string): Promise<string> {
  const marked = body.replace(/<ol start="(?=\d{1,9}")/g, '<ol data-start="')
  const clean = isCleanNoteHtml(marked) ? marked : await cleanedByParser(marked)
  return clean.replace(/<ol data-start="(?=\d{1,9}")/g, '<ol start="')
}

async function cleanedByParser(body: string): Promise<string> {
  const { JSDOM } = await import('jsdom')
  const { DOMParser } = new JSDOM().window
  return sanitizeNoteHtml(body, new DOMParser())
}

function isMarkdown({ language, title }: ItemRow, body: string): boolean {
  return (language ?? detectCodeLanguage(title, body)) === 'markdown'
}

const EMBED =
  /(<div class="note-(page|diagram)-embed"[^>]* data-(?:page|diagram)-id="([^"]*)"[^>]*>)(?=<div class="note-(?:page|diagram)-embed-mount">)/g

// What they show is drawn by the program alone.
function withNamesOfEmbeds({ store }: Basis, html: string): string {
  return html.replace(EMBED, (tag, _tag, kind: string, id: string) => {
    const title = findItem(store, id)?.title
    return title ? `${tag}${kind === 'page' ? '→' : '◇'} ${escapeText(title)}` : tag
  })
}
