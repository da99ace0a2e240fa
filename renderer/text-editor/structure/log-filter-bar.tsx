/*
 * Filters a log by level and by text, with one store shared by all logs. The chips and the field
 * write to the store; useLogFilter sends its filter to the focused editor, and the bar counts the
 * lines again. When the focus moves to another log, handOver saves the filter of the one that is
 * left and restores that of the one that comes. The module variable `owner` tells whose filter the
 * store holds.
 */
import { X } from 'lucide-react'
import { type KeyboardEvent, type RefObject, useCallback, useEffect, useState } from 'react'
import type { LogLevel } from '../../../shared/code/sniffing/log'
import { localeTag } from '../../../shared/translate'
import { Button, ICON_SM, Input, Tip, useLocaleTag, useT } from '../../ui'
import { useEditorStore } from '../../workspace'
import type { CodeEditorHandle } from '../editor/code-editor-handle'
import { isModFindKeyDown } from '../editor/search-panel'
import { getCodeViewState, saveCodeViewState } from '../page/code-view-state'
import {
  applyLogFilter,
  compileLogFilter,
  countLogFilterMatches,
  goToShownLine,
  type LogCounts,
  useLogFilterStore,
} from './log-filter'

const LEVEL_CHIPS: readonly { level: LogLevel; label: string }[] = [
  { level: 'error', label: 'ERROR' },
  { level: 'warn', label: 'WARN' },
  { level: 'info', label: 'INFO' },
  { level: 'debug', label: 'DEBUG' },
]

// Counting a longer log would take too long.
const COUNT_MAX_LINES = 200_000
const QUERY_PAUSE_MS = 200

type EditorRef = RefObject<CodeEditorHandle | null>

// Stands between the toolbar and the text of a log.
export function LogFilterBar({ editorRef }: { editorRef: EditorRef }) {
  const t = useT()
  const tag = localeTag(useLocaleTag())
  const { filter, toggleLevel, reset } = useLogFilterStore()
  const [counts, setCounts] = useState<LogCounts | null>(null)
  // Runs on mount and when the filter changes, not while the text changes. Without a view, or past
  // the line limit, counts are null: the numbers and the status text go, and the chips still work.
  useEffect(() => {
    const doc = editorRef.current?.getView()?.state.doc
    const canCount = doc && doc.lines <= COUNT_MAX_LINES
    setCounts(canCount ? countLogFilterMatches(doc.iterLines(), filter) : null)
  }, [filter, editorRef])

  const write = (count: number) => count.toLocaleString(tag)
  // Emptying the filter along with the bar leaves no line dimmed without a visible reason. The
  // focus goes to the text because the field that may have it disappears.
  const close = () => {
    reset()
    editorRef.current?.focus()
  }
  return (
    <div className="flex min-h-bar-toolbar shrink-0 flex-wrap items-center gap-2 border-surface-border border-b bg-editor-bg px-3 text-chrome-xs">
      {LEVEL_CHIPS.map(({ level, label }) => {
        const isOn = filter.levels.includes(level)
        const tip = isOn ? 'logFilter.chipTipActive' : 'logFilter.chipTipInactive'
        return (
          <Tip key={level} content={t(tip, { label })}>
            <Button
              size="xs"
              className="px-1.5 font-code"
              aria-pressed={isOn}
              onClick={() => toggleLevel(level)}
            >
              {label}
              {counts && (
                <span aria-hidden className="text-subtle tabular-nums">
                  {write(counts.levels[level])}
                </span>
              )}
            </Button>
          </Tip>
        )
      })}
      <QueryField editorRef={editorRef} onClose={close} />
      <span role="status" className="text-muted tabular-nums">
        {counts &&
          compileLogFilter(filter).active &&
          t('logFilter.count', { shown: write(counts.shown), total: write(counts.total) })}
      </span>
      <Tip content={t('logFilter.closeTip')}>
        <Button size="xs" className="ml-auto" aria-label={t('logFilter.closeAria')} onClick={close}>
          <X aria-hidden size={ICON_SM} />
        </Button>
      </Tip>
    </div>
  )
}

