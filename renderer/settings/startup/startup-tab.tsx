/*
 * Lays out the capture command, two switches for what the system keeps, and a closing hint. Both
 * switches are the same component, told apart by their channels, the stored setting they start
 * from and their texts. Either renders nothing while its state is null or unavailable; with both
 * gone the wrapper is empty and hides, margins included. Only autostart has a text for the blocked
 * state: without one, a switch shows no warning for it.
 */
import { useT } from '../../ui'
import type { TabProps } from '../tabs'
import { Hint, TabHeader } from '../widgets'
import { CaptureCommand } from './capture-command'
import { SystemEntry } from './system-entry'

// What the program can't do here has no switch.
export function StartupTab({ settings }: TabProps) {
  const t = useT()
  return (
    <>
      <TabHeader title={t('captureBackup.title')} hint={t('captureBackup.hint')} />
      <CaptureCommand />
      <div className="mt-5 mb-3.5 flex flex-col gap-3.5 empty:hidden">
        <SystemEntry
          channels={{ read: 'autostart:os-status', write: 'autostart:set' }}
          initialIntent={settings.autostart}
          texts={{
            label: 'captureBackup.autostart',
            hint: 'captureBackup.autostartHint',
            failed: 'captureBackup.autostartFailed',
            drifted: 'captureBackup.autostartDrifted',
            blocked: 'captureBackup.autostartBlocked',
            again: 'captureBackup.autostartEnableAgain',
          }}
        />
        <SystemEntry
          channels={{ read: 'osOpenWith:status', write: 'osOpenWith:set' }}
          initialIntent={settings.osOpenWith}
          texts={{
            label: 'captureBackup.openWith',
            hint: 'captureBackup.openWithHint',
            failed: 'captureBackup.openWithFailed',
            drifted: 'captureBackup.openWithDrifted',
            again: 'captureBackup.openWithRegisterAgain',
          }}
        />
      </div>
      <Hint>{t('captureBackup.noTray')}</Hint>
    </>
  )
}
