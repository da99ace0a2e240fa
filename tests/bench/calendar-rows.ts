/*
 * Compares the program's month view with the bare calendar grid showing the same events. A new
 * store is filled through the program, its calendar is opened in a browser, and the events of the
 * visible range are fetched once and handed to a second page with the library alone. Both sides
 * then time themselves in their own page, from the request to the painted grid.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Page } from '@playwright/test'
import { build } from 'vite'
import { getCalendarEventBounds } from '../../shared/schedule/calendar-slots'
import { type Program, startProgram } from '../program'
import { remove } from '../window'
import type { bareCalendar } from './calendar-page'
import { compare, type Figure, type Row } from './measure'

declare const window: { bareCalendar: typeof bareCalendar }

const EVENTS = 1000
const SERIES = 300

export const calendarRows: Row[] = [
  {
    name: `a month of ${EVENTS} events and ${SERIES} series, from the request to the painted grid`,
    against: 'the bare grid, given the same events',
    aim: 2,
    measure: () =>
      onFullMonth(async (page, program, projectId) => {
        // A month begins somewhere in the first week of the grid, so the fifteenth cell lies
        // between its 9th and 15th day, whatever the weekday of the 1st. The first cell could
        // belong to the month before.
        const month = await page.locator('.fc-daygrid-day').nth(14).getAttribute('data-date')
        const days = page.locator('.fc-daygrid-day')
        const from = (await days.first().getAttribute('data-date')) ?? ''
        const to = (await days.last().getAttribute('data-date')) ?? ''
        const range = { from, to, projectIds: [projectId] }
        const events = (await program.invoke('calendar:events', range)).map(event => {
          const { start, ...bounds } = getCalendarEventBounds(event)
          return { id: event.id, title: event.title, start: start ?? '', ...bounds }
        })
        const bare = await page.context().newPage()
        await bare.addScriptTag({ path: await buildBarePage() })
        await bare.evaluate(date => window.bareCalendar.open(date), month ?? '')
        return compare(
          async () => {
            // Each page is brought to the front before its turn, since a page in the background
            // may get no animation frames, and both measurements wait for them.
            await page.bringToFront()
            return page.evaluate(comeBackToMonth)
          },
          async () => {
            await bare.bringToFront()
            return bare.evaluate(list => window.bareCalendar.show(list), events)
          },
          9,
        )
      }),
  },
]

// Runs in the page. In the months before and after there is nothing.
async function comeBackToMonth(): Promise<number> {
  // The helpers live inside because only the source of this function is sent to the page, where
  // nothing else of the module exists. The timeout set in a frame callback runs once that frame
  // has had its turn to be painted.
  const painted = () => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)))
  const press = (name: string) =>
    document.querySelector<HTMLElement>(`[aria-label="${name}"]`)?.click()
  const count = () => document.querySelectorAll('.fc-daygrid-event').length
  // Two months ahead, then one back, leaves the view on an empty month beside the full one.
  // Starting from an empty grid matters: the end of the measurement is told by the first event
  // that appears.
  for (let month = 0; month < 2; month++) press('Следующий период')
  while (count() > 0) await painted()
  await new Promise(resolve => setTimeout(resolve, 200))
  press('Предыдущий период')
  await painted()
  const start = performance.now()
  press('Предыдущий период')
  // Waits for a frame before the first look, so that the time includes at least one painting.
  do await painted()
  while (count() === 0)
  return performance.now() - start
}

async function onFullMonth(
  measure: (page: Page, program: Program, projectId: string) => Promise<Figure>,
): Promise<Figure> {
  const home = mkdtempSync(join(tmpdir(), 'zelkora-calendar-'))
  const program = await startProgram(home)
  const browser = await chromium.launch({ executablePath: process.env.ZELKORA_BROWSER })
  try {
    // The store is filled before the page is opened, so the calendar finds the events there from
    // the start.
    const projectId = await fillMonth(program)
    const context = await browser.newContext({ viewport: { width: 1440, height: 900 } })
    const page = await context.newPage()
    await program.show(page)
    await page.getByTestId('onboarding-welcome').waitFor()
    await page.keyboard.press('Escape')
    await page.getByRole('button', { name: 'Календарь', exact: true }).first().click()
    await page.getByRole('button', { name: 'Месяц' }).click()
    await page.locator('.fc-daygrid-event').first().waitFor()
    return await measure(page, program, projectId)
  } finally {
    await browser.close()
    await program.kill()
    await remove(home)
  }
}

async function fillMonth({ invoke }: Program): Promise<string> {
  const [project] = await invoke('projects:list')
  const project_id = project?.id ?? ''
  const now = new Date()
  // From the 8th to the 21st, so that no neighbouring month shows any of them.
  const at = (number: number, minutes = 0) =>
    new Date(
      now.getFullYear(),
      now.getMonth(),
      8 + (number % 14),
      8 + (number % 11),
      minutes,
    ).toISOString()
  // Each series runs for four days. As the series begin between the 8th and the 14th, the last of
  // them ends on the 17th.
  const recurrence = JSON.stringify({ freq: 'daily', end: { type: 'count', count: 4 } })
  await Promise.all(
    Array.from({ length: EVENTS + SERIES }, async (_, number) => {
      // Numbers from 1,000 on are series. Number 1,003 gives 1,003 % 7 = 3, so it begins on the
      // 11th at 11:00 and ends at 11:45; the single event 25 falls on the 19th at 11:00.
      const isSeries = number >= EVENTS
      const first = isSeries ? number % 7 : number
      const { id } = await invoke('items:create', {
        type: 'task',
        title: `Встреча ${number} о делах`,
        project_id,
        scheduled_at: at(first),
        scheduled_end_at: at(first, 45),
        all_day: false,
      })
      if (isSeries) await invoke('items:update', { id, recurrence })
    }),
  )
  return project_id
}

async function buildBarePage(): Promise<string> {
  await build({
    configFile: false,
    logLevel: 'warn',
    build: {
      lib: {
        entry: 'tests/bench/calendar-page.ts',
        formats: ['iife'],
        name: 'calendarPage',
        // This name and the output directory make up the path returned below, so they have to
        // change together.
        fileName: () => 'calendar-page.js',
      },
      outDir: 'dist/bench',
      emptyOutDir: false,
    },
  })
  return 'dist/bench/calendar-page.js'
}