/**
 * Keeps what is typed apart from the store, which gets it after a pause or at once on Enter, so
 * that a long log isn't searched again for each key. `text` is the typed text, `query` the
 * store's, and `known` the store's value last taken in.
 */
function QueryField({ editorRef, onClose }: { editorRef: EditorRef; onClose(): void }) {
  const t = useT()
  const query = useLogFilterStore(state => state.filter.query ?? '')
  const isAsked = useLogFilterStore(state => state.isAsked)
  const [text, setText] = useState(query)
  // What the store had when it was last looked at, or was given from here.
  const [known, setKnown] = useState(query)
  // The query was changed from elsewhere, for example by a restore. Setting state while rendering
  // makes React render again at once, before an effect could write the old text back; `known` then
  // equals `query`, which ends the repetition.
  if (query !== known) {
    setKnown(query)
    setText(query)
  }
  // Marks the text as known, so that its return from the store isn't taken for a change from
  // outside, which would overwrite letters typed since. An equal query isn't set again: setQuery
  // makes a new filter object, and that alone would cause a new count and a redraw.
  const apply = useCallback(() => {
    setKnown(text)
    const { filter, setQuery } = useLogFilterStore.getState()
    if (text !== (filter.query ?? '')) setQuery(text)
  }, [text])
  // Each change of the text makes a new `apply`, and the cleanup stops the timer of the one
  // before. So only the last text of a quick run of keys is applied.
  useEffect(() => {
    const timer = setTimeout(apply, QUERY_PAUSE_MS)
    return () => clearTimeout(timer)
  }, [apply])

  function onKeyDown(event: KeyboardEvent) {
    const view = editorRef.current?.getView()
    // While an input method composes a character, Enter and Escape belong to it.
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Escape') onClose()
    else if (isModFindKeyDown(event.nativeEvent)) editorRef.current?.openSearch()
    else if (event.key === 'Enter' && view) {
      // The jump must use the text as it stands now, even within the pause. The filter is read
      // from the store afterwards, since the one of this render may lack it.
      apply()
      goToShownLine(view, useLogFilterStore.getState().filter, event.shiftKey ? -1 : 1)
    } else return
    // Reached for handled keys only; the others returned above and go on to the field.
    event.preventDefault()
    event.stopPropagation()
  }
  return (
    <Input
      autoFocus={isAsked}
      variant="subtle"
      inputSize="xs"
      className="w-56 font-code"
      spellCheck={false}
      placeholder={t('logFilter.grepPlaceholder')}
      aria-label={t('logFilter.grepPlaceholder')}
      value={text}
      onChange={event => setText(event.target.value)}
      onKeyDown={onKeyDown}
    />
  )
}

// The log whose filter the store holds: the last one that had the focus.
let owner: string | null = null

// Each log keeps its own filter. Answers whether its bar shows.
export function useLogFilter(itemId: string, isLog: boolean, editorRef: EditorRef): boolean {
  const isFocused = useEditorStore(({ activeTabId }) => activeTabId === itemId)
  const { filter, open } = useLogFilterStore()
  useEffect(() => {
    // Losing the focus does nothing here: the tab that gains it does the handing over. One that is
    // no log passes null, which saves the last log's filter and empties the store.
    if (isFocused) handOver(isLog ? itemId : null)
  }, [itemId, isLog, isFocused])
  // After a change of focus this may first send the filter of the last render. The one that
  // handOver restored follows with the next render, as `filter` is a dependency.
  useEffect(() => {
    const view = editorRef.current?.getView()
    if (isFocused && isLog && view) applyLogFilter(view, filter)
  }, [isLog, isFocused, filter, editorRef])
  return isFocused && isLog && open
}

function handOver(next: string | null): void {
  // The store already holds this log's filter, perhaps newer than the saved one, which a restore
  // would bring back.
  if (next === owner) return
  const store = useLogFilterStore.getState()
  // Must come before `owner` changes: the filter read above belongs to the log that is being left.
  if (owner) saveCodeViewState(owner, { logFilter: store.filter, logFilterOpen: store.open })
  owner = next
  const saved = next ? getCodeViewState(next) : undefined
  if (saved?.logFilter) store.restore(saved.logFilter, saved.logFilterOpen ?? false)
  else store.reset()
}
