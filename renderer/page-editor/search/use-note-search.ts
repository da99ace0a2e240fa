import { EditorView as CodeView } from '@codemirror/view'
import { Selection, TextSelection } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { placeOfWord } from '../../../shared/text/place-of-word'
import { usePendingRevealStore } from '../../items'
import { tryExpression } from '../../text-editor'
import { uncoverPage } from '../blocks/code/maximize'
import { codePanesAt, codePlaceAt } from '../blocks/code/registry'
import { bringCaretTo, goBackTo } from '../core/own-carets'
import { SCROLL_SUPPRESS_TR } from '../core/transaction-metas'
import { type EditorSession, FIND_PANEL_PX } from '../editor/editor-session'
import { unfoldAround } from '../navigation/anchor-reveal'
import { FIELDS, goToLastField, restoreCaretInBlock } from '../navigation/block-caret'
import { releaseScroll } from '../navigation/hold-scroll'
import { showInTable } from '../navigation/scroll-plugins'
import { hiddenRows } from '../tables/contents/filter-plugin'
import { drawnBlockText, readBlockText } from './block-texts'
import { drawnTexts, scrollInFrame } from './drawn-texts'
import {
  NO_SEARCH_FLAGS,
  NOTHING_SOUGHT,
  type NoteMatch,
  type NoteSearchFlags,
  type NoteSearchOutcome,
  replaceMatches,
  SOUGHT_TOO_LONG,
  searchedTexts,
  searchNote,
} from './note-search'
import { showMatches } from './search-marks'

const LIVE_RECOUNT_DELAY_MS = 140
// A page longer than this is searched only when one asks for the next place.
const LIVE_SEARCH_MAX_SIZE = 5 * 1024 * 1024

// Where one writes next to a match. Whoever has just opened the page doesn't mean to replace it.
type GoesOn = 'over it' | 'behind it'

export interface NoteSearch {
  isOpen: boolean
  // The search came with the page, which has the keyboard.
  isRevealed: boolean
  isReplacing: boolean
  query: string
  flags: NoteSearchFlags
  // Null: not counted yet.
  outcome: NoteSearchOutcome | null
  // -1: none.
  active: number
  setOpen(isOpen: boolean): void
  unselect(): void
  // The keyboard came from there into the search.
  comeFrom(left: Element): void
  setReplacing(isReplacing: boolean): void
  // One goes on where one wrote, or where the search has led since.
  focusPage(): void
  setQuery(query: string): void
  toggleFlag(flag: keyof NoteSearchFlags): void
  step(dir: -1 | 1): void
  replaceOne(replacement: string): void
  replaceAll(replacement: string): void
}

