/*
 * Compares two versions field by field into a list of changes, and turns each change into a
 * translated phrase. A summary of two versions does both steps at once. The feed over a whole
 * history sorts it, compares each version with its next older one and hands out the bare changes,
 * so that whoever shows them can format them later. Nothing is kept between calls, and the order
 * of the list is the order of telling.
 */
import type { HistoryVersion } from '../../shared/channels/history'
import { sortByNewest } from '../../shared/items/version-order'
import type { ItemVersion, ItemVersionSnapshot } from '../../shared/records'
import type { Locale } from '../../shared/settings/record'
import { dateTag, type MessageKey, type Translate } from '../../shared/translate'

// What changed between two versions of an item beside the words of its text, and how that is
// told.

type Comparable = Pick<ItemVersion, 'title' | 'status' | 'snapshot'> &
  (Pick<ItemVersion, 'body'> | Pick<HistoryVersion, 'text_key'>)

/**
 * Fields told with both their old and their new value. Each needs its text in `VALUE_TEXTS`.
 */
type ValueKey =
  'status' | 'priority' | 'due_date' | 'due_end_date' | 'scheduled_at' | 'scheduled_end_at'

/**
 * `key` decides which other fields there are. Lists and the checklist carry only their new state,
 * and the last group says no more than that something changed.
 */
export type PropertyChange =
  | { key: ValueKey; from: string | null; to: string | null }
  | { key: 'all_day'; to: boolean }
  | { key: 'tags' | 'labels'; to: string[] }
  | { key: 'checklist'; done: number; total: number }
  | { key: 'title' | 'body' | 'project' | 'created' }

// In the order in which they are told.
function diffVersionProperties(older: Comparable, newer: Comparable): PropertyChange[] {
  // A version without a snapshot is compared as one with no properties set.
  const [from, to] = [older.snapshot ?? {}, newer.snapshot ?? {}]
  const value = (key: ValueKey & keyof ItemVersionSnapshot) => valueChange(key, from[key], to[key])
  // The type asks for an entry for every snapshot field, so a new one doesn't compile until it is
  // decided how it is told. The order written here is the order of the phrases, as `Object.values`
  // keeps it.
  const ofSnapshot: Record<keyof ItemVersionSnapshot, PropertyChange | false> = {
    priority: value('priority'),
    due_date: value('due_date'),
    due_end_date: value('due_end_date'),
    scheduled_at: value('scheduled_at'),
    scheduled_end_at: value('scheduled_end_at'),
    all_day: isOther(from.all_day, to.all_day) && { key: 'all_day', to: to.all_day ?? false },
    tags: isOther(from.tags ?? [], to.tags ?? []) && { key: 'tags', to: to.tags ?? [] },
    labels: isOther(labelNames(from), labelNames(to)) && { key: 'labels', to: labelNames(to) },
    checklist: isOther(checklistOf(from), checklistOf(to)) && {
      key: 'checklist',
      ...progressOf(to),
    },
    project_id: isOther(from.project_id, to.project_id) && { key: 'project' },
    // These fields say how the text is drawn.
    body_format: false,
    language: false,
    lang_pinned: false,
  }
  // Title, text and status stand outside the snapshot and are told first. Whatever is unchanged is
  // `false` here and drops out below.
  const changes: (PropertyChange | false)[] = [
    older.title !== newer.title && { key: 'title' },
    textOf(older) !== textOf(newer) && { key: 'body' },
    valueChange('status', older.status, newer.status),
    ...Object.values(ofSnapshot),
  ]
  return changes.filter(change => change !== false)
}

/**
 * The defaults turn a missing field into null, so a field absent in one version and null in the
 * other is no change.
 */
function valueChange(
  key: ValueKey,
  from: string | null = null,
  to: string | null = null,
): PropertyChange | false {
  return from !== to && { key, from, to }
}

// Lists tell equal texts by their key.
function textOf(version: Comparable): string {
  // Both versions must be of the same sort: a key from a list says nothing when held against a
  // full text.
  return ('text_key' in version ? version.text_key : version.body) ?? ''
}

/**
 * Compares by content, with undefined equal to null. Order counts: [а, б] and [б, а] differ. A
 * missing `all_day` and false differ too, so setting a time is told.
 */
function isOther(from: unknown, to: unknown): boolean {
  return from !== to && JSON.stringify(from ?? null) !== JSON.stringify(to ?? null)
}

/**
 * Colours are left out, so a label painted anew is no change.
 */
function labelNames({ labels = [] }: ItemVersionSnapshot): string[] {
  return labels.map(({ name }) => name)
}

/**
 * Picks the three fields that count, in a fixed order, so nothing else stored with a task makes a
 * difference.
 */
function checklistOf({ checklist = [] }: ItemVersionSnapshot) {
  return checklist.map(({ id, text, done }) => [id, text, done])
}

/**
 * Two tasks with one done give `done` 1 and `total` 2, told as 1/2.
 */
