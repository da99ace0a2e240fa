import { attachmentPath } from '../../shared/attachments/path'
import { detectCodeLanguage } from '../../shared/code/detection'
import { titlePlaces, withHeadingIds } from '../../shared/editor/anchors'
import { escapeText } from '../../shared/editor/html-text'
import { withInk } from '../../shared/editor/ink'
import { type MermaidDrawing, withMermaidDrawings } from '../../shared/editor/mermaid-drawings'
import { isCleanNoteHtml, sanitizeNoteHtml } from '../../shared/editor/note-sanitizer'
import { panelHtml } from '../../shared/editor/panel-html'
import { asShown, withTotals } from '../../shared/editor/written-totals'
import type { Basis } from '../basis'
import { filesOf } from '../files/records'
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

interface Manner {
  drawings?: readonly MermaidDrawing[]
  // Paper shows the page as it looks, without what a filter hides. A file has all that is there.
  isPaper?: boolean
}

export async function readablePage(
  context: Basis,
  item: ItemRow,
  { drawings = [], isPaper = false }: Manner = {},
): Promise<ReadablePage> {
  const body = readBody(context.store, item.id)
  const { title } = item
  const panel = panelOf(context, item, body)
  const isText = item.body_format === 'text'
  const language = isText && (item.language ?? detectCodeLanguage(title, body) ?? 'plaintext')
  if (language && language !== 'markdown') {
    const code = `<div class="note-code-block note-code-${language}" data-lang="${language}"><span class="note-code-source-store">${escapeText(body)}</span></div>`
    const html = withMermaidDrawings(code, drawings) + panel
    return { title, html, hasDiagrams: false, fileCount: filesIn(panel) }
  }
  const document = isText ? await documentOf(item, body) : body
  const clean = await cleaned(document + panel)
  const shown = (isPaper ? asShown : withTotals)(clean, context.settings.get().uiLocale)
  const drawn = withMermaidDrawings(withInk(withoutOtherPages(shown, item.id)), drawings)
  return {
    title,
    html: withPlaces(withNamesOfEmbeds(context, drawn)),
    hasDiagrams: shown.includes('data-diagram-id='),
    fileCount: filesIn(shown),
  }
}

// Links within the page lead to them, as the contents of a Word document do.
function withPlaces(html: string): string {
  return withHeadingIds(html).replace(/(<\w[^>]*)( data-anchor-id="(\w+)")/g, '$1 id="$3"$2')
}

const ITEM_LINK = /<a\b[^>]* href="zelkora:[^"#]*#?([^"]*)"[^>]*>(.*?)<\/a>/gis

// They aren't there, and their addresses tell what they are called. The page can lead to itself.
function withoutOtherPages(html: string, ownId: string): string {
  return html.replace(ITEM_LINK, (link: string, place: string, words: string) =>
    place && link.includes(`="${ownId}"`) ? `<a href="#${place}">${words}</a>` : words,
  )
}

function filesIn(html: string): number {
  return html.split('class="note-file-chip"').length - 1
}

// The body tells what it shows itself.
export function panelOf({ store }: Basis, { checklist, id }: ItemRow, body: string): string {
  return panelHtml(body, JSON.parse(checklist), filesOf(store, id))
}

export function paperPage({ title, html }: ReadablePage): PaperPage {
  const withPaths = html.replace(
    /(<img[^>]* src=")(zelkora-attachment:[^"]*)(?=")/gi,
    (_, start: string, address: string) => start + (attachmentPath(address) ?? ''),
  )
  const heading = titlePlaces(title, html) + escapeText(title)
  return { title, html: `<h1 class="paper-title">${heading}</h1>${withPaths}` }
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

const EMBED =
  /(<div class="note-(page|diagram)-embed"[^>]* data-(?:page|diagram)-id="([^"]*)"[^>]*>)(?=<div class="note-(?:page|diagram)-embed-mount">)/g

// What they show is drawn by the program alone.
export function withNamesOfEmbeds({ store }: Basis, html: string): string {
  return html.replace(EMBED, (tag, _tag, kind: string, id: string) => {
    const title = findItem(store, id)?.title
    return title ? `${tag}${kind === 'page' ? '→' : '◇'} ${escapeText(title)}` : tag
  })
}
