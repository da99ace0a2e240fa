/*
 * Offers to clear the whole store, behind a dialog with a confirm word. The button just opens the
 * dialog; confirming closes it and starts clearAllData, whose progress comes back through
 * isClearing in the shared store. So the button is still blocked when the tab was left and opened
 * again meanwhile.
 */
import { useState } from 'react'
import { useSyncStatus } from '../../sync'
import { Button, ConfirmDialog, Tip, useT } from '../../ui'
import { BUTTON_CLASS } from '../backups/backup-texts'
import { DangerZone } from '../widgets'
import { clearAllData, useStoreWork } from './store-work'

export function ClearZone() {
  const t = useT()
  const isClearing = useStoreWork(state => state.isClearing)
  // An unknown sync status counts as not syncing, so it doesn't block the button.
  const isSyncing = useSyncStatus()?.enabled ?? false
  const [isAsking, setAsking] = useState(false)
  return (
    <DangerZone
      title={t('settings.dangerZone')}
      hint={t('settings.dangerZoneHint')}
      className="mt-5"
    >
      <Tip wrapDisabled content={isSyncing && t('settings.syncEnabledTip')}>
        <Button
          variant="destructiveOutline"
          size="sm"
          className={BUTTON_CLASS}
          disabled={isClearing || isSyncing}
          onClick={() => setAsking(true)}
        >
          {t(isClearing ? 'settings.clearing' : 'settings.clearDb')}
        </Button>
      </Tip>
      <ConfirmDialog
        open={isAsking}
        title={t('settings.clearAllTitle')}
        message={t('settings.clearAllMessage')}
        confirmLabel={t('settings.clearAllConfirm')}
        confirmWord={t('settings.clearConfirmWord')}
        destructive
        onConfirm={() => {
          setAsking(false)
          void clearAllData()
        }}
        onCancel={() => setAsking(false)}
      />
    </DangerZone>
  )
}
