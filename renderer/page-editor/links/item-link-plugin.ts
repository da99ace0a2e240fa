/*
 * Makes references to items in a page into links, and answers clicks on links. References in the
 * text are looked up when the view starts and again when it loses the focus; pasted ones are
 * handled as they arrive. The paste handler returns true when it has put something in itself, and
 * false to leave the paste to the editor. Lookups are asynchronous, so their results are checked
 * against the text before they change it.
 */
import { Plugin } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { zelkoraRefFromHtmlPayload } from '../../../shared/editor/html-payload'
import { parseZelkoraItemUri, ZELKORA_URI_SCHEME } from '../../../shared/items/uri'
import { isLinkableUrl } from '../../../shared/pages/web-links'
import { insertLinkText } from './link-ranges'
import {
  extractZelkoraRefFromClipboardText,
  insertReference,
  linkifyZelkoraRefsInView,
  type ResolveRef,
  referenceTo,
  showTitle,
} from './linkify'
import { handleNoteEditorLinkClick } from './open-item-link'

export function zelkoraLinkPlugin(pageId: string | null, resolveRef: ResolveRef): Plugin {
  return new Plugin({
    view(view) {
      void linkifyZelkoraRefsInView(view, resolveRef)
      return {}
    },
    props: {
      handleDOMEvents: {
        click: (_view, event) => handleNoteEditorLinkClick(event, pageId, resolveRef),
        blur(view) {
          void linkifyZelkoraRefsInView(view, resolveRef)
        },
      },
      handlePaste(view, event) {
        const text = event.clipboardData?.getData('text/plain') ?? ''
        const html = event.clipboardData?.getData('text/html') ?? ''
        const inHtml = zelkoraRefFromHtmlPayload(html, new DOMParser())
        // Copied from a page, a link keeps the words that it was given there.
        const isOurs = inHtml.state === 'ref' && html.includes('data-pm-slice')
        if (inHtml.state === 'dirty' || isOurs) return false
        // A reference found in the HTML goes before one in the plain text.
        const ref = inHtml.state === 'ref' ? inHtml.ref : extractZelkoraRefFromClipboardText(text)
        if (ref?.toLowerCase().startsWith(`${ZELKORA_URI_SCHEME}://`)) {
          void insertReference(view, ref, resolveRef)
          return true
        }
        if (ref) {
          // "src/note/readme" may be a reference, and is mostly a path: what was pasted
          // stays until an item answers to it.
          void titleIfResolved(view, ref, resolveRef)
          return false
        }
        // With words selected, a pasted address isn't handled here. If insertLinkText refuses the
        // address, its false lets the usual paste go on.
        return isLinkableUrl(text) && view.state.selection.empty && insertLinkText(view, text)
      },
    },
  })
}

async function titleIfResolved(view: EditorView, ref: string, resolveRef: ResolveRef) {
  // Read before the first await, thus before the editor puts the pasted text in: this is where
  // that text will begin.
  const from = view.state.selection.from
  const hit = await resolveRef(ref).catch(() => null)
  if (!hit || view.isDestroyed || !parseZelkoraItemUri(ref)) return
  // A reference of 15 letters pasted at 10 is looked for from 10 to 25. The text may have become
  // shorter during the lookup, so the end stays within the document.
  const to = Math.min(from + ref.length, view.state.doc.content.size)
  // Only what stands there untouched.
  if (view.state.doc.textBetween(from, to) === ref)
    showTitle(view, { from, to }, referenceTo(hit, ref))
}
