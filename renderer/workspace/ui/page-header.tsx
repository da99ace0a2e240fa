import { format } from 'date-fns'
import { type KeyboardEvent, useRef } from 'react'
import { getDateLocale } from '../../../shared/schedule/days'
import { itemById, useItemsStore } from '../../items'
import { cn, Tip, useAutosize, useLocaleTag, useT } from '../../ui'
import type { WritingPlace } from '../save/pane-registry'
import { useTitleField } from './use-title-field'

const TITLE_LINE_PX = 38
// Whole, however narrow the pane is. Only a text that was pasted by mistake has more lines.
const TITLE_MAX_ROWS = 200

interface PageHeaderBlockProps {
  itemId: string
  // Enter, Escape and Tab lead on into the text.
  onLeave(place: WritingPlace): void
}

// The title of a document, to be edited in its place, and when the page was last changed.
export function PageHeaderBlock({ itemId, onLeave }: PageHeaderBlockProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  const title = useTitleField(itemId, onLeave)
  const { height, scrollable } = useAutosize(field, title.value, {
    minRows: 1,
    maxRows: TITLE_MAX_ROWS,
    lineHeight: TITLE_LINE_PX,
  })

  // By itself the browser comes back to what is selected there, and the next letter replaces it.
  function leaveByKey(event: KeyboardEvent<HTMLTextAreaElement>) {
    const { currentTarget, ctrlKey, key, shiftKey } = event
    if (key !== 'Tab' || ctrlKey || shiftKey) return title.onKeyDown(event)
    onLeave('caret')
    // A page that is locked has no text to go to.
    if (document.activeElement !== currentTarget) event.preventDefault()
  }
  return (
    <header data-page-header-block className="pt-10 pb-5">
      <textarea
        {...title}
        onKeyDown={leaveByKey}
        ref={field}
        rows={1}
        style={{ height }}
        className={cn(
          '-ml-px block w-full resize-none bg-transparent font-heading text-page-title tracking-[-0.014em] outline-none placeholder:text-subtle',
          scrollable ? 'overflow-y-auto' : 'overflow-hidden',
        )}
      />
      <PageDates itemId={itemId} />
    </header>
  )
}

function PageDates({ itemId }: { itemId: string }) {
  const t = useT()
  const locale = getDateLocale(useLocaleTag())
  const created = useItemsStore(state => itemById(state.items, itemId)?.created_at)
  const updated = useItemsStore(state => itemById(state.items, itemId)?.updated_at)
  if (!created || !updated) return null
  const dateOf = (time: string, form: string) => format(new Date(time), form, { locale })
  const exactly = 'd MMMM yyyy, HH:mm'
  return (
    <Tip
      side="bottom"
      content={`${t('pageHeader.created', { date: dateOf(created, exactly) })} · ${t('pageHeader.updated', { date: dateOf(updated, exactly) })}`}
    >
      <p className="mt-0.5 w-fit text-chrome-xs text-subtle">
        {t('pageHeader.updated', { date: dateOf(updated, 'd MMMM yyyy') })}
      </p>
    </Tip>
  )
}
