import { useT } from '../../ui'
import { BackupRestoreZone } from '../backups/backup-restore-zone'
import { BackupSettings } from '../backups/backup-settings'
import type { TabProps } from '../tabs'
import { TabHeader } from '../widgets'

const HOME = '~/Zelkora'

// What the user does with the store as a whole.
export function DataTab({ settings, change }: TabProps) {
  const t = useT()
  return (
    <>
      <TabHeader
        title={t('settings.dataTitle')}
        hint={`${t('settings.dataHint')} ${t('settings.dataStoredIn', { path: HOME })}`}
      />
      <BackupSettings settings={settings} change={change} />
      <BackupRestoreZone />
    </>
  )
}
