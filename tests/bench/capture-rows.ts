/*
 * Measures how fast the window for a quick note appears, first when it is opened anew and then
 * when it was only hidden. Both rows run beside a started main window on a temporary home, which
 * is removed afterwards. The window is asked for through the bridge of the main page and then
 * found by its address.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { chromium, type Page } from '@playwright/test'
import type { PageBridge } from '../../bridge/page-bridge'
import { ProgramWindow, remove } from '../window'
import { compare, type Figure, type Row } from './measure'

declare const window: Window & { api: PageBridge }

export const captureRows: Row[] = [
  {
    name: 'a new window for a quick note, to the field that takes letters',
    against: 'a bare field in a new page',
    aim: 2,
    measure: () =>
      besideMainWindow(async app => {
        // The browser is started ahead, so that the bare side pays for a page and not for a
        // launch.
        const browser = await chromium.launch({ executablePath: process.env.ZELKORA_BROWSER })
        try {
          return await compare(
            () => timeToField(() => open(app)),
            () =>
              timeToField(async () => {
                const page = await browser.newPage()
                await page.goto('data:text/html,<textarea autofocus placeholder="…"></textarea>')
                return page
              }),
          )
        } finally {
          await browser.close()
        }
      }),
  },
  {
    name: 'the same window, shown again',
    against: 'what feels immediate',
    aim: 1,
    measure: () =>
      besideMainWindow(async app => {
        // The first opening happens outside the measurement: only hiding and showing again are
        // repeated.
        const page = await open(app)
        return compare(
          async () => {
            await page.evaluate(() => window.api.invoke('capture:hide'))
            await sleep(200)
            // The clock is read here and not in a page, because the work spans two pages. The
            // figure thus includes the round trips of both calls.
            const start = Date.now()
            await app.page.evaluate(() => window.api.invoke('capture:show'))
            await page.evaluate(() => new Promise(resolve => requestAnimationFrame(resolve)))
            return Date.now() - start
          },
          () => 100,
        )
      }),
  },
]

async function open(app: ProgramWindow): Promise<Page> {
  await app.page.evaluate(() => window.api.invoke('capture:show'))
  const page = await app.pageAt('/capture/')
  await page.getByRole('textbox').waitFor()
  return page
}

async function timeToField(openPage: () => Promise<Page>): Promise<number> {
  const start = Date.now()
  const page = await openPage()
  // Until the paint is recorded the answer is undefined, and the waiting goes on. Time origin plus
  // start time gives a moment since the epoch, which can be set against Date.now() taken before
  // the page existed.
  const paint = await page.waitForFunction(() => {
    const [first] = performance.getEntriesByName('first-contentful-paint')
    return first && performance.timeOrigin + first.startTime
  })
  const paintedAt = (await paint.jsonValue()) ?? Number.NaN
  // What follows the loading is over.
  await sleep(300)
  await page.close()
  await sleep(200)
  // Counts up to the first paint, not up to the moment when the waiting noticed it, nor the pauses
  // above.
  return paintedAt - start
}

async function besideMainWindow(measure: (app: ProgramWindow) => Promise<Figure>): Promise<Figure> {
  const app = new ProgramWindow(mkdtempSync(join(tmpdir(), 'zelkora-bench-')))
  try {
    await app.start()
    await app.page.getByTestId('onboarding-welcome').waitFor()
    return await measure(app)
  } finally {
    await app.kill()
    await remove(app.home)
  }
}
