import { ChevronDown, FolderOpen, type LucideIcon, Plus } from 'lucide-react'
import { type KeyboardEvent, useState } from 'react'
import { ICONS, PAGE_FORMAT_SIGN } from '../../items'
import { areaOf, commandOf } from '../../shell'
import {
  DOM_TIP_ATTR,
  ICON_SM,
  MENU_ITEM_CLASS,
  onSingleClick,
  PANEL_AUTOFOCUS_ATTR,
  Popover,
  useT,
} from '../../ui'
import { createEntry } from './row-commands'

export interface SidebarRowActionsProps {
  projectId: string
  // Null: the project's root.
  folderId: string | null
  // From the row's right edge, in pixels.
  insetRight?: number
}

// Makes something new in the row's place. Stands at the end of a row of class "sidebar-row".
// There may be hundreds of these, and few are ever used: the tooltips are the page's shared
// ones, and what belongs to the menu comes with its first opening. The tree lets Tab reach those
// of one row only.
export function SidebarRowActions({ insetRight = 0, ...place }: SidebarRowActionsProps) {
  const t = useT()
  // Null: never opened yet.
  const [isOpen, setIsOpen] = useState<boolean | null>(null)
  const newPage = t('rowActions.newPage')
  const createMenu = t('rowActions.createMenu')

  return (
    // The open menu lies within this element for React: its presses end here as well.
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps them from the row
    // biome-ignore lint/a11y/useKeyWithClickEvents: a row takes no keys but its own
    <span
      className="sidebar-actions over-name"
      data-open={isOpen ?? undefined}
      style={{ right: insetRight }}
      onPointerDown={event => event.stopPropagation()}
      onClick={event => event.stopPropagation()}
      onDoubleClick={event => event.stopPropagation()}
      onContextMenu={event => isOpen && event.stopPropagation()}
    >
      <button
        type="button"
        tabIndex={-1}
        aria-label={newPage}
        {...{ [DOM_TIP_ATTR]: newPage }}
        onClick={onSingleClick(() => createEntry('note', place))}
      >
        <Plus aria-hidden size={ICON_SM} />
      </button>
      {isOpen === null ? (
        <button
          type="button"
          tabIndex={-1}
          aria-label={createMenu}
          aria-expanded={false}
          {...{ [DOM_TIP_ATTR]: createMenu }}
          onClick={() => setIsOpen(true)}
        >
          <ChevronDown aria-hidden size={10} />
        </button>
      ) : (
        <CreateMenu {...place} isOpen={isOpen} onOpenChange={setIsOpen} />
      )}
    </span>
  )
}

interface CreateMenuProps extends Omit<SidebarRowActionsProps, 'insetRight'> {
  isOpen: boolean
  onOpenChange(isOpen: boolean): void
}

function CreateMenu({ projectId, folderId, isOpen, onOpenChange }: CreateMenuProps) {
  const t = useT()
  const createFromFile = commandOf('createFromFile')
  const onCreate = (type: 'note' | 'diagram', options?: { bodyFormat: 'text' }) =>
    createEntry(type, { projectId, folderId }, options)
  const choose = (create: () => void) => () => {
    onOpenChange(false)
    create()
  }
  const options: [icon: LucideIcon, label: string, create: () => void][] = [
    [PAGE_FORMAT_SIGN.html.icon, t('format.document'), () => onCreate('note')],
    [PAGE_FORMAT_SIGN.text.icon, t('format.plain'), () => onCreate('note', { bodyFormat: 'text' })],
  ]
  if (areaOf('diagrams')) {
    options.push([ICONS.diagram, t('createMenu.diagram'), () => onCreate('diagram')])
  }
  if (createFromFile) {
    const pickFile = () => void createFromFile({ projectId, folderId })
    options.push([FolderOpen, t('createMenu.fromFile'), pickFile])
  }

  return (
    <Popover
      open={isOpen}
      onOpenChange={onOpenChange}
      align="right"
      label={t('rowActions.createMenu')}
      trigger={
        <button type="button" tabIndex={-1}>
          <ChevronDown aria-hidden size={10} />
        </button>
      }
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: moves between its buttons */}
      <div onKeyDown={moveFocus}>
        {options.map(([Icon, label, create], place) => (
          <button
            key={label}
            type="button"
            className={MENU_ITEM_CLASS}
            {...(place === 0 && { [PANEL_AUTOFOCUS_ATTR]: '' })}
            onClick={choose(create)}
          >
            <Icon aria-hidden size={ICON_SM} />
            {label}
          </button>
        ))}
      </div>
    </Popover>
  )
}

function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
  if (!step) return
  event.preventDefault()
  const buttons = [...event.currentTarget.querySelectorAll('button')]
  const current = buttons.findIndex(button => button.matches(':focus'))
  const next = current < 0 ? 0 : Math.max(0, Math.min(buttons.length - 1, current + step))
  buttons[next]?.focus()
}