export function useNoteSearch(session: EditorSession, itemId: string): NoteSearch {
  const { view } = session
  const [isOpen, setIsOpen] = useState(false)
  const [isRevealed, setIsRevealed] = useState(false)
  const [isReplacing, setIsReplacing] = useState(false)
  const [query, setQueryText] = useState('')
  const [flags, setFlags] = useState(NO_SEARCH_FLAGS)
  const [outcome, setOutcome] = useState<NoteSearchOutcome | null>(NOTHING_SOUGHT)
  const [active, setActive] = useState(-1)
  const activeNow = useRef(active)
  activeNow.current = active
  // The title, where the search was opened there and has led to no match since. In the page one goes on
  // where its own caret is.
  const textBeside = useRef<Element | null>(null)

  // "все" and "всё" are two words: whoever replaces one is shown that alone.
  const seek = useMemo(() => {
    let literal = false
    return (asTyped: boolean, cap?: number) => {
      const drawn = drawnTexts(view)
      const search = (isReading: boolean, most = cap) =>
        searchNote(view.state.doc, query, { ...flags, literal }, most, isReading, drawn)
      // Text pages read backslashes by the same rule (`typedQuery`).
      if (!literal && query.includes('\\')) {
        literal = true
        literal = search(true, 0).capped
      }
      const found = asTyped ? search(false) : null
      if (!found?.replaceable) return search(true)
      // Nor does he mean rows that a filter hides.
      const isShown = ({ from }: NoteMatch) => hiddenRows(view.state, { from, to: from }).size === 0
      const matches = found.matches.filter(isShown)
      return { ...found, matches, others: found.others + found.matches.length - matches.length }
    }
  }, [view, query, flags])

  const count = useCallback(
    (wanted: number) => {
      const found = seek(isReplacing)
      const { to: caret } = view.state.selection
      // A shown page that has come since may say the same above the match where one stands.
      const here = found.matches.findIndex(({ to, inBlock }) => !inBlock && to === caret)
      const index = wanted >= 0 && here >= 0 ? here : Math.min(wanted, found.matches.length - 1)
      setOutcome(found)
      setActive(index)
      view.dispatch(showMatches(view.state.tr, { matches: found.matches, active: index }))
      return found
    },
    [view, seek, isReplacing],
  )

  // An expression is sought once it is known to come to an end.
  const tried = useRef<unknown>(null)
  const trial = useRef<{ waiting: (() => void)[]; end(): void }>(null)
  const isTried = () => !flags.regexp || tried.current === seek
  const trySeeking = useCallback(
    (go: () => void) => {
      if (!flags.regexp) return go()
      if (trial.current) return void trial.current.waiting.push(go)
      const waiting = [go]
      const texts = searchedTexts(view.state.doc, drawnTexts(view))
      const end = tryExpression({ search: query, ...flags }, texts, isQuick => {
        trial.current = null
        tried.current = isQuick ? seek : null
        if (isQuick) for (const each of waiting) each()
        else {
          setOutcome(SOUGHT_TOO_LONG)
          view.dispatch(showMatches(view.state.tr, { matches: [], active: -1 }))
        }
      })
      trial.current = { waiting, end }
    },
    [view, seek, query, flags],
  )

  const show = useCallback(
    (found: NoteSearchOutcome, wanted: number, goesOn: GoesOn = 'over it') => {
      const { length } = found.matches
      const index = (wanted + length) % length
      const match = found.matches[index]
      if (!match) return
      textBeside.current = null
      setActive(index)
      const { tr } = view.state
      unfoldAround(tr, match.from)
      const { doc } = tr
      const $start = doc.resolve(match.from)
      const $end = doc.resolve(match.to)
      const selection = match.inBlock
        ? Selection.findFrom($start, 1, true)
        : TextSelection.between(goesOn === 'behind it' ? $end : $start, $end)
      if (selection) tr.setSelection(selection)
      showMatches(tr, { matches: found.matches, active: index })
      view.dispatch(tr.setMeta(SCROLL_SUPPRESS_TR, true))
      scrollToMatch(session, match, goesOn)
      bringCaretInto(view, match)
    },
    [session, view],
  )

  // Counts anew when the question or the page changes.
  useEffect(() => {
    if (!isOpen) {
      view.dispatch(showMatches(view.state.tr, { matches: [], active: -1 }))
      return
    }
    uncoverPage(view)
    let timer: ReturnType<typeof setTimeout> | undefined
    let known = view.state.doc
    const countSoon = () => {
      clearTimeout(timer)
      setOutcome(null)
      if (view.state.doc.content.size > LIVE_SEARCH_MAX_SIZE) return
      timer = setTimeout(trySeeking, LIVE_RECOUNT_DELAY_MS, () => count(activeNow.current))
    }
    countSoon()
    const stop = session.subscribe(() => {
      if (view.state.doc === known) return
      known = view.state.doc
      countSoon()
    })
    return () => {
      stop()
      clearTimeout(timer)
      trial.current?.end()
      trial.current = null
    }
  }, [session, view, isOpen, count, trySeeking])

  // A page opened from the search shows what was sought.
  const reveal = usePendingRevealStore(state => state.reveal)
  useEffect(() => {
    if (reveal?.itemId !== itemId || reveal.target.kind !== 'query') return
    const { text } = reveal.target
    usePendingRevealStore.getState().clearQueryFor(itemId)
    const all = { ...NO_SEARCH_FLAGS, literal: true }
    const found = searchNote(view.state.doc, text, all, Number.POSITIVE_INFINITY)
    const word = placeOfWord(found.matches, match => match.textBeside())
    if (!word) return
    const index = found.matches.indexOf(word)
    setFlags(NO_SEARCH_FLAGS)
    setQueryText(text)
    setIsOpen(true)
    setIsReplacing(false)
    setIsRevealed(true)
    activeNow.current = index
    show(found, index, 'behind it')
    if (view.dom.contains(document.activeElement)) goToCaret(view)
  }, [reveal, itemId, view, show])

  return {
    isOpen,
    isRevealed,
    isReplacing,
    query,
    flags,
    outcome,
    active,
    setOpen(willOpen) {
      setIsOpen(willOpen)
      if (!willOpen) setIsReplacing(false)
      setIsRevealed(false)
    },
    // Whoever closes the search by its key may have meant to seek anew: he writes over nothing.
    unselect() {
      if (view.hasFocus()) session.focus('caret')
      else if (document.activeElement?.matches(FIELDS)) getSelection()?.collapseToEnd()
    },
    comeFrom(left) {
      textBeside.current = left.matches('textarea') ? left : null
    },
    setReplacing(willReplace) {
      // Where other places are meant, none of them was shown yet.
      const isSame =
        outcome && (!isTried() || seek(willReplace).matches.length === outcome.matches.length)
      if (!isSame) setActive(-1)
      setIsReplacing(willReplace)
    },
    focusPage() {
      if (view.dom.contains(document.activeElement)) return
      if (textBeside.current) goBackTo(textBeside.current, view)
      else goToCaret(view)
    },
    setQuery(text) {
      setQueryText(text)
      setActive(-1)
    },
    toggleFlag(flag) {
      setFlags(now => ({ ...now, [flag]: !now[flag] }))
      setActive(-1)
    },
    step(dir) {
      const go = () => {
        const found = count(active)
        const last = found.matches.length
        if (last > 0) show(found, active < 0 ? (dir > 0 ? 0 : -1) : Math.min(active, last) + dir)
      }
      if (isTried()) go()
      else trySeeking(go)
    },
    replaceOne(replacement) {
      if (!isTried()) return
      const found = count(active)
      const match = found.matches[active]
      if (!found.replaceable) return
      // The first press shows what the next one replaces.
      if (!match) {
        if (found.matches.length > 0) show(found, 0)
        return
      }
      view.dispatch(replaceMatches(view.state.tr, [match], replacement))
      const left = count(active)
      // The new text may hold the sought one: it is not replaced again.
      const next = left.matches.findIndex(({ from, inBlock }) =>
        from === match.from && inBlock && match.inBlock
          ? inBlock.from >= match.inBlock.from + replacement.length
          : from >= match.from + (match.inBlock ? 1 : replacement.length),
      )
      show(left, Math.max(0, next))
    },
    replaceAll(replacement) {
      if (!isTried()) return
      const found = seek(true, Number.POSITIVE_INFINITY)
      if (!found.replaceable || found.matches.length === 0) return
      view.dispatch(replaceMatches(view.state.tr, found.matches, replacement))
      count(-1)
    },
  }
}

