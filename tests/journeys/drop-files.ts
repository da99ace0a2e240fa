import type { Page } from '@playwright/test'

const REST = 10

// As the system hands them over, with their paths. The hand rests before it lets go: the browser drops
// nothing on what came under the pointer in that very moment.
export async function dropFiles(page: Page, files: string[], place: { x: number; y: number }) {
  const browser = await page.context().newCDPSession(page)
  const data = { items: [], files, dragOperationsMask: 1 }
  const drag = (type: 'dragEnter' | 'dragOver' | 'drop') =>
    browser.send('Input.dispatchDragEvent', { type, ...place, data })
  await drag('dragEnter')
  for (let times = 0; times < REST; times++) {
    await drag('dragOver')
    if (await page.evaluate(isOtherSince, place)) times = 0
  }
  await drag('drop')
}

// In the browser: whether something else lies there than a moment before.
async function isOtherSince({ x, y }: { x: number; y: number }): Promise<boolean> {
  const before = document.elementFromPoint(x, y)
  await new Promise(resolve => setTimeout(resolve, 50))
  return document.elementFromPoint(x, y) !== before
}
