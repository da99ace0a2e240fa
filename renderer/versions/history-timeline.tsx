/*
 * Draws the history as one list, newest first, in which cards of versions and lines of property
 * changes are mixed. The entries are worked out from the loaded history and the choice to show all
 * saves, then drawn by a virtual list that builds only the rows near the view. What a card says
 * has changed comes from a comparison with an older version that is put together for this purpose.
 * Nothing is stored or altered here: each button hands its version to a callback of the parent.
 */
import { Check, Copy, Eye, Tag, Trash2 } from 'lucide-react'
import { useMemo } from 'react'
import { Virtuoso } from 'react-virtuoso'
import type { HistoryBundle, HistoryVersion } from '../../shared/channels/history'
import { sortByNewest } from '../../shared/items/version-order'
import type { VersionPreview } from '../../shared/items/version-preview'
import { Button, cn, ICON_SM, TipButton, useT } from '../ui'
import { ROOM_AT_ENDS } from './room-at-ends'
import { useChangeFormat } from './use-change-format'
import {
  buildPropertyFeed,
  type ChangeFormat,
  formatPropertyChange,
  type PropertyFeedEntry,
  summarizeVersionChanges,
} from './version-changes'
import { filterVisibleVersions, formatVersionWhen, versionTitles } from './version-rules'

interface CardActions {
  // A version is on its way into the page.
  isCheckingOut: boolean
  /**
   * Gets the id alone, as the parent looks up the version in its own history.
   */
  onCompare(versionId: string): void
  onCheckout(version: HistoryVersion): void
  onCopy(version: HistoryVersion): void
  onName(version: HistoryVersion): void
  onDelete(version: HistoryVersion): void
}

interface HistoryTimelineProps extends CardActions {
  itemId: string
  history: HistoryBundle
  showAll: boolean
}

/**
 * Both kinds carry created_at at the top, so that one sort can put them in order together.
 */
type Entry =
  | { kind: 'card'; created_at: string; version: HistoryVersion; older: HistoryVersion | null }
  | { kind: 'feed'; created_at: string; feed: PropertyFeedEntry }

// Cards of the versions that matter, and a line for each other change of the item.
export function HistoryTimeline({ itemId, history, showAll, ...actions }: HistoryTimelineProps) {
  const t = useT()
  const format = useChangeFormat()
  const entries = useMemo(() => entriesOf(history, showAll), [history, showAll])
  const { activeVersionId, versions } = history
  const titleOf = useMemo(() => versionTitles(versions, t), [versions, t])

  // Stands after the hooks, which React needs to be called in the same order at each render. It
  // asks for versions at all, not for visible ones.
  if (versions.length === 0) {
    return (
      <p className="px-4 py-3 text-chrome-sm text-subtle">
        {t(showAll ? 'history.emptyAll' : 'history.emptyNamed')}
      </p>
    )
  }
  // Gives -1 if the active version has no card. The list then starts at place 0, the top.
  const activePlace = entries.findIndex(
    entry => entry.kind === 'card' && entry.version.id === activeVersionId,
  )
  // The first place is read only when the list mounts, so a new active version needs the new key
  // to be scrolled to. The price is that the old scroll position is lost.
  return (
    <Virtuoso
      // Another version became the active one, and is to be seen.
      key={activeVersionId}
      tabIndex={-1}
      className="min-h-0 flex-1"
      components={ROOM_AT_ENDS}
      initialTopMostItemIndex={{ index: Math.max(activePlace, 0), align: 'center' }}
      totalCount={entries.length}
      itemContent={place => {
        const entry = entries[place]
        if (!entry) return null
        if (entry.kind === 'feed') return <FeedLine entry={entry.feed} format={format} />
        return (
          <div className="px-2 pb-1">
            <VersionCard
              version={entry.version}
              title={titleOf(entry.version)}
              summary={summarizeVersionChanges(entry.older, entry.version, format)}
              isActive={entry.version.id === activeVersionId}
              locale={format.locale}
              {...actions}
            />
          </div>
        )
      }}
    />
  )
}

/**
 * Take saves 4, 3, 2 and 1, of which 4 and 1 are shown. Card 4 compares its properties with save
 * 3, but its title and text with save 1, the next card. Saves 3 and 2 get no card, so their
 * property changes stand as lines between the two, while their text changes count towards card 4.
 * Card 1 has nothing older and compares with null.
 */
function entriesOf({ versions, activeVersionId }: HistoryBundle, showAll: boolean): Entry[] {
  const sorted = sortByNewest(versions)
  // Built from all versions, hidden ones too: each id leads to the save right before it, and the
  // oldest to null.
  const olderThan = new Map(sorted.map(({ id }, place) => [id, sorted[place + 1] ?? null]))
  const options = { activeVersionId, showAllAutosaves: showAll }
  // Has to come newest first, since the next place in it is taken for the next older card. The
  // last card has no such neighbour and takes the title and text of the oldest save instead.
  const shown = filterVisibleVersions(versions, options)
  const cards = shown.map((version, place): Entry => {
    const { created_at } = version
    const older = olderThan.get(version.id)
    // Of what lies between two cards a line tells the properties, but nothing else the text. Right
    // before a version got its name, that was saved by itself.
    const { title, text_key } = shown[place + 1] ?? sorted.at(-1) ?? version
    return {
      kind: 'card',
      created_at,
      version,
      older: older ? { ...older, title, text_key } : null,
    }
  })
  // All of these are cards. The test of the kind is there for the type, which allows lines as
  // well.
  const shownIds = new Set(cards.map(card => card.kind === 'card' && card.version.id))
  // A version with a card drops out, because the card's summary already compares its properties
  // with the save right before. Otherwise the same change would be told twice.
  const feed = buildPropertyFeed(versions)
    .filter(({ versionId }) => !shownIds.has(versionId))
    .map((entry): Entry => ({ kind: 'feed', created_at: entry.created_at, feed: entry }))
  return sortByNewest([...cards, ...feed])
}

