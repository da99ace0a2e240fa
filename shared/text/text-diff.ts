import { type Step, stepsBetween } from '../lists/common-order'

// What changed from one text to another, line by line, and word by word where a line was only
// altered. Large texts take a second: a worker compares them.

export interface TextDiffLine {
  kind: Step
  text: string
  // Absent: the whole line counts as changed.
  segments?: TextDiffSegment[]
}

export interface TextDiffSegment {
  kind: Step
  text: string
}

const TEXT_DIFF_MAX_CELLS = 25_000_000
const TEXT_DIFF_WORD_MAX_CELLS = 4_000_000

// Null: the texts are too large.
export function diffLinesWithWordHighlights(before: string, after: string): TextDiffLine[] | null {
  const lines = diffLines(before, after)
  for (let at = 0; lines && at < lines.length; ) {
    const gone = runOf('delete', lines, at)
    const come = runOf('insert', lines, at + gone.length)
    for (const [place, line] of gone.entries()) {
      const next = come[place]
      if (next) markWords(line, next)
    }
    // An equal line is neither.
    at += Math.max(gone.length + come.length, 1)
  }
  return lines
}

function diffLines(before: string, after: string): TextDiffLine[] | null {
  const [old, now] = [splitLines(before), splitLines(after)]
  const steps = stepsBetween(old, now, TEXT_DIFF_MAX_CELLS)
  return steps && along(steps, old, now)
}

function splitLines(text: string): string[] {
  return text.replaceAll('\r\n', '\n').split('\n')
}

function along(steps: readonly Step[], old: readonly string[], now: readonly string[]) {
  let [i, j] = [0, 0]
  return steps.map((kind): TextDiffSegment => {
    const text = (kind === 'insert' ? now[j] : old[i]) ?? ''
    if (kind !== 'insert') i += 1
    if (kind !== 'delete') j += 1
    return { kind, text }
  })
}

function runOf(kind: Step, lines: readonly TextDiffLine[], from: number): TextDiffLine[] {
  let to = from
  while (lines[to]?.kind === kind) to += 1
  return lines.slice(from, to)
}

// Lines that have nothing in common but blanks were not altered, but replaced.
function markWords(gone: TextDiffLine, come: TextDiffLine): void {
  const [old, now] = [cutAtBlanks(gone.text), cutAtBlanks(come.text)]
  const steps = stepsBetween(old, now, TEXT_DIFF_WORD_MAX_CELLS)
  if (!steps) return
  const words = along(steps, old, now)
  if (!words.some(({ kind, text }) => kind === 'equal' && /\S/.test(text))) return
  gone.segments = joined(words.filter(({ kind }) => kind !== 'insert'))
  come.segments = joined(words.filter(({ kind }) => kind !== 'delete'))
}

function cutAtBlanks(line: string): string[] {
  return line.match(/\s+|\S+/g) ?? []
}

function joined(words: readonly TextDiffSegment[]): TextDiffSegment[] {
  const segments: TextDiffSegment[] = []
  for (const { kind, text } of words) {
    const last = segments.at(-1)
    if (last?.kind === kind) last.text += text
    else segments.push({ kind, text })
  }
  return segments
}

export interface TextDiffRow {
  left?: TextDiffLine
  right?: TextDiffLine
}

// Side by side: what was deleted stands beside what came in its place.
export function alignDiffSideBySide(lines: readonly TextDiffLine[]): TextDiffRow[] {
  const rows: TextDiffRow[] = []
  // The rows from here on have no right side yet.
  let open = 0
  for (const line of lines) {
    if (line.kind === 'delete') rows.push({ left: line })
    else if (line.kind === 'equal') rows.push({ left: line, right: line })
    else if (open < rows.length) rows[open] = { ...rows[open], right: line }
    else rows.push({ right: line })
    if (line.kind === 'equal') open = rows.length
    if (line.kind === 'insert') open += 1
  }
  return rows
}

export function countDiffChanges(lines: readonly TextDiffLine[]) {
  const count = (wanted: Step) => lines.filter(({ kind }) => kind === wanted).length
  return { added: count('insert'), removed: count('delete') }
}
