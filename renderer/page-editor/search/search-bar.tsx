/*
 * Draws the floating find and replace panel over a page and turns keys and clicks into calls on
 * the shared search object, which holds query, flags, outcome and the open state. Ctrl or Cmd with
 * F or H is heard on an element around the editor, so the key works while the panel is closed and
 * the component returns null. The panel itself keeps just the replacement text, refs to its fields
 * and a note of whether a replacement changed the page last. The outcome comes back through the
 * same object and decides whether the replace row can show and what the status says.
 */
import { ChevronDown, ChevronRight, ChevronUp, X } from 'lucide-react'
import { type KeyboardEvent, useCallback, useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { SEARCH_COUNT_CAP } from '../../../shared/limits'
import type { MessageKey } from '../../../shared/messages'
import { isUndoKeyDown } from '../../text-editor'
import { Button, cn, FLOATING_CLASS, Input, observeSize, Tip, useT } from '../../ui'
import type { EditorSession } from '../editor/editor-session'
import { ToolButton } from '../toolbar/toolbar-parts'
import type { NoteSearchFlags } from './note-search'
import type { NoteSearch } from './use-note-search'

/**
 * Each entry holds the flag to toggle, the sign on its button and the key of its tip. The buttons
 * appear in this order.
 */
const FLAGS: readonly [keyof NoteSearchFlags, string, MessageKey][] = [
  ['caseSensitive', 'Aa', 'codeSearch.caseTip'],
  ['regexp', '.*', 'codeSearch.regexTip'],
  ['wholeWord', '“ab”', 'codeSearch.wholeWordTip'],
]

// There the key is for the block's own text.
const isInCodeBlock = (target: EventTarget | null) =>
  target instanceof Element && target.closest('.note-code-block') !== null
// There the page can't be seen.
const isInSheet = (target: EventTarget | null) =>
  target instanceof Element && target.closest('[data-maximized]') !== null

// Finds and replaces in the page below it. Lies over the page, which stays where it is.
export function SearchBar({ session, search }: { session: EditorSession; search: NoteSearch }) {
  const t = useT()
  const panel = useRef<HTMLElement>(null)
  const find = useRef<HTMLInputElement>(null)
  // Set by followReplace, and null while the replace row isn't drawn. The key handlers test for
  // that.
  const replace = useRef<HTMLInputElement>(null)
  // Since then nothing was typed in the fields: the key that undoes means the page.
  const isReplaced = useRef(false)
  const [replacement, setReplacement] = useState('')
  const { isOpen, isRevealed, query, flags, outcome, setOpen, step, unselect, focusPage } = search
  const { isReplacing: hasReplace, setReplacing } = search
  // An outcome of null, still being counted, passes as replaceable, so the row doesn't vanish
  // between two counts.
  const canReplace = outcome?.replaceable !== false
  // hasReplace is what the user chose, and it outlives a search that can't replace: turning on
  // regexp hides the row, turning it off brings the row back.
  const isReplacing = hasReplace && canReplace
  // The field goes when a match can't be replaced, and may have the keyboard.
  const followReplace = useCallback((field: HTMLInputElement | null) => {
    // React calls this with null while the field is still in the document, so the focus can be
    // compared and moved before the ref is overwritten. The callback must stay the same between
    // renders, or React would detach and attach it each time and pull the focus out of the field.
    if (!field && document.activeElement === replace.current) find.current?.focus()
    replace.current = field
  }, [])

  // From anywhere in the page.
  useEffect(() => {
    const surface = session.view.dom.closest('[data-editor-keys]')
    const onKey = (event: Event) => {
      // The code names the place of the key, not its letter, so the shortcut also works in layouts
      // without Latin letters.
      const { ctrlKey, metaKey, altKey, shiftKey, code } = event as globalThis.KeyboardEvent
      const isOurs = (ctrlKey || metaKey) && !altKey && !shiftKey
      if (!isOurs || (code !== 'KeyF' && code !== 'KeyH')) return
      if (isInSheet(event.target)) return
      // H is then left to other handlers, since nothing has been prevented yet. F goes on even
      // from a code block.
      const cannotReplace = (isOpen && !canReplace) || isInCodeBlock(event.target)
      if (code === 'KeyH' && cannotReplace) return
      event.preventDefault()
      event.stopPropagation()
      // To one that came by itself the first key leads, and from the page's title each.
      const isWithin = [panel.current, session.view.dom].some(each =>
        each?.contains(event.target as Node),
      )
      // In use means open, not merely revealed, and with the keyboard in the panel or the page's
      // own text. F closes the panel just in this case; H never closes it.
      const isInUse = isOpen && !isRevealed && isWithin
      const willOpen = code === 'KeyH' || !isInUse
      // The next letter is for the field already.
      flushSync(() => {
        // In use, H switches the row on or off; otherwise it shows the row whatever it was before.
        // Both updates must be rendered when flushSync returns, because the refs used below are
        // null until the fields exist.
        if (code === 'KeyH') setReplacing(!isInUse || !hasReplace)
        setOpen(willOpen)
      })
      if (!willOpen) {
        focusPage()
        unselect()
      } else if (code === 'KeyH' && isInUse && !hasReplace) replace.current?.focus()
      else find.current?.select()
    }
    // Listening in the capture phase gets the key before the handlers of the editor inside. The
    // removal has to pass the same true, or the old listener would stay with outdated values.
    surface?.addEventListener('keydown', onKey, true)
    return () => surface?.removeEventListener('keydown', onKey, true)
  }, [
    session,
    isOpen,
    isRevealed,
    hasReplace,
    canReplace,
    setOpen,
    setReplacing,
    unselect,
    focusPage,
  ])

  // Whoever goes on writing meanwhile sees his line below the panel.
  useEffect(() => {
    const scroller = session.getScrollContainer()
    const { current } = panel
    if (!isOpen || !scroller || !current) return
    // The height changes when the replace row appears or the buttons wrap. With an offset of 6 and
    // a height of 40, the padding becomes 46px.
    const stop = observeSize([current], () => {
      scroller.style.scrollPaddingTop = `${current.offsetTop + current.offsetHeight}px`
    })
    // Observing ends before the padding is cleared, so that no later report sets it again.
    return () => {
      stop()
      scroller.style.scrollPaddingTop = ''
    }
  }, [session, isOpen])

  // Must come after the hooks, which have to run in each render. As the component stays mounted,
  // the replacement text survives closing.
  if (!isOpen) return null

  const close = () => {
    setOpen(false)
    focusPage()
  }
  const replaceBy = (run: (replacement: string) => void) => {
    const { doc } = session.view.state
    run(replacement)
    // Documents of ProseMirror are immutable, so another object means a change. A run that changes
    // nothing leaves an earlier true as it is.
    isReplaced.current ||= session.view.state.doc !== doc
  }
  const onKeyDown = (event: KeyboardEvent) => {
    // While an input method composes, Enter and Escape belong to it.
    if (event.nativeEvent.isComposing) return
    // Works once per replacement: the flag is cleared and the page takes the focus, so further
    // undo keys reach the page directly. Typing in a field clears the flag too, and undo is then
    // the field's own.
    if (isReplaced.current && isUndoKeyDown(event.nativeEvent)) {
      event.preventDefault()
      isReplaced.current = false
      session.view.focus()
      session.undo()
    } else if (event.key === 'Escape') {
      event.preventDefault()
      event.stopPropagation()
      close()
    } else if (event.key === 'Enter' && event.target instanceof HTMLInputElement) {
      // Limited to the fields, since Enter on a button must still press it. With Shift it steps
      // back from either field.
      event.preventDefault()
      if (event.shiftKey) step(-1)
      else if (event.target === replace.current) replaceBy(search.replaceOne)
      else step(1)
    } else if (event.key === 'Tab' && !event.shiftKey && event.target === find.current) {
      // Whoever replaces writes the other word next. Shift+Tab leads past the buttons between.
      if (!replace.current) return
      event.preventDefault()
      replace.current.select()
    }
  }
  // False while the outcome is null, so the step buttons don't flicker off during a count.
  const isEmpty = outcome !== null && outcome.matches.length === 0

  return (
    <search
      ref={panel}
      className={cn(
        FLOATING_CLASS,
        'zelkora-fade-in absolute top-1.5 right-4 flex w-[32rem] max-w-[calc(100%-2rem)] items-start gap-1 p-1.5 text-chrome-xs',
      )}
      onKeyDown={onKeyDown}
      onFocus={({ relatedTarget: left }) => {
        // Moves between the panel's own controls are passed over; what counts is the element
        // outside that had the focus before.
        if (left && !panel.current?.contains(left)) search.comeFrom(left)
      }}
      onInput={() => {
        isReplaced.current = false
      }}
    >
      <Tip content={t(isReplacing ? 'docSearch.hideReplace' : 'docSearch.showReplace')}>
        <Button
          size="sm"
          aria-label={t(isReplacing ? 'docSearch.hideReplace' : 'docSearch.showReplace')}
          aria-expanded={isReplacing}
          className={cn(!canReplace && 'invisible')}
          onClick={() => setReplacing(!hasReplace)}
        >
          <ChevronRight aria-hidden size={14} className={cn(isReplacing && 'rotate-90')} />
        </Button>
      </Tip>
      <div className="flex min-w-0 flex-1 flex-col gap-1">
        {/* In a narrow pane the words have a line of their own. */}
        <div className="flex items-center gap-1 @max-lg:flex-wrap">
          <div className="relative min-w-0 flex-1 @max-lg:contents">
            <Input
              ref={find}
              autoFocus={!isRevealed}
              inputSize="sm"
              value={query}
              className="pr-30 @max-lg:pr-2"
              placeholder={t('noteBodySearch.findPlaceholder')}
              aria-label={t('noteBodySearch.findAria')}
              onChange={event => search.setQuery(event.target.value)}
            />
            <SearchStatus search={search} />
          </div>
          <div className="flex flex-wrap items-center gap-1">
            <ToolButton
              icon={ChevronUp}
              label={t('noteBodySearch.prevTip')}
              disabled={isEmpty}
              onClick={() => step(-1)}
            />
            <ToolButton
              icon={ChevronDown}
              label={t('noteBodySearch.nextTip')}
              disabled={isEmpty}
              onClick={() => step(1)}
            />
            {FLAGS.map(([flag, sign, tip]) => (
              <Tip key={flag} content={t(tip)}>
                <Button
                  size="sm"
                  aria-label={t(tip)}
                  aria-pressed={flags[flag]}
                  className={cn('font-code', flags[flag] && 'bg-selected text-accent')}
                  onMouseDown={event => event.preventDefault()}
                  onClick={() => search.toggleFlag(flag)}
                >
                  {sign}
                </Button>
              </Tip>
            ))}
          </div>
        </div>
        {isReplacing && (
          <div className="flex items-center gap-1">
            <Input
              ref={followReplace}
              inputSize="sm"
              value={replacement}
              className="min-w-0 flex-1"
              placeholder={t('noteBodySearch.replacePlaceholder')}
              aria-label={t('noteBodySearch.replaceAria')}
              onChange={event => setReplacement(event.target.value)}
            />
            <Button size="sm" onClick={() => replaceBy(search.replaceOne)}>
              {t('noteBodySearch.replace')}
            </Button>
            <Tip content={t('docSearch.replaceAllTip')}>
              <Button
                size="sm"
                aria-label={t('docSearch.replaceAllTip')}
                onClick={() => replaceBy(search.replaceAll)}
              >
                {t('noteBodySearch.replaceAll')}
              </Button>
            </Tip>
          </div>
        )}
        {isReplacing && <OtherMatches outcome={outcome} />}
      </div>
      <ToolButton icon={X} label={t('codeSearch.closeTip')} onClick={close} />
    </search>
  )
}

// How many more there are that can't be replaced. Stays while they are counted anew: the panel would
// jump at each letter.
function OtherMatches({ outcome }: Pick<NoteSearch, 'outcome'>) {
  const t = useT()
  const count = useRef(0)
  // With 3 others, then null, then 0, the line shows 3, still 3, and then goes away.
  if (outcome) count.current = outcome.others
  if (count.current === 0) return null
  return (
    <span role="status" className="px-2 text-subtle">
      {t('noteBodySearch.others', { count: count.current })}
    </span>
  )
}

function SearchStatus({ search: { query, outcome, active } }: { search: NoteSearch }) {
  const t = useT()
  if (query === '' || !outcome) return null
  const { matches, capped, invalid, tooLong } = outcome
  const total = `${matches.length}${capped ? '+' : ''}`
  // The order matters: a search that is too long or invalid has no matches either and would
  // otherwise read as nothing found. An expression that matches only empty places, as x* in a text
  // without x, counts as invalid too. A negative active means no match is current, so the total
  // stands alone; active 2 of 7 matches gives 3 and 7, and a capped total ends in a plus.
  const text = tooLong
    ? t('codeSearch.tooLong')
    : invalid
      ? t('codeSearch.invalidExpr')
      : matches.length === 0
        ? t('codeSearch.nothingFound')
        : active < 0
          ? total
          : t('codeSearch.counter', { current: active + 1, total })
  return (
    <span
      role="status"
      className="absolute inset-y-0 right-2 flex items-center whitespace-nowrap text-subtle tabular-nums @max-lg:static @max-lg:px-2"
      title={capped ? t('codeSearch.cappedHint', { cap: SEARCH_COUNT_CAP }) : undefined}
    >
      {text}
    </span>
  )
}
