/*
 * A search field above the list of open tabs, from which one is picked by keys or pointer. The
 * typed text filters and ranks the tabs at each render, and a single highlighted index into that
 * result serves both the keys and the pointer. The focus stays in the field throughout; screen
 * readers follow the highlight through aria-activedescendant. Picking a tab only calls onSelect,
 * and closing the list is left to the caller.
 */
import { Check } from 'lucide-react'
import { type KeyboardEvent, useId, useLayoutEffect, useRef, useState } from 'react'
import { foldCase } from '../../../../shared/text/fold-letters'
import { ProjectBullet, useProjectsStore } from '../../../projects'
import {
  DOM_TIP_ATTR,
  ICON_SM,
  Input,
  MENU_CHECK_SIZE,
  MENU_NOTE_CLASS,
  PANEL_AUTOFOCUS_ATTR,
  useT,
} from '../../../ui'
import type { BarTab } from './bar-tabs'
import { tabTypeIcon } from './tab-signs'

export interface WorkspaceTabSwitcherProps {
  tabs: readonly BarTab[]
  activeTabId: string | null
  onSelect(itemId: string): void
}

export function WorkspaceTabSwitcher({ tabs, activeTabId, onSelect }: WorkspaceTabSwitcherProps) {
  const t = useT()
  const id = useId()
  const list = useRef<HTMLDivElement>(null)
  const [query, setQuery] = useState('')
  // A place in the found tabs, not in the bar: it means another tab as soon as the result changes.
  const [highlighted, setHighlighted] = useState(0)
  const projects = useProjectsStore(state => state.projects)
  const found = findTabs(tabs, query)

  useLayoutEffect(() => {
    // The children of the list stand in the order of the found tabs, so the index fits both.
    // "nearest" leaves the list still if the option is already in view.
    list.current?.children[highlighted]?.scrollIntoView({ block: 'nearest' })
  }, [highlighted])

  function onKeyDown(event: KeyboardEvent) {
    // While an input method composes a word, Enter and the arrows belong to it and must not pick a
    // tab.
    if (event.nativeEvent.isComposing) return
    // The highlight stops at both ends: with three tabs found, Down goes 0, 1, 2 and stays at 2.
    // With none found it stays at 0, not -1.
    if (event.key === 'ArrowDown')
      setHighlighted(Math.min(highlighted + 1, Math.max(found.length - 1, 0)))
    else if (event.key === 'ArrowUp') setHighlighted(Math.max(highlighted - 1, 0))
    else if (event.key === 'Enter') {
      // Undefined if nothing was found: Enter then does nothing.
      const tab = found[highlighted]
      if (tab) onSelect(tab.itemId)
    } else return
    // Keeps the arrows from moving the text cursor. Other keys have returned before this and type
    // as usual.
    event.preventDefault()
  }

  return (
    <div className="w-56">
      <Input
        inputSize="sm"
        {...{ [PANEL_AUTOFOCUS_ATTR]: '' }}
        role="combobox"
        aria-expanded
        aria-controls={id}
        aria-activedescendant={found[highlighted] && `${id}-${highlighted}`}
        aria-label={t('tabSwitcher.searchAria')}
        placeholder={t('tabSwitcher.searchPlaceholder')}
        spellCheck={false}
        value={query}
        onChange={event => {
          setQuery(event.target.value)
          // The old index could lie beyond the end of a shorter result; the best match is the
          // first.
          setHighlighted(0)
        }}
        onKeyDown={onKeyDown}
      />
      <div
        ref={list}
        id={id}
        role="listbox"
        aria-label={t('tabSwitcher.openTabs')}
        className="list-fade mt-1 max-h-66 overflow-y-auto"
      >
        {found.map((tab, place) => {
          const Icon = tabTypeIcon(tab.viewMode)
          // The label is also the option's tip, as a long title is cut off in the row.
          const label = tab.title || t('tabSwitcher.untitled')
          const isActive = tab.itemId === activeTabId
          // Without a known project there is no color, and the dot is left out.
          const color = projects.find(project => project.id === tab.projectId)?.color
          return (
            <button
              key={tab.itemId}
              id={`${id}-${place}`}
              type="button"
              role="option"
              tabIndex={-1}
              aria-selected={place === highlighted}
              aria-current={isActive || undefined}
              data-active={place === highlighted}
              {...{ [DOM_TIP_ATTR]: label }}
              className="option text-chrome-sm"
              onPointerMove={() => setHighlighted(place)}
              // The field keeps the focus.
              onMouseDown={event => event.preventDefault()}
              onClick={() => onSelect(tab.itemId)}
            >
              <Icon aria-hidden size={ICON_SM} className="text-subtle" />
              {color && (
                <span data-switcher-project-dot className="flex">
                  <ProjectBullet color={color} />
                </span>
              )}
              <span className="min-w-0 flex-1 truncate">{label}</span>
              <Check
                aria-hidden
                size={MENU_CHECK_SIZE}
                className={isActive ? 'text-accent' : 'invisible'}
              />
            </button>
          )
        })}
        {found.length === 0 && (
          <p className={`${MENU_NOTE_CLASS} px-2 py-1.5`}>{t('tabSwitcher.noMatches')}</p>
        )}
      </div>
    </div>
  )
}

// Titles that hold what was typed as it stands come first: its letters alone are in many.
export function findTabs<Tab extends { title: string }>(
  tabs: readonly Tab[],
  query: string,
): Tab[] {
  // Trimmed at the ends, but with the spaces inside kept, unlike in the search for letters.
  const words = foldCase(query.trim())
  // An empty query keeps all tabs: there is no letter to miss, and each title includes the empty
  // string, so the bar's order stands.
  const found = tabs.filter(tab => hasLettersInOrder(tab.title, query))
  const isExact = (tab: Tab) => foldCase(tab.title).includes(words)
  // Both halves keep the order of the bar. For "ab", the tabs "A big plan" and "Table" come out as
  // "Table", "A big plan", since only "Table" holds "ab" in one piece.
  return [...found.filter(isExact), ...found.filter(tab => !isExact(tab))]
}

// "ab" finds "A big plan", but not "Bay".
function hasLettersInOrder(title: string, query: string): boolean {
  // Each letter is sought behind the one found before. In "Bay" the "a" is at 1, so "b" is sought
  // from 2 on and is missing.
  const text = foldCase(title)
  let from = 0
  // Spaces in the query are passed over, so "b p" finds whatever "bp" finds.
  for (const letter of foldCase(query).replaceAll(' ', '')) {
    const place = text.indexOf(letter, from)
    if (place < 0) return false
    // Moving past the letter makes a doubled one count twice: "aa" does not find "Bay". The loop
    // goes by code points, which may be two units long, hence the length.
    from = place + letter.length
  }
  return true
}
