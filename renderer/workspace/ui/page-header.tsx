import { format } from 'date-fns'
import { useRef, useState } from 'react'
import { getDateLocale } from '../../../shared/schedule/days'
import { itemById, useItemsStore } from '../../items'
import { cn, RENAME_MAX_LENGTH, Tip, useAutosize, useLocaleTag, useT } from '../../ui'
import { useEditorStore } from '../editor-store'
import { isNewPageTitle } from '../save/fresh-drafts'
import { changeTabTitle } from '../save/tab-titles'
import { tabOf } from '../state'

const TITLE_LINE_PX = 38
const TITLE_MAX_ROWS = 6

interface PageHeaderBlockProps {
  itemId: string
  // Enter and Escape lead on into the text.
  onLeave(): void
}

// The title of a document, to be edited in its place, and when the page was last changed.
export function PageHeaderBlock({ itemId, onLeave }: PageHeaderBlockProps) {
  const t = useT()
  const title = useEditorStore(state => tabOf(state, itemId)?.title ?? '')
  const field = useRef<HTMLTextAreaElement>(null)
  // Null while the field isn't being edited: it follows the tab.
  const [draft, setDraft] = useState<string | null>(null)
  const titleBefore = useRef(title)
  const { height, scrollable } = useAutosize(field, draft ?? title, {
    minRows: 1,
    maxRows: TITLE_MAX_ROWS,
    lineHeight: TITLE_LINE_PX,
  })

  // The tab has the new title with each letter: a key that closes the page, or the end of
  // the program, can't take it away.
  function edit(text: string) {
    setDraft(text)
    rename(text.trim() || titleBefore.current)
  }
  function rename(name: string) {
    if (name.trim() !== title.trim()) changeTabTitle(itemId, name)
  }

  return (
    <header data-page-header-block className="pt-10 pb-5">
      <textarea
        ref={field}
        autoComplete="off"
        rows={1}
        value={draft ?? title}
        // Letters that no title takes must not show either: they would vanish on leaving. A title
        // from elsewhere can be longer, and is still to be changed.
        maxLength={Math.max(RENAME_MAX_LENGTH, titleBefore.current.length)}
        placeholder={t('pageHeader.untitled')}
        aria-label={t('pageHeader.titleAriaLabel')}
        spellCheck={false}
        style={{ height }}
        className={cn(
          '-ml-px block w-full resize-none bg-transparent font-heading text-page-title tracking-[-0.014em] outline-none placeholder:text-subtle',
          scrollable ? 'overflow-y-auto' : 'overflow-hidden',
        )}
        // The name of a new page gives way to the first letter.
        onMouseDown={event => {
          if (draft !== null || !isNewPageTitle(title)) return
          event.preventDefault()
          event.currentTarget.focus()
        }}
        onFocus={event => {
          titleBefore.current = title
          setDraft(title)
          if (isNewPageTitle(title)) event.target.select()
        }}
        onChange={event => edit(event.target.value.replace(/\s*\n\s*/g, ' '))}
        onBlur={() => setDraft(null)}
        onKeyDown={event => {
          if (event.nativeEvent.isComposing) return
          if (event.key !== 'Enter' && event.key !== 'Escape') return
          event.preventDefault()
          event.stopPropagation()
          if (event.key === 'Escape') rename(titleBefore.current)
          event.currentTarget.blur()
          onLeave()
        }}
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
