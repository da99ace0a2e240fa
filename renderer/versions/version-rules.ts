import { resolveHeadVersion, sortByNewest } from '../../shared/items/version-order'
import type { ItemVersion } from '../../shared/records'
import type { Locale } from '../../shared/settings/record'
import { localeTag, type Translate } from '../../shared/translate'

// What every list of versions has in common: which one is shown, which ones are listed, and
// what they are called.

export interface CheckoutState {
  // The newest text of the item.
  headVersion: ItemVersion | null
  // The version whose text the item shows now.
  activeVersion: ItemVersion | null
  isViewingOlderVersion: boolean
  // Where the way back leads.
  returnTarget: ItemVersion | null
}

export function resolveCheckoutState(input: {
  versions: readonly ItemVersion[]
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
  versions: readonly ItemVersion[],
  options: { activeVersionId: string | null; showAllAutosaves: boolean },
): ItemVersion[] {
  const sorted = sortByNewest(versions)
  if (options.showAllAutosaves) return sorted
  const { activeVersion } = resolveCheckoutState({ versions, ...options })
  return sorted.filter(
    (version, place) => place === 0 || version.kind === 'named' || version === activeVersion,
  )
}

export function versionRowTitle(
  { id, kind, label }: ItemVersion,
  { headVersionId }: { headVersionId: string | null },
  t: Translate,
): string {
  if (kind === 'auto' && id === headVersionId) return t('versionCheckout.latestEdits')
  return (kind === 'named' && label) || t('versionCheckout.autosave')
}

// In local time; what isn't a time stays as it is.
export function formatVersionWhen(time: string, locale: Locale): string {
  const date = new Date(time)
  if (Number.isNaN(date.getTime())) return time
  return date.toLocaleString(localeTag(locale), {
    day: '2-digit',
    month: 'short',
    hour: '2-digit',
    minute: '2-digit',
    hourCycle: 'h23',
  })
}

export function versionCheckoutLabel(
  { kind, label }: ItemVersion,
  { role }: { role: 'active' | 'head' | 'named' },
  t: Translate,
): string {
  if (role === 'active') return t('versionCheckout.current')
  if (role === 'head' && kind === 'auto') return t('versionCheckout.latestEdits')
  return label || t('versionCheckout.autosave')
}

export function versionDisplayTitle(
  version: ItemVersion,
  t: Translate,
  { role }: { role?: 'active' | 'head' | 'named' } = {},
): string {
  if (role) return versionCheckoutLabel(version, { role }, t)
  return (version.kind === 'named' && version.label) || t('versionCheckout.autosave')
}
