/*
 * Draws the column that leads through the settings: the tabs by group while the query is blank,
 * otherwise one flat list of matches. SettingsTabBar holds the query and the cursor, and works out
 * the matches from them in each render. Both views end in onChange. In the search the focus stays
 * in the field and the cursor is only a mark, told to screen readers through
 * aria-activedescendant; in the grouped list the focus itself moves from button to button.
 */
import {
  type KeyboardEvent,
  type ReactNode,
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { addToComposerDraft, useAppStore } from '../shell'
import { cn, ICON_MD, Input, moveActiveIndex, SectionLabel, Tip, useT } from '../ui'
import { REPORT_DRAFT } from './help/feedback/report-draft'
import { findSettingsMatches, type SettingsMatch, settingsMatchLabel } from './search'
import { SETTINGS_TAB_GROUPS, type SettingsTab, type SettingsTabDef } from './tab-table'

interface TabBarProps {
  tabs: readonly SettingsTabDef[]
  active: SettingsTab
  /**
   * anchorId comes only with a found control. The grouped list passes the tab's id alone.
   */
  onChange(tab: SettingsTab, anchorId?: string): void
}

// The left column: all tabs by groups, or what the search found in them.
export function SettingsTabBar({ tabs, active, onChange }: TabBarProps) {
  const t = useT()
  const listId = useId()
  const [query, setQuery] = useState('')
  const [cursor, setCursor] = useState(0)
  // Derived from the query, so there is no second copy to keep in step. With no match at the
  // cursor, atCursor is undefined and the keys below do nothing.
  const matches = findSettingsMatches(query, t, tabs)
  const atCursor = matches[cursor]
  const field = useRef<HTMLInputElement>(null)
  // Once, at mount: the user can type a search at once.
  useEffect(() => field.current?.focus(), [])

  // A match that is a whole tab has no control, so its anchor is undefined and just the tab opens.
  function pick({ tab, control }: SettingsMatch) {
    onChange(tab.id, control?.id)
  }

  function onKeyDown(event: KeyboardEvent) {
    // While an input method is composing, Enter and the arrows belong to it, not to the list.
    if (event.nativeEvent.isComposing || !atCursor) return
    // The cursor stops at both ends and does not wrap: with 3 matches, ArrowDown at index 2 stays
    // at 2, and ArrowUp at 0 stays at 0.
    if (event.key === 'ArrowDown') setCursor(Math.min(cursor + 1, matches.length - 1))
    else if (event.key === 'ArrowUp') setCursor(Math.max(cursor - 1, 0))
    else if (event.key === 'Enter') pick(atCursor)
    else return
    // Reached only by the three keys handled above. It keeps the arrows from moving the caret in
    // the field; other keys have returned by now, so typing goes on as usual.
    event.preventDefault()
  }

  return (
    <nav
      aria-label={t('settings.sectionsAria')}
      className="flex w-54 shrink-0 flex-col bg-chrome pt-3 shadow-[inset_-1px_0_var(--color-surface-border)]"
    >
      <div className="px-2.5 pb-1">
        <Input
          ref={field}
          variant="subtle"
          inputSize="sm"
          role="combobox"
          aria-label={t('settings.searchAria')}
          aria-autocomplete="list"
          aria-expanded={matches.length > 0}
          aria-controls={listId}
          aria-activedescendant={atCursor && optionId(listId, atCursor)}
          placeholder={t('settings.searchPlaceholder')}
          value={query}
          onChange={({ target: { value } }) => {
            // The report was asked for, and its field is on its way.
            if (useAppStore.getState().feedbackFocusRequested) {
              // For text added at the end, only the new part goes on: query "ab" and value "abc"
              // give "c". The query is not updated, so the next value is measured against the same
              // "ab".
              addToComposerDraft(REPORT_DRAFT, value.slice(query.length))
              return
            }
            setQuery(value)
            // A new query brings another list, where the old index would mark an unrelated match.
            // Start at the first.
            setCursor(0)
          }}
          onKeyDown={onKeyDown}
        />
      </div>
      <div className="min-h-0 flex-1 overflow-y-auto px-2.5 pb-3 [scrollbar-width:none]">
        {query.trim() === '' ? (
          // biome-ignore lint/a11y/noStaticElementInteractions: it leads through its buttons
          <div onKeyDown={walkTabs}>
            <Groups tabs={tabs} active={active} onPick={onChange} />
          </div>
        ) : matches.length === 0 ? (
          <p className="px-2.5 py-2 text-chrome-xs text-subtle">{t('settings.nothingFound')}</p>
        ) : (
          <div
            id={listId}
            role="listbox"
            aria-label={t('settings.searchResultsAria')}
            className="pt-1"
          >
            {matches.map((match, index) => (
              <TabButton
                key={match.key}
                tab={match.tab}
                isActive={!match.control && match.tab.id === active}
                label={settingsMatchLabel(match, t)}
                option={{ id: optionId(listId, match), isAtCursor: index === cursor }}
                onClick={() => pick(match)}
              >
                {match.control ? (
                  <>
                    <small className="text-chrome-xs text-subtle">
                      {t(`settingsTab.${match.tab.id}`)} →{' '}
                    </small>
                    {t(match.control.labelKey)}
                  </>
                ) : (
                  t(`settingsTab.${match.tab.id}`)
                )}
              </TabButton>
            ))}
          </div>
        )}
      </div>
    </nav>
  )
}

// As in any list of sections, an arrow shows the next one.
function walkTabs(event: KeyboardEvent<HTMLElement>): void {
  // In document order, so the arrows pass from the last tab of one group to the first of the next.
  const buttons = [...event.currentTarget.querySelectorAll('button')]
  const place = buttons.indexOf(event.target as HTMLButtonElement)
  const next = moveActiveIndex(place, event.key, buttons.length)
  // A target that is not one of these buttons gives -1, and a key that moves nothing gives
  // undefined. Both are left to the browser.
  if (place < 0 || next === undefined) return
  event.preventDefault()
  // Buttons other than the active one have tabIndex -1, which still lets code focus them. The
  // click then picks the tab the same way as a mouse does.
  buttons[next]?.focus()
  buttons[next]?.click()
}

interface GroupsProps {
  tabs: readonly SettingsTabDef[]
  active: SettingsTab
  onPick(tab: SettingsTab): void
}

function Groups({ tabs, active, onPick }: GroupsProps) {
  const t = useT()
  // Groups without a tab are dropped before the index is counted. So no heading stands empty, and
  // the first group shown never has a line above it.
  const groups = SETTINGS_TAB_GROUPS.filter(group => tabs.some(tab => tab.group === group))
  return groups.map((group, index) => (
    <section key={group}>
      {index > 0 && <hr className="mx-2.5 mt-2.5 h-px border-0 bg-surface-border" />}
      <SectionLabel density="panel" as="h3" className="px-2.5">
        {t(`settingsGroup.${group}`)}
      </SectionLabel>
      {tabs
        .filter(tab => tab.group === group)
        .map(tab => (
          <TabButton
            key={tab.id}
            tab={tab}
            isActive={tab.id === active}
            label={t(`settingsTab.${tab.id}`)}
            onClick={() => onPick(tab.id)}
          >
            {t(`settingsTab.${tab.id}`)}
          </TabButton>
        ))}
    </section>
  ))
}

interface TabButtonProps {
  tab: SettingsTabDef
  isActive: boolean
  // In full: a found control is named with its tab.
  label: string
  /**
   * Given for search results only: it makes the button an option of the listbox, with the id that
   * the field points to. Without it the button stays a plain one, and the active tab is the one
   * reached by Tab.
   */
  option?: { id: string; isAtCursor: boolean }
  onClick(): void
  children: ReactNode
}

function TabButton({ tab, isActive, label, option, onClick, children }: TabButtonProps) {
  const button = useRef<HTMLButtonElement>(null)
  const isAtCursor = option?.isAtCursor ?? false
  // The cursor moves without the focus, so the browser would not scroll to it by itself. This runs
  // before the paint, and 'nearest' moves nothing if the row is already in view.
  useLayoutEffect(() => {
    if (isAtCursor) button.current?.scrollIntoView({ block: 'nearest' })
  }, [isAtCursor])

  return (
    <Tip side="right" content={label}>
      <button
        ref={button}
        type="button"
        {...(option && {
          id: option.id,
          role: 'option',
          'aria-selected': isAtCursor,
          'aria-label': label,
        })}
        // Tab leads past the others, to what the chosen one shows.
        tabIndex={!option && isActive ? 0 : -1}
        aria-current={isActive || undefined}
        className={cn(
          'mt-0.5 flex min-h-control w-full items-start gap-2 rounded-md px-2.5 py-[5px] text-left text-chrome-sm',
          isActive
            ? 'bg-accent-solid font-current text-on-solid'
            : 'text-muted hover:bg-hover hover:text-fg',
          isAtCursor &&
            (isActive
              ? 'shadow-[inset_0_0_0_2px_color-mix(in_srgb,var(--color-on-solid)_70%,transparent)]'
              : 'shadow-[inset_0_0_0_2px_var(--color-accent)]'),
        )}
        onClick={onClick}
      >
        <tab.icon aria-hidden size={ICON_MD} className="mt-px shrink-0" />
        <span className="min-w-0">{children}</span>
      </button>
    </Tip>
  )
}

function optionId(listId: string, match: SettingsMatch): string {
  // The option and the field's aria-activedescendant both take their id from here and so agree. A
  // key "a.b" in the list "L" gives "L-a-b".
  return `${listId}-${match.key.replaceAll('.', '-')}`
}
