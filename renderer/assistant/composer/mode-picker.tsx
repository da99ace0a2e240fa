/*
 * Shows the current mode on a small button and opens a menu in which one mode can be chosen. The
 * choice is not kept here: it goes out through onSelect and comes back as active, while the open
 * state of the menu is local.
 */
import { Check, ChevronDown } from 'lucide-react'
import { useState } from 'react'
import { type AssistantMode, localizeChatMode } from '../../../shared/assistant/modes'
import {
  Button,
  cn,
  MENU_CHECK_SIZE,
  MENU_ITEM_CLASS,
  MENU_NOTE_CLASS,
  Popover,
  useT,
} from '../../ui'

interface ModePickerProps {
  modes: readonly AssistantMode[]
  active: string
  onSelect(id: string): void
}

export function ModePicker({ active, modes, onSelect }: ModePickerProps) {
  const t = useT()
  const [isOpen, setIsOpen] = useState(false)
  const shown = modes.map(mode => localizeChatMode(mode, t))
  // An active id that matches no mode falls back to the first one, and the menu marks that same
  // entry, since it compares with current and not with active. Only an empty list leaves nothing
  // to show.
  const current = shown.find(mode => mode.id === active) ?? shown[0]
  if (!current) return null
  return (
    <Popover
      label={t('chat.assistantMode')}
      tip={t('chat.assistantMode')}
      open={isOpen}
      onOpenChange={setIsOpen}
      trigger={
        <Button
          size="xs"
          aria-label={`${t('chat.assistantMode')}: ${current.label}`}
          className="px-1.5 text-chrome-xs"
        >
          {current.label}
          <ChevronDown aria-hidden size={10} />
        </Button>
      }
    >
      {shown.map(mode => (
        <button
          key={mode.id}
          type="button"
          role="menuitemradio"
          aria-checked={mode.id === current.id}
          className={MENU_ITEM_CLASS}
          onClick={() => {
            // The popover is controlled from here, so a choice has to close it explicitly.
            onSelect(mode.id)
            setIsOpen(false)
          }}
        >
          <Check
            aria-hidden
            size={MENU_CHECK_SIZE}
            className={cn(mode.id !== current.id && 'invisible')}
          />
          <span>
            {mode.label}
            {mode.behavioral && (
              <small className={cn(MENU_NOTE_CLASS, 'block')}>{t('chat.multiStep')}</small>
            )}
          </span>
        </button>
      ))}
    </Popover>
  )
}
