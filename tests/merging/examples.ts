import { changed } from './changes'
import { type Part, readPage } from './page'
import { type Meeting, meetingOf, outcomeOf, smallest } from './runs'

export interface Found {
  // What went wrong, in what kind of page, and how often.
  trouble: string
  page: string
  runs: number
  // The smallest pair in which the same goes wrong.
  example: string
}

export function troublesIn(first: number, last: number): { found: Found[]; conflicts: number } {
  const found = new Map<string, Found>()
  let conflicts = 0
  for (let seed = first; seed <= last; seed++) {
    const meeting = meetingOf(seed)
    const { merged, trouble } = outcomeOf(meeting)
    if (merged === null) conflicts += 1
    if (!trouble) continue
    const key = `${trouble.kind}, ${meeting.kind}`
    const known = found.get(key) ?? {
      trouble: trouble.kind,
      page: meeting.kind,
      runs: 0,
      example: '',
    }
    found.set(key, known)
    known.runs += 1
    // It takes longer than to find that something is wrong.
    known.example ||= `run ${seed}\n${telling(smallest(meeting, trouble.kind))}`
  }
  return { found: [...found.values()], conflicts }
}

function telling(meeting: Meeting): string {
  const { merged, trouble } = outcomeOf(meeting)
  const versions = meeting.hands.map((changes, hand) => [
    `hand ${hand + 1}`,
    saying(changed(meeting.page, changes)),
  ])
  const parts = merged === null ? null : readPage(merged)
  const lines = [
    ['before', saying(meeting.page)],
    ...versions,
    ['merged', parts ? saying(parts) : String(merged)],
    [trouble?.kind, trouble?.about],
  ]
  return lines.map(([name = '', text]) => `  ${name.padEnd(7)} ${text}`).join('\n')
}

// A page on one line, as one would tell it.
function saying(parts: readonly Part[]): string {
  return parts.map(sayingOf).join(' · ')
}

function sayingOf({ cells, columns, isDone, kind, parts = [], text }: Part): string {
  const box = isDone === undefined ? '' : isDone ? '[x] ' : '[ ] '
  const said = cells ? `(${Object.values(cells).join(' | ')})` : (text ?? kind)
  const head = columns ? ` ${columns.join(' | ')}:` : ''
  const inside = parts.length > 0 ? ` {${head} ${saying(parts)} }` : ''
  return `${box}${said}${inside}`
}
