import type { Node } from 'prosemirror-model'
import { NodeSelection, Plugin, PluginKey, Selection } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { restoreNoteCodeMaximized } from '../blocks/code/maximize'
import { SCROLL_SUPPRESS_TR } from '../core/transaction-metas'
import { droppedSpaces } from './dropped-spaces'
import { holdScroll } from './hold-scroll'
import { followText, lettersAround, nearestLine, wordsFrom } from './left-place'
import {
  type EditorSessionRecord,
  loadSession,
  openPlaces,
  type SavedPosition,
  saveSession,
} from './session-record'
import { placeAtTop, scrollTopAt, type TopPlace } from './top-place'
import { unstoredBefore, writeUnstored } from './unstored'

export const SCROLL_MARGIN_VERTICAL = 40
export const SCROLL_MARGIN_HORIZONTAL = 20
const LINE_STEP_PX = 24
const SESSION_SAVE_MS = 500

type GetScrollContainer = () => HTMLElement | null

const scrollPluginKey = new PluginKey<boolean>('zelkora-scroll')

// The caret stays in view, wherever a key or a command puts it. A press of the mouse
// scrolls nothing: the place is in view already.
export function scrollPlugin(getScrollContainer: GetScrollContainer): Plugin {
  return new Plugin({
    key: scrollPluginKey,
    state: {
      init: () => false,
      apply: tr => Boolean(tr.getMeta(SCROLL_SUPPRESS_TR) || tr.getMeta('pointer')),
    },
    view() {
      let frame = 0
      return {
        update(view, before) {
          const isSettled =
            scrollPluginKey.getState(view.state) || before.selection.eq(view.state.selection)
          if (isSettled) return
          cancelAnimationFrame(frame)
          frame = requestAnimationFrame(() => scrollCursorToView(view, getScrollContainer()))
        },
        destroy: () => cancelAnimationFrame(frame),
      }
    },
  })
}

export function scrollCursorToView(view: EditorView, scroller: HTMLElement | null): void {
  const { selection } = view.state
  const isPicture =
    selection instanceof NodeSelection && selection.node.type.name === 'image_figure'
  if (isPicture || !scroller || view.isDestroyed) return
  const caret = view.coordsAtPos(selection.head)
  const { bottom, left, right } = scroller.getBoundingClientRect()
  const top = topInSight(view, selection.head, scroller)
  const over = (start: number, end: number, min: number, max: number, most: number) => {
    // Without room for both margins each letter would scroll the other way.
    const margin = Math.max(0, Math.min(most, (max - min - (end - start)) / 2))
    return Math.max(end + margin - max, Math.min(0, start - margin - min))
  }
  const down = over(caret.top, caret.bottom, top, bottom, SCROLL_MARGIN_VERTICAL)
  // Back at the beginning one sees the title as well.
  const isAtStart = selection.head === Selection.atStart(view.state.doc).head
  const hasRoom = caret.bottom + scroller.scrollTop + SCROLL_MARGIN_VERTICAL < bottom
  scroller.scrollTop = isAtStart && hasRoom ? 0 : scroller.scrollTop + down
  scroller.scrollLeft += over(caret.left, caret.right, left, right, SCROLL_MARGIN_HORIZONTAL)
}

// The search lies over the page, and the head of a long table over its rows.
function topInSight(view: EditorView, position: number, scroller: HTMLElement): number {
  const search = Number.parseFloat(scroller.style.scrollPaddingTop) || 0
  const { node } = view.domAtPos(position)
  const frame = (node instanceof Element ? node : node.parentElement)?.closest('.note-table-frame')
  const head = frame?.querySelector('.note-table-sticky-head')?.firstElementChild
  const { top } = scroller.getBoundingClientRect()
  return Math.max(top + search, head?.getBoundingClientRect().bottom ?? top)
}

// Scrolls by a line and leaves the caret.
export function scrollWithoutCursorPlugin(getScrollContainer: GetScrollContainer): Plugin {
  return new Plugin({
    props: {
      handleKeyDown(_view, { key, ctrlKey, metaKey }) {
        const isLineKey = key === 'ArrowUp' || key === 'ArrowDown'
        const scroller = getScrollContainer()
        if (!isLineKey || !(ctrlKey || metaKey) || !scroller) return false
        scroller.scrollTop += key === 'ArrowUp' ? -LINE_STEP_PX : LINE_STEP_PX
        return true
      },
    },
  })
}

