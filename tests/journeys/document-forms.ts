import * as documentForms from '../../renderer/document'
import { sanitizeNoteHtml } from '../../shared/editor/note-sanitizer'

// Runs in the page that `document-page.ts` serves.
export const forms = {
  ...documentForms,
  readOnly: (html: string) => sanitizeNoteHtml(html, new DOMParser()),
}
Object.assign(window, { forms })
