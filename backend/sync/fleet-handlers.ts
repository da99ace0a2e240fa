import type { StorageChoice, SyncStatus, syncChannels } from '../../shared/channels/sync'
import { type MessageKey, t } from '../../shared/translate'
import type { Basis, HandlersOf } from '../basis'
import { UserError } from '../errors'
import { randomId } from '../ids'
import type { Keyring } from '../keys/keyring'
import { countState } from './count-state'
import { beginAgain, manifestStop } from './cycle'
import type { Exchange } from './fleet'
import { foundFleet } from './joining/enter'
import { joinByOpenKey, joinByPhrase, storeOpenKey } from './joining/invitations'
import {
  applyApproval,
  askToJoin,
  codeToCompare,
  hasJoined,
  withdrawRequest,
} from './joining/newcomer'
import { foundStorageAgain, readManifest } from './log/manifest'
import { endRestored } from './restored'
import { fleetIdOf } from './roster/knowledge'
import { hasInvitation } from './roster/members'
import { isShutOut } from './roster/shut-out'
import { chosenStorage, isSamePlace } from './service/chosen-storage'
import type { Sync } from './service/sync'
import { refusalKeys } from './service/words'
import { isHome, isMember } from './storages/home-storage'
import { openNetwork } from './storages/open-storage'
import { refusesToReplace } from './storages/probe-storage'

type Needs = Basis & { keyring: Keyring; sync: Sync }

// How this device comes into a fleet, as its first member or as a new one.
export const fleetHandlers: Pick<
  HandlersOf<typeof syncChannels, Needs>,
  | 'sync:configure'
  | 'sync:founder'
  | 'sync:upload-again'
  | 'sync:count-state'
  | 'sync:join-open'
  | 'sync:join-phrase'
  | 'sync:enroll-start'
  | 'sync:enroll-sas'
  | 'sync:enroll-apply'
  | 'sync:enroll-cancel'
