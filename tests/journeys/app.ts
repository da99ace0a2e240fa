import { mkdirSync, mkdtempSync, renameSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { test as base, expect, type Page } from '@playwright/test'
import { ProgramWindow, remove } from '../window'

// The program as a user starts it, on a store of its own.
export const test = base.extend<{ app: ProgramWindow }, { compiled: string }>({
  app: async ({ compiled }, use, test) => {
    const app = new ProgramWindow(mkdtempSync(join(tmpdir(), 'zelkora-journey-')))
    move(compiled, app.compiled)
    await app.start()
    await use(app)
    // What the window showed then tells more than the line where the journey stopped.
    if (test.status !== test.expectedStatus) await app.keepSight(test.outputPath('window'))
    await app.kill()
    move(app.compiled, compiled)
    // Nobody would see them in the window. A journey that brings one about takes it out.
    expect.soft(app.faults, 'the log of the program').toEqual([])
    await remove(app.home)
  },
  // Each program finds our pages as the one before it has compiled them, like a user's next start.
  // The first of a worker compiles them itself.
  compiled: [
    // Playwright reads the wanted fixtures from this very form.
    // biome-ignore lint/correctness/noEmptyPattern: see above
    async ({}, use) => {
      const folder = mkdtempSync(join(tmpdir(), 'zelkora-compiled-'))
      await use(join(folder, 'compiled'))
      await remove(folder)
    },
    { scope: 'worker' },
  ],
})
export { expect }

function move(from: string, to: string): void {
  try {
    mkdirSync(dirname(to), { recursive: true, mode: 0o700 })
    renameSync(from, to)
  } catch {
    // There is none yet, or its browser still holds it. The next one compiles anew.
  }
}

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

// The driver's own mouse has none.
export async function pressSideButton(
  page: Page,
  button: 'back' | 'forward',
  { x, y } = { x: 700, y: 500 },
): Promise<void> {
  const devtools = await page.context().newCDPSession(page)
  for (const type of ['mousePressed', 'mouseReleased'] as const) {
    await devtools.send('Input.dispatchMouseEvent', { type, button, x, y, clickCount: 1 })
  }
  await devtools.detach()
}
