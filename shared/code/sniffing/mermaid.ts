import { CONTENT_DETECT_SCAN_CHARS } from './scan-limit'

const HEADERS = [
  'sequenceDiagram',
  'classDiagram',
  'stateDiagram-v2',
  'stateDiagram',
  'erDiagram',
  'requirementDiagram',
  'quadrantChart',
  'gitGraph',
  'mindmap',
  'timeline',
  'journey',
  'gantt',
  'C4Context',
  'C4Container',
  'C4Component',
  'C4Dynamic',
]
// Alone on its line, or with a colon at the end: "gitGraph LR:".
const HEADER_LINE = new RegExp(`^(?:${HEADERS.join('|')})(?:\\b[^:]*:)?$`)

export function looksLikeMermaid(text: string): boolean {
  const first = text
    .split('\n', 50)
    .find(line => line.trim() !== '')
    ?.trim()
  if (!first) return false
  if (/^(?:flowchart|graph)\s+(?:TD|TB|LR|RL|BT)\b/.test(first)) return true
  if (/^pie\b/.test(first)) {
    return /^[ \t]*(?:title\b|")/m.test(text.slice(0, CONTENT_DETECT_SCAN_CHARS))
  }
  return HEADER_LINE.test(first)
}
