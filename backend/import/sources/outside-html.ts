import { NoteReader } from '../../../shared/editor'
import { partSideBySide, styleOf } from '../../../shared/editor/css-value'

// HTML of notes and e-mails. It is read in a document that nothing loads or runs in, and becomes a
// page by way of the page's own schema.

export interface HtmlTools {
  parse(html: string): HTMLElement
  toPage(root: HTMLElement): string
}

export async function htmlTools(): Promise<HtmlTools> {
  const { JSDOM } = await import('jsdom')
  const inert = new JSDOM().window.document.implementation.createHTMLDocument('')
  const reader = new NoteReader(inert)
  return {
    parse(html) {
      const root = inert.createElement('div')
      root.innerHTML = html
      return root
    },
    toPage: root => reader.canonicalizeNoteHtmlForPersist(root.innerHTML),
  }
}

const KEPT_ATTRIBUTES = new Set('href title style colspan rowspan start align'.split(' '))

// Names that mean something in our pages could show files and pictures that the text has no right
// to, or load them from elsewhere.
export function stripOutside(root: HTMLElement, kept: ReadonlySet<string> = new Set()): void {
  for (const element of root.querySelectorAll('script, style, title, meta, link, template')) {
    element.remove()
  }
  for (const element of root.querySelectorAll('[style*="display"]')) {
    partSideBySide(element)
    const isHidden = styleOf(element).get('display') === 'none'
    // Newsletters begin with a line that only the list of e-mails shows. Hidden rows are data.
    const isData = /^T[DHR]$/.test(element.nodeName) || element.querySelector('en-media')
    if (isHidden && !isData) element.remove()
  }
  for (const element of root.querySelectorAll('*')) {
    for (const { name } of [...element.attributes]) {
      if (!KEPT_ATTRIBUTES.has(name) && !kept.has(name)) element.removeAttribute(name)
    }
    const style = element.getAttribute('style')
    if (style) element.setAttribute('style', withoutPaper(style))
  }
}

// Black on white is what such texts say everywhere. In a dark window nobody could read them.
function withoutPaper(style: string): string {
  return style
    .split(';')
    .filter(line => {
      const [name = '', value = ''] = line.split(/:(.*)/s).map(part => part.trim().toLowerCase())
      if (name === 'color') return !BLACK.test(value)
      return !(name.startsWith('background') && WHITE.test(value))
    })
    .join(';')
}

const BLACK =
  /^(?:black|windowtext|#0{3}|#0{6}|#[0-3].[0-3].[0-3].|rgba?\((?:\s*[0-5]?\d\s*,?){3}.*)$/
const WHITE = /^(?:white|window|transparent|#f{3}|#f{6}|rgba?\((?:\s*255\s*,?){3}.*)$/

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
