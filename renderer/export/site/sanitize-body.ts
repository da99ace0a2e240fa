/*
 * Parses stored HTML into a detached document, cuts it down and rewrites its references for the
 * exported site. The order matters: elements and attributes are removed first, on the whole tree,
 * and only then are layouts, tables, embeds, links and pictures rebuilt, so what the rebuilding
 * adds isn't stripped again. The rebuilding asks the resolvers where a target lies; a null answer
 * puts a marker there, beside whatever text is left to show.
 */
import { parseAttachmentUrl } from '../../../shared/attachments/names'
import { ANCHOR_ID_RE, parseProjectUri } from '../../../shared/items/uri'
import { translateCached as t } from '../../ui'

// Makes a stored page inert: a reader opens it from his disk, and nothing in it may run, load or
// send anything. What it refers to becomes a path inside the site; what can't come along stays
// readable, with a short note.

// Where things of the store are, seen from the page that is cleaned. Null: not in the site.
export interface SiteBodyResolvers {
  /**
   * Gets what the link carries, the item id, the address or both; an empty address arrives as
   * null.
   */
  item(reference: { itemId: string | null; href: string | null }): string | null
  project(projectId: string): string | null
  attachment(itemId: string, filename: string): string | null
  file(fileId: string): { kind: 'copy'; href: string; name: string } | DeviceFile | null
  diagram(diagramId: string): { picture: string; href: string; title: string } | null
  page(pageId: string): { href: string; title: string } | null
}

interface DeviceFile {
  kind: 'device'
  name: string
}

// Of moving pictures it is the movement: it can give a link an address after all.
const REMOVED_TAGS =
  'script, iframe, object, embed, base, meta, link, style, frame, frameset, applet, noscript, template, portal, set, animate, animateMotion, animateTransform'
const STRIPPED_ATTRS = new Set(
  'srcset poster ping formaction action background srcdoc usemap xlink:href http-equiv'.split(' '),
)
/**
 * A match removes the whole style attribute, not just the declaration that matched.
 */
