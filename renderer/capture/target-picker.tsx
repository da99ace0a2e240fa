/*
 * Lets the user search the projects by name and choose one by key or mouse. Each drawing narrows
 * `projects` to `matches` by the query and finds the active row among them, so the state holds
 * only the query and an id. The keys are handled in the search field, and a press on a row doesn't
 * take the focus from it. A choice leaves through `onPick`, Escape through `onClose`.
 */
import { type KeyboardEvent, useEffect, useId, useRef, useState } from 'react'
import type { CaptureProject } from '../../shared/channels/capture'
import { foldCase } from '../../shared/text/fold-letters'
import { cn, Input, MENU_ITEM_CLASS, MENU_SELECTED_CLASS, moveActiveIndex, useT } from '../ui'

interface TargetPickerProps {
  projects: readonly CaptureProject[]
  targetId: string | null
  onPick(id: string): void
  onClose(): void
}

// Stands in the place of the field.
export function TargetPicker({ projects, targetId, onPick, onClose }: TargetPickerProps) {
  const t = useT()
  const listId = useId()
  const [query, setQuery] = useState('')
  // An id and not a place in the list, since places shift with each letter of the query.
  const [activeId, setActiveId] = useState(targetId)
  const activeRow = useRef<HTMLDivElement>(null)

  const wanted = foldCase(query.trim())
  const matches = projects.filter(({ name }) => foldCase(name).includes(wanted))
  // When the query filters out the remembered row, the first match stands in, and the remembered
  // one is active again once it matches. Without matches this is undefined, and Enter picks
  // nothing.
  const active = matches.find(({ id }) => id === activeId) ?? matches[0]

  // biome-ignore lint/correctness/useExhaustiveDependencies: another row is another element
  useEffect(() => {
    activeRow.current?.scrollIntoView({ block: 'nearest' })
  }, [active?.id])

  function onKeyDown(event: KeyboardEvent) {
    // While an input method is composing, Enter and Escape belong to it and must not pick or
    // close.
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Escape') onClose()
    else if (event.key === 'Enter') active && onPick(active.id)
    else if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
      const place = matches.findIndex(({ id }) => id === active?.id)
      const next = moveActiveIndex(place, event.key, matches.length)
      if (next !== undefined) setActiveId(matches[next]?.id ?? null)
    } else return
    // Reached only by the keys handled above; others have returned and go on to the field as
    // usual.
    event.preventDefault()
  }

  return (
    <div className="flex min-h-0 flex-1 flex-col gap-1 p-2">
      <Input
        autoFocus
        role="combobox"
        aria-expanded
        aria-controls={listId}
        aria-activedescendant={active && `${listId}-${active.id}`}
        aria-label={t('capture.projectList')}
        placeholder={t('capture.projectSearch')}
        value={query}
        onChange={event => setQuery(event.target.value)}
        onKeyDown={onKeyDown}
        className="flex-none"
      />
      <div
        id={listId}
        role="listbox"
        aria-label={t('capture.projectList')}
        className="min-h-0 flex-1 overflow-y-auto"
      >
        {matches.map(({ id, name }) => (
          // biome-ignore lint/a11y/useKeyWithClickEvents: the field above has the keys
          <div
            key={id}
            id={`${listId}-${id}`}
            ref={id === active?.id ? activeRow : undefined}
            role="option"
            tabIndex={-1}
            aria-selected={id === active?.id}
            className={cn(MENU_ITEM_CLASS, id === active?.id && MENU_SELECTED_CLASS)}
            onMouseDown={event => event.preventDefault()}
            onClick={() => onPick(id)}
          >
            <span className="truncate">{name}</span>
          </div>
        ))}
        {matches.length === 0 && (
          <p className="px-2 py-1.5 text-chrome-xs text-subtle">{t('capture.nothingFound')}</p>
        )}
      </div>
    </div>
  )
}
