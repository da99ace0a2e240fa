import type { Page } from '@playwright/test'
import { expect } from './app'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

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
