/*
 * Lays out the data tab from top to bottom, from the backup settings to the clearing of the store.
 * It keeps no state of its own: the sections that edit settings get settings and change, the
 * import gets leave, and the others get no props. The header names the data folder, read from the
 * build info store.
 */
import { useBuildInfoStore } from '../../shell'
import { useT } from '../../ui'
import { BackupRestoreZone } from '../backups/backup-restore-zone'
import { BackupSettings } from '../backups/backup-settings'
import type { TabProps } from '../tabs'
import { TabHeader } from '../widgets'
import { ClearZone } from './clear-zone'
import { DemoSection } from './demo-section'
import { ExportSection } from './export-section'
import { FilesSection } from './files-section'
import { ImportSection } from './import-section'

// What the user does with the store as a whole.
export function DataTab({ settings, change, leave }: TabProps) {
  const t = useT()
  const path = useBuildInfoStore(state => state.dataFolder)
  return (
    <>
      <TabHeader
        title={t('settings.dataTitle')}
        hint={`${t('settings.dataHint')} ${t('settings.dataStoredIn', { path })}`}
      />
      <BackupSettings settings={settings} change={change} />
      <ExportSection />
      <ImportSection leave={leave} />
      <FilesSection settings={settings} change={change} />
      <DemoSection />
      <BackupRestoreZone />
      <ClearZone />
    </>
  )
}
