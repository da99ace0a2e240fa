/*
 * Renders the backup section: a switch for automatic backups, two number fields, the folder row
 * and the actions row. The values shown come from the settings passed in, with no local copy. An
 * edit goes out through change as a patch of the backup part, and shows once it comes back in
 * those settings.
 */
import {
  type BackupSettings as BackupRecord,
  DEFAULT_BACKUP_SETTINGS,
  MAX_BACKUP_SETTINGS,
} from '../../../shared/settings/record'
import { useT } from '../../ui'
import { NumberField } from '../number-field'
import type { TabProps } from '../tabs'
import { Field, SettingsSection, SettingsSwitchRow } from '../widgets'
import { BackupActionsRow } from './backup-actions-row'
import { BackupDirRow } from './backup-dir-row'

// When backups are made, how many stay, and where they go.
export function BackupSettings({
  settings: { backup },
  change,
}: Pick<TabProps, 'settings' | 'change'>) {
  const t = useT()
  // Merges the patch into the backup part as it stands when the updater runs, not as this render
  // saw it, so edits in quick succession don't undo one another. A patch of keepCount alone keeps
  // the interval, the folder and the switch.
  const changeBackup = (patch: Partial<BackupRecord>) =>
    change(now => ({ backup: { ...now.backup, ...patch } }))
  // Interval and count stay editable while the switch is off. The folder is trimmed for display
  // alone: what the row hands back is passed on as it comes.
  return (
    <SettingsSection title={t('settings.backupTitle')}>
      <div className="flex flex-col gap-3.5">
        <SettingsSwitchRow
          label={t('captureBackup.enableAutoBackup')}
          hint={t('captureBackup.enableAutoBackupHint')}
          checked={backup.enabled}
          onCheckedChange={enabled => changeBackup({ enabled })}
        />
        <div className="flex flex-wrap gap-x-8 gap-y-3">
          <Field label={t('captureBackup.intervalHours')}>
            <NumberField
              ariaLabel={t('captureBackup.intervalHours')}
              min={1}
              max={MAX_BACKUP_SETTINGS.intervalHours}
              emptyValue={DEFAULT_BACKUP_SETTINGS.intervalHours}
              className="w-20"
              value={backup.intervalHours}
              onChange={intervalHours => changeBackup({ intervalHours })}
            />
          </Field>
          <Field label={t('captureBackup.keepCount')}>
            <NumberField
              ariaLabel={t('captureBackup.keepCount')}
              min={1}
              max={MAX_BACKUP_SETTINGS.keepCount}
              emptyValue={DEFAULT_BACKUP_SETTINGS.keepCount}
              className="w-20"
              value={backup.keepCount}
              onChange={keepCount => changeBackup({ keepCount })}
            />
          </Field>
        </div>
        <BackupDirRow dir={backup.dir?.trim()} onChange={dir => changeBackup({ dir })} />
        <BackupActionsRow />
      </div>
    </SettingsSection>
  )
}
