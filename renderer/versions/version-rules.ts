import type { HistoryVersion } from '../../shared/channels/history'
import { resolveHeadVersion, sortByNewest } from '../../shared/items/version-order'
import type { Locale } from '../../shared/settings/record'
import { dateTag, type Translate } from '../../shared/translate'

// What every list of versions has in common: which one is shown, which ones are listed, and
// what they are called.

export interface CheckoutState {
  // The newest text of the item.
  headVersion: HistoryVersion | null
  // The version whose text the item shows now.
  activeVersion: HistoryVersion | null
  isViewingOlderVersion: boolean
  // Where the way back leads.
  returnTarget: HistoryVersion | null
}

export function resolveCheckoutState(input: {
  versions: readonly HistoryVersion[]
  activeVersionId: string | null
}): CheckoutState {
  const headVersion = resolveHeadVersion(input.versions)
  const activeVersion = input.versions.find(({ id }) => id === input.activeVersionId) ?? null
  const isViewingOlderVersion =
    headVersion !== null && activeVersion !== null && headVersion.id !== activeVersion.id
  return {
    headVersion,
    activeVersion,
    isViewingOlderVersion,
    returnTarget: isViewingOlderVersion ? headVersion : null,
  }
}

// Newest first. Most saves are nothing to come back to: without the user's wish only the
// named versions are listed, the newest one and the one that is shown.
export function filterVisibleVersions(
  versions: readonly HistoryVersion[],
  options: { activeVersionId: string | null; showAllAutosaves: boolean },
): HistoryVersion[] {
  const sorted = sortByNewest(versions)
  if (options.showAllAutosaves) return sorted
  const { activeVersion } = resolveCheckoutState({ versions, ...options })
  return sorted.filter(
    (version, place) => place === 0 || version.kind === 'named' || version === activeVersion,
  )
}

// What each of an item's versions is called, wherever it is named.
export function versionTitles(
  versions: readonly HistoryVersion[],
  t: Translate,
): (version: HistoryVersion) => string {
  const latestId = resolveHeadVersion(versions)?.id
  return ({ id, kind, label }) => {
    if (kind === 'named' && label) return label
    const isLatest = kind === 'auto' && id === latestId
    return t(isLatest ? 'versionCheckout.latestEdits' : 'versionCheckout.autosave')
  }
}

// In local time; what isn't a time stays as it is.
export function formatVersionWhen(time: string, locale: Locale): string {
  const date = new Date(time)
  if (Number.isNaN(date.getTime())) return time
  formats[locale] ??= whenFormat(locale)
  return formats[locale].format(date.getTime() - date.getTimezoneOffset() * 60_000)
}

// Lists are long, and making one takes longer than using it. A kept one would stay in the time zone
// that it was made in: it is given the local time.
const formats: Partial<Record<Locale, Intl.DateTimeFormat>> = {}

function whenFormat(locale: Locale): Intl.DateTimeFormat {
  return new Intl.DateTimeFormat(dateTag(locale), {
    day: '2-digit',
    month: 'short',
    hour: '2-digit',
    minute: '2-digit',
    hourCycle: 'h23',
    timeZone: 'UTC',
  })
}
