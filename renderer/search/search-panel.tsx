import { PanelRight, Search, X } from 'lucide-react'
import {
  type KeyboardEvent,
  lazy,
  type MouseEvent,
  type ReactNode,
  Suspense,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { flushSync } from 'react-dom'
import type { SearchHit } from '../../shared/channels/search'
import { Button, ICON_LG, ICON_MD, Tip, useT } from '../ui'
import { holdKeysOfDialog } from '../workspace'
import type { ActiveRow } from './active-row'
import { SearchFilters } from './filters/search-filters'
import { KeyHints } from './key-hints'
import { openHit } from './open-hit'
import { CommandList, runCommand, usePaletteRows } from './palette/command-list'
import { likelyRow } from './palette/palette-filter'
import { type HistoryStep, navigateSearchHistory } from './query/history'
import { sameSearchContext } from './query/paging'
import { endOfOwnWords, extractCommandQuery } from './query/query-text'
import { ResultStatus } from './result-status'
import { SearchMessage } from './search-message'
import { liveSearchContext, useSearchStore } from './search-store'
import { useIsLate } from './use-is-late'
import { useSearching } from './use-searching'

// The results' code comes while the user types the first word.
const loadResults = () => import('./results/search-results')
const SearchResults = lazy(loadResults)

interface SearchPanelProps {
  hasPreview: boolean
  close(): void
}

export function SearchPanel({ hasPreview, close }: SearchPanelProps) {
  const t = useT()
  const { query, results, loading, shownContext, history } = useSearchStore()
  const input = useRef<HTMLInputElement>(null)
  // Null: nobody has chosen one since the list came.
  const [chosen, setActive] = useState<ActiveRow | null>(null)
  const [hasOpenFilters, setHasOpenFilters] = useState(false)
  const [recalled, setRecalled] = useState<HistoryStep | null>(null)
  const searchNow = useSearching()
  const isLate = useIsLate(loading)
  const commandQuery = extractCommandQuery(query)
  const isCommand = commandQuery !== null
  const commands = usePaletteRows(commandQuery)
  const hasResults = !isCommand && results.length > 0
  const likely = isCommand ? likelyRow(commands, commandQuery) : 0
  const active = chosen ?? { index: likely, isByKeyboard: true }

  // Before the next key can come.
  useLayoutEffect(() => input.current?.focus(), [])
  useEffect(() => void loadResults(), [])

  // A new list begins at its top.
  const [listed, setListed] = useState(shownContext)
  if (listed !== shownContext) {
    setListed(shownContext)
    if (!sameSearchContext(listed, shownContext)) setActive(null)
  }

  function changeQuery(next: string) {
    useSearchStore.getState().setQuery(next)
    setActive(null)
  }

  function choose(hit: SearchHit, beside: boolean) {
    // First: a field that gets the focus back then would keep the page behind it.
    flushSync(close)
    openHit(hit, beside)
  }

  async function chooseActive(beside: boolean) {
    const wanted = liveSearchContext()
    if (sameSearchContext(wanted, shownContext)) {
      const hit = results[active.index] ?? results[0]
      if (hit) choose(hit, beside)
      return
    }
    // The screen still answers an older query. What is typed meanwhile is for the page that is found.
    const writeHeldKeys = holdKeysOfDialog()
    await searchNow()
    const now = useSearchStore.getState()
    const isAnswered = sameSearchContext(wanted, now.shownContext)
    const [hit] = isAnswered && sameSearchContext(wanted, liveSearchContext()) ? now.results : []
    if (hit) choose(hit, beside)
    void writeHeldKeys()
  }

  function enter(beside: boolean) {
    const { command } = commands[active.index] ?? {}
    if (command) runCommand(command, close)
    else if (!isCommand && query.trim() !== '') void chooseActive(beside)
  }

  function browseHistory(direction: 'older' | 'newer'): boolean {
    const isBrowsing = recalled?.query === query
    if (!isBrowsing && (direction === 'newer' || query.trim() !== '')) return false
    const step = navigateSearchHistory(history, isBrowsing ? recalled.index : null, direction)
    setRecalled(step?.index === null ? null : step)
    if (step) changeQuery(step.query)
    return step !== null
  }

  function onKeyDown(event: KeyboardEvent) {
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Enter') {
      event.preventDefault()
      enter(event.ctrlKey || event.metaKey)
    } else if (event.key === 'ArrowUp' || event.key === 'ArrowDown') {
      event.preventDefault()
      const isUp = event.key === 'ArrowUp'
      if (!isCommand && browseHistory(isUp ? 'older' : 'newer')) return
      const last = (isCommand ? commands : results).length - 1
      const index = Math.min(active.index + (isUp ? -1 : 1), last)
      setActive({ index: Math.max(index, 0), isByKeyboard: true })
    }
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps the focus in the input
    <div
      tabIndex={-1}
      className="flex min-h-0 flex-col outline-none"
      onMouseDown={event => isOnButton(event) && event.preventDefault()}
      onKeyDown={event => isLetter(event) && input.current?.focus()}
    >
      <ResultStatus activeIndex={active.index} commands={commands} />
      <div className="flex h-13 shrink-0 items-center gap-1 pr-3 pl-[15px]">
        <Search aria-hidden size={ICON_LG} className="mr-px text-subtle" />
        <input
          ref={input}
          type="text"
          autoComplete="off"
          spellCheck={false}
          placeholder={t('search.placeholder')}
          aria-label={t('search.inputAria')}
          className="h-full min-w-0 flex-1 bg-transparent text-chrome-lg outline-none placeholder:text-subtle"
          value={query}
          onChange={event => changeQuery(event.target.value)}
          onKeyDown={onKeyDown}
        />
        {hasResults && <PreviewToggle />}
        <IconButton label={t('search.close')} onClick={close}>
          <X aria-hidden size={ICON_MD} />
        </IconButton>
      </div>
      {isCommand && (
        <CommandList
          rows={commands}
          active={active}
          onActivate={index => setActive({ index, isByKeyboard: false })}
          onRun={command => runCommand(command, close)}
        />
      )}
      {!isCommand && query.trim() !== '' && (
        <>
          <SearchFilters
            isOpen={hasOpenFilters}
            setIsOpen={setHasOpenFilters}
            changeQuery={next => {
              const end = endOfOwnWords(next)
              // Between two words that one writes, it would be lost.
              const blank = end < next.length && /\S\s+$/.test(query) ? ' ' : ''
              flushSync(() => changeQuery(next.slice(0, end) + blank + next.slice(end)))
              input.current?.setSelectionRange(end + blank.length, end + blank.length)
              if (next === '') input.current?.focus()
            }}
          />
          {hasResults && !isLate ? (
            <Suspense fallback={<div className="search-body" />}>
              <SearchResults
                active={active}
                hasPreview={hasPreview}
                onActivate={index => setActive({ index, isByKeyboard: false })}
                onChoose={choose}
                focusInput={() => input.current?.focus()}
              />
            </Suspense>
          ) : (
            <SearchMessage isLate={isLate} focusInput={() => input.current?.focus()} />
          )}
        </>
      )}
      <KeyHints />
    </div>
  )
}

function PreviewToggle() {
  const t = useT()
  const { hasPreview, togglePreview } = useSearchStore()
  return (
    <IconButton
      label={t('search.previewPanel')}
      isOn={hasPreview}
      className="max-md:hidden"
      onClick={togglePreview}
    >
      <PanelRight aria-hidden size={ICON_MD} />
    </IconButton>
  )
}

interface IconButtonProps {
  label: string
  isOn?: boolean
  className?: string
  onClick(): void
  children: ReactNode
}

function IconButton({ label, isOn, ...props }: IconButtonProps) {
  return (
    <Tip content={label}>
      <Button size="sm" aria-label={label} aria-pressed={isOn} {...props} />
    </Tip>
  )
}

// A press on one doesn't end the typing.
function isOnButton({ target }: MouseEvent): boolean {
  return target instanceof Element && target.closest('button') !== null
}

// Not what is typed in a menu over the panel.
function isLetter(event: KeyboardEvent<HTMLElement>): boolean {
  const { key, ctrlKey, metaKey, altKey, target, currentTarget } = event
  const isPlain = !ctrlKey && !metaKey && !altKey && /^\S$/u.test(key)
  return isPlain && target instanceof Element && currentTarget.contains(target)
}
