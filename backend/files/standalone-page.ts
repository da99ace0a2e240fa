/*
 * Writes a page as a single HTML document, piece by piece: the head with its policy and styles,
 * then the body cut at its picture addresses, then the closing tags. Each address becomes a data
 * URL only when its turn comes, so pictures are read one after another. The style sheet is put
 * together once, when the module loads, from the table of list counters, which therefore has to
 * stand above it.
 */
import { buffer } from 'node:stream/consumers'
import { extractAttachmentRefOccurrences } from '../../shared/attachments/names'
import { titlePlaces } from '../../shared/editor/anchors'
import { escapeText } from '../../shared/editor/html-text'
import { RUSSIAN_LETTERS } from '../../shared/text/list-signs'
import { openAttachment } from '../attachments/open'
import type { Basis } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import type { ReadablePage } from '../print/readable-page'
import type { Sync } from '../sync/service/sync'

type Needs = Basis & { blobs: BlobFiles; sync: Sync }

// A page as one HTML file for any browser, with its pictures inside. Nothing in it runs,
// and nothing is loaded from elsewhere.
export async function* standalonePage(
  context: Needs,
  { title, html }: ReadablePage,
): AsyncGenerator<string> {
  const heading = escapeText(title)
  yield `<!doctype html>
<html lang="${context.settings.get().uiLocale}">
<head>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="${POLICY}">
<meta name="viewport" content="width=device-width">
<title>${heading}</title>
<style>${STYLE}</style>
</head>
<body>
<h1>${titlePlaces(title, html)}${heading}</h1>
`
  // Every second part is the address of a picture.
  const parts = html.split(/(?<=<img[^>]* src=")(zelkora-attachment:[^"]*)(?=")/i)
  // What the group of a split captures lands at the odd indexes. The lookarounds leave src and its
  // quotes in the parts beside it, so only the address itself is swapped.
  for (const [index, part] of parts.entries()) {
    // The pattern has no width, so type is added and nothing is lost: data-letters="a)" becomes
    // type="a" data-letters="a)".
    yield index % 2 === 0 ? part.replace(LETTERS, ' type="$1"') : await embedded(context, part)
  }
  yield '\n</body>\n</html>\n'
}

// Word reads such a file, too, and knows them by no style.
const LETTERS = /(?= data-letters="([ai]))(?<=<ol[^<>]*)/gi

async function embedded(context: Needs, address: string): Promise<string> {
  const [picture] = extractAttachmentRefOccurrences(address)
  const attachment = picture && (await openAttachment(context, picture.filename))
  // Without an attachment the src stays empty, and the rest of the page still goes out.
  if (!attachment) return ''
  // Collected whole before encoding: base64 takes three bytes at a time, so chunks encoded one by
  // one could get padding in the middle.
  return `data:${attachment.mime};base64,${(await buffer(attachment.content)).toString('base64')}`
}

/**
 * Single quotes only, as this stands in an attribute with double ones. The style element needs
 * 'unsafe-inline', and pictures need data:. Scripts and other loads fall under 'none'.
 */
const POLICY =
  "default-src 'none'; img-src data:; style-src 'unsafe-inline'; base-uri 'none'; form-action 'none'"

// Lists count as they do in the page: browsers know neither Russian letters nor brackets.
const RUSSIAN = [...RUSSIAN_LETTERS].join(' ')
/**
 * The last two keys are Cyrillic letters, not the Latin a and A above, so their selectors don't
 * clash.
 */
const COUNTERS: readonly (readonly [letters: string, system: string, suffix: string])[] = [
  ['a', 'extends lower-alpha', '.'],
  ['A', 'extends upper-alpha', '.'],
  ['i', 'extends lower-roman', '.'],
  ['I', 'extends upper-roman', '.'],
  ['1)', 'extends decimal', ')'],
  ['a)', 'extends lower-alpha', ')'],
  ['A)', 'extends upper-alpha', ')'],
  ['i)', 'extends lower-roman', ')'],
  ['I)', 'extends upper-roman', ')'],
  ['а', `alphabetic; symbols: ${RUSSIAN}`, ')'],
  ['А', `alphabetic; symbols: ${RUSSIAN.toUpperCase()}`, ')'],
]
/**
 * Named by index, since a letter with a bracket is no plain CSS name: 'a)' at index 5 gives
 * list-5, whose third line begins with "c) ". In browsers these rules win over the type attribute.
 */
const LISTS = COUNTERS.map(
  ([letters, system, suffix], index) =>
    `ol[data-letters="${letters}"] { list-style-type: list-${index}; }
@counter-style list-${index} { system: ${system}; suffix: "${suffix} "; }`,
).join('\n')

/**
 * A picture on its side gets a square box, so that turning it takes no other space. The rule for
 * 270 must stay behind the shared one: it has the same weight and replaces its 90 degrees.
 */
const STYLE = `
body { max-width: 46rem; margin: 2rem auto; padding: 0 1rem; color: #1f2328; font: 16px/1.6 system-ui, sans-serif; overflow-wrap: break-word; }
h1, h2, h3 { line-height: 1.25; }
:is(p, h1, h2, h3, li > span) { unicode-bidi: plaintext; }
li { text-align: left; }
table { border-collapse: collapse; }
[data-ink="light"] { color: #fff; }
[data-ink] a { color: inherit; }
th, td { padding: 4px 8px; border: 1px solid #d0d7de; vertical-align: top; }
code, .note-code-block { font-family: ui-monospace, monospace; font-size: 0.875em; }
.note-code-block { margin-block: 1em; padding: 0.75em 1em; border-radius: 6px; background: #f6f8fa; white-space: pre-wrap; }
.note-table-summary { display: table-row-group; color: #59636e; }
.note-checklist { padding-left: 0; list-style: none; }
.note-checklist input { margin: 0 0.5em 0 0; pointer-events: none; }
:is(li, th, td) > p { margin: 0; }
figure { margin: 1em 0; }
figcaption { color: #59636e; font-size: 0.875em; }
img { max-width: 100%; height: auto; }
[data-rotation="180"] img { rotate: 180deg; }
:is([data-rotation="90"], [data-rotation="270"]) img { aspect-ratio: 1; object-fit: contain; rotate: 90deg; }
[data-rotation="270"] img { rotate: 270deg; }
.note-layout-row { display: flex; gap: 1.5em; }
.note-layout-col { flex: 1; min-width: 0; }
blockquote { margin-inline: 0; padding-left: 1em; border-left: 3px solid #d0d7de; }
.note-callout { display: flex; gap: 0.75em; margin-block: 1em; padding: 0.75em 1em; border-radius: 8px; background: #e8f1fb; }
.note-callout::before { flex: none; width: 1em; text-align: center; content: "ℹ"; }
.note-callout[data-kind="warning"] { background: #fdf2dc; }
.note-callout[data-kind="warning"]::before { content: "⚠"; }
.note-callout[data-kind="tip"] { background: #e7f5ea; }
.note-callout[data-kind="tip"]::before { content: "✦"; }
.note-callout[data-kind="quote"] { background: #f3f3f2; }
.note-callout[data-kind="quote"]::before { content: "❝"; }
.note-callout-icon { display: none; }
:is(.note-callout, .note-callout-body) > :first-child { margin-top: 0; }
.note-callout-body > :last-child { margin-bottom: 0; }
.note-section-title { font-weight: 600; }
.note-file-chip { margin-block: 0.5em; color: #59636e; }
hr { border: 0; border-top: 1px solid #d0d7de; }
${LISTS}
`
