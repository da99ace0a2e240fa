/*
 * Lists what can be imported and starts the import, provided that the shell has the importNotes
 * command; otherwise nothing is drawn.
 */
import { commandOf } from '../../shell'
import { Button, useT } from '../../ui'
import { BUTTON_CLASS } from '../backups/backup-texts'
import type { TabProps } from '../tabs'
import { Hint, SettingsSection } from '../widgets'

export function ImportSection({ leave }: Pick<TabProps, 'leave'>) {
  const t = useT()
  const importNotes = commandOf('importNotes')
  if (!importNotes) return null
  return (
    <SettingsSection title={t('settings.importTitle')}>
      <Hint>{t('settings.importHint')}</Hint>
      <ul className="my-2 list-disc pl-4 text-chrome-xs text-muted">
        <li>{t('settings.importMdFolder')}</li>
        <li>{t('settings.importEvernote')}</li>
        <li>{t('settings.importNotion')}</li>
      </ul>
      <Button
        variant="primary"
        size="sm"
        className={BUTTON_CLASS}
        onClick={async () => {
          // The settings have to be left before the import starts. When leave says no, the user
          // stays here and nothing is launched.
          if (await leave()) importNotes()
        }}
      >
        {t('settings.importLaunch')}
      </Button>
    </SettingsSection>
  )
}
