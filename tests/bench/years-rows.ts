/*
 * Most rows do the same work with 40,000 pages and with 4,000, to show whether its cost grows with
 * the store. `yearsRow` copies both stores, opens a `Use` on each and lets `compare` call their
 * `measure`; `onPage` makes such a `Use` from a function that runs in the page. The rows about
 * joining go through `uploaded`, which lets a first device fill a storage folder and then hands it
 * to a second one. The last row holds the window's longest task against 50 ms.
 */
import { join } from 'node:path'
import { type Browser, chromium, type Page } from '@playwright/test'
import { openStore } from '../../backend/store/open'
import { runCycle } from '../../backend/sync/cycle'
import { joinByOpenKey, storeOpenKey } from '../../backend/sync/joining/invitations'
import type { PageBridge } from '../../bridge/page-bridge'
import { startProgram } from '../program'
import { ProgramWindow, remove } from '../window'
import { compare, type Row } from './measure'
import { exchangeOf, newFleet, timeOf } from './sync-rows'
import { copyOfYears } from './years-store'

declare const window: { api: PageBridge }

const MANY = 40_000
const FEW = 4_000

// What costs after ten years as much as after one.
export const yearsRows: Row[] = [
  yearsRow('a start, up to the painted tree', 5, async (home, browser) => ({
    async measure() {
      // Counts the start of the program, a new browser page and the first row of the tree. Closing
      // both comes after the clock, and as each round closes its own, the `close` below has
      // nothing to do.
      const start = performance.now()
      const { page, close } = await openWindow(home, browser)
      const ms = performance.now() - start
      await page.close()
      await close()
      return ms
    },
    close: async () => {},
  })),
  yearsRow('a new page, up to the tree that holds it', 31, onPage(createPage)),
  yearsRow('a deleted page', 31, onPage(deletePage)),
  yearsRow('a message kept in the chat', 31, onPage(keepMessage)),
  yearsRow('500 pages of an export as Markdown', 3, async home => {
    const program = new ProgramWindow(home)
    await program.start()
    const { page } = program
    await page.locator(TREE).first().waitFor()
    // The welcome.
    await page.keyboard.press('Escape')
    return { measure: () => exportPages(page), close: () => program.kill() }
  }),
  {
    name: 'each thousand pages of a new device that joins, with 40,000 pages',
    against: 'with 4,000',
    aim: 1.3,
    async measure() {
      // One after the other, so that the two joins don't compete for disk and processor.
      const [many, few] = [await uploaded(MANY, joinStore), await uploaded(FEW, joinStore)]
      // Brought to a thousand pages: 80 seconds for 40,000 and 8 for 4,000 would both give 2,000
      // ms.
      return { oursMs: (many / MANY) * 1000, bareMs: (few / FEW) * 1000 }
    },
  },
  {
    name: 'a window whose device joins 40,000 pages: its longest work without a turn for the user',
    against: 'what the eye takes for standing still',
    aim: 1,
    measure: async () => ({ oursMs: await uploaded(MANY, joinInWindow), bareMs: 50 }),
  },
]

const TREE = '[data-drag-row-owner]'

/**
 * Runs in the page, like the two functions after it, so it can use `window` and its own variables,
 * but nothing else from this module.
 */
async function createPage(): Promise<number> {
  const { invoke } = window.api
  const project_id = (await invoke('projects:list')).at(-1)?.id ?? ''
  const start = performance.now()
  const { id } = await invoke('items:create', { type: 'note', title: 'Новая', project_id })
  const { notesByProject } = await invoke('sidebar:today')
  // The time counts only if the tree that was read already holds the new page.
  if (!notesByProject[project_id]?.some(row => row.id === id)) throw new Error('Not in the tree')
  return performance.now() - start
}

async function deletePage(): Promise<number> {
  const { invoke } = window.api
  const { id } = await invoke('items:create', { type: 'note', title: 'Новая', project_id: 'p1' })
  // Gives the work that the creation set off time to end, so that it doesn't fall into the time of
  // the deletion.
  await new Promise(resolve => setTimeout(resolve, 400))
  const start = performance.now()
  await invoke('items:delete', { id })
  await invoke('sidebar:today')
  return performance.now() - start
}

/**
 * Unlike in `deletePage`, no pause follows the creation: what it set off may still be going on
 * when the message is kept.
 */
async function keepMessage(): Promise<number> {
  const { invoke } = window.api
  // A moment ago an item has changed.
  await invoke('items:create', { type: 'note', title: 'Новая', project_id: 'p1' })
  const message = { role: 'user', content: 'Вопрос', timestamp: new Date().toISOString() } as const
  const start = performance.now()
  await invoke('chat:history-append', { projectKey: 'p1', message })
  return performance.now() - start
}

// Planning all of it is done before the first page.
async function exportPages(page: Page): Promise<number> {
  await page.keyboard.press('Control+K')
  await page.keyboard.type('>Экспортировать всё в Markdown')
  await page.keyboard.press('Enter')
  const progress = page.getByText(/Экспорт: [1-9]\d* из/)
  await progress.waitFor()
  // Takes the first number of the text: `Экспорт: 120 из 40000` gives 120.
  const done = async () => Number(/\d+/.exec((await progress.textContent()) ?? '')?.[0])
  const [before, start] = [await done(), performance.now()]
  let count = 0
  while (count < 500) {
    await page.waitForTimeout(50)
    count = (await done()) - before
  }
  const ms = performance.now() - start
  await page.getByRole('button', { name: 'Остановить' }).click()
  // The next round waits for a progress text of its own, so the old one has to be gone first.
  await page.getByText(/Экспорт: /).waitFor({ state: 'detached' })
  // Progress is read about every 50 ms and may pass 500. If 520 pages took 1,040 ms, the result is
  // 1,000 ms.
  return (ms / count) * 500
}

