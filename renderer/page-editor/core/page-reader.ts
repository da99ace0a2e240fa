/*
 * Turns HTML into an editor document through one shared reader.
 */
import type { Node } from 'prosemirror-model'
import { NoteReader } from '../../../shared/editor/read-html'

/**
 * A document made this way has no window and runs no scripts.
 */
const reader = new NoteReader(document.implementation.createHTMLDocument(''))

export function htmlToDoc(html: string): Node {
  return reader.htmlToDoc(html)
}
