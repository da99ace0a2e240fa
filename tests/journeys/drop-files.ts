import type { Page } from '@playwright/test'

// As the system hands them over, with their paths.
export async function dropFiles(page: Page, files: string[], place: { x: number; y: number }) {
  const browser = await page.context().newCDPSession(page)
  const data = { items: [], files, dragOperationsMask: 1 }
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await browser.send('Input.dispatchDragEvent', { type, ...place, data })
  }
}
