// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { connectPage } from '../shell/testing'
import { useItemLockStore } from '../workspace'
import { UnlockItemModal } from './unlock-item-modal'

// React's act expects this flag in a test environment and warns without it.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

it.each([
  ['protected', true],
  // The lock came from another device.
  ['unprotected', false],
])('of a store that is %s, asks for the password: %s', async (protection, isAsked) => {
  // The status request is the one call that gets an answer with content.
  connectPage(channel => (channel === 'storage:status' ? { protection } : undefined))
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  // The async act lets the status promise settle, so the dialog has already chosen its branch when
  // it is looked at.
  await act(async () => {
    useItemLockStore.getState().requestUnlock({ id: 'n_1', title: 'Дневник', mode: 'open' })
    root.render(<UnlockItemModal />)
  })
  expect(document.querySelector('input[type=password]') !== null).toBe(isAsked)
  expect(document.body.textContent?.includes('Сначала защитите хранилище паролем')).toBe(!isAsked)
  // Without this the next case would find this dialog's field in the same document.
  await act(async () => root.unmount())
})
