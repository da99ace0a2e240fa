/*
 * Names the keys for quick capture inside the window and, once 'capture:command' has answered with
 * a command, offers it for copying. The command starts empty and is asked for once per mount, so
 * the system-wide part appears only after the answer.
 */
import { useEffect, useState } from 'react'
import { hotkeyLabel } from '../../shell'
import { invoke, useT } from '../../ui'
import { CopyButton } from '../help/copy-button'
import { Hint, SettingsSection } from '../widgets'

// Only the desktop itself can listen for a key everywhere. This is what it has to run then.
export function CaptureCommand() {
  const t = useT()
  const [command, setCommand] = useState('')
  useEffect(() => {
    // A failed request leaves the command empty: the hint about the whole system, the code and its
    // copy button then stay out of the page.
    invoke('capture:command').then(setCommand, () => {})
  }, [])
  return (
    <SettingsSection title={t('captureBackup.quickCaptureSection')}>
      <Hint>
        {t('captureBackup.inWindow', { keys: hotkeyLabel('hotkeys.global.quickCapture') })}
      </Hint>
      {command && (
        <>
          <Hint className="mt-2">{t('captureBackup.systemWide')}</Hint>
          <div className="mt-2 flex flex-wrap items-start gap-x-3 gap-y-2">
            <code className="min-w-[min(100%,15rem)] flex-1 select-text rounded-md bg-sunken px-2.5 py-1.5 font-mono text-chrome-xs wrap-anywhere">
              {command}
            </code>
            <CopyButton text={command} label="captureBackup.copyCommand" />
          </div>
        </>
      )}
    </SettingsSection>
  )
}
