import { useMemo, useState } from 'react'
import { Virtuoso } from 'react-virtuoso'
import { alignDiffSideBySide, type TextDiffLine } from '../../shared/text/text-diff'
import { cn } from '../ui'
import { DiffCell, DiffLine } from './diff-line'
import { ROOM_AT_ENDS } from './room-at-ends'

export type DiffLayout = 'inline' | 'split'

// What stands above the first change when the comparison opens.
const LINES_BEFORE = 2

// So much is drawn as a whole: a selection would lose what leaves the list. A line costs as much as
// some words.
const WHOLE_CHARS = 100_000
const LINE_CHARS = 50
const WHOLE_PX = 1_000_000

interface DiffTextProps {
  lines: readonly TextDiffLine[]
  layout: DiffLayout
  onHeightChange?(px: number): void
}

// Fills its place, and scrolls in it.
export function DiffText({ lines, layout, onHeightChange }: DiffTextProps) {
  const isSplit = layout === 'split'
  const rows = useMemo(
    () => (isSplit ? alignDiffSideBySide(lines) : lines.map(line => ({ left: line, right: line }))),
    [lines, isSplit],
  )
  const isWhole = lines.reduce((sum, { text }) => sum + text.length + LINE_CHARS, 0) <= WHOLE_CHARS
  const firstChange = rows.findIndex(({ left, right }) => (left ?? right)?.kind !== 'equal')
  return (
    <Virtuoso
      key={layout}
      // Whoever takes a paragraph out of a version wants its words: neither signs nor strokes.
      onCopy={event => {
        event.preventDefault()
        event.clipboardData.setData('text/plain', `${getSelection()}`)
      }}
      // What is selected in one column goes on in that, not across both.
      onMouseDown={({ target, currentTarget }) => {
        const cell = target instanceof Element && target.closest<HTMLElement>('[data-side]')
        if (cell) currentTarget.dataset.from = cell.dataset.side
      }}
      className={cn(
        'group min-h-0 flex-1 border-surface-border border-t bg-sunken font-code text-chrome-sm',
        // The list itself wants no ring, and keys scroll it.
        'focus-visible:outline-2! focus-visible:outline-accent! focus-visible:-outline-offset-2',
      )}
      components={ROOM_AT_ENDS}
      increaseViewportBy={isWhole ? WHOLE_PX : 0}
      initialTopMostItemIndex={Math.max(0, firstChange - LINES_BEFORE)}
      totalCount={rows.length}
      totalListHeightChanged={onHeightChange}
      itemContent={place => {
        const { left, right } = rows[place] ?? {}
        return isSplit ? (
          <div className="grid grid-cols-2 divide-x divide-surface-border">
            <DiffCell side="left" line={left} />
            <DiffCell side="right" line={right} />
          </div>
        ) : (
          <div className="px-4">{left && <DiffLine line={left} />}</div>
        )
      }}
    />
  )
}

const LOW_MAX_PX = 176
const LINE_PX = 18

// Among other things: as high as its lines, up to a limit.
export function LowDiffText({ lines }: Pick<DiffTextProps, 'lines'>) {
  const [height, setHeight] = useState(lines.length * LINE_PX)
  return (
    <div
      style={{ height: Math.min(height, LOW_MAX_PX) }}
      className="flex flex-col overflow-hidden rounded-md"
    >
      <DiffText lines={lines} layout="inline" onHeightChange={setHeight} />
    </div>
  )
}