export interface SessionRestore {
  // What the page was when this window left it. Null: nobody knows any more.
  left: Node | null
}

// Opens a page where it was left.
export function sessionPlugin(
  itemId: string,
  getScrollContainer: GetScrollContainer,
  restore: SessionRestore | false,
): Plugin {
  return new Plugin({
    view(view) {
      const scroller = getScrollContainer()
      const record = loadSession(itemId)
      const { selection, doc } = view.state
      // As they were last seen.
      let scrollTop = record?.scrollTop ?? 0
      let top: TopPlace | null = null
      if (restore && record?.top) {
        const { pos } = positionNow(doc, restore.left, record.top)
        top = { pos, distance: record.top.distance }
      }
      const target = () => (scroller && top && scrollTopAt(view, scroller, top)) ?? scrollTop
      const hold = restore && scroller && scrollTop > 0 ? holdScroll(scroller, target) : null
      let timer: ReturnType<typeof setTimeout> | undefined
      queueMicrotask(() => {
        if (view.isDestroyed) return
        // A word that was sought may have been shown by now.
        const isUntouched = view.state.selection.eq(selection)
        if (restore && record && isUntouched) restoreCaret(view, record, restore.left)
        if (restore) restoreNoteCodeMaximized(view, record?.maximizedCodeIndex)
      })

      const save = () => {
        clearTimeout(timer)
        if (scroller?.checkVisibility() && !hold?.isActive()) {
          scrollTop = scroller.scrollTop
          top = placeAtTop(view, scroller)
        }
        const { doc, selection } = view.state
        saveSession(itemId, {
          scrollTop,
          top: top && { ...top, ...savedPosition(doc, top.pos) },
          ...savedPosition(doc, selection.from),
          unstored: unstoredBefore(selection),
          inWord: lettersAround(selection.$from),
        })
      }
      const saveSoon = () => {
        clearTimeout(timer)
        timer = setTimeout(save, SESSION_SAVE_MS)
      }
      scroller?.addEventListener('scroll', saveSoon, { passive: true })
      openPlaces.add(save)
      return {
        update(_view, before) {
          if (!before.selection.eq(view.state.selection)) saveSoon()
        },
        destroy() {
          scroller?.removeEventListener('scroll', saveSoon)
          openPlaces.delete(save)
          save()
          hold?.cancel()
        },
      }
    },
  })
}

function restoreCaret(view: EditorView, record: EditorSessionRecord, left: Node | null): void {
  const { pos: savedPos } = record
  if (savedPos === undefined) return
  const { doc, tr } = view.state
  const { pos, side } = positionNow(doc, left, { ...record, pos: savedPos })
  const $pos = doc.resolve(pos)
  // Somebody else wrote here since: no word is to be split by the next letter.
  const letters = lettersAround($pos)
  const isSameWord = String(letters) === String(record.inWord ?? null)
  const $free = letters && !isSameWord ? doc.resolve($pos.pos + letters[1]) : $pos
  const caret = Selection.findFrom($free, side, true) ?? Selection.findFrom($free, -side, true)
  if (!caret) return
  tr.setSelection(caret).setMeta(SCROLL_SUPPRESS_TR, true)
  view.dispatch(left === doc ? tr : writeUnstored(tr, record.unstored ?? ''))
}

function savedPosition(doc: Node, pos: number): SavedPosition {
  const $pos = doc.resolve(pos)
  const [offset, words] = [$pos.parentOffset, wordsFrom(doc, $pos.start())]
  return { pos, droppedSpaces: droppedSpaces(doc, pos), offset, words }
}

// Where a saved position stands in the page as it was read, and on which side of it to look for
// text.
function positionNow(doc: Node, left: Node | null, saved: SavedPosition) {
  const place = { pos: saved.pos, dropped: saved.droppedSpaces ?? 0, side: 1 }
  const followed = left && left !== doc ? followText(left, doc, saved.pos) : place
  const { pos, dropped, side } = followed
  // The page as it was left still has them.
  const isAsLeft = droppedSpaces(doc, Math.min(pos, doc.content.size)) === dropped
  const now = Math.max(0, Math.min(isAsLeft ? pos : pos - dropped, doc.content.size))
  const { offset = 0, words = '' } = saved
  const start = Math.max(0, now - offset)
  const moved = left ? 0 : nearestLine(doc, start, words) - start
  return { pos: Math.min(now + moved, doc.content.size), side }
}
