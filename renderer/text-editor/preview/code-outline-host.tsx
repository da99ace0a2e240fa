/*
 * Shows the headings of a Markdown text as a rail, marks the section being read and jumps to a
 * heading on request. The entries come from the feed and carry offsets into the text. The same
 * entries serve the rail, the jump and useReadingPlace, which follows scrolling and resizing, so
 * an index means the same heading in each of them.
 */
import { foldedRanges, unfoldEffect } from '@codemirror/language'
import type { StateEffect } from '@codemirror/state'
import { EditorView } from '@codemirror/view'
import { type RefObject, useEffect, useState } from 'react'
import { flashAnchorTarget, observeSize } from '../../ui'
import {
  hasOutline,
  OUTLINE_JUMP_MARGIN_PX,
  OUTLINE_RAIL_MIN_PANE_PX,
  OUTLINE_SPY_MARGIN_PX,
  OutlineRail,
  type OutlineRailEntry,
  useOutlinePane,
} from '../../workspace'
import type { CodeEditorHandle } from '../editor/code-editor-handle'
import type { EditorFeed } from './editor-feed'
import { useMarkdownOutline } from './use-outline'

type EditorRef = RefObject<CodeEditorHandle | null>

export interface CodeOutlineHostProps {
  paneId: string
  feed: EditorFeed
  editorRef: EditorRef
}

// The headings of a Markdown text, at the edge of its editor.
export function CodeOutlineHost({ paneId, feed, editorRef }: CodeOutlineHostProps) {
  const entries = useMarkdownOutline(feed)
  const { open, setOpen } = useOutlinePane(paneId, entries.length)
  const { activeIndex, isNarrow } = useReadingPlace(editorRef, entries)
  return (
    <OutlineRail
      entries={entries}
      activeIndex={activeIndex}
      open={open}
      onOpenChange={setOpen}
      railHidden={isNarrow}
      onJump={index => {
        const view = editorRef.current?.getView()
        const entry = entries[index]
        if (view && entry) jumpToMarkdownHeading(view, entry.target)
      }}
    />
  )
}

function jumpToMarkdownHeading(view: EditorView, offset: number): void {
  const { state } = view
  // The text may have become shorter since the headings were read, and a selection past its end
  // would throw.
  const position = Math.min(offset, state.doc.length)
  const effects: StateEffect<unknown>[] = [
    EditorView.scrollIntoView(position, { y: 'start', yMargin: OUTLINE_JUMP_MARGIN_PX }),
  ]
  foldedRanges(state).between(position, position, (from, to) => {
    // The search also reports folds that merely touch the position. For a fold from 10 to 40, a
    // heading at 10 or 39 is hidden and gets unfolded; one at 40 stands behind it.
    if (from <= position && position < to) effects.push(unfoldEffect.of({ from, to }))
  })
  // Caret, scrolling and unfolding go in one transaction, so the editor isn't drawn in between.
  view.dispatch({ selection: { anchor: position }, effects })
  view.focus()
  // CodeMirror draws the lines near the visible part only. The heading's line may have no element
  // until the editor has scrolled there.
  requestAnimationFrame(() => {
    if (!view.dom.isConnected) return
    // The text can change within that frame, hence the second limit.
    const { node } = view.domAtPos(Math.min(position, view.state.doc.length))
    const element = node instanceof Element ? node : node.parentElement
    const line = element?.closest<HTMLElement>('.cm-line')
    if (line) flashAnchorTarget(line)
  })
}

// Which section is at the top of the editor.
function useReadingPlace(editorRef: EditorRef, entries: readonly OutlineRailEntry[]) {
  // -1 stands for no active heading: there is no outline, or the place is still above the first
  // one.
  const [activeIndex, setActiveIndex] = useState(-1)
  const [isNarrow, setIsNarrow] = useState(false)
  useEffect(() => {
    const view = editorRef.current?.getView()
    if (!view || !hasOutline(entries.length)) {
      setActiveIndex(-1)
      return
    }
    const scroller = view.scrollDOM
    let frame = 0
    const find = () => {
      frame = 0
      setIsNarrow(scroller.clientWidth < OUTLINE_RAIL_MIN_PANE_PX)
      setActiveIndex(readingIndex(view, entries))
    }
    const findSoon = () => {
      // Frame ids aren't zero, so a pending frame blocks another, and a burst of scroll events is
      // measured once. `find` sets it back to 0 to let the next one in.
      frame ||= requestAnimationFrame(find)
    }
    // Measured at once, as neither scrolling nor resizing need ever happen.
    find()
    const stopObserving = observeSize([scroller], findSoon)
    scroller.addEventListener('scroll', findSoon, { passive: true })
    return () => {
      cancelAnimationFrame(frame)
      stopObserving()
      scroller.removeEventListener('scroll', findSoon)
    }
  }, [editorRef, entries])
  return { activeIndex, isNarrow }
}

function readingIndex(view: EditorView, entries: readonly OutlineRailEntry[]): number {
  const { scrollTop, clientHeight, scrollHeight } = view.scrollDOM
  // At the end, give or take 2 pixels, the last heading is active, since a short last section
  // can't reach the top. With 500 of 1000 pixels visible that holds from a scrollTop of 498. A
  // text that hardly scrolls is left out, or its last heading would be marked from the start.
  if (scrollHeight > clientHeight + 2 && scrollTop + clientHeight >= scrollHeight - 2) {
    return entries.length - 1
  }
  // Line blocks are measured from the top of the document, below the padding, so the padding comes
  // off the scroll position.
  const line = scrollTop + OUTLINE_SPY_MARGIN_PX - view.documentPadding.top
  const end = view.state.doc.length
  const below = entries.findIndex(
    ({ target }) => view.lineBlockAt(Math.min(target, end)).top > line,
  )
  // The active heading is the one before the first that lies below the line, which needs entries
  // in text order. With tops at 0, 300 and 900 and the line at 400, index 2 is below and 1 is
  // active. If none is below, it is the last.
  return (below < 0 ? entries.length : below) - 1
}
