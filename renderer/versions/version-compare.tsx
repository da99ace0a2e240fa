/*
 * Lets the user pick what a version is compared with, another version or the item as it stands,
 * and shows the two with the older one first. The choice lives here, while the layout belongs to
 * the parent. Each choice loads both full texts, since the history's entries are only a list, and
 * the result is either the ordered pair, a message, or undefined while loading. Diagrams get no
 * choice of layout and are always shown inline.
 */
import { useEffect, useMemo, useState } from 'react'
import type { HistoryBundle, HistoryVersion } from '../../shared/channels/history'
import type { ItemSummary, ItemVersion } from '../../shared/records'
import {
  invoke,
  LIST_RENDER_CAP,
  localizeIpcError,
  SegmentedControl,
  Select,
  translateCached,
  useLocaleTag,
  useT,
} from '../ui'
import type { ComparedVersions } from './compare-worker'
import type { DiffLayout } from './diff-text'
import { itemOnScreen, liveItemAsVersion } from './item-on-screen'
import { useChangeFormat } from './use-change-format'
import { VersionDiff } from './version-diff'
import { formatVersionWhen, versionTitles } from './version-rules'

interface VersionCompareProps {
  item: ItemSummary
  history: HistoryBundle
  version: HistoryVersion
  layout: DiffLayout
  onLayoutChange(layout: DiffLayout): void
}

// In the list of what can be compared: the item as it stands.
const CURRENT = ''

// A version beside another one.
export function VersionCompare(props: VersionCompareProps) {
  const { item, history, version, layout, onLayoutChange } = props
  const t = useT()
  const locale = useLocaleTag()
  const format = useChangeFormat()
  // Starts with the present state, the one choice that is always in the list.
  const [targetId, setTargetId] = useState(CURRENT)
  const compared = useComparedVersions(history, version, targetId)
  const options = useMemo(() => {
    // Named versions are offered however old they are, others only from the newer half of the cap.
    // Were the cap 100, unnamed ones would come from the first 50 places and the rest would be
    // left to named ones, until the slice below cuts at 100.
    const isOffered = ({ id, kind }: HistoryVersion, place: number) =>
      id !== version.id && (kind === 'named' || place < LIST_RENDER_CAP / 2)
    // Gets the whole history, not just the versions offered.
    const titleOf = versionTitles(history.versions, t)
    const others = history.versions.filter(isOffered).slice(0, LIST_RENDER_CAP)
    return [
      { value: CURRENT, label: t('history.currentState') },
      ...others.map(other => ({
        value: other.id,
        label: `${titleOf(other)} · ${formatVersionWhen(other.created_at, locale)}`,
      })),
    ]
  }, [history, version, t, locale])

  return (
    <>
      <div className="flex shrink-0 flex-wrap items-center gap-x-3 gap-y-2 border-surface-border border-b px-4 py-3 text-chrome-sm">
        <span className="text-muted">{t('history.compareWith')}</span>
        <Select
          inputSize="sm"
          fullWidth={false}
          className="max-w-60"
          ariaLabel={t('history.compareWithVersionAria')}
          value={targetId}
          options={options}
          onChange={setTargetId}
        />
        {item.type !== 'diagram' && (
          <SegmentedControl
            ariaLabel={t('history.layoutAria')}
            items={[
              { id: 'inline', label: t('history.layoutInline') },
              { id: 'split', label: t('history.layoutSplit') },
            ]}
            value={layout}
            onChange={onLayoutChange}
          />
        )}
      </div>
      <div className="min-h-0 flex-1">
        {typeof compared === 'object' ? (
          <VersionDiff
            {...compared}
            format={format}
            layout={item.type === 'diagram' ? 'inline' : layout}
          />
        ) : (
          <p className="px-4 py-3 text-chrome-sm text-subtle">{compared ?? t('history.loading')}</p>
        )}
      </div>
    </>
  )
}

// With their texts; a text when they can't be read.
function useComparedVersions(
  history: HistoryBundle,
  { id, item_id }: HistoryVersion,
  targetId: string,
): ComparedVersions | string | undefined {
  // The target is kept with its result, so that the result of a former choice can be told from
  // that of the present one.
  const [found, setFound] = useState<{ targetId: string; compared: ComparedVersions | string }>()
  useEffect(() => {
    // Each run of the effect has its own flag. An answer that comes after another choice, or after
    // the page is gone, is dropped instead of replacing a newer one.
    let isCurrent = true
    const show = (compared: ComparedVersions | string) => {
      if (isCurrent) setFound({ targetId, compared })
    }
    // Both are needed, so one failure is enough to show the message instead of the comparison.
    Promise.all([
      invoke('versions:get', { id }),
      targetId === CURRENT
        ? currentState(item_id, history)
        : invoke('versions:get', { id: targetId }),
    ]).then(
      ([version, target]) => show(inOrder(version, target)),
      error => show(localizeIpcError(error, translateCached('history.loadFailed'))),
    )
    return () => {
      isCurrent = false
    }
  }, [history, id, item_id, targetId])
  // Right after a new choice `found` still belongs to the old one. Undefined then shows the
  // loading text, not a comparison with the wrong version.
  return found?.targetId === targetId ? found.compared : undefined
}

/**
 * ISO times sort correctly as strings. When they are equal, `version` counts as the older: that
 * happens when the active version is compared with the present state, which borrows its time and
 * is rightly the newer.
 */
function inOrder(version: ItemVersion, target: ItemVersion): ComparedVersions {
  return version.created_at <= target.created_at
    ? { older: version, newer: target }
    : { older: target, newer: version }
}

// The present state takes the place in time of the active version.
async function currentState(
  itemId: string,
  { versions, activeVersionId }: HistoryBundle,
): Promise<ItemVersion> {
  const item = await itemOnScreen(itemId)
  const active = versions.find(({ id }) => id === activeVersionId)
  // If the active version isn't in the list, the present state gets the time of now and so comes
  // after the stored versions.
  return liveItemAsVersion(item, active?.created_at ?? new Date().toISOString())
}
