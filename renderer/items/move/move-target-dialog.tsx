/*
 * Shows a searchable list of destinations and hands the confirmed one to the caller. The focus
 * stays in the search field: the arrow keys move an active row that the field points to by its id,
 * and Enter confirms it. Query and chosen key are the only state of its own; the active row is
 * derived from them on each render, so it is an enabled row that is currently rendered, or none.
 */
import { type KeyboardEvent, useLayoutEffect, useMemo, useState } from 'react'
import {
  cn,
  LIST_RENDER_CAP,
  MENU_ITEM_CLASS,
  MENU_SELECTED_CLASS,
  ShowMoreRow,
  Tip,
  useListRenderCap,
  useT,
} from '../../ui'
import { filterByLabel, MoveDialogFrame, PathLabel } from './move-dialog-frame'
import type { MoveTargetOption } from './move-targets'

export interface MoveTargetDialogProps {
  open: boolean
  title: string
  // Says why the present place can't be chosen, where the options hold it.
  currentTip?: string | undefined
  /**
   * Shown above the search field.
   */
  notice?: string | undefined
  options: readonly MoveTargetOption[]
  onClose(): void
  onConfirm(option: MoveTargetOption): void
}

// Asks where a page, diagram, folder or project shall go.
export function MoveTargetDialog({ open, ...props }: MoveTargetDialogProps) {
  // Unmounting on close drops the query and the choice, so the next opening starts afresh.
  return open && <OpenDialog {...props} />
}

function OpenDialog({
  title,
  currentTip,
  notice,
  options,
  onClose,
  onConfirm,
}: Omit<MoveTargetDialogProps, 'open'>) {
  const t = useT()
  const [query, setQuery] = useState('')
  // The choice is kept while a search hides it.
  const [chosenKey, setChosenKey] = useState<string | null>(null)
  const shown = useMemo(() => filterByLabel(options, query), [options, query])
  const { visible, nextChunk, showMore } = useListRenderCap(shown, LIST_RENDER_CAP, query)
  // Taken from the rendered rows, not from all matches: the keys can't reach a row that has no
  // element yet.
  const enabled = visible.filter(({ disabled }) => !disabled)
  // Falls back to the first enabled row, so Enter works without a choice. When the query hides the
  // chosen row, the first match is active; clearing the query makes the chosen one active again.
  // Undefined if nothing is enabled, which also disables the confirm button.
  const active = enabled.find(({ key }) => key === chosenKey) ?? enabled[0]
  const activeId = active && rowId(active)

  useLayoutEffect(() => {
    // The focus doesn't move to the rows, so the browser wouldn't scroll to the active one by
    // itself. `nearest` leaves the list still when the row is already in view.
    if (activeId) document.getElementById(activeId)?.scrollIntoView({ block: 'nearest' })
  }, [activeId])

  function confirm(option: MoveTargetOption) {
    onConfirm(option)
    onClose()
  }

  function onKeyDown(event: KeyboardEvent) {
    const step = { ArrowDown: 1, ArrowUp: -1, Enter: 0 }[event.key]
    // While an input method composes a word, Enter and the arrows belong to it, and Enter must not
    // confirm a move.
    if (step === undefined || event.nativeEvent.isComposing) return
    // Otherwise the arrows would also move the caret in the search field.
    event.preventDefault()
    if (!active) return
    if (step === 0) return confirm(active)
    // No wrapping: with three enabled rows, down from index 2 reads index 3 and up from index 0
    // reads -1. Both are undefined, and the choice stays.
    const next = enabled[enabled.indexOf(active) + step]
    if (next) setChosenKey(next.key)
  }

  return (
    <MoveDialogFrame
      title={title}
      notice={notice}
      search={{
        placeholder: t('moveDialog.search'),
        value: query,
        onChange: setQuery,
        listId: LIST_ID,
        activeId,
        onKeyDown,
      }}
      onConfirm={active && (() => confirm(active))}
      onClose={onClose}
    >
      <div id={LIST_ID} role="listbox" tabIndex={-1} aria-label={title} className="outline-none">
        {shown.length === 0 && (
          <p className="px-2 py-1.5 text-chrome-xs text-subtle">{t('moveDialog.noMatches')}</p>
        )}
        {visible.map(option => (
          <TargetRow
            key={option.key}
            option={option}
            isActive={option === active}
            currentTip={currentTip}
            onChoose={() => setChosenKey(option.key)}
            onConfirm={() => confirm(option)}
          />
        ))}
        {nextChunk > 0 && <ShowMoreRow className="px-2" count={nextChunk} onClick={showMore} />}
      </div>
    </MoveDialogFrame>
  )
}

const LIST_ID = 'move-targets'

/**
 * The row's `id`, the field's `aria-activedescendant` and the scrolling must all use this same
 * string.
 */
function rowId({ key }: MoveTargetOption): string {
  return `move-opt-${key}`
}

/**
 * A click chooses and a double click confirms. A row that is off gets neither handler, because
 * `aria-disabled` alone doesn't stop clicks.
 */
function TargetRow(props: {
  option: MoveTargetOption
  isActive: boolean
  currentTip: string | undefined
  onChoose(): void
  onConfirm(): void
}) {
  const { option, isActive, currentTip, onChoose, onConfirm } = props
  const t = useT()
  // Not natively disabled: it has a tip to tell.
  const isOff = option.disabled
  return (
    <Tip content={isOff ? currentTip : undefined}>
      <button
        type="button"
        role="option"
        id={rowId(option)}
        aria-selected={isActive}
        aria-disabled={isOff || undefined}
        className={cn(MENU_ITEM_CLASS, isActive && MENU_SELECTED_CLASS)}
        onClick={isOff ? undefined : onChoose}
        onDoubleClick={isOff ? undefined : onConfirm}
      >
        <PathLabel>{option.label}</PathLabel>
        {isOff && <span className="-ml-1 shrink-0"> · {t('moveDialog.currentBadge')}</span>}
      </button>
    </Tip>
  )
}
