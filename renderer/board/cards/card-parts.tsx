/*
 * Draws the labels of a card and its checklist, either as a done/total badge or as a short list
 * whose boxes can be ticked in place. The components take their data from props, and a tick is
 * only reported through onToggle, so the box changes when the item comes back changed. The inline
 * list keeps two things of its own: whether it is expanded, and which entries were just ticked by
 * pointer. Handlers shared through ownPresses keep presses on such inner parts from reaching the
 * card around them.
 */
import { SquareCheckBig } from 'lucide-react'
import { type MouseEvent, type PointerEvent, useState } from 'react'
import type { ChecklistItem, Label } from '../../../shared/records'
import { getChecklistProgress, LabelPill } from '../../item-panel'
import { Checkbox, CutText, cn, Tip, useT } from '../../ui'

// What works inside a card neither opens, selects nor drags it.
function stopCardActivation(event: MouseEvent | PointerEvent): void {
  event.stopPropagation()
}

/**
 * Stopping the click alone wouldn't do, since the card prepares a drag on pointerdown. An element
 * with its own onClick must name it after this spread, where it replaces this one, and stop the
 * event itself.
 */
export const ownPresses = {
  onClick: stopCardActivation,
  onDoubleClick: stopCardActivation,
  onPointerDown: stopCardActivation,
}

export function CardLabels({ labels }: { labels: readonly Label[] | undefined }) {
  if (!labels?.length) return null
  return (
    <div className="flex flex-wrap gap-1">
      {labels.map(label => (
        <LabelPill key={label.name} label={label} />
      ))}
    </div>
  )
}

export function CardChecklistBadge({
  checklist,
}: {
  checklist: readonly ChecklistItem[] | undefined
}) {
  const t = useT()
  const { done, total } = getChecklistProgress(checklist)
  // Without this an empty list, with 0 of 0 done, would pass for a finished one.
  if (total === 0) return null
  return (
    <Tip content={t('board.checklist', { done, total })}>
      <span className={cn('relative flex items-center gap-1', done === total && 'text-success')}>
        <SquareCheckBig aria-hidden size={12} />
        {done}/{total}
      </span>
    </Tip>
  )
}

interface CardChecklistInlineProps {
  checklist: readonly ChecklistItem[] | undefined
  // How many are shown at first.
  max?: number
  hideCompleted: boolean
  onToggle(id: string): void
}

export function CardChecklistInline(props: CardChecklistInlineProps) {
  const { checklist = [], max = 3, hideCompleted, onToggle } = props
  const t = useT()
  const [isExpanded, setExpanded] = useState(false)
  // They stay until the pointer leaves the card: the next press would tick what has moved up.
  const [ticked, setTicked] = useState<readonly string[]>([])
  // With a, b, c, d open and max 3, ticking a by pointer still shows a, b, c, with a struck
  // through. Once ticked is emptied, b, c, d show.
  const open = hideCompleted
    ? checklist.filter(item => !item.done || ticked.includes(item.id))
    : checklist
  if (open.length === 0) return null
  // Of 5 entries with max 3 the first 3 show and the button offers 2 more; with 3 or fewer there
  // is no button.
  const shown = isExpanded ? open : open.slice(0, max)
  return (
    <ul className="mt-1 text-chrome-xs text-muted leading-5">
      {shown.map(item => (
        <li key={item.id} className="flex items-center gap-[7px]">
          <Checkbox
            className="relative size-[13px] rounded-[3px]"
            aria-label={item.text}
            checked={item.done}
            onChange={({ currentTarget, nativeEvent }) => {
              // What changes a box is a click.
              const { detail } = nativeEvent as UIEvent
              // A pointer's click counts its presses in detail, from 1; a click caused by a key
              // has 0.
              const isByKey = detail === 0
              const card = currentTarget.closest('.kanban-card')
              // The list goes with its last entry, and who works by keys stays at the card.
              const isLast = open.every(other => other.done || other === item)
              // The focus must move before onToggle: the focused box is about to leave the page,
              // and the focus would be lost with it.
              if (isByKey && hideCompleted && isLast) {
                card?.querySelector<HTMLElement>('.card-open')?.focus()
              }
              if (!isByKey) {
                // Ticks by key are left out, so with hideCompleted their entries go at once.
                setTicked([...ticked, item.id])
                // The event doesn't bubble, so moving between parts inside the card doesn't end
                // the wait. Each listener removes itself after it has fired.
                card?.addEventListener('pointerleave', () => setTicked([]), { once: true })
              }
              // Two presses tick it once.
              if (detail !== 2) onToggle(item.id)
            }}
            {...ownPresses}
          />
          <CutText className={cn('truncate', item.done && 'text-subtle line-through')}>
            {item.text}
          </CutText>
        </li>
      ))}
      {open.length > max && (
        <li>
          <button
            type="button"
            className="relative pl-5 text-subtle hover:text-fg"
            {...ownPresses}
            onClick={event => {
              stopCardActivation(event)
              setExpanded(!isExpanded)
            }}
          >
            {isExpanded
              ? t('checklist.collapse')
              : t('checklist.showMore', { count: open.length - max })}
          </button>
        </li>
      )}
    </ul>
  )
}
