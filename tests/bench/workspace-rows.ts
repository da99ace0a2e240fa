/*
 * These rows measure a window that has several pages open. `onPages` starts a program, closes the
 * tab that the window opens with, then creates numbered pages, opens them one by one and lends the
 * window to the row. Switching and saving are held against fixed times, 100 ms and one frame of
 * 1000 / 60 ms. The memory rows compare the window with itself: `afterManyTabs` reads a metric
 * after five rounds of closing and reopening the tabs, and again after ten more.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type CDPSession, chromium, type Page } from '@playwright/test'
import { askRunning, type Program, startProgram } from '../program'
import { remove } from '../window'
import { pageOf } from './editor-rows'
import { fillStore } from './fill'
import { longestTask } from './frames'
import { compare, type Figure, type Row } from './measure'

const TABS = 20

export const workspaceRows: Row[] = [
  {
    name: 'switching between two open pages of 200 KB, to the painted page',
    against: 'what feels immediate',
    aim: 1,
    measure: () =>
      onPages(2, 200, async page => {
        // `onPages` opened page 2 last. `3 - shown` then gives 1, 2, 1 and so on, so each call
        // switches to the page that isn't shown.
        let shown = 2
        return compare(
          () => {
            shown = 3 - shown
            // Playwright sends the function to the page as source text, so `switchTo` can use its
            // argument and the page's globals, but nothing from this module.
            return page.evaluate(switchTo, shown)
          },
          () => 100,
        )
      }),
  },
  {
    name: 'saving a page beside another, with 10,000 items in the store: the longest that the window is busy at a time',
    against: 'one frame',
    aim: 1,
    measure: () =>
      onPages(2, 20, async (page, program) => {
        await fillStore(program, 10_000)
        await page.locator('[data-tab-active]').click({ button: 'right' })
        await page.getByRole('menuitem', { name: 'Разделить вправо' }).click()
        await page.getByRole('button', { name: 'Развернуть проект' }).last().click()
        await page.locator('.ProseMirror > p').last().click()
        const saved = page.getByText(/^Сохранено/).last()
        return compare(
          async () => {
            // Typed before `longestTask` gets its act, which itself does no more than wait for the
            // sign that the page was saved.
            await page.keyboard.type('а')
            return longestTask(page, () => saved.waitFor())
          },
          () => 1000 / 60,
          9,
        )
      }),
  },
  {
    name: `memory after opening and closing ${TABS} tabs fifteen times`,
    against: 'after five times',
    aim: 1.1,
    unit: 'MB',
    // A metric that the browser doesn't report becomes NaN; 0 would look like a very good result.
    measure: () => afterManyTabs(({ JSHeapUsedSize = Number.NaN }) => JSHeapUsedSize / 1e6),
  },
  {
    name: `elements after opening and closing ${TABS} tabs fifteen times`,
    against: 'after five times',
    aim: 1.02,
    unit: 'nodes',
    measure: () => afterManyTabs(({ Nodes = Number.NaN }) => Nodes),
  },
]

// Runs in the page. Its heading tells the pages apart.
async function switchTo(number: number): Promise<number> {
  const start = performance.now()
  const key = { code: `Digit${number}`, key: String(number), ctrlKey: true, bubbles: true }
  document.dispatchEvent(new KeyboardEvent('keydown', key))
  const isShown = () =>
    document.querySelector('.ProseMirror > p')?.textContent?.startsWith(`Страница ${number}.`)
  // Waits for at least one frame, even if the text is already there. Callbacks of
  // `requestAnimationFrame` run before the paint, and a timer set in one runs after it.
  do {
    // After the frame was painted.
    await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)))
  } while (!isShown())
  return performance.now() - start
}

function afterManyTabs(read: (metrics: Record<string, number>) => number): Promise<Figure> {
  return onPages(TABS, 20, async page => {
    const session = await page.context().newCDPSession(page)
    await session.send('Performance.enable')
    // Until then caches of a fixed size fill up.
    for (let round = 0; round < 5; round++) await closeAndReopen(page)
    const before = read(await settledMetrics(session))
    for (let round = 0; round < 10; round++) await closeAndReopen(page)
    // The fields are named for milliseconds but carry megabytes or nodes here.
    return { oursMs: read(await settledMetrics(session)), bareMs: before }
  })
}

async function closeAndReopen(page: Page): Promise<void> {
  const tabs = page.locator('[data-tab-id]')
  for (const [key, change] of [
    ['Control+KeyW', -1],
    ['Control+Shift+KeyT', 1],
  ] as const) {
    for (let count = 0; count < TABS; count++) {
      // Each key waits until the number of tabs has followed. With 20 tabs the first pass goes
      // from 20 down to 0, the second from 0 back to 20.
      const before = await tabs.count()
      await page.keyboard.press(key)
      await page.waitForFunction(
        wanted => document.querySelectorAll('[data-tab-id]').length === wanted,
        before + change,
      )
    }
  }
}

async function settledMetrics(session: CDPSession): Promise<Record<string, number>> {
  // What waits for a timer goes first.
  await new Promise(resolve => setTimeout(resolve, 3000))
  // Without a forced collection the figures would include garbage, and depend on when the browser
  // last collected.
  await session.send('HeapProfiler.collectGarbage')
  const { metrics } = await session.send('Performance.getMetrics')
  return Object.fromEntries(metrics.map(({ name, value }) => [name, value]))
}

async function onPages(
  count: number,
  kilobytes: number,
  measure: (page: Page, program: Program) => Promise<Figure>,
): Promise<Figure> {
  const home = mkdtempSync(join(tmpdir(), 'zelkora-bench-'))
  const program = await startProgram(home)
  const browser = await chromium.launch({ executablePath: process.env.ZELKORA_BROWSER })
  try {
    const page = await browser.newPage()
    await program.show(page)
    await page.getByTestId('onboarding-welcome').waitFor()
    await page.keyboard.press('Escape')
    await page.waitForSelector('.ProseMirror')
    // Only the pages created below may stay open: the rows count on tab 1 being page 1 and on
    // `TABS` tabs in all.
    await page.keyboard.press('Control+KeyW')
    const project = await program.invoke('projects:create', { name: 'Проект' })
    for (let number = 1; number <= count; number++) {
      const { slug } = await program.invoke('items:create', {
        type: 'note',
        title: `Страница ${number}`,
        project_id: project.id,
        body: `<p>Страница ${number}.</p>${pageOf(kilobytes)}`,
        prepend_note_date: false,
      })
      // A second start hands its wish to the running program.
      const address = `zelkora://${project.id}/note/${slug}`
      await askRunning(home, { address })
      // The next page is opened only after this one is shown, which keeps the tabs in the order of
      // their numbers. The full stop tells page 1 from page 10.
      await page.getByText(`Страница ${number}.`).waitFor()
    }
    return await measure(page, program)
  } finally {
    await browser.close()
    await program.kill()
    await remove(home)
  }
}