function goToCaret(view: EditorView): void {
  if (!goToLastField(view)) view.focus()
}

// Of a text that its block keeps for itself and that is written there.
function bringCaretInto(view: EditorView, { from, inBlock }: NoteMatch): void {
  const block = view.state.doc.nodeAt(from)
  if (!inBlock || !block || readBlockText(block)?.isFixed !== false) return
  bringCaretTo(view, from)
  const pane = codePlaceAt(view, from, inBlock)?.pane
  const { anchor, head } = pane?.code.state.selection.main ?? {
    anchor: inBlock.to,
    head: inBlock.to,
  }
  restoreCaretInBlock(view, {
    pane: pane ? codePanesAt(view, from).indexOf(pane) : -1,
    anchor,
    head,
  })
}

function scrollToMatch(session: EditorSession, match: NoteMatch, goesOn: GoesOn): void {
  const { view } = session
  const { from, inBlock, drawn } = match
  const inCode = inBlock && codePlaceAt(view, from, inBlock)
  if (inCode) {
    inCode.pane.showSource()
    const anchor = goesOn === 'behind it' ? inCode.to : inCode.from
    const selection = { anchor, head: inCode.to }
    // The lines of a code editor get their places only when they are drawn: it knows best how to
    // come there.
    const effects = CodeView.scrollIntoView(inCode.from, { y: 'center', yMargin: FIND_PANEL_PX })
    const scroller = session.getScrollContainer()
    if (scroller) releaseScroll(scroller)
    inCode.pane.code.dispatch({ selection, effects })
    return
  }
  if (!inBlock) showInTable(view, from)
  if (drawn) scrollInFrame(drawn)
  session.scrollToBox(() => {
    const { doc } = view.state
    const $from = doc.resolve(Math.min(from, doc.content.size))
    const box = inBlock
      ? (drawn ?? drawnBlockText(view, from, inBlock))?.getBoundingClientRect()
      : view.coordsAtPos($from.pos)
    const block = view.nodeDOM($from.posAtIndex($from.index(0), 0))
    if (!box || !(block instanceof Element)) return box
    // Until it was drawn a block is lower than its lines: it comes into sight first.
    const end = block.getBoundingClientRect().bottom
    return { top: Math.min(box.top, end), bottom: Math.min(box.bottom, end) }
  })
}
