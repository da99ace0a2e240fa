/*
 * Gathers what the backend tells of sync in one hook and offers the requests to it as methods.
 * State arrives in three ways: reads when the tab opens or the wizard closes, statuses pushed by
 * the backend, and replies to the methods. The requests run through perform, which counts those
 * under way and turns a failure into a toast.
 */
import { useEffect, useState } from 'react'
import type { SyncBackupState, SyncRosterDevice, SyncStatus } from '../../../shared/channels/sync'
import type { MessageKey } from '../../../shared/messages'
import { asOwner, useAppStore } from '../../shell'
import { useSyncConflictStore } from '../../sync'
import { invoke, localizeIpcError, on, translateCached, useToastStore } from '../../ui'

const toast = useToastStore.getState().push

// What the backend reports of sync, and what it can be asked for. It lives as long as the tab.
export function useFleet() {
  const [status, setStatus] = useState<SyncStatus | null>(null)
  const [devices, setDevices] = useState<readonly SyncRosterDevice[]>([])
  const [backup, setBackup] = useState<SyncBackupState | null>(null)
  // A count and not a flag: with two requests at once it goes 1, 2, 1, 0, so the buttons stay
  // disabled until the last one ends.
  const [running, setRunning] = useState(0)
  // Words that open the fleet's key. They are nowhere else, and never come again.
  const [phrase, setPhrase] = useState<string | null>(null)
  // A device was revoked that could have used it: until there are new words, nothing may bring the
  // key back.
  const [lostBackup, setLostBackup] = useState<'cloud key' | 'phrase' | null>(null)

  const isWizardOpen = useAppStore(state => state.syncWizardRole !== null)
  useEffect(() => {
    // Nothing is read while the wizard is open; closing it runs the effect again and fetches fresh
    // values.
    if (isWizardOpen) return
    invoke('sync:status').then(setStatus, () => setStatus(null))
    invoke('sync:roster-devices').then(setDevices, () => setDevices([]))
  }, [isWizardOpen])
  // The list of devices lies in the storage: where that couldn't be reached, it is asked again
  // afterwards.
  const isInTrouble = Boolean(status?.lastError)
  useEffect(() => {
    // Depends on whether there is an error, not on its text, so one error following another causes
    // no new read, while its end does. Meanwhile the last known backup state stays.
    if (isWizardOpen || isInTrouble) return
    invoke('sync:backup-state').then(setBackup, () => setBackup(null))
  }, [isWizardOpen, isInTrouble])
  useEffect(() => {
    void useSyncConflictStore.getState().load()
    return on('sync:status', pushed => {
      setStatus(pushed)
      // A failed read here keeps the old list, unlike the first read, which empties it.
      invoke('sync:roster-devices').then(setDevices, () => {})
    })
  }, [])

  // Whether all went well.
  async function perform(failure: MessageKey, work: () => Promise<void>): Promise<boolean> {
    setRunning(count => count + 1)
    try {
      await work()
      return true
    } catch (error) {
      // Errors end here, so callers can drop the promise. True means that the work did not throw;
      // a reply carrying lastError still counts as done.
      toast(localizeIpcError(error, translateCached(failure)), 'error')
      return false
    } finally {
      setRunning(count => count - 1)
    }
  }

  const runNow = () =>
    perform('syncSettings.errorToast', async () => setStatus(await invoke('sync:run')))

  const setEnabled = (enabled: boolean) =>
    perform('syncSettings.toastToggleFailed', async () => {
      if (!status) return
      const { backendType, folderPath } = status
      const answer = await invoke('sync:configure', { enabled, backendType, folderPath })
      setStatus(answer)
      // The reply decides, not the wish: the backend can answer normally and yet have stayed as it
      // was.
      if (answer.enabled !== enabled) {
        toast(answer.lastError || translateCached('syncSettings.toastToggleFailed'), 'error')
      } else {
        toast(translateCached(enabled ? 'syncSettings.toastEnabled' : 'syncSettings.toastDisabled'))
      }
    })

  const renewAccess = (access: { login: string; secret: string }) =>
    perform('syncSettings.accessFailed', async () => {
      setStatus(await asOwner(() => invoke('sync:renew-access', access)))
      toast(translateCached('syncSettings.accessToast'))
    })

  const uploadAgain = () =>
    perform('syncSettings.errorToast', async () => {
      // The first reply is stored before the run starts, so it remains if the run fails; if this
      // request fails, no run is asked for.
      setStatus(await asOwner(() => invoke('sync:upload-again')))
      setStatus(await invoke('sync:run'))
    })

  const countState = (of: 'own' | 'others') =>
    perform('syncSettings.errorToast', async () => {
      setStatus(await invoke('sync:count-state', { of }))
      setStatus(await invoke('sync:run'))
    })

  const setCloudKey = (enabled: boolean) =>
    perform('syncSettings.cloudKeyFailed', async () => {
      setBackup(await asOwner(() => invoke('sync:set-cloud-key', { enabled })))
      toast(
        translateCached(enabled ? 'syncSettings.cloudKeyOnToast' : 'syncSettings.cloudKeyOffToast'),
      )
    })

  const createPhrase = () =>
    perform('syncSettings.phraseCreateFailed', async () => {
      // The words are stored before the next read, so they are on screen even if that read fails.
      setPhrase((await asOwner(() => invoke('sync:create-backup-phrase'))).phrase)
      setBackup(await invoke('sync:backup-state'))
    })

  const deletePhrase = () =>
    perform('syncSettings.phraseDeleteFailed', async () => {
      setBackup(await invoke('sync:delete-backup-phrase'))
      // Reached after the backend has deleted the phrase; a failure leaves the words where they
      // are.
      setPhrase(null)
      toast(translateCached('syncSettings.phraseDeletedToast'))
    })

  async function changeDevice(answer: Promise<SyncStatus>, done: MessageKey) {
    const changed = await answer
    setStatus(changed)
    if (changed.lastError) toast(changed.lastError, 'error')
    else toast(translateCached(done))
    // The change is already made, so an unreadable list becomes empty instead of turning the
    // action into a failure.
    setDevices(await invoke('sync:roster-devices').catch(() => []))
  }

  const revoke = (node: string) =>
    perform('syncSettings.deviceRevokeFailed', async () => {
      await changeDevice(invoke('sync:revoke-device', { node }), 'syncSettings.deviceRevokedToast')
      // backup still holds the value from the render before the revocation, even after setBackup,
      // which makes the comparison possible. With wrapPhrase true before and false now, "phrase"
      // is noted, also when the cloud key went too; a lost cloud key alone gives "cloud key". If
      // the state can't be read, nothing is concluded.
      const left = await invoke('sync:backup-state').catch(() => null)
      if (!left?.supported) return
      setBackup(left)
      if (left.wrapPhrase) return
      if (backup?.wrapPhrase) setLostBackup('phrase')
      else if (backup?.cloudKey && !left.cloudKey) setLostBackup('cloud key')
    })

  const bringBack = (node: string) =>
    perform('syncSettings.deviceReturnFailed', () =>
      changeDevice(
        asOwner(() => invoke('sync:unrevoke-device', { node })),
        'syncSettings.deviceReturnedToast',
      ),
    )

  return {
    status,
    devices,
    backup,
    isBusy: running > 0,
    phrase,
    forgetPhrase() {
      setPhrase(null)
      setLostBackup(null)
    },
    lostBackup,
    runNow,
    setEnabled,
    renewAccess,
    uploadAgain,
    countState,
    setCloudKey,
    createPhrase,
    deletePhrase,
    revoke,
    bringBack,
  }
}

/**
 * Derived from the hook, so a method added there reaches the components without a second
 * declaration.
 */
export type FleetActions = ReturnType<typeof useFleet>
