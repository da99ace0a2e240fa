/*
 * Shows the setting for the file size, in megabytes, from which the user is asked. The number
 * comes from the settings and goes back through change, with nothing kept here. The hint names the
 * copy ceiling, which is a shared limit in bytes and is formatted for reading, so the text follows
 * that limit.
 */
import { LARGE_FILE_COPY_CEILING_BYTES } from '../../../shared/limits'
import { formatFileSize } from '../../items'
import { useT } from '../../ui'
import { NumberField } from '../number-field'
import type { TabProps } from '../tabs'
import { SettingsRow, SettingsSection } from '../widgets'

export function FilesSection({ settings, change }: Pick<TabProps, 'settings' | 'change'>) {
  const t = useT()
  return (
    <SettingsSection title={t('settings.files')}>
      <SettingsRow
        label={t('settings.filesAskFrom')}
        hint={t('settings.filesDesc', { size: formatFileSize(LARGE_FILE_COPY_CEILING_BYTES) })}
      >
        <NumberField
          ariaLabel={t('settings.filesThresholdAria')}
          min={1}
          max={4096}
          emptyValue={1}
          className="w-20"
          value={settings.files.largeFilePromptMb}
          onChange={largeFilePromptMb => change({ files: { largeFilePromptMb } })}
        />
        <span className="-ml-2 text-chrome-sm text-muted">{t('settings.megabytes')}</span>
      </SettingsRow>
    </SettingsSection>
  )
}