const UNSAFE_STYLE = /url\s*\(|expression\(|@import/i
/**
 * Attachments with these extensions are shown as pictures; an attached SVG, say, becomes a link to
 * its file.
 */
const PASSIVE_IMAGE = /\.(?:png|jpe?g|gif|webp|avif|bmp)$/i
const ITEM_LINK = 'data-zelkora-item-id'

export function sanitizeSiteBodyHtml(html: string, targets: SiteBodyResolvers): string {
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  // A document of frames has none.
  if (body.localName !== 'body') return ''
  for (const element of body.querySelectorAll(REMOVED_TAGS)) element.remove()
  for (const element of body.querySelectorAll('*')) stripElement(element)

  for (const layout of body.querySelectorAll<HTMLElement>('.note-layout')) setColumns(layout)
  for (const table of body.querySelectorAll('table')) frame(table)

  const page = new SitePage(body.ownerDocument, targets)
  const steps: [selector: string, replace: (element: HTMLElement) => void][] = [
    ['div.note-file-chip', element => page.fileChip(element)],
    ['.note-page-embed', element => page.pageEmbed(element)],
    ['.note-diagram-embed', element => page.diagramEmbed(element)],
    ['a', element => page.link(element)],
    ['img', element => page.image(element)],
  ]
  // All are found before any is replaced: what is put in their place is not looked at again.
  const found = steps.map(([selector]) => [...body.querySelectorAll<HTMLElement>(selector)])
  for (const [index, [, replace]] of steps.entries()) {
    // A replaced element may have held others that were found too. A picture inside a page embed
    // is gone with it, so it is skipped; one inside a dead link was moved along and is still
    // handled.
    for (const element of found[index] ?? []) if (body.contains(element)) replace(element)
  }
  return body.innerHTML
}

function isSafeExternalHref(href: string): boolean {
  try {
    // Parsing without a base makes a relative address throw, so it counts as not external, the
    // same as one with another scheme.
    return ['http:', 'https:', 'mailto:'].includes(new URL(href).protocol)
  } catch {
    return false
  }
}

function stripElement(element: Element): void {
  const tag = element.localName
  // Iterates over a copy, because the attribute list is live and a removal would make the loop
  // skip the next one.
  for (const { name, value } of [...element.attributes]) {
    const key = name.toLowerCase()
    const isUnsafe =
      key.startsWith('on') ||
      STRIPPED_ATTRS.has(key) ||
      (key === 'src' && tag !== 'img') ||
      (key === 'href' && tag !== 'a') ||
      (key === 'style' && UNSAFE_STYLE.test(value))
    if (isUnsafe) element.removeAttribute(name)
  }
  const anchor = element.getAttribute('data-anchor-id') ?? ''
  // Turns the stored anchor into an id that links within the page can reach; an id already there
  // is kept.
  if (ANCHOR_ID_RE.test(anchor) && !element.id) element.id = anchor
}

// As wide as the editor shows them.
function setColumns(layout: HTMLElement): void {
  // Stored sizes 2,1 give minmax(0, 2fr) minmax(0, 1fr). Without them the fullest row decides:
  // three cells give three equal columns. The zero minimum lets a column get narrower than its
  // content.
  const sizes = layout.dataset.colSizes?.split(',').map(Number) ?? []
  const count = Math.max(1, ...[...layout.children].map(row => row.childElementCount))
  const columns = sizes.length > 0 ? sizes : Array<number>(count).fill(1)
  layout.style.gridTemplateColumns = columns.map(size => `minmax(0, ${size}fr)`).join(' ')
}

// A wide one scrolls by itself, not the whole page.
function frame(table: HTMLTableElement): void {
  const around = table.ownerDocument.createElement('div')
  around.className = 'site-table'
  // The wrapper takes the table's place before the table moves into it; the other way round the
  // place would be lost.
  table.replaceWith(around)
  around.append(table)
}

class SitePage {
  constructor(
    private readonly document: Document,
    private readonly targets: SiteBodyResolvers,
  ) {}

  fileChip(chip: HTMLElement): void {
    const { fileId, filename } = chip.dataset
    const file = fileId ? this.targets.file(fileId) : null
    // A copied file is linked, a file on the device just named. With no id or no answer, the name
    // stored in the chip is all there is to show.
    const parts =
      file?.kind === 'copy'
        ? [this.anchor(file.href, file.name), ' ', this.marker('siteExport.attachment')]
        : file
          ? [file.name, ' ', this.marker('siteExport.deviceFile')]
          : [filename || t('siteExport.unavailable'), ' ', this.marker('siteExport.unavailable')]
    chip.replaceWith(this.element('p', 'site-file', ...parts))
  }

  pageEmbed(embed: HTMLElement): void {
    const target = this.targets.page(embed.dataset.pageId ?? '')
    const parts = target ? [this.anchor(target.href, target.title)] : this.outside()
    embed.replaceWith(this.element('div', 'page-embed-chip', '→ ', ...parts))
  }

  diagramEmbed(embed: HTMLElement): void {
    const target = this.targets.diagram(embed.dataset.diagramId ?? '')
    if (!target) {
      embed.replaceWith(this.element('div', 'page-embed-chip', '◇ ', ...this.outside()))
      return
    }
    const { href, picture, title } = target
    const image = this.document.createElement('img')
    image.src = picture
    image.alt = title
    const caption = this.element('figcaption', '', '◇ ', this.anchor(href, title))
    embed.replaceWith(this.element('figure', 'site-diagram-embed', image, caption))
  }

  link(link: HTMLElement): void {
    const href = link.getAttribute('href')?.trim() ?? ''
    const itemId = link.getAttribute(ITEM_LINK)
    if (!itemId && !/^zelkora:\/\//i.test(href)) {
      // Not a link into the store: places within the page and http, https and mailto addresses
      // stay, others lose the href but keep their text.
      if (href && !href.startsWith('#') && !isSafeExternalHref(href)) link.removeAttribute('href')
      return
    }
    const projectId = parseProjectUri(href)
    const target = projectId
      ? this.targets.project(projectId)
      : this.targets.item({ itemId, href: href || null })
    if (target) {
      link.setAttribute('href', target)
      link.removeAttribute(ITEM_LINK)
    } else {
      // Moves the child nodes, so formatting and pictures within the link outlast it.
      const text = this.element('span', 'site-dead-link', ...link.childNodes)
      link.replaceWith(text, ' ', this.marker('siteExport.outOfScope'))
    }
  }

  image(image: HTMLElement): void {
    const address = image.getAttribute('src')?.trim() ?? ''
    if (/^data:image\//i.test(address)) return
    const unavailable = () => image.replaceWith(this.marker('siteExport.unavailable'))
    if (/^https?:\/\//i.test(address)) {
      // Becomes a link, so that opening the page doesn't fetch the picture from the network.
      image.replaceWith(this.linked(address, address, 'siteExport.externalImage'))
      return
    }
    // The scheme is accepted in any case and passed on in lower case; the rest of the address is
    // left as it is.
    const ref = parseAttachmentUrl(address.replace(/^zelkora-attachment:/i, 'zelkora-attachment:'))
    const target = ref && this.targets.attachment(ref.itemId, ref.filename)
    if (!target) unavailable()
    else if (PASSIVE_IMAGE.test(ref.filename)) image.setAttribute('src', target)
    else image.replaceWith(this.linked(target, ref.filename, 'siteExport.attachment'))
  }

  private outside(): (string | Node)[] {
    return [t('siteExport.unavailable'), ' ', this.marker('siteExport.outOfScope')]
  }

  private linked(href: string, text: string, note: MarkerKey): HTMLElement {
    return this.element('span', '', this.anchor(href, text), ' ', this.marker(note))
  }

  private anchor(href: string, text: string): HTMLElement {
    const anchor = this.element('a', '', text)
    anchor.setAttribute('href', href)
    return anchor
  }

  private marker(key: MarkerKey): HTMLElement {
    const text = t(key)
    // This one has its own.
    const isWhole = key === 'siteExport.outOfScope'
    return this.element('span', 'site-marker', isWhole ? text : `(${text})`)
  }

  private element(tag: string, className: string, ...content: (string | Node)[]): HTMLElement {
    const element = this.document.createElement(tag)
    if (className) element.className = className
    // Strings are appended as text nodes, so angle brackets in a title are shown and not parsed as
    // markup.
    element.append(...content)
    return element
  }
}

type MarkerKey = `siteExport.${
  | 'outOfScope'
  | 'externalImage'
  | 'attachment'
  | 'deviceFile'
  | 'unavailable'}`
