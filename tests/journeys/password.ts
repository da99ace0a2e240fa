import type { Page } from '@playwright/test'
import { expect as expectSoon } from './app'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

// Passwords take long to check, on purpose, and much longer on a busy machine.
export const expect = expectSoon.configure({ timeout: 40_000 })

// In the browser.
export function protect(password: string) {
  return window.api.invoke('storage:protect', { password, trustDevice: false })
}

export async function unlock(page: Page, password: string): Promise<void> {
  await expect(page.getByPlaceholder('Пароль', { exact: true })).toBeFocused()
  // Letters that came too late for the locked pages stand there.
  await page.keyboard.press('Control+KeyA')
  await page.keyboard.type(password)
  await page.keyboard.press('Enter')
  await expect(page.getByTestId('unlock-screen')).toBeHidden()
}