function progressOf({ checklist = [] }: ItemVersionSnapshot) {
  return { done: checklist.filter(({ done }) => done).length, total: checklist.length }
}

export interface ChangeFormat {
  t: Translate
  locale: Locale
  statusLabel(id: string): string
  priorityLabel(id: string): string
}

const DASH = '—'

export function formatPropertyChange(change: PropertyChange, format: ChangeFormat): string {
  const { t, locale, statusLabel, priorityLabel } = format
  switch (change.key) {
    case 'all_day':
      return t(change.to ? 'versionChange.allDayOn' : 'versionChange.allDayOff')
    case 'tags':
    case 'labels':
      // An emptied list joins to an empty string and is told as a dash.
      return t(`versionChange.${change.key}`, { list: change.to.join(', ') || DASH })
    case 'checklist': {
      const { done, total } = change
      return t('versionChange.checklist', { progress: total === 0 ? DASH : `${done}/${total}` })
    }
    case 'title':
    case 'body':
    case 'created':
      return t(`versionChange.${change.key}`)
    case 'project':
      return t('versionChange.projectChanged')
    // Only the `ValueKey` changes are left here, which is what lets `VALUE_TEXTS` be read by
    // `key`. A new kind of change needs its own case above.
    default: {
      const { key, from, to } = change
      const written = (value: string | null) => {
        if (!value) return DASH
        if (key === 'status') return statusLabel(value)
        return key === 'priority' ? priorityLabel(value) : formatDate(value, locale)
      }
      return t(VALUE_TEXTS[key], { from: written(from), to: written(to) })
    }
  }
}

const VALUE_TEXTS: Record<ValueKey, MessageKey> = {
  status: 'versionChange.status',
  priority: 'versionChange.priority',
  due_date: 'versionChange.dueDate',
  due_end_date: 'versionChange.dueEndDate',
  scheduled_at: 'versionChange.scheduledAt',
  scheduled_end_at: 'versionChange.scheduledEndAt',
}

function formatDate(value: string, locale: Locale): string {
  // Matches a plain day only. A value with a time leaves all three parts undefined and goes on to
  // the last return.
  const [, year, month, day] = /^(\d{4})-(\d\d)-(\d\d)$/.exec(value) ?? []
  // Put together from the figures, without a Date: 2024-03-05 becomes 05.03.2024 in any time zone.
  if (year && locale === 'ru') return `${day}.${month}.${year}`
  const time = new Date(value)
  // What can't be read as a date is shown as it is stored.
  if (Number.isNaN(time.getTime())) return value
  // In figures alone nobody could tell in English which is the month.
  if (year)
    return time.toLocaleDateString(dateTag(locale), { dateStyle: 'medium', timeZone: 'UTC' })
  // A moment is told in the computer's own time zone. A plain day above is read as midnight UTC
  // and so must be written in UTC, or it would be a day early west of Greenwich.
  return time.toLocaleString(dateTag(locale), {
    day: '2-digit',
    month: locale === 'en' ? 'short' : '2-digit',
    hour: '2-digit',
    minute: '2-digit',
    hourCycle: 'h23',
  })
}

export function summarizeVersionChanges(
  older: Comparable | null,
  newer: Comparable,
  format: ChangeFormat,
): string[] {
  // Null means that there is nothing before this version, which is not the same as no changes.
  if (!older) return [format.t('versionChange.initialVersion')]
  const changes = diffVersionProperties(older, newer)
  if (changes.length === 0) return [format.t('versionChange.noChanges')]
  return changes.map(change => formatPropertyChange(change, format))
}

export interface PropertyFeedEntry {
  versionId: string
  created_at: string
  changes: PropertyChange[]
}

// What happened to an item beside its text: a line for each version that has more to tell.
export function buildPropertyFeed(
  versions: readonly (Comparable & Pick<ItemVersion, 'id' | 'created_at'>)[],
): PropertyFeedEntry[] {
  // Newest first, so the next older version is always at `place + 1`.
  const sorted = sortByNewest(versions)
  // Most versions changed nothing but the text, and there can be thousands.
  const properties = sorted.map(({ status, snapshot }) => JSON.stringify([status, snapshot]))
  // Equal strings mean that status and snapshot are equal, so the full comparison is skipped.
  // Title and text needn't be in the string, as they are filtered out anyway.
  return sorted.flatMap((version, place) => {
    // Undefined for the oldest version, which is told as the beginning.
    const older = sorted[place + 1]
    if (older && properties[place] === properties[place + 1]) return []
    const changes: PropertyChange[] = older
      ? diffVersionProperties(older, version).filter(({ key }) => key !== 'title' && key !== 'body')
      : [{ key: 'created' }]
    const { id: versionId, created_at } = version
    // Strings can differ where no change is told, as when only a label's colour did. Such a
    // version gets no line.
    return changes.length > 0 ? [{ versionId, created_at, changes }] : []
  })
}
