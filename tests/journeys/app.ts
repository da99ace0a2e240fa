import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { test as base, expect, type Page } from '@playwright/test'
import { ProgramWindow, remove } from '../window'

// The program as a user starts it, on a store of its own.
export const test = base.extend<{ app: ProgramWindow }>({
  // Playwright reads the wanted fixtures from this very form.
  // biome-ignore lint/correctness/noEmptyPattern: see above
  app: async ({}, use) => {
    const app = new ProgramWindow(mkdtempSync(join(tmpdir(), 'zelkora-journey-')))
    await app.start()
    await use(app)
    await app.kill()
    // Nobody would see them in the window. A journey that brings one about takes it out.
    expect.soft(app.faults, 'the log of the program').toEqual([])
    await remove(app.home)
  },
})
export { expect }

// A new store greets its user first.
export async function leaveWelcome(page: Page): Promise<void> {
  await expect(page.getByTestId('onboarding-welcome')).toBeVisible()
  await page.keyboard.press('Escape')
  // Whoever goes elsewhere before would be called back.
  await expect(page.locator('.ProseMirror')).toBeFocused()
}

// As F5 does. Whether the page may go the program answers, once all is saved: Playwright would say
// yes before.
export async function reload(page: Page): Promise<void> {
  page.on('dialog', () => {})
  const isNew = page.waitForEvent('framenavigated', frame => frame === page.mainFrame())
  await page.evaluate(() => void setTimeout(() => location.reload()))
  await isNew
}

// Colours and places are judged once nothing fades or slides any more. What moves for ever, does.
export async function standsStill(page: Page): Promise<void> {
  await page.waitForFunction(() =>
    document.getAnimations().every(
      ({ effect, playState, timeline }) =>
        playState !== 'running' ||
        // Its time is how far something is scrolled.
        !(timeline instanceof DocumentTimeline) ||
        effect?.getComputedTiming().endTime === Infinity,
    ),
  )
}
