import type { TextDiffLine, TextDiffSegment } from '../../shared/text/text-diff'
import { cn } from '../ui'

const PREFIXES = { equal: '  ', insert: '+ ', delete: '- ' }
const TONES = {
  equal: 'text-muted',
  insert: 'text-success',
  delete: 'text-danger',
}
const MARKS = {
  equal: '',
  insert: 'rounded-sm bg-success-tint text-success',
  delete: 'rounded-sm bg-danger-tint text-danger',
}

// Wrapping a line of megabytes holds the window up for a minute. Of what is longer, both ends show.
const LONGEST_LINE = 5000

function shortened(text: string, longest = LONGEST_LINE): string {
  const half = Math.floor(longest / 2)
  return text.length > longest ? `${text.slice(0, half)} … ${text.slice(-half)}` : text
}

// A line of a comparison that stands in one column.
export function DiffLine({ line }: { line: TextDiffLine }) {
  const { kind, text, segments } = line
  return (
    <div
      className={cn(
        'whitespace-pre-wrap pl-[2ch] -indent-[2ch] wrap-anywhere',
        segments ? 'text-muted' : TONES[kind],
        // A struck blank would look like a dash.
        !segments && kind === 'delete' && text && 'line-through',
      )}
    >
      {/* The sign isn't gone: only the words are. */}
      <span className="inline-block select-none indent-0 no-underline">{PREFIXES[kind]}</span>
      {segments ? <Words text={text} segments={segments} isStruck /> : shortened(text) || ' '}
    </div>
  )
}

export type DiffSide = 'left' | 'right'

// The same line in a column of its side.
export function DiffCell({ line, side }: { line: TextDiffLine | undefined; side: DiffSide }) {
  return (
    <div
      data-side={side}
      className={cn(
        'min-w-0 whitespace-pre-wrap px-4 wrap-anywhere',
        side === 'left'
          ? 'group-data-[from=right]:select-none'
          : 'group-data-[from=left]:select-none',
        line && (line.segments ? 'text-muted' : TONES[line.kind]),
        line?.kind === 'insert' && 'bg-success-tint',
        line?.kind === 'delete' && 'bg-danger-tint',
      )}
    >
      {line?.segments ? (
        <Words text={line.text} segments={line.segments} />
      ) : (
        shortened(line?.text ?? '') || '\u00a0'
      )}
    </div>
  )
}

interface WordsProps {
  // Of the whole line.
  text: string
  segments: readonly TextDiffSegment[]
  isStruck?: boolean
}

function Words({ text: whole, segments, isStruck }: WordsProps) {
  const isLong = whole.length > LONGEST_LINE
  const longest = isLong ? Math.max(LONGEST_LINE / segments.length, 50) : LONGEST_LINE
  return segments.map(({ kind, text }, place) => (
    <span
      // biome-ignore lint/suspicious/noArrayIndexKey: a comparison never changes
      key={place}
      data-diff={kind}
      className={cn(MARKS[kind], isStruck && kind === 'delete' && 'line-through')}
    >
      {shortened(text, longest)}
    </span>
  ))
}
