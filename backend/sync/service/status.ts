/*
 * Puts together what the pages are told about sync, from the rows in the store, the settings of
 * this device and the running engine, if there is one. Without a chosen storage or an own node it
 * falls back to fixed values. Otherwise the engine's trouble and remedy come first, and states
 * found in the store and settings may replace them. The count of what is left to send comes from
 * the store and is lowered by what the engine has sent ahead.
 */
import type { SyncStatus } from '../../../shared/channels/sync'
import { t } from '../../../shared/translate'
import { rejectionText } from '../../rejection-text'
import type { Settings } from '../../settings/settings'
import type { Store } from '../../store/store'
import { countPicturesToSend } from '../blobs/named'
import type { Exchange } from '../fleet'
import { countUnwritten } from '../log/unwritten'
import { firstNotice, silentDevices } from '../notices'
import { countingIn } from '../restored'
import { chosenStorage } from './chosen-storage'
import type { Engine } from './engine'
import { refusalKeys } from './words'

export const neverSetUp: SyncStatus = {
  enabled: false,
  configured: false,
  backendType: 'folder',
  folderPath: '',
  node: '',
  lastError: null,
  outboxCount: 0,
  lastPushAt: null,
  lastPullAt: null,
  lastCycleAt: null,
  watchDegraded: false,
  silentPeers: [],
  conditionalWrites: false,
}

/**
 * Later spreads win over earlier ones: a question about what counts replaces a shut password, and
 * both replace the engine's trouble. `Sync` starts no engine in either state, so without these two
 * nothing would be said. A spread `false` adds nothing.
 */
export function readStatus(
  basis: Pick<Exchange, 'store' | 'now'>,
  settings: Settings,
  engine: Engine | null,
): SyncStatus {
  const { store } = basis
  const { sync, uiLocale } = settings.onDevice()
  const chosen = chosenStorage({ settings, store })
  const self = store.get<{ node: string }>('SELECT node FROM sync_self')
  if (!chosen || !self) return { ...neverSetUp, node: self?.node ?? '' }
  const { access, choice, conditionalWrites, pulledAt, pushedAt } = chosen
  return {
    enabled: sync.enabled,
    configured: true,
    backendType: choice.backendType,
    folderPath: choice.folderPath,
    node: self.node,
    lastError: engine && troubleOf(basis, engine, uiLocale),
    ...remedyOf(engine),
    // The desktop may open its keyring later, but nobody tells.
    ...(sync.enabled &&
      access === 'shut' &&
      settings.keySeal.hasLooked && {
        lastError: t(uiLocale, 'syncTrouble.sealed'),
        remedy: 'sign in',
      }),
    ...(sync.enabled &&
      countingIn(store) === 'asked' && {
        lastError: t(uiLocale, 'syncTrouble.restored'),
        remedy: 'say what counts',
      }),
    outboxCount: leftToSend(countOutbox(store), engine?.sentAhead ?? 0),
    lastPushAt: pushedAt,
    lastPullAt: pulledAt,
    lastCycleAt: engine?.cycleAt?.toISOString() ?? null,
    watchDegraded: engine?.isWatchDegraded ?? false,
    silentPeers: silentDevices(basis),
    conditionalWrites,
  }
}

/**
 * The first that applies is told: a stop, then a failure, then too many requests, then a notice.
 * An error without a text of its own yields an empty one, hence `||` and the general message.
 */
function troubleOf(
  { store, now }: Pick<Exchange, 'store' | 'now'>,
  { failure, hasTooManyRequests, stop }: Engine,
  locale: Parameters<typeof t>[0],
): string | null {
  if (stop) return t(locale, refusalKeys[stop])
  if (failure) return rejectionText(failure, locale) || t(locale, 'syncTrouble.failed')
  if (hasTooManyRequests) return t(locale, 'syncTrouble.tooManyRequests')
  const notice = firstNotice(store, now())
  return notice && t(locale, notice.key, notice.params)
}

// Nobody sees the last of them before the head is there.
function leftToSend(count: number, sentAhead: number): number {
  // With 5 left and 3 sent ahead it says 2, with 5 and 5 still 1, and with none left 0.
  return Math.min(count, Math.max(1, count - sentAhead))
}

function remedyOf(engine: Engine | null): Pick<SyncStatus, 'remedy'> {
  if (engine?.stop) {
    const isEmptied = engine.stop === 'no storage' || engine.stop === 'emptied'
    return isEmptied ? { remedy: 'upload again' } : {}
  }
  return engine?.isAccessRefused ? { remedy: 'sign in' } : {}
}

function countOutbox(store: Store): number {
  // A changed record that has a mark already counts once: two marked records and three changes,
  // two of one unmarked record and one of a marked one, make 3.
  const row = store.get<{ count: number }>(
    `SELECT (SELECT count(*) FROM sync_records WHERE mark IS NOT NULL) +
       (SELECT count(DISTINCT record) FROM sync_changes WHERE NOT EXISTS
         (SELECT 1 FROM sync_records WHERE id = record AND mark IS NOT NULL)) AS count`,
  )
  return (row?.count ?? 0) - countUnwritten(store) + countPicturesToSend(store)
}
