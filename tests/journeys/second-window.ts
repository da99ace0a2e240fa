import { type Browser, chromium, type Page } from '@playwright/test'
import { handOver } from '../../host/hand-over'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

// Another page of the same running program, in a browser of its own.
export async function openSecondWindow(home: string): Promise<{ page: Page; browser: Browser }> {
  const wish = { files: [], address: null, capture: false, hasWindow: false }
  const taken = await handOver(home, wish)
  const browser = await chromium.launch({ executablePath: process.env.ZELKORA_BROWSER })
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } })
  await page.goto(taken?.browserAddress ?? '')
  await page.waitForFunction(() => 'api' in window)
  return { page, browser }
}
