import type { Node } from 'prosemirror-model'
import { Plugin, Selection } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { restoreNoteCodeMaximized } from '../blocks/code/maximize'
import { caretBehindBlock } from '../core/own-carets'
import { SCROLL_SUPPRESS_TR } from '../core/transaction-metas'
import { setTableFilterExemptMeta } from '../tables/contents/filter-plugin'
import { caretInBlock, followFields, restoreCaretInBlock } from './block-caret'
import { droppedSpaces } from './dropped-spaces'
import { holdScroll } from './hold-scroll'
import { followText, lettersAround, nearestLine, wordsFrom } from './left-place'
import { showInTable } from './scroll-plugins'
import {
  type EditorSessionRecord,
  loadSession,
  openPlaces,
  type SavedPosition,
  saveSession,
} from './session-record'
import { placeAtTop, scrollTopAt, type TopPlace } from './top-place'
import { unstoredBefore, writeUnstored } from './unstored'

const SESSION_SAVE_MS = 500

export interface SessionRestore {
  // What the page was when this window left it. Null: nobody knows any more.
  left: Node | null
}

// Opens a page where it was left.
export function sessionPlugin(
  itemId: string,
  getScrollContainer: () => HTMLElement | null,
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
        if (restore && record && isUntouched) {
          restoreCaret(view, record, restore.left)
          if (scroller) showInTable(view, view.state.selection.head)
        }
        if (restore) restoreNoteCodeMaximized(view, record?.maximizedCodeIndex)
      })

      const save = () => {
        clearTimeout(timer)
        if (scroller?.checkVisibility() && !hold?.isActive()) {
          scrollTop = scroller.scrollTop
          top = placeAtTop(view, scroller)
        }
        const { doc, selection } = view.state
        const own = caretInBlock(view)
        saveSession(itemId, {
          scrollTop,
          top: top && { ...top, ...savedPosition(doc, top.pos) },
          ...savedPosition(doc, own?.behind ?? selection.from),
          unstored: unstoredBefore(selection),
          inWord: lettersAround(selection.$from),
          inBlock: own?.inBlock ?? null,
        })
      }
      const saveSoon = () => {
        clearTimeout(timer)
        timer = setTimeout(save, SESSION_SAVE_MS)
      }
      scroller?.addEventListener('scroll', saveSoon, { passive: true })
      openPlaces.add(save)
      const stopFollowing = followFields(view)
      return {
        update(_view, before) {
          const { doc, selection } = view.state
          // While code is written, the caret of the page rests beside it.
          if (!before.selection.eq(selection) || before.doc !== doc) saveSoon()
        },
        destroy() {
          scroller?.removeEventListener('scroll', saveSoon)
          openPlaces.delete(save)
          save()
          stopFollowing()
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
  // Who was beside code goes on below it, and not in the text of another paragraph or cell.
  const { nodeAfter } = $free
  const isBlankBelow = !record.inBlock && nodeAfter?.isTextblock && nodeAfter.childCount === 0
  const caret =
    (isBlankBelow ? null : caretBehindBlock($free)) ??
    Selection.findFrom($free, side, true) ??
    Selection.findFrom($free, -side, true)
  if (!caret) return
  tr.setSelection(caret).setMeta(SCROLL_SUPPRESS_TR, true)
  // A row that is half filled may not fit its table's filter yet.
  setTableFilterExemptMeta(tr, { isBack: true })
  view.dispatch(left === doc ? tr : writeUnstored(tr, record.unstored ?? ''))
  if (record.inBlock) restoreCaretInBlock(view, record.inBlock)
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
