/*
 * Shows the headings of a page in the outline rail and keeps both in step. Entries are built from
 * the session's document, again a while after it changes; their number goes to the store that
 * knows which pane's outline is open. Scroll position and measured tops give the active entry. A
 * jump goes the other way, from an index to the block's element, then to the scroll position and
 * the caret.
 */
import { Selection } from 'prosemirror-state'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { scrollToAnchorTarget } from '../../ui'
import {
  hasOutline,
  OUTLINE_RAIL_MIN_PANE_PX,
  OUTLINE_SPY_MARGIN_PX,
  OutlineRail,
  type OutlineRailEntry,
  useOutlinePane,
} from '../../workspace'
import { SCROLL_SUPPRESS_TR } from '../core/transaction-metas'
import type { EditorSession } from '../editor/editor-session'
import { blockElement, offsetIn, showPlace } from './anchor-reveal'
import { buildDocOutline, type NoteOutlineEntry } from './doc-outline'
import { releaseScroll } from './hold-scroll'
import { SCROLL_MARGIN_VERTICAL } from './scroll-plugins'

const NOTE_OUTLINE_DEBOUNCE_MS = 250

interface NoteOutlineProps {
  session: EditorSession
  onCopyAnchor(entry: NoteOutlineEntry): void
}

export function NoteOutline({ session, onCopyAnchor }: NoteOutlineProps) {
  const { view } = session
  const scroller = session.getScrollContainer()
  const entries = useEntries(session)
  const pane = view.dom.closest('[data-workspace-pane]')?.getAttribute('data-workspace-pane')
  const { open, setOpen } = useOutlinePane(pane ?? null, entries.length)
  const { activeIndex, isNarrow } = useReadingPlace(session, entries)

  function jump(index: number) {
    const entry = entries[index]
    if (!entry || !scroller) return
    const element = blockElement(view, entry.target)
    // A hold left from opening the page would set its own place again on the next frame and undo
    // the jump.
    releaseScroll(scroller)
    if (element && isLongPage(view)) showPlace(scroller, element)
    else if (element) scrollToAnchorTarget(scroller, offsetIn(scroller, element), element)
    const { doc, tr } = view.state
    // `target` is the position of the heading, so one more stands inside it. Entries can lag
    // behind the document while the timer runs: 121 in a page of size 100 becomes 100 instead of
    // throwing.
    const $inside = doc.resolve(Math.min(entry.target + 1, doc.content.size))
    // Without the mark, the scroll plugin would bring the new caret into view one frame later and
    // shift the place just reached.
    view.dispatch(tr.setSelection(Selection.near($inside)).setMeta(SCROLL_SUPPRESS_TR, true))
    // The element alone would get back the selection that it had.
    view.focus()
  }

  return (
    <OutlineRail
      entries={entries}
      activeIndex={activeIndex}
      open={open}
      onOpenChange={setOpen}
      onJump={jump}
      railHidden={isNarrow}
      onCopyLink={index => {
        const entry = entries[index]
        if (entry) onCopyAnchor({ ...entry, pos: entry.target })
      }}
    />
  )
}

// There the way to a heading has no certain length before it has been gone.
function isLongPage({ dom }: EditorSession['view']): boolean {
  return dom.classList.contains('note-doc-long')
}

function entriesOf(session: EditorSession): OutlineRailEntry[] {
  return buildDocOutline(session.view.state.doc).map(({ pos, ...entry }) => ({
    ...entry,
    target: pos,
  }))
}

function useEntries(session: EditorSession): readonly OutlineRailEntry[] {
  const [entries, setEntries] = useState(() => entriesOf(session))
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    let known = session.view.state.doc
    const refresh = () => {
      const next = entriesOf(session)
      // Keeping the old array when nothing differs spares the reading place a new effect and a new
      // measurement. Positions are compared too, so text typed above a heading counts as a change.
      setEntries(now => (JSON.stringify(now) === JSON.stringify(next) ? now : next))
    }
    refresh()
    const stop = session.subscribe(() => {
      const { doc } = session.view.state
      // An edit makes a new document and a mere move of the caret doesn't, so identity is enough
      // to leave the timer alone.
      if (doc === known) return
      known = doc
      clearTimeout(timer)
      timer = setTimeout(refresh, NOTE_OUTLINE_DEBOUNCE_MS)
    })
    return () => {
      stop()
      clearTimeout(timer)
    }
  }, [session])
  return entries
}

// Which section is being read. Places are measured when the layout changes, not while one
// scrolls.
function useReadingPlace(session: EditorSession, entries: readonly OutlineRailEntry[]) {
  const [activeIndex, setActiveIndex] = useState(-1)
  const [isNarrow, setIsNarrow] = useState(false)
  const tops = useRef<number[] | null>(null)
  const scroller = session.getScrollContainer()

  useLayoutEffect(() => {
    if (!scroller) return
    let frame = 0
    const find = () => {
      if (!hasOutline(entries.length)) return
      // Measured once and kept until `measure` clears it. A heading without an element counts as
      // not reached.
      tops.current ??= entries.map(({ target }) => {
        const element = blockElement(session.view, target)
        return element
          ? offsetIn(scroller, element) + SCROLL_MARGIN_VERTICAL
          : Number.MAX_SAFE_INTEGER
      })
      const { scrollTop, clientHeight, scrollHeight } = scroller
      // A short last section may never get to the upper edge, so the end of the page selects it.
      // The first condition keeps a page that fits its pane from always being at its end.
      const isAtEnd =
        scrollHeight > clientHeight + 2 && scrollTop + clientHeight >= scrollHeight - 2
      const below = tops.current.findIndex(top => top > scrollTop + OUTLINE_SPY_MARGIN_PX)
      // With tops 100, 500 and 900 and the line at 600, the first below is 2, so 1 is active. None
      // below gives the last entry, and all below gives -1.
      const reached = below < 0 ? entries.length : below
      setActiveIndex(isAtEnd ? entries.length - 1 : reached - 1)
    }
    const findSoon = () => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(find)
    }
    const measure = () => {
      tops.current = null
      setIsNarrow(scroller.clientWidth < OUTLINE_RAIL_MIN_PANE_PX)
      findSoon()
    }
    // Its first call comes with the browser's own layout. One asked for here would be one more
    // for a long page that opens.
    const observer = new ResizeObserver(measure)
    // The pane and the page are both watched, as a change in the size of either can move the
    // headings.
    observer.observe(scroller)
    observer.observe(session.view.dom)
    scroller.addEventListener('scroll', findSoon, { passive: true })
    return () => {
      cancelAnimationFrame(frame)
      observer.disconnect()
      scroller.removeEventListener('scroll', findSoon)
    }
  }, [session, scroller, entries])
  return { activeIndex, isNarrow }
}
