/*
 * Loads the whole history of sync conflicts once and lets the user narrow it down. The tab shows
 * one of three outcomes: loading, a reason for the failure, or the list. The list owns the filter;
 * the filter bar only reports the fields that changed, and these are merged into it. Filtering
 * runs here over the loaded entries, without another request, and the result is then capped so
 * that a long history is drawn in portions.
 */
import { GitMerge, Search } from 'lucide-react'
import { useEffect, useId, useMemo, useState } from 'react'
import type { SyncConflictHistoryEntry } from '../../../shared/channels/sync'
import type { MessageKey } from '../../../shared/messages'
import {
  Checkbox,
  ICON_MD,
  ICON_SM,
  Input,
  invoke,
  LIST_RENDER_CAP,
  localizeIpcError,
  Select,
  ShowMoreRow,
  translateCached,
  useListRenderCap,
  useT,
} from '../../ui'
import { EnvStatusLine, Hint, TabHeader } from '../widgets'
import { filterHistory, type HistoryFilter, NO_FILTER, projectsIn, typesIn } from './history-filter'
import { HistoryRow } from './history-row'

/**
 * An empty history is 'known' with no entries, which keeps it apart from a failed load: the one
 * gets a hint, the other an alert.
 */
type History =
  | { kind: 'loading' }
  | { kind: 'unknown'; reason: string }
  | { kind: 'known'; entries: readonly SyncConflictHistoryEntry[] }

// All conflicts that there were, with the texts that lost.
export function SyncConflictHistoryTab() {
  const t = useT()
  const history = useHistory()
  return (
    <>
      <TabHeader
        title={
          <span className="flex items-center gap-2">
            <GitMerge aria-hidden size={ICON_MD} className="text-subtle" />
            {t('syncConflicts.title')}
          </span>
        }
        hint={t('syncConflicts.hint')}
      />
      {history.kind === 'loading' && <Hint>{t('syncConflicts.loading')}</Hint>}
      {history.kind === 'unknown' && (
        <div role="alert">
          <EnvStatusLine tone="error">{history.reason}</EnvStatusLine>
        </div>
      )}
      {history.kind === 'known' && <HistoryList entries={history.entries} />}
    </>
  )
}

/**
 * Asks once per mount. Conflicts that arise while the tab is open appear only after it is opened
 * again.
 */
function useHistory(): History {
  const [history, setHistory] = useState<History>({ kind: 'loading' })
  useEffect(() => {
    invoke('sync:conflicts-history', {}).then(
      entries => setHistory({ kind: 'known', entries }),
      error => {
        // The reason is stored as finished text, so it is translated at the moment of failure and
        // not at each render.
        const reason = localizeIpcError(error, translateCached('syncConflicts.loadFailed'))
        setHistory({ kind: 'unknown', reason })
      },
    )
  }, [])
  return history
}

/**
 * Tells two kinds of empty apart: no entries at all means there never was a conflict, while
 * entries with none listed means that the filter hides them.
 */
function HistoryList({ entries }: { entries: readonly SyncConflictHistoryEntry[] }) {
  const t = useT()
  const [filter, setFilter] = useState(NO_FILTER)
  // Keeps the same array while neither entries nor filter change, so other renders don't filter
  // again.
  const listed = useMemo(() => filterHistory(entries, filter), [entries, filter])
  // The filter goes in as text because each edit makes a new object: the text differs only when a
  // value does.
  const { visible, nextChunk, showMore } = useListRenderCap(
    listed,
    LIST_RENDER_CAP / 2,
    JSON.stringify(filter),
  )
  return (
    <>
      <FilterBar
        entries={entries}
        filter={filter}
        onChange={patch => setFilter({ ...filter, ...patch })}
      />
      {listed.length === 0 && (
        <Hint>
          {t(entries.length === 0 ? 'syncConflicts.emptyNever' : 'syncConflicts.emptyFiltered')}
        </Hint>
      )}
      <ul className="divide-y divide-surface-border">
        {visible.map(entry => (
          <HistoryRow key={entry.versionId} entry={entry} />
        ))}
      </ul>
      {nextChunk > 0 && <ShowMoreRow count={nextChunk} onClick={showMore} />}
    </>
  )
}

/**
 * The undefined in the type makes callers handle a type that is not listed here.
 */
const TYPE_LABELS: Record<string, MessageKey | undefined> = {
  note: 'syncConflicts.typeNote',
  task: 'syncConflicts.typeTask',
  diagram: 'syncConflicts.typeDiagram',
}

interface FilterBarProps {
  entries: readonly SyncConflictHistoryEntry[]
  filter: HistoryFilter
  /**
   * Gets only the changed fields; the list spreads them over the present filter. A patch of {
   * search: 'plan' } leaves project and type as they were.
   */
  onChange(patch: Partial<HistoryFilter>): void
}

function FilterBar({ entries, filter, onChange }: FilterBarProps) {
  const t = useT()
  const unresolvedId = useId()
  // Taken from all entries, not from the filtered ones: otherwise choosing one project would
  // remove the others from the select.
  const projects = useMemo(() => projectsIn(entries), [entries])
  // The type select needs two types to appear, while one project is enough for the project select,
  // since entries may also belong to no project.
  const types = useMemo(() => typesIn(entries), [entries])
  const typeLabel = (type: string) => {
    // A type without a label shows its raw name: 'note' is translated, an unlisted 'sheet' would
    // read 'sheet'.
    const key = TYPE_LABELS[type]
    return key ? t(key) : type
  }
  return (
    <div className="mb-2 flex flex-wrap items-center gap-x-3 gap-y-2">
      <span className="relative min-w-40 flex-1">
        <Search
          aria-hidden
          size={ICON_SM}
          className="pointer-events-none absolute top-1/2 left-2 -translate-y-1/2 text-subtle"
        />
        <Input
          type="search"
          inputSize="sm"
          className="pl-7"
          aria-label={t('syncConflicts.searchPlaceholder')}
          placeholder={t('syncConflicts.searchPlaceholder')}
          value={filter.search}
          onChange={event => onChange({ search: event.target.value })}
        />
      </span>
      {projects.size > 0 && (
        <Select
          inputSize="sm"
          fullWidth={false}
          className="max-w-48"
          ariaLabel={t('syncConflicts.projectAria')}
          value={filter.projectId}
          options={[
            { value: '', label: t('syncConflicts.allProjects') },
            ...[...projects].map(([value, label]) => ({ value, label })),
          ]}
          onChange={projectId => onChange({ projectId })}
        />
      )}
      {types.length > 1 && (
        <Select
          inputSize="sm"
          fullWidth={false}
          ariaLabel={t('syncConflicts.typeAria')}
          value={filter.itemType}
          options={[
            { value: '', label: t('syncConflicts.allTypes') },
            ...types.map(value => ({ value, label: typeLabel(value) })),
          ]}
          onChange={itemType => onChange({ itemType })}
        />
      )}
      <label htmlFor={unresolvedId} className="flex items-center gap-2 text-chrome-xs">
        <Checkbox
          id={unresolvedId}
          checked={filter.unresolvedOnly}
          onChange={event => onChange({ unresolvedOnly: event.target.checked })}
        />
        {t('syncConflicts.unresolvedOnly')}
      </label>
    </div>
  )
}
