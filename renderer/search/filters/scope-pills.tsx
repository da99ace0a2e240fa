/*
 * Shows the chosen space or project as a button that opens a menu for choosing another. Both
 * exported pills look up the name for the active id, then hand `ScopePill` a function that builds
 * the menu around a `close` callback. Spaces are a plain list of rows, while projects get a search
 * field above the same kind of rows. Only the open flag and the typed text are kept here; the
 * choice goes out through `onSelect`.
 */
import { Check, ChevronDown, Folder, GalleryVerticalEnd, type LucideIcon } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, useRef, useState } from 'react'
import { collator } from '../../../shared/text/collator'
import { foldCase } from '../../../shared/text/fold-letters'
import {
  Button,
  ICON_SM,
  Input,
  MENU_CHECK_SIZE,
  MENU_ITEM_CLASS,
  MENU_NOTE_CLASS,
  PANEL_AUTOFOCUS_ATTR,
  Popover,
  Tip,
  useT,
} from '../../ui'

interface Place {
  id: string
  name: string
}

export function SpaceScopePill({
  spaces,
  activeId,
  onSelect,
}: {
  spaces: readonly Place[]
  activeId: string
  onSelect(id: string): void
}) {
  const t = useT()
  // An id that isn't in the list falls back to the general label.
  const name = spaces.find(space => space.id === activeId)?.name ?? t('search.scopeSpace')
  return (
    <ScopePill icon={GalleryVerticalEnd} name={name} label={t('search.spaceScope')}>
      {close => (
        <div role="menu" className="max-h-[50vh] overflow-y-auto">
          <PlaceRows
            places={spaces}
            activeId={activeId}
            isFocused
            onSelect={closing(onSelect, close)}
          />
        </div>
      )}
    </ScopePill>
  )
}

interface ProjectScopeProps {
  projects: readonly Place[]
  activeId: string | null
  onSelect(id: string): void
}

export function ProjectScopePill({ projects, activeId, onSelect }: ProjectScopeProps) {
  const t = useT()
  const name = projects.find(({ id }) => id === activeId)?.name ?? t('search.pickProject')
  return (
    <ScopePill icon={Folder} name={name} label={t('search.projectScope')}>
      {close => (
        <ProjectMenu projects={projects} activeId={activeId} onSelect={closing(onSelect, close)} />
      )}
    </ScopePill>
  )
}

/**
 * Wraps a choice so that the menu closes along with it. `ProjectMenu` gets the wrapped version, so
 * Enter in its field closes the menu just as a click does.
 */
function closing(select: (id: string) => void, close: () => void) {
  return (id: string) => {
    close()
    select(id)
  }
}

function ProjectMenu({ projects, activeId, onSelect }: ProjectScopeProps) {
  const t = useT()
  const list = useRef<HTMLDivElement>(null)
  const [wanted, setWanted] = useState('')
  // Case is folded on both sides, and an empty field matches every project. `filter` makes a new
  // array, so sorting in place leaves the prop alone. With `Beta` and `alfa` in the list and `a`
  // typed, both match and `alfa` comes first, which makes it the one that Enter picks.
  const found = projects
    .filter(({ name }) => foldCase(name).includes(foldCase(wanted.trim())))
    .sort((a, b) => COLLATOR.compare(a.name, b.name))

  function onKeyDown(event: KeyboardEvent) {
    // While an input method composes a character, Enter and the arrows belong to it and must not
    // pick a project.
    if (event.nativeEvent.isComposing) return
    const [first] = found
    if (event.key === 'ArrowDown') list.current?.querySelector('button')?.focus()
    else if (event.key === 'Enter' && first) onSelect(first.id)
    else return
    // Enter without a match has returned above and keeps its default.
    event.preventDefault()
  }

  return (
    <>
      <Input
        {...{ [PANEL_AUTOFOCUS_ATTR]: '' }}
        inputSize="sm"
        autoComplete="off"
        spellCheck={false}
        placeholder={t('search.projectSearchPlaceholder')}
        aria-label={t('search.projectSearchAria')}
        className="mb-1"
        value={wanted}
        onChange={event => setWanted(event.target.value)}
        onKeyDown={onKeyDown}
      />
      <div ref={list} role="menu" className="max-h-[40vh] overflow-y-auto">
        <PlaceRows places={found} activeId={activeId} onSelect={onSelect} />
        {found.length === 0 && <p className={`${MENU_NOTE_CLASS} p-2`}>{t('search.noProjects')}</p>}
      </div>
    </>
  )
}

/**
 * Made once for all sorts. `base` ignores case and accents.
 */
const COLLATOR = collator('ru', { sensitivity: 'base' })

interface ScopePillProps {
  icon: LucideIcon
  name: string
  label: string
  /**
   * A function rather than nodes, because the open flag lives inside `ScopePill` and the menu
   * needs a way to clear it.
   */
  children(close: () => void): ReactNode
}

function ScopePill({ icon: Icon, name, label, children }: ScopePillProps) {
  const [isOpen, setIsOpen] = useState(false)
  return (
    <Popover
      label={label}
      tip={name}
      open={isOpen}
      onOpenChange={setIsOpen}
      contentClassName="w-64"
      trigger={
        <Button
          variant="outline"
          aria-haspopup="menu"
          aria-label={`${label}: ${name}`}
          className="h-control px-2 font-text text-chrome-xs"
        >
          <Icon aria-hidden size={ICON_SM} />
          <span className="max-w-44 truncate">{name}</span>
          <ChevronDown aria-hidden size={10} />
        </Button>
      }
    >
      {children(() => setIsOpen(false))}
    </Popover>
  )
}

interface PlaceRowsProps {
  places: readonly Place[]
  activeId: string | null
  // The active one, as soon as the menu opens.
  isFocused?: boolean
  onSelect(id: string): void
}

/**
 * `ProjectMenu` leaves `isFocused` out, since its search field carries the autofocus attribute.
 * The check is made invisible rather than removed, so names have the same room in all rows.
 */
function PlaceRows({ places, activeId, isFocused = false, onSelect }: PlaceRowsProps) {
  return places.map(({ id, name }) => (
    <Tip key={id} side="right" content={name}>
      <button
        type="button"
        role="menuitemradio"
        aria-checked={id === activeId}
        {...(isFocused && id === activeId && { [PANEL_AUTOFOCUS_ATTR]: '' })}
        className={MENU_ITEM_CLASS}
        onClick={() => onSelect(id)}
      >
        <span className="min-w-0 flex-1 truncate">{name}</span>
        <Check
          aria-hidden
          size={MENU_CHECK_SIZE}
          className={id === activeId ? 'text-accent!' : 'invisible'}
        />
      </button>
    </Tip>
  ))
}
