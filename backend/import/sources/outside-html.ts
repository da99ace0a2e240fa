import { canonicalizeNoteDocForPersist } from '../../../shared/editor'
import { ForeignReader } from '../../../shared/editor/foreign/foreign-reader'
import { settleSpreadsheetValues } from '../../../shared/editor/foreign/spreadsheet-values'
import { withStandaloneCells } from '../../../shared/editor/foreign/standalone-cells'
import { settleStyleSheets } from '../../../shared/editor/foreign/style-sheets'
import type { Locale } from '../../../shared/settings/record'

// HTML of notes and e-mails. It is read in a document that nothing loads or runs in, and becomes a
// page by way of the page's own schema.

export interface HtmlTools {
  parse(html: string): HTMLElement
  toPage(root: HTMLElement): string
}

export async function htmlTools(locale: Locale): Promise<HtmlTools> {
  const { JSDOM } = await import('jsdom')
  const inert = new JSDOM().window.document.implementation.createHTMLDocument('')
  const reader = new ForeignReader(inert)
  return {
    parse(html) {
      const root = inert.createElement('div')
      root.innerHTML = html
      return root
    },
    toPage(root) {
      const doc = reader.htmlToDoc(root.innerHTML)
      return canonicalizeNoteDocForPersist(withStandaloneCells(doc, locale))
    },
  }
}

// What the reader of foreign texts looks at.
const KEPT_ATTRIBUTES = new Set(
  (
    'align aria-checked aria-level bgcolor checked class clear color colspan data-aria-level encoding ' +
    'height hidden href id name role rowspan selected start style title type value'
  ).split(' '),
)
const OWN_CLASS = /^(?:note|zelkora|cm)-/

// Names that mean something in our pages could show files and pictures that the text has no right
// to, or load them from elsewhere.
export function stripOutside(root: HTMLElement, kept: ReadonlySet<string> = new Set()): void {
  settleStyleSheets(root)
  settleSpreadsheetValues(root)
  for (const block of root.querySelectorAll('pre')) if (isLetter(block)) wrapLines(block)
  for (const element of root.querySelectorAll('script, style, title, meta, link, template')) {
    element.remove()
  }
  for (const element of root.querySelectorAll('*')) {
    for (const { name } of [...element.attributes]) {
      if (!KEPT_ATTRIBUTES.has(name) && !kept.has(name)) element.removeAttribute(name)
    }
    for (const name of [...element.classList]) {
      if (OWN_CLASS.test(name)) element.classList.remove(name)
    }
  }
}

// Plain text that was sent or noted stands in such blocks, too. Code would lose its links and pictures.
function isLetter(block: Element): boolean {
  if (block.hasAttribute('wrap')) return true
  return (
    !block.querySelector('code, span') && block.querySelector('a[href], img, en-media') !== null
  )
}

function wrapLines(block: Element): void {
  const text = block.ownerDocument.createElement('div')
  text.style.whiteSpace = 'pre-wrap'
  text.append(...block.childNodes)
  block.replaceWith(text)
}

// E-mails use tables to place their parts.
export function unwrapLayoutTables(root: HTMLElement): void {
  for (const table of [...root.querySelectorAll('table')].reverse()) {
    const rows = [...table.querySelectorAll('tr')].filter(row => row.closest('table') === table)
    const isLayout =
      table.querySelector('table') !== null || rows.every(row => row.children.length <= 1)
    if (!isLayout) continue
    const parts = [
      ...(table.caption ? [table.caption] : []),
      ...rows.flatMap(row => [...row.children]),
    ]
    table.replaceWith(
      ...parts.map(cell => {
        const part = root.ownerDocument.createElement('div')
        part.append(...cell.childNodes)
        return part
      }),
    )
  }
}

// As the page's schema reads it.
export function figureOf(root: HTMLElement, url: string, hash: string, alt: string): HTMLElement {
  const figure = root.ownerDocument.createElement('figure')
  figure.className = 'note-img-figure'
  const image = root.ownerDocument.createElement('img')
  image.setAttribute('src', url)
  image.setAttribute('data-attachment-id', hash)
  if (alt) image.setAttribute('alt', alt)
  figure.append(image)
  return figure
}
