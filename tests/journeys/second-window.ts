/*
 * Launches a second Chromium at the address that the program running for this home gives, lays the
 * Russian keys there and waits until the page has its api.
 */
import { type Browser, chromium, type Page } from '@playwright/test'
import { askRunning } from '../program'
import { layRussianKeys } from '../russian-keyboard'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

// Another page of the same running program, in a browser of its own.
export async function openSecondWindow(home: string): Promise<{ page: Page; browser: Browser }> {
  const taken = await askRunning(home)
  const browser = await chromium.launch({ executablePath: process.env.ZELKORA_BROWSER })
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } })
  await layRussianKeys(page).goto(taken?.browserAddress ?? '')
  await page.waitForFunction(() => 'api' in window)
  // The browser stays open here, so it goes to the caller together with the page.
  return { page, browser }
}
