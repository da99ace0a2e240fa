/*
 * Finds out whether the sync key lies open in the cloud, offers to remove it, and draws the
 * warning for it. The hook holds the state and the warning takes the hook's whole result as its
 * props, so the two are used as a pair.
 */
import { useEffect, useState } from 'react'
import { Button, invoke, localizeIpcError, useT, useToastStore } from '../ui'

// Whoever reads the storage for sync needs no password while the fleet's key lies there.
export function useSyncKey() {
  const t = useT()
  // Null: not known, as long as nobody reaches the storage.
  const [isOpen, setOpen] = useState<boolean | null>(null)
  const [isBusy, setBusy] = useState(false)
  useEffect(() => {
    // A failed request leaves the state null, and the warning stays hidden.
    isKeyOpen().then(setOpen, () => {})
  }, [])

  async function remove() {
    const toast = useToastStore.getState().push
    setBusy(true)
    try {
      // The new state is read from the answer, not assumed. On failure the old one stays, so the
      // warning remains and its button can be pressed again.
      setOpen((await invoke('sync:set-cloud-key', { enabled: false })).cloudKey)
      toast(t('syncSettings.cloudKeyOffToast'))
    } catch (error) {
      toast(localizeIpcError(error, t('syncSettings.cloudKeyFailed')), 'error')
    } finally {
      setBusy(false)
    }
  }
  return { isOpen, isBusy, remove }
}

async function isKeyOpen(): Promise<boolean | null> {
  // Without sync the answer is false and the second request is spared. With it, null means that
  // the key isn't supported here.
  if (!(await invoke('sync:status')).configured) return false
  const { supported, cloudKey } = await invoke('sync:backup-state')
  return supported ? cloudKey : null
}

export function SyncKeyWarning({ isOpen, isBusy, remove }: ReturnType<typeof useSyncKey>) {
  const t = useT()
  if (!isOpen) return null
  return (
    <div className="rounded-lg border border-warning/30 bg-warning-tint p-3 text-pretty text-chrome-xs">
      <p>{t('protectStorage.syncKey')}</p>
      <p className="mt-1.5 text-muted">{t('syncSettings.cloudKeyOffWarning')}</p>
      <Button
        variant="outline"
        size="sm"
        className="mt-2.5 px-3 text-chrome-sm"
        disabled={isBusy}
        onClick={() => void remove()}
      >
        {t('syncSettings.cloudKeyOffConfirm')}
      </Button>
    </div>
  )
}
