/*
 * Draws a search field with its match status and buttons to step and close. It keeps no state:
 * query, status and field ref come from the owner, and edits, steps and closing go back through
 * callbacks. Keys and buttons end in the same callbacks, so the owner handles each action once.
 */
import { ChevronDown, ChevronUp, type LucideIcon, X } from 'lucide-react'
import type { KeyboardEvent, RefObject } from 'react'
import { Button, FLOATING_CLASS, ICON_SM, Input, Tip, useT } from '../../ui'
import { isModFindKeyDown } from '../editor/search-panel'

export interface PreviewSearchBarProps {
  query: string
  onQueryChange(query: string): void
  // How many matches there are, and which one is in view.
  status: string
  /**
   * 1 goes to the next match, -1 to the one before.
   */
  onNavigate(direction: 1 | -1): void
  onClose(): void
  /**
   * The owner holds the ref, so it can reach the field from outside the bar.
   */
  inputRef: RefObject<HTMLInputElement | null>
}

// Finds in what the preview shows. Lies over it, so that nothing moves.
export function PreviewSearchBar(props: PreviewSearchBarProps) {
  const { query, onQueryChange, status, onNavigate, onClose, inputRef } = props
  const t = useT()
  const onKeyDown = (event: KeyboardEvent) => {
    // While an input method composes a word, Enter and Escape belong to it: Enter accepts the word
    // and must not jump to a match.
    if (event.nativeEvent.isComposing) return
    // Enter goes forward, Shift+Enter back.
    if (event.key === 'Enter') onNavigate(event.shiftKey ? -1 : 1)
    else if (event.key === 'Escape' || isModFindKeyDown(event.nativeEvent)) onClose()
    else return
    // Reached only by keys that were handled above; others return early and type as usual. Without
    // these two calls the browser would act on the key as well, and handlers further up the page
    // would get it a second time.
    event.preventDefault()
    event.stopPropagation()
  }
  return (
    <search
      className={`${FLOATING_CLASS} zelkora-fade-in absolute top-1.5 right-4 z-10 flex w-96 max-w-[calc(100%-2rem)] items-center gap-1 p-1.5 text-chrome-xs`}
    >
      <div className="relative min-w-0 flex-1">
        <Input
          ref={inputRef}
          autoFocus
          inputSize="sm"
          className="w-full pr-30"
          spellCheck={false}
          placeholder={t('previewSearch.placeholder')}
          aria-label={t('previewSearch.ariaLabel')}
          value={query}
          onChange={event => onQueryChange(event.target.value)}
          onKeyDown={onKeyDown}
        />
        <span
          role="status"
          className="absolute inset-y-0 right-2 flex items-center whitespace-nowrap text-subtle tabular-nums"
        >
          {status}
        </span>
      </div>
      <BarButton
        icon={ChevronUp}
        label={t('noteBodySearch.prev')}
        tip={t('noteBodySearch.prevTip')}
        onClick={() => onNavigate(-1)}
      />
      <BarButton
        icon={ChevronDown}
        label={t('noteBodySearch.next')}
        tip={t('noteBodySearch.nextTip')}
        onClick={() => onNavigate(1)}
      />
      <BarButton
        icon={X}
        label={t('previewSearch.closeAria')}
        tip={t('previewSearch.closeTip')}
        onClick={onClose}
      />
    </search>
  )
}

/**
 * Stops the default of the mouse press, which would move the focus out of the search field. One
 * can then step through matches by mouse and go on typing. The click itself still comes through.
 */
function BarButton(props: { icon: LucideIcon; label: string; tip: string; onClick(): void }) {
  // Renamed with a capital, since JSX takes a lowercase name for an HTML tag.
  const { icon: Icon, label, tip, onClick } = props
  return (
    <Tip content={tip}>
      <Button
        size="sm"
        aria-label={label}
        onMouseDown={event => event.preventDefault()}
        onClick={onClick}
      >
        <Icon aria-hidden size={ICON_SM} />
      </Button>
    </Tip>
  )
}