> = {
  'sync:configure': async ({ enabled, ...choice }, context) => {
    const { keyring, sync } = context
    const present = chosenStorage(context)?.choice
    // Without a descriptor a network storage is the one set up before.
    const isMeant = (present: StorageChoice) =>
      isSamePlace(present, choice) ||
      (present.backendType === choice.backendType &&
        choice.backendType !== 'folder' &&
        !choice.descriptor)
    const isPresent = present !== undefined && isMeant(present)
    if (!enabled) {
      // Perhaps the beginning of a join. Until that is done, the present fleet stays.
      sync.candidate = isPresent && !choice.descriptor ? present : choice
      if (isPresent) await sync.change(async () => sync.switch(false))
      return sync.success
    }
    if (!present) throw new UserError('syncTrouble.notSetUp')
    const isKnown = !choice.descriptor || JSON.stringify(choice) === JSON.stringify(present)
    if (!isPresent || !isKnown) keyring.requireOwner()
    await sync.change(async () => {
      if (isPresent && isKnown) return sync.switch(true)
      // The same data under another path, or another way in.
      if (!(await isHome(context, sync.reach(choice).storage)))
        throw new UserError('syncTrouble.otherData')
      sync.choose(choice, await isDurable(choice), true)
    })
    return sync.success
  },

  'sync:founder': ({ cloudKey, ...choice }, context) =>
    enter(context, choice, async exchange => {
      const { storage, store } = exchange
      const manifest = await readManifest(storage)
      const present = chosenStorage(context)?.choice
      // Its storage was emptied or damaged, or the last try was cut off: the fleet lives on.
      const isEmptied =
        (manifest.kind === 'missing' || manifest.kind === 'broken') &&
        present !== undefined &&
        isSamePlace(present, choice)
      const isAgain = (isEmptied && isMember(context)) || (await isHome(context, storage))
      if (isAgain) {
        await foundStorageAgain(storage, fleetIdOf(store))
        beginAgain(store)
      } else if (!(await foundFleet(exchange))) {
        return 'syncTrouble.occupied'
      } else endRestored(store)
      if (cloudKey) await storeOpenKey(exchange)
      return null
    }),

  'sync:upload-again': async (_payload, context) => {
    const { keyring, store, sync } = context
    const present = chosenStorage(context)?.choice
    if (!present) throw new UserError('syncTrouble.notSetUp')
    if (isShutOut(store)) throw new UserError('syncTrouble.revoked')
    keyring.requireOwner()
    await sync.change(async () => {
      const exchange = sync.reach(present)
      const fleetId = fleetIdOf(store)
      await foundStorageAgain(exchange.storage, fleetId)
      const stop = await manifestStop(exchange.storage, fleetId)
      if (stop) throw new UserError(refusalKeys[stop])
      beginAgain(store)
      // The storage was a backup, and is one again.
      if (hasInvitation(store, 'open')) await storeOpenKey(exchange)
    })
    return sync.success
  },

  'sync:count-state': async ({ of }, { now, store, sync }) => {
    await sync.change(() => countState({ store, now: () => now().getTime(), randomId }, of))
    return sync.status()
  },

  'sync:join-open': (choice, context) =>
    enter(context, choice, async exchange => {
      if (await isHome(context, exchange.storage)) return comeBack(context)
      const reason = await joinByOpenKey(exchange)
      return reason && refusalKeys[reason]
    }),

  'sync:join-phrase': ({ phrase, ...choice }, context) =>
    enter(context, choice, async exchange => {
      const reason = await joinByPhrase(exchange, phrase)
      // The page has a text of its own for words that don't fit.
      return reason === 'wrong key' ? 'no text' : reason && refusalKeys[reason]
    }),

  'sync:enroll-start': async (_payload, context) => {
    const { keyring, sync } = context
    if (!sync.candidate) throw new UserError('syncTrouble.notSetUp')
    keyring.requireOwner()
    const reason = await askToJoin(sync.reach(sync.candidate))
    if (reason) throw new UserError(refusalKeys[reason])
  },

  'sync:enroll-sas': async (_payload, { sync }) =>
    sync.candidate ? codeToCompare(sync.reach(sync.candidate)) : '',

  'sync:enroll-apply': async (_payload, { store, sync }) => {
    const choice = sync.candidate
    // Let in before, it says so again. A storage that was named since then is for another request.
    if (!choice || hasJoined(store)) return { applied: hasJoined(store) }
    return sync.change(async () => {
      const answer = await applyApproval(sync.reach(choice))
      if (answer.applied) sync.choose(choice, await isDurable(choice), false)
      return answer
    })
  },

  'sync:enroll-cancel': async (_payload, { sync }) => {
    const choice = sync.candidate
    sync.candidate = null
    if (choice) await withdrawRequest(sync.reach(choice))
  },
}

// `work` answers why this device isn't in the fleet of the storage, or null.
async function enter(
  { keyring, settings, sync }: Needs,
  choice: StorageChoice,
  work: (exchange: Exchange) => Promise<MessageKey | 'no text' | null>,
): Promise<SyncStatus> {
  keyring.requireOwner()
  const reason = await sync.change(async () => {
    const reason = await work(sync.reach(choice))
    if (reason === null) sync.choose(choice, await isDurable(choice), true)
    return reason
  })
  if (reason === null) return sync.success
  const lastError = reason === 'no text' ? null : t(settings.onDevice().uiLocale, reason)
  return { ...sync.status(), enabled: false, lastError }
}

// P4. What this device had written there is gone: it goes up again.
function comeBack({ store }: Basis): null {
  beginAgain(store)
  return null
}

// In a folder nothing tells what others are just writing.
async function isDurable({ descriptor }: StorageChoice): Promise<boolean> {
  if (!descriptor) return false
  const storage = openNetwork(descriptor)
  return refusesToReplace(storage)
    .catch(() => false)
    .finally(storage.close)
}
