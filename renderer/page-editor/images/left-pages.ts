import { Transform } from 'prosemirror-transform'
import { canonicalizeNoteDocForPersist } from '../../../shared/editor/canonical'
import { textMark } from '../../../shared/text/text-mark'
import { invoke } from '../../ui'
import {
  flushPaneOf,
  getNoteHistory,
  setNoteHistoryFromStepLog,
  tabOf,
  useEditorStore,
} from '../../workspace'
import { htmlToDoc } from '../core/page-reader'
import type { StoredPicture } from './arriving-pictures'

// A picture that comes when nobody looks at its page any more is written into the text that waits
// there, or it would be lost with the window.
export async function writeIntoLeftPage(
  itemId: string,
  token: string,
  picture: StoredPicture,
): Promise<void> {
  const openTab = () => tabOf(useEditorStore.getState(), itemId)
  // Whoever shows the page has put it into its place by now, and told so or will.
  if (openTab()?.body.includes(token)) flushPaneOf(itemId)
  const withPicture = (html: string) => withStoredPicture(html, token, picture)
  const tab = openTab()
  if (!tab || tab.loading) {
    const body = (await invoke('items:get', { id: itemId }))?.body ?? ''
    if (!body.includes(token)) return
    // Another window can write there meanwhile.
    const beginning = { began_from: textMark(body), began_text: body }
    await invoke('items:update', { id: itemId, body: withPicture(body), ...beginning })
    return
  }
  if (!tab.body.includes(token)) return
  useEditorStore.getState().updateTabBody(itemId, withPicture(tab.body))
  const history = getNoteHistory(itemId)
  const stack = history?.stack.map(entry => ({ ...entry, html: withPicture(entry.html) }))
  if (history && stack) setNoteHistoryFromStepLog(itemId, null, { ...history, stack })
}

export function arrivedAttrs(picture: StoredPicture): object {
  return { ...picture, pendingToken: '', pendingUrl: '' }
}

function withStoredPicture(html: string, token: string, picture: StoredPicture): string {
  if (!html.includes(token)) return html
  const page = new Transform(htmlToDoc(html))
  page.doc.descendants(({ attrs }, pos) => {
    if (attrs.pendingToken !== token) return
    for (const [name, value] of Object.entries(arrivedAttrs(picture))) {
      page.setNodeAttribute(pos, name, value)
    }
  })
  return canonicalizeNoteDocForPersist(page.doc)
}
