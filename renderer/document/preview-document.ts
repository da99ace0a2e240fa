import { PREVIEW_BRIDGE_DIGEST, PREVIEW_BRIDGE_JS } from '../../shared/pages/preview-bridge'
import { markdownBodyHtml } from './markdown-body'
import { withoutTargets } from './preview-targets'

// The document that a preview's frame is given as text (`srcdoc`). It reaches neither the
// program nor anything outside: the frame is sandboxed, the document's own policy lets
// nothing load, and links lead nowhere. The frame gets `sandbox="allow-scripts"` with the
// bridge and `sandbox=""` without it, never more.

export type PreviewMode =
  | 'markdown'
  // HTML or SVG, shown as it is.
  | 'html'

// What the markup lies on.
export type PreviewGround =
  // White, with the plainest of styles: the markup may bring its own.
  | 'plain'
  // Paper, written on like a page of the program.
  | 'page'
  // Paper too, with a drawing in the middle.
  | 'diagram'

export interface PreviewOptions {
  // Lets the page around search, scroll and update the preview.
  searchBridge?: boolean
  // Names this document in every message.
  gen?: string
  ground?: PreviewGround
  // Of the program's pages (`loadPageLook`), for every ground but the plain one.
  pageLook?: string
}

export function buildPreviewSrcDoc(
  source: string,
  mode: PreviewMode,
  options: PreviewOptions = {},
): string {
  const anchors = options.searchBridge ?? false
  return documentAround(buildPreviewBodyHtml(source, mode, { anchors }), options)
}

// `body` comes from `buildPreviewBodyHtml`.
export function documentAround(body: string, options: PreviewOptions): string {
  const { searchBridge = false, gen = '', ground = 'plain', pageLook = '' } = options
  const stamp = gen && ` data-gen="${gen.replaceAll('&', '&amp;').replaceAll('"', '&quot;')}"`
  const policy = searchBridge
    ? `${PREVIEW_CSP}; script-src '${PREVIEW_BRIDGE_DIGEST}'`
    : PREVIEW_CSP
  const style = [
    ground === 'plain' && PREVIEW_CSS,
    searchBridge && PREVIEW_SEARCH_CSS + PREVIEW_OUTLINE_CSS,
    ground !== 'plain' && pageLook,
  ]
  // What comes first wins: markup in the body can neither loosen the policy nor change
  // the stamp.
  return [
    `<!DOCTYPE html><html${stamp}><head>`,
    `<meta http-equiv="Content-Security-Policy" content="${policy}">`,
    `<style>${style.filter(Boolean).join('')}</style>`,
    searchBridge ? `<script>${PREVIEW_BRIDGE_JS}</script>` : '',
    `</head><body${BODY_ATTRIBUTES[ground]}>${body}</body></html>`,
  ].join('')
}

const BODY_ATTRIBUTES: Record<PreviewGround, string> = {
  plain: '',
  page: ' class="note-doc"',
  diagram: ' data-diagram=""',
}

// The content of the body: an update of a shown document consists of it.
export function buildPreviewBodyHtml(
  source: string,
  mode: PreviewMode,
  { anchors }: { anchors: boolean },
): string {
  if (mode === 'html') return withoutTargets(source)
  return markdownBodyHtml(source, { anchors })
}

// Such a source is a document of its own, not a part of one.
export function hasDocumentStructureTags(source: string): boolean {
  return /<(?:html|head|body)[\s/>]/i.test(source)
}

export function isSvgSource(source: string): boolean {
  return /^\s*(?:<\?xml.*?\?>\s*)?(?:<!--.*?-->\s*)?<svg[\s>]/is.test(source)
}

const PREVIEW_CSP =
  "default-src 'none'; img-src data:; style-src 'unsafe-inline'; font-src data:; base-uri 'none'; form-action 'none'"

// The frame is white: a ground here would keep that of the page's own body from filling it.
const PREVIEW_CSS = `
body { margin: 12px; color: #1f2328; font: 14px/1.5 system-ui, sans-serif; }
/* A picture alone: what is clear in it shows. */
html:has(> body > svg:only-child) {
  background: repeating-conic-gradient(#ececec 0 25%, #fff 0 50%) 0 0 / 16px 16px;
}
/* Without a size of its own it would be as wide as the frame, however high that gets. */
body > svg[viewBox]:not([height]):only-child { display: block; max-height: calc(100vh - 24px); margin: auto; }
table { border-collapse: collapse; }
th, td { padding: 4px 8px; border: 1px solid #d0d7de; }
pre, code { font-family: ui-monospace, monospace; }
img { max-width: 100%; }
blockquote, .note-callout { margin-inline: 1em 0; padding-left: 1em; border-left: 3px solid #d0d7de; color: #59636e; }
`

const PREVIEW_SEARCH_CSS = `
::highlight(preview-search) { background-color: rgb(245 158 11 / 0.4); }
::highlight(preview-search-active) { background-color: rgb(245 158 11 / 0.85); color: #1f2328; }
`

const PREVIEW_OUTLINE_CSS = `
@keyframes zelkora-anchor-flash {
  from { box-shadow: 0 0 0 2px rgb(99 102 241), 0 0 12px 4px rgb(99 102 241 / 0.35); }
  to { box-shadow: none; }
}
.zelkora-anchor-flash { animation: zelkora-anchor-flash 600ms ease-out; }
@media (prefers-reduced-motion: reduce) { .zelkora-anchor-flash { animation: none; } }
`
