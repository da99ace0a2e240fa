import { JSDOM } from 'jsdom'
import type { Node } from 'prosemirror-model'
import {
  canonicalizeNoteDocForPersist,
  docToMarkdown,
  type LinkTarget,
  NoteReader,
} from '../../shared/editor'
import { drawnText } from '../../shared/editor/foreign/drawn-text'
import { ForeignReader } from '../../shared/editor/foreign/foreign-reader'
import { pictureAddress } from '../../shared/editor/foreign/picture-address'
import { withStandaloneCells } from '../../shared/editor/foreign/standalone-cells'
import type { Locale } from '../../shared/settings/record'

// Pages on their way from and to other programs.

// By their address in the text, the attributes that they have in a page.
export type OwnPictures = ReadonlyMap<string, Readonly<Record<string, string>>>

export function outsideHtmlToPage(html: string, pictures: OwnPictures, locale: Locale): string {
  const doc = outsideHtmlToDoc(html, pictures)
  return canonicalizeNoteDocForPersist(withStandaloneCells(doc, locale))
}

export function outsideHtmlToDoc(html: string, pictures: OwnPictures = new Map()): Node {
  return new ForeignReader(inertDocument, root => prepare(root, pictures)).htmlToDoc(html)
}

export function storedHtmlToDoc(html: string): Node {
  return new NoteReader(inertDocument).htmlToDoc(html)
}

export function pageToMarkdown(html: string, items: ReadonlyMap<string, LinkTarget>): string {
  const find = (id: string) => items.get(id) ?? null
  return docToMarkdown(storedHtmlToDoc(html), {
    resolveItemLink: (id, href) => href ?? find(id)?.href ?? null,
    resolveDiagramEmbed: find,
    resolvePageEmbed: find,
  }).markdown
}

// What is read in it never becomes part of it.
const inertDocument = new JSDOM('').window.document.implementation.createHTMLDocument('')

function prepare(root: Element, pictures: OwnPictures): void {
  for (const element of root.querySelectorAll('*')) {
    // By these names a page shows stored pictures, files and other pages. No text from outside
    // has a right to them.
    for (const { name } of [...element.attributes]) {
      if (STORE_NAMES.test(name)) element.removeAttribute(name)
    }
    element.classList.remove('note-file-chip')
  }
  for (const picture of root.querySelectorAll('img')) {
    const own = pictures.get(picture.getAttribute('src') ?? '')
    if (!own) picture.replaceWith(insteadOf(picture))
    else for (const [name, value] of Object.entries(own)) picture.setAttribute(name, value)
  }
}

const STORE_NAMES = /^data-(?:attachment-id|diagram-id|file-id|page-id|pending-|zelkora-)/

// Pages load nothing from the net by themselves: what a picture shows can still be looked up.
function insteadOf(picture: HTMLImageElement): ChildNode {
  const { ownerDocument } = picture
  const address = pictureAddress(picture)
  const drawn = drawnText(picture)
  const text = drawn ?? picture.alt.trim()
  const isLink = drawn === null && /^https?:/i.test(address) && !picture.closest('a')
  if (!isLink) return ownerDocument.createTextNode(text)
  const link = ownerDocument.createElement('a')
  link.href = address
  link.textContent = text || address
  return link
}
