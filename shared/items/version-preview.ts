import { parseDiagramItemBody } from '../pages/diagram-body'
import { bodyToPlainText } from '../pages/plain-text'
import type { ItemVersion } from '../records'

// What a list shows of a version's text.
export type VersionPreview =
  | { kind: 'text'; text: string }
  | { kind: 'code'; lines: string[] }
  // A drawing.
  | { kind: 'sketch' }

const VERSION_PREVIEW_CHAR_LIMIT = 140
const VERSION_PREVIEW_LINE_LIMIT = 2

export function versionPreviewModel(
  version: Pick<ItemVersion, 'item_type' | 'body' | 'snapshot'>,
): VersionPreview | null {
  const body = version.body ?? ''
  if (version.item_type === 'diagram') {
    const scene = parseDiagramItemBody(body)
    return scene.kind === 'excalidraw' ? { kind: 'sketch' } : codePreview(scene.source)
  }
  if (version.snapshot?.body_format === 'text') return codePreview(body)
  const text = beginningOf(version, body)
  if (text === '') return null
  const isCut = text.length > VERSION_PREVIEW_CHAR_LIMIT
  return { kind: 'text', text: isCut ? `${text.slice(0, VERSION_PREVIEW_CHAR_LIMIT)}…` : text }
}

function codePreview(source: string): VersionPreview | null {
  const lines: string[] = []
  // Not all lines of megabytes for the first two.
  for (let at = 0; at < source.length && lines.length < VERSION_PREVIEW_LINE_LIMIT; ) {
    const end = source.indexOf('\n', at)
    const line = source.slice(at, end < 0 ? undefined : end).replace(/\r$/, '')
    if (/\S/.test(line)) lines.push(line.slice(0, LONGEST_LINE))
    at = end < 0 ? source.length : end + 1
  }
  return lines.length > 0 ? { kind: 'code', lines } : null
}

// More shows in no list.
const LONGEST_LINE = 500

// The words that the document begins with, read from no more of it than needed.
function beginningOf(
  version: Pick<ItemVersion, 'item_type' | 'body' | 'snapshot'>,
  body: string,
): string {
  for (let length = 4096; ; length *= 8) {
    const isWhole = length >= body.length
    // A tag that is cut through would read as text.
    const piece = isWhole ? body : body.slice(0, body.lastIndexOf('<', length))
    const text = bodyToPlainText({ ...version, body: piece }).replaceAll('\n', ' ')
    if (isWhole || text.length > VERSION_PREVIEW_CHAR_LIMIT) return text
  }
}
