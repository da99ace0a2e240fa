/*
 * Reloads the page from within while keys are still being typed into the editor, for up to fifteen
 * rounds. Navigation and dialog events go to the console with the milliseconds since the start, so
 * their order against the typing can be read.
 */
import { expect, test } from './app'

test('reload while typing', async ({ app }) => {
  test.setTimeout(100_000)
  const { page } = app
  await expect(page.getByTestId('onboarding-welcome')).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(page.locator('.ProseMirror')).toBeFocused()
  // Playwright dismisses a dialog by itself only while nobody listens, so with this listener one
  // stays open.
  page.on('dialog', () => {})
  const cdp = await page.context().newCDPSession(page)
  await cdp.send('Page.enable')
  const t0 = Date.now()
  const log = (s: string) => console.log(Date.now() - t0, s)
  for (const e of [
    'Page.javascriptDialogOpening',
    'Page.javascriptDialogClosed',
    'Page.frameStartedNavigating',
    'Page.frameRequestedNavigation',
    'Page.frameNavigated',
    'Page.loadEventFired',
  ] as const)
    cdp.on(e as never, (p: never) => log(e + ' ' + JSON.stringify(p).slice(0, 200)))
  for (let i = 0; i < 15; i++) {
    log('round ' + i)
    await page.evaluate(() => {
      ;(window as any).old = true
      // The timer lets evaluate return before the reload destroys its context.
      setTimeout(() => location.reload())
    })
    await page.keyboard.type(' слово', { delay: 30 }).catch(e => log('type ' + e))
    log('typed')
    // The mark set on window goes with the old document.
    const ok = await Promise.race([
      page.waitForFunction(() => !(window as any).old).then(() => true),
      new Promise(r => setTimeout(r, 12000, false)),
    ])
    log('reloaded ' + ok)
    if (!ok) {
      await Promise.race([
        page.screenshot({ path: '/tmp/ws/s-hang.png' }),
        new Promise(r => setTimeout(r, 3000)),
      ])
      break
    }
    await page.locator('.ProseMirror').click()
  }
})
