/*
 * Shows a button below a column's cards and, once pressed, a field in its place that creates one
 * card after another. Which column is being typed in is kept in the board store, and the text in a
 * composer draft under a key of board and column, so both outlive this component's own state.
 * Leaving the field closes it but keeps the draft, whereas cancelling throws the draft away.
 * Submitting clears the field before the card is stored and puts the text back if that fails.
 */
import { X } from 'lucide-react'
import { useLayoutEffect, useRef, useState } from 'react'
import { COMPOSER_ATTR, restoreComposerDraft, useComposerDraft } from '../../shell'
import {
  Button,
  dropSecondEnter,
  ICON_SM,
  isFocusLeavingForGood,
  onSingleClick,
  renameErrorText,
  Textarea,
  Tip,
  useT,
  validateRename,
} from '../../ui'
import { boardCommands, useBoardStore } from '../board-store'
import { createCard } from '../create-card'
import { useBoard } from '../use-board-view-model'
import { cardDraftKey } from './card-drafts'

// Where a new task for a column is typed, one after the other.
export function ColumnAddCard({ columnId }: { columnId: string }) {
  const t = useT()
  const { draftScope } = useBoard()
  const draftKey = cardDraftKey(draftScope, columnId)
  const { draft, setDraft, clearDraft } = useComposerDraft(draftKey)
  const isOpen = useBoardStore(state => state.typingIn === columnId)
  // The store holds a single column id, so opening the field here closes the one in another
  // column.
  const setOpen = (isOpen: boolean) => boardCommands.typeIn(isOpen ? columnId : null)
  const [error, setError] = useState<string | null>(null)
  const field = useRef<HTMLTextAreaElement>(null)
  const row = useRef<HTMLDivElement>(null)
  const button = useRef<HTMLButtonElement>(null)
  // Tells the effect below that the field was closed by cancelling. Only then does the focus
  // return to the button; after a blur it stays where the user has put it.
  const wasCancelled = useRef(false)

  useLayoutEffect(() => {
    const { current } = field
    if (!isOpen && wasCancelled.current) button.current?.focus()
    wasCancelled.current = false
    if (!isOpen || !current) return
    if (!current.value) dropSecondEnter()
    current.focus()
    // The caret goes to the end, so that a draft kept from before is continued and not typed in
    // front of.
    current.setSelectionRange(current.value.length, current.value.length)
    // The buttons come into sight too, below a column that is longer than the window.
    row.current?.scrollIntoView({ block: 'nearest' })
  }, [isOpen])

  function cancel() {
    clearDraft()
    setError(null)
    // Has to be set before closing, as the effect that follows the closing reads and resets it.
    wasCancelled.current = true
    setOpen(false)
  }

  async function submit() {
    // An empty name counts as cancelling, so Enter in an empty field closes it. Other errors are
    // shown, and the field stays open with its text.
    const name = validateRename(draft)
    if (!name.ok) {
      if (name.errorKey === 'rename.empty') cancel()
      else setError(renameErrorText(name, t))
      return
    }
    // The submit button may hold the focus, so it goes back to the field for the next name.
    field.current?.focus()
    // The next one can be typed at once.
    clearDraft()
    dropSecondEnter()
    // draft and draftKey are still those of the render that submitted, so after a failure the text
    // returns as it was typed and under the key it was typed for. After a success the row is
    // scrolled a frame later, once the new card can have moved it.
    if (await createCard(columnId, name.value)) {
      requestAnimationFrame(() => row.current?.scrollIntoView({ block: 'nearest' }))
    } else restoreComposerDraft(draftKey, draft)
  }

  if (!isOpen) {
    return (
      <Button
        ref={button}
        variant="text"
        className="mt-1 h-control w-full justify-start rounded-md pl-4 font-text text-chrome-xs text-subtle hover:bg-hover hover:text-fg"
        onClick={() => setOpen(true)}
      >
        {t('board.addTask')}
      </Button>
    )
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it closes when the focus is elsewhere
    <div
      ref={row}
      className="mt-2 flex flex-col gap-2 rounded-md bg-raised p-2 shadow-[0_0_0_1px_var(--color-surface-border)]"
      // In a long column the second of two presses that open the field comes upon its buttons.
      onMouseDown={event => event.target !== field.current && event.preventDefault()}
      onBlur={event => {
        // Moving between the field and its buttons, or to another window, is not meant to close
        // it. The draft is left alone here.
        if (!isFocusLeavingForGood(event)) return
        setOpen(false)
        setError(null)
      }}
    >
      <Textarea
        ref={field}
        {...{ [COMPOSER_ATTR]: '' }}
        className="field-sizing-content max-h-40 min-h-13.5 resize-none"
        aria-label={t('board.cardName')}
        placeholder={t('board.cardNamePlaceholder')}
        value={draft}
        onChange={event => {
          setDraft(event.target.value)
          setError(null)
        }}
        onPaste={event => {
          const text = event.clipboardData.getData('text/plain')
          // Text on one line is left to the browser. With a line break, "Buy milk\n  and bread\n"
          // becomes "Buy milk and bread".
          if (!text.includes('\n')) return
          event.preventDefault()
          // One title on one line. So the browser can undo it.
          document.execCommand('insertText', false, text.trim().replace(/\s*\n\s*/g, ' '))
        }}
        onKeyDown={event => {
          // While an input method is composing, Enter accepts its suggestion and must not submit.
          if (event.nativeEvent.isComposing) return
          if (event.key === 'Enter' && !event.shiftKey) {
            event.preventDefault()
            void submit()
          } else if (event.key === 'Escape') {
            // Keeps Escape from also reaching whatever listens around the column.
            event.stopPropagation()
            cancel()
          }
        }}
      />
      {error && <p className="text-chrome-xs text-danger">{error}</p>}
      <div className="flex items-center gap-1.5">
        <Button variant="primary" size="sm" className="px-2.5" onClick={onSingleClick(submit)}>
          {t('board.addCard')}
        </Button>
        <Tip content={t('board.cancel')}>
          <Button size="sm" aria-label={t('board.cancel')} onClick={onSingleClick(cancel)}>
            <X aria-hidden size={ICON_SM} />
          </Button>
        </Tip>
      </div>
    </div>
  )
}
