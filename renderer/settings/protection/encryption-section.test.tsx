// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import type { AppSettings } from '../../../shared/settings/record'
import { connectPage } from '../../shell/testing'
import { TooltipProvider } from '../../ui'
import { EncryptionSection } from './encryption-section'

// React expects this flag wherever `act` is used, and warns about updates without it.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

it('claims that only the password opens the notes once the storage for sync has no key', async () => {
  // One fixed answer for each channel. The backup state starts with `cloudKey: true`, so the claim
  // must be absent; the answer to `sync:set-cloud-key` says false, after which it must appear.
  const answers: Record<string, unknown> = {
    'storage:status': { protection: 'protected', isRecoverySaved: true },
    'sync:status': { configured: true },
    'sync:backup-state': { supported: true, cloudKey: true },
    'sync:set-cloud-key': { supported: true, cloudKey: false },
  }
  connectPage(channel => answers[channel])
  const element = document.body.appendChild(document.createElement('div'))
  const root = createRoot(element)
  // All that it reads of them.
  const settings = { storage: { autoLockMinutes: 15 } } as AppSettings
  await act(async () =>
    root.render(
      <TooltipProvider>
        <EncryptionSection settings={settings} change={() => {}} leave={async () => true} />
      </TooltipProvider>,
    ),
  )
  const claim = 'Без пароля данные не прочитать'
  expect(element.textContent).not.toContain(claim)
  // Found by a part of its text. Were the button missing, the optional click would do nothing and
  // the last expectation would fail.
  const remove = [...element.querySelectorAll('button')].find(({ textContent }) =>
    textContent?.includes('Удалить ключ'),
  )
  await act(async () => remove?.click())
  expect(element.textContent).toContain(claim)
  await act(async () => root.unmount())
})
