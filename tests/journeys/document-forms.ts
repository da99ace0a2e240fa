import * as documentForms from '../../renderer/document'
import { MERMAID_TEMPLATE_CATALOG } from '../../shared/code/mermaid-templates'
import { sanitizeNoteHtml } from '../../shared/editor/note-sanitizer'

// Runs in the page that `document-page.ts` serves.
export const forms = {
  ...documentForms,
  templates: MERMAID_TEMPLATE_CATALOG,
  readOnly: (html: string) => sanitizeNoteHtml(html, new DOMParser()),
}
Object.assign(window, { forms })
