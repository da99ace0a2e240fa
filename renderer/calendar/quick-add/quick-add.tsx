import { CalendarPlus } from 'lucide-react'
import { type KeyboardEvent, type RefObject, useLayoutEffect, useRef } from 'react'
import { COMPOSER_ATTR, restoreComposerDraft, useComposerDraft } from '../../shell'
import {
  Button,
  CutText,
  cn,
  dropSecondEnter,
  FLOATING_CLASS,
  GOES_WHEN_LEFT_ATTR,
  ICON_SM,
  Input,
  isFocusLeavingForGood,
  useFieldFocus,
  useT,
} from '../../ui'
import { useCalendarScope } from '../calendar-scope'
import { useCardPlace } from '../card-place'
import { QUICK_ADD_WIDTH, type QuickAdd, quickAddCommands } from './quick-add-commands'

const SIZE = { width: QUICK_ADD_WIDTH, height: 96 }

interface CalendarQuickAddProps {
  quickAdd: QuickAdd
  container: RefObject<HTMLElement | null>
}

export function CalendarQuickAdd({ quickAdd, container }: CalendarQuickAddProps) {
  const t = useT()
  const draftKey = `calendar-quick-add:${useCalendarScope().key}`
  const { draft, setDraft, clearDraft } = useComposerDraft(draftKey)
  // Former versions kept one for all projects: it goes on where the next event is begun.
  const former = useComposerDraft('calendar-quick-add')
  useLayoutEffect(() => {
    if (!former.draft) return
    restoreComposerDraft(draftKey, former.draft)
    former.clearDraft()
  })
  const field = useRef<HTMLInputElement>(null)
  const place = useCardPlace(container, SIZE, () => {
    const selection = quickAdd.day ? null : container.current?.querySelector('.fc-highlight')
    return selection?.getBoundingClientRect() ?? quickAdd.anchor
  })
  const title = draft.trim()

  useFieldFocus(field)

  async function submit() {
    if (!title) return
    clearDraft()
    if (!(await quickAddCommands.submit(title))) restoreComposerDraft(draftKey, draft)
  }

  function onKeyDown(event: KeyboardEvent) {
    const isComposing = event.nativeEvent.isComposing
    if (event.key === 'Escape') {
      event.stopPropagation()
      if (isComposing) return
      event.preventDefault()
      clearDraft()
      quickAddCommands.cancel()
    }
    if (event.key === 'Enter' && event.target === field.current && !isComposing) {
      event.preventDefault()
      // It would open the new event, or turn the calendar by the button that was pressed before.
      if (title) dropSecondEnter()
      void submit()
    }
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys belong to the field inside
    <div
      className={cn(FLOATING_CLASS, 'zelkora-menu-in absolute z-30 flex flex-col gap-2 p-2')}
      style={{ width: SIZE.width, ...place }}
      onKeyDown={onKeyDown}
      onBlur={event => {
        if (isFocusLeavingForGood(event)) quickAddCommands.cancel()
      }}
      // A press on the button must not take the focus away: the card would be gone before the click.
      onMouseDown={event => {
        if (event.target !== field.current) event.preventDefault()
      }}
    >
      <Input
        ref={field}
        data-event-add
        {...{ [GOES_WHEN_LEFT_ATTR]: '', [COMPOSER_ATTR]: '' }}
        placeholder={t('calendarQuickAdd.placeholder')}
        aria-label={t('calendarQuickAdd.ariaLabel')}
        value={draft}
        onChange={event => setDraft(event.target.value)}
      />
      <div className="flex items-center gap-1.5 text-chrome-xs text-muted">
        <CalendarPlus aria-hidden size={ICON_SM} className="text-accent" />
        <CutText className="min-w-0 flex-1 truncate text-compact">{quickAdd.label}</CutText>
        <Button variant="primary" size="sm" className="px-2" disabled={!title} onClick={submit}>
          {t('action.create')}
        </Button>
      </div>
    </div>
  )
}

// Many people press twice. The grid misses a second press that comes fast: it would only take the keyboard
// from the card, and that would close. Of a finger the grid can hear before the browser makes a press of it.
export function keepOpenedCard(press: PressWithSource): void {
  const isInField = press.target instanceof Element && press.target.matches('[data-event-add]')
  const isLate = press.detail > 1 || press.sourceCapabilities?.firesTouchEvents
  if (isLate && !isInField) press.preventDefault()
}

// Told by Chromium alone.
interface PressWithSource extends MouseEvent {
  sourceCapabilities?: { firesTouchEvents: boolean } | null
}
