/*
 * Gathers the document renderers, sanitizers and Mermaid templates into one object and puts it on
 * `window`, where tests call them by name from inside the page.
 */
import * as documentForms from '../../renderer/document'
import { buildPreviewBodyHtml } from '../../renderer/document/preview-document'
import { sanitizeSiteBodyHtml } from '../../renderer/export/site/sanitize-body'
import { sanitizeDiagramSvg } from '../../renderer/export/site/sanitize-svg'
import { siteDocumentHtml } from '../../renderer/export/site/site-document'
import { MERMAID_TEMPLATE_CATALOG } from '../../shared/code/mermaid-templates'
import { sanitizeNoteHtml } from '../../shared/editor/note-sanitizer'

// Runs in the page that `document-page.ts` serves.
export const forms = {
  ...documentForms,
  buildPreviewBodyHtml,
  templates: MERMAID_TEMPLATE_CATALOG,
  siteDocumentHtml,
  sanitizeDiagramSvg,
  siteBody: (html: string) =>
    sanitizeSiteBodyHtml(html, {
      item: () => null,
      project: () => null,
      // Attachments alone resolve, to a fixed path; the other references find no target.
      attachment: () => 'files/x.png',
      file: () => null,
      diagram: () => null,
      page: () => null,
    }),
  readOnly: (html: string) => sanitizeNoteHtml(html, new DOMParser()),
}
// Opening a page waits for `forms` on `window`, so this assignment also signals readiness.
Object.assign(window, { forms })
