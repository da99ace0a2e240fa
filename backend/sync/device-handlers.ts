/*
 * Answers the pages' calls about who belongs to the fleet and which keys can let a device in.
 * Handlers that act for the fleet get their exchange through `memberOver`, which throws without a
 * chosen storage or once this device is shut out; the backup state needs only `exchangeOf`.
 * Approving, revoking and returning a device ask for a run with `runSoon` and don't wait for it,
 * while changes to the backup keys wait for `spread` before they answer.
 */
import type { SyncBackupState, syncChannels } from '../../shared/channels/sync'
import type { Basis, HandlersOf } from '../basis'
import { UserError } from '../errors'
import type { Keyring } from '../keys/keyring'
import type { Exchange } from './fleet'
import { approveRequest, openRequests, rejectRequest } from './joining/doorkeeper'
import { makeKeyPhrase, removeKey, storeOpenKey } from './joining/invitations'
import { keyBackups, removeDeadKeys } from './joining/key-files'
import { devicesInUse, devicesOf, returnDevice, revokeDevice } from './roster/members'
import { isShutOut } from './roster/shut-out'
import { chosenStorage } from './service/chosen-storage'
import type { Sync } from './service/sync'
import { StorageFailure } from './storages/failure'

type Needs = Basis & { keyring: Keyring; sync: Sync }

// The devices of the fleet, those that want to join it, and what else lets one in.
export const deviceHandlers: Pick<
  HandlersOf<typeof syncChannels, Needs>,
  | 'sync:enroll-list'
  | 'sync:enroll-approve'
  | 'sync:enroll-reject'
  | 'sync:roster-devices'
  | 'sync:revoke-device'
  | 'sync:unrevoke-device'
  | 'sync:backup-state'
  | 'sync:set-cloud-key'
  | 'sync:create-backup-phrase'
  | 'sync:delete-backup-phrase'
> = {
  'sync:enroll-list': (_payload, { now, store, sync }) => {
    const { configured, enabled } = sync.status()
    return enabled && configured && !store.isLocked
      ? openRequests({ store, now: () => now().getTime() })
      : []
  },

  'sync:enroll-approve': async ({ id }, context) => {
    context.keyring.requireOwner()
    // False covers a request that was closed, withdrawn, approved before or seen an hour ago or
    // more, and one whose answer no longer fits the fleet's key.
    if (!(await approveRequest(memberOver(context), id))) {
      throw new UserError('syncTrouble.requestGone')
    }
    context.sync.runSoon()
    return context.sync.success
  },

  'sync:enroll-reject': ({ id }, context) => rejectRequest(memberOver(context), id),

  // Pages ask again after each cycle, as long as the list is shown.
  'sync:roster-devices': (_payload, { store, sync }) => {
    if (!sync.status().configured) return []
    sync.expectRequests()
    return devicesInUse({ store }).map(({ node, isRevoked }) => ({ node, revoked: isRevoked }))
  },

  'sync:revoke-device': async ({ node }, context) => {
    const exchange = memberOver(context)
    // Counts on `devicesOf` naming this device first. With an empty list `own` is undefined and
    // `others` is empty, so any node ends as unknown.
    const [own, ...others] = devicesOf(exchange)
    if (own?.node === node) throw new UserError('syncTrouble.ownDevice')
    if (others.every(other => other.node !== node)) throw new UserError('syncTrouble.unknownDevice')
    await revokeDevice(exchange, node)
    await removeDeadKeys(exchange)
    context.sync.runSoon()
    return context.sync.success
  },

  'sync:unrevoke-device': async ({ node }, context) => {
    context.keyring.requireOwner()
    const exchange = memberOver(context)
    // Looks through the whole list, this device included, unlike revoking.
    if (devicesOf(exchange).every(other => other.node !== node)) {
      throw new UserError('syncTrouble.unknownDevice')
    }
    await returnDevice(exchange, node)
    context.sync.runSoon()
    return context.sync.success
  },

  'sync:backup-state': async (_payload, context) => {
    // `exchangeOf` would throw here; a page that only asks for the state gets an answer instead.
    if (!chosenStorage(context)) return unsupported
    try {
      // Without `await` a rejection would pass by the `catch` below.
      return await backupState(context)
    } catch (error) {
      if (error instanceof StorageFailure) return unsupported
      throw error
    }
  },

  'sync:set-cloud-key': async ({ enabled }, context) => {
    // Only switching on asks for the owner; switching off goes straight to `memberOver`.
    if (enabled) context.keyring.requireOwner()
    const exchange = memberOver(context)
    if (enabled) await storeOpenKey(exchange)
    else await removeKey(exchange, 'open')
    await context.sync.spread()
    // The answer is read anew through `keyBackups`, not derived from `enabled`.
    return backupState(context)
  },

  'sync:create-backup-phrase': async (_payload, context) => {
    context.keyring.requireOwner()
    const { uiLocale } = context.settings.onDevice()
    const phrase = await makeKeyPhrase(memberOver(context), uiLocale)
    await context.sync.spread()
    return { phrase }
  },

  'sync:delete-backup-phrase': async (_payload, context) => {
    await removeKey(memberOver(context), 'phrase')
    await context.sync.spread()
    return backupState(context)
  },
}

/**
 * Handlers read this only when they are called, after the module has loaded, so it can stand below
 * them.
 */
const unsupported: SyncBackupState = { supported: false, cloudKey: false, wrapPhrase: false }

async function backupState(context: Needs): Promise<SyncBackupState> {
  return { supported: true, ...(await keyBackups(exchangeOf(context))) }
}

function exchangeOf(context: Needs): Exchange {
  const { sync } = context
  const chosen = chosenStorage(context)
  if (!chosen) throw new UserError('syncTrouble.notSetUp')
  return sync.reach(chosen.choice)
}

// For whoever speaks for the fleet.
function memberOver(context: Needs): Exchange {
  // The storage comes first: a device that has none and is shut out hears `notSetUp`, not
  // `revoked`.
  const exchange = exchangeOf(context)
  if (isShutOut(context.store)) throw new UserError('syncTrouble.revoked')
  return exchange
}