function FeedLine({ entry, format }: { entry: PropertyFeedEntry; format: ChangeFormat }) {
  const { t, locale } = format
  // The device is named only with the creation of the item. A line of other changes has just its
  // time and their phrases.
  const isCreation = entry.changes.some(({ key }) => key === 'created')
  const parts = [
    formatVersionWhen(entry.created_at, locale),
    ...entry.changes.map(change => formatPropertyChange(change, format)),
    ...(isCreation ? [t('history.thisDevice')] : []),
  ]
  return <p className="px-5 py-1 text-chrome-xs text-subtle">{parts.join(' · ')}</p>
}

interface VersionCardProps extends CardActions {
  version: HistoryVersion
  title: string
  summary: readonly string[]
  isActive: boolean
  locale: ChangeFormat['locale']
}

/**
 * With six phrases a card shows the first four and an ellipsis, with exactly four no ellipsis.
 */
const MAX_PHRASES = 4

function VersionCard(props: VersionCardProps) {
  // The buttons depend on the version: the active one can't be checked out again, and a restore
  // point can't be named. Comparing, copying and deleting are offered for each.
  const { version, title, summary, isActive, locale, isCheckingOut } = props
  const t = useT()
  return (
    <article
      aria-label={title}
      aria-current={isActive || undefined}
      className={cn(
        'relative rounded-md px-3 py-2 text-chrome-sm',
        version.kind === 'named' && 'ring-1 ring-surface-border ring-inset',
        isActive && 'bg-selected',
      )}
    >
      {isActive && <span aria-hidden className="absolute inset-y-2 left-0 w-0.5 bg-accent" />}
      <div className="flex items-start gap-2">
        <div className="min-w-0 flex-1">
          <p className="flex items-center gap-1.5">
            {version.kind === 'named' && (
              <Tag aria-hidden size={ICON_SM} className="shrink-0 text-subtle" />
            )}
            <span className={cn('truncate', isActive && 'font-current')}>{title}</span>
            {isActive && (
              <span className="shrink-0 text-accent text-compact">
                {t('versionCheckout.current')}
              </span>
            )}
          </p>
          <p className="text-chrome-xs text-subtle">
            {formatVersionWhen(version.created_at, locale)} · {t('history.thisDevice')}
          </p>
        </div>
        <div className="-mt-0.5 -mr-1 flex shrink-0">
          <TipButton
            label={t('history.compareTooltip')}
            onClick={() => props.onCompare(version.id)}
          >
            <Eye aria-hidden size={ICON_SM} />
          </TipButton>
          {!isActive && (
            <TipButton
              label={t('history.checkoutTooltip')}
              disabled={isCheckingOut}
              onClick={() => props.onCheckout(version)}
            >
              <Check aria-hidden size={ICON_SM} />
            </TipButton>
          )}
          <TipButton
            label={t('history.restoreAsCopyTooltip')}
            onClick={() => props.onCopy(version)}
          >
            <Copy aria-hidden size={ICON_SM} />
          </TipButton>
          <TipButton
            label={t('history.deleteVersionTooltip')}
            onClick={() => props.onDelete(version)}
          >
            <Trash2 aria-hidden size={ICON_SM} />
          </TipButton>
        </div>
      </div>
      <p className="mt-0.5 text-chrome-xs text-muted wrap-anywhere">
        {summary.slice(0, MAX_PHRASES).join(' · ')}
        {summary.length > MAX_PHRASES && '…'}
      </p>
      <Preview preview={version.preview} />
      {version.kind !== 'restore_point' && (
        <Button
          variant="text"
          className="mt-1 font-text text-chrome-xs text-subtle hover:text-fg"
          onClick={() => props.onName(version)}
        >
          {t(version.kind === 'named' ? 'history.rename' : 'history.name')}
        </Button>
      )}
    </article>
  )
}

function Preview({ preview }: { preview: VersionPreview | null }) {
  // Code keeps its line breaks, a sketch has a fixed phrase in place of its content, and other
  // text is cut after two lines. Without a preview the card ends up shorter, with no gap.
  const t = useT()
  if (!preview) return null
  if (preview.kind === 'code') {
    return (
      <pre className="mt-1 overflow-hidden rounded-sm bg-sunken px-2 py-1 font-code text-chrome-xs text-muted">
        {preview.lines.join('\n')}
      </pre>
    )
  }
  return (
    <p className="mt-1 line-clamp-2 text-chrome-xs text-muted wrap-anywhere">
      {preview.kind === 'sketch' ? t('history.sketchPreview') : preview.text}
    </p>
  )
}
