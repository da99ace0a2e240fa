/*
 * Connects the headings of the edited text with the outline rail beside its preview. Headings come
 * from the editor feed, the place in view from the preview's report, and a chosen heading goes
 * back out as an offset to jump to. Reports are asked for only while there are enough headings for
 * an outline.
 */
import { type RefObject, useEffect, useState } from 'react'
import type { PreviewViewReport } from '../../document'
import { observeSize } from '../../ui'
import {
  hasOutline,
  OUTLINE_RAIL_MIN_PANE_PX,
  OutlineRail,
  type OutlineRailEntry,
  useOutlinePane,
} from '../../workspace'
import type { EditorFeed } from './editor-feed'
import { useMarkdownOutline } from './use-outline'

export interface PreviewOutlineHostProps {
  paneId: string
  feed: EditorFeed
  // Which part of the text the preview shows.
  report: PreviewViewReport | null
  surfaceRef: RefObject<HTMLElement | null>
  onJump(offset: number): void
  // Whether the report is wanted at all.
  onSpyChange(isWanted: boolean): void
}

// The headings of a Markdown text, at the edge of its preview.
export function PreviewOutlineHost(props: PreviewOutlineHostProps) {
  const { paneId, feed, report, surfaceRef, onJump, onSpyChange } = props
  const entries = useMarkdownOutline(feed)
  const { open, setOpen } = useOutlinePane(paneId, entries.length)
  const [isNarrow, setIsNarrow] = useState(false)
  const isWanted = hasOutline(entries.length)
  useEffect(() => {
    onSpyChange(isWanted)
    // Also runs when the outline goes away, so the preview does not go on reporting to nobody.
    return () => onSpyChange(false)
  }, [isWanted, onSpyChange])
  useEffect(() => {
    const surface = surfaceRef.current
    if (!surface) return
    const measure = () => setIsNarrow(surface.clientWidth < OUTLINE_RAIL_MIN_PANE_PX)
    // Measured once at the start, then at each change of size.
    measure()
    return observeSize([surface], measure)
  }, [surfaceRef])
  return (
    <OutlineRail
      entries={entries}
      activeIndex={report ? indexInView(entries, report) : -1}
      open={open}
      onOpenChange={setOpen}
      railHidden={isNarrow}
      onJump={index => {
        const entry = entries[index]
        if (entry) onJump(entry.target)
      }}
    />
  )
}

function indexInView(
  entries: readonly OutlineRailEntry[],
  { offset, atEnd }: PreviewViewReport,
): number {
  // The last heading that begins at or before the offset: with targets 0, 40 and 90, offset 50
  // gives index 1. Above the first heading it is -1, so none is marked. At the end of the text the
  // last heading counts, even if it is too low to reach the top of the view.
  return atEnd ? entries.length - 1 : entries.findLastIndex(({ target }) => target <= offset)
}