// `use` gets the folder over which another device can join, and one for its store.
async function uploaded(
  pages: number,
  use: (shared: string, home: string) => Promise<number>,
): Promise<number> {
  const home = copyOfYears(pages)
  try {
    const shared = join(home, 'storage')
    const first = await newFleet(openStore(join(home, 'zelkora.db')), shared)
    await storeOpenKey(first)
    await runCycle(first)
    // The first device is done before the second begins, so `use` measures one device at work. The
    // second one's store lies within `home` and is removed along with it.
    first.store.close()
    return await use(shared, join(home, 'second'))
  } finally {
    await remove(home)
  }
}

async function joinStore(shared: string, home: string): Promise<number> {
  const second = exchangeOf(openStore(`${home}.db`), shared)
  await joinByOpenKey(second)
  // Joining itself is outside the clock; what counts is the cycle that brings the pages.
  const ms = await timeOf(() => runCycle(second))
  second.store.close()
  return ms
}

// What the window's own thread worked, without what it waited for.
async function joinInWindow(folderPath: string, home: string): Promise<number> {
  const browser = await chromium.launch({ executablePath: process.env.ZELKORA_BROWSER })
  const program = await startProgram(home)
  try {
    const page = await browser.newPage()
    await program.show(page)
    await page.locator(TREE).first().waitFor()
    // The welcome.
    await page.keyboard.press('Escape')
    await page.locator('.ProseMirror').waitFor()
    // It loads ahead what may be needed next.
    await page.waitForTimeout(5000)
    // `-*` switches off all categories and `toplevel` brings back the one with the tasks, which
    // keeps the trace small.
    await browser.startTracing(page, { categories: ['-*', 'toplevel'] })
    await program.invoke('sync:join-open', { backendType: 'folder', folderPath })
    const { lastError } = await program.invoke('sync:run')
    // The call reports a failed exchange in its answer instead of throwing. Without this check a
    // window that received nothing would look quick.
    if (lastError) throw new Error(lastError)
    // The window may still be working on what arrived, and that belongs in the trace.
    await page.waitForTimeout(2000)
    return longestTask(JSON.parse((await browser.stopTracing()).toString()).traceEvents)
  } finally {
    await browser.close()
    await program.kill()
  }
}

interface TraceEvent {
  name: string
  pid: number
  tid: number
  // Microseconds of work.
  tdur?: number
  args: { name?: string }
}

/**
 * Finds the main threads of the pages by the name that the trace gives them, then takes the
 * largest `tdur` among their tasks. 62,000 microseconds become 62 ms.
 */
function longestTask(events: readonly TraceEvent[]): number {
  // A thread's number is sure to be unique only within its process, so the key needs both.
  const threadOf = ({ pid, tid }: TraceEvent) => `${pid} ${tid}`
  const windows = new Set(
    events.filter(({ args }) => args.name === 'CrRendererMain').map(event => threadOf(event)),
  )
  const tasks = events.filter(
    event => event.name === 'ThreadControllerImpl::RunTask' && windows.has(threadOf(event)),
  )
  // `Math.max` of nothing is -Infinity, which would pass for a perfect result.
  if (tasks.length === 0) throw new Error('The browser tells of no work')
  return Math.max(...tasks.map(({ tdur = 0 }) => tdur)) / 1000
}

/**
 * `measure` is called once for each round and `close` once at the end, so what a window needs is
 * kept between the rounds.
 */
interface Use {
  measure(): Promise<number>
  close(): Promise<void>
}

function onPage(measure: () => Promise<number>) {
  return async (home: string, browser: Browser): Promise<Use> => {
    const { page, close } = await openWindow(home, browser)
    return {
      async measure() {
        // Until the window has read what the last time has changed.
        await page.waitForTimeout(400)
        return page.evaluate(measure)
      },
      close,
    }
  }
}

async function openWindow(
  home: string,
  browser: Browser,
): Promise<{ page: Page; close(): Promise<void> }> {
  const program = await startProgram(home)
  const page = await browser.newPage()
  await program.show(page)
  await page.locator(TREE).first().waitFor()
  // Closing ends the program alone. The page is left to the caller, or goes with the browser.
  return { page, close: program.kill }
}

function yearsRow(
  name: string,
  rounds: number,
  use: (home: string, browser: Browser) => Promise<Use>,
): Row {
  return {
    name: `${name}, with 40,000 pages`,
    against: 'with 4,000',
    aim: 1.3,
    async measure() {
      const homes = [MANY, FEW].map(copyOfYears)
      const browser = await chromium.launch({ executablePath: process.env.ZELKORA_BROWSER })
      const uses: Use[] = []
      try {
        // Opened one by one, in the order of `homes`, so the first is the large store. Both stay
        // open while `compare` runs. If the second fails to open, the first is already in `uses`
        // and still gets closed.
        for (const home of homes) uses.push(await use(home, browser))
        const [many, few] = uses as [Use, Use]
        return await compare(many.measure, few.measure, rounds)
      } finally {
        await browser.close()
        // The programs are stopped before their folders are removed.
        for (const { close } of uses) await close()
        for (const home of homes) await remove(home)
      }
    },
  }
}
