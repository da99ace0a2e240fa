/*
 * Drives the real program through Playwright to check that windows sharing one store keep their
 * own tabs, sidebar width, space and folded columns. The first two tests put a second window
 * beside the first, make the two differ, then reload or restart and compare. The third uses a
 * separate browser, where an extension's worker puts tabs to sleep and copies them. Pages are made
 * through the bridge inside the window and opened by the quick search. Pauses before a reload let
 * a delayed save happen first.
 */
import { join } from 'node:path'
import { chromium, type Page } from '@playwright/test'
import { askRunning } from '../program'
import { expect, leaveWelcome, reload, test } from './app'
import { openSecondWindow } from './second-window'

/**
 * Only a type for the functions given to `page.evaluate`, which run inside the window. In Node
 * there is no such object.
 */
declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

// Two windows of one store show different things. Each finds its own again.

test('a window keeps its tabs and sizes beside another one, when it loads anew and at the next start', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  await createPages(page, 'Смета', 'Паспорт', 'Билеты')
  await openPage(page, 'Смета')
  const second = await openSecondWindow(app.home)
  // A page that asks before it unloads would hold up the reload below, so the question is
  // accepted.
  second.page.on('dialog', question => question.accept())
  // The second window starts with the tabs the first has at that moment, which is why «Смета» is
  // opened before it. From here on the two lists go apart.
  await expectTabs(second.page, 'Новая страница', 'Смета')
  await openPage(page, 'Паспорт')
  await openPage(second.page, 'Билеты')
  const width = await widthOf(page)
  await widenSidebar(second.page, 50)
  const widthOfSecond = await widthOf(second.page)
  // The widths have to differ, or the later checks couldn't tell whose width came back.
  expect(widthOfSecond).toBeGreaterThan(width)
  // Longer than a change of the tabs waits to be kept.
  await page.waitForTimeout(500)

  await second.page.reload()
  await expectTabs(second.page, 'Новая страница', 'Смета', 'Билеты')
  expect(await widthOf(second.page)).toBe(widthOfSecond)
  await reload(page)
  await expectTabs(page, 'Новая страница', 'Смета', 'Паспорт')
  // Closes «Паспорт», the active tab. The next start then has to show two tabs: neither the three
  // from before nor the three of the second window.
  await page.keyboard.press('Control+KeyW')
  await app.restart()
  await expectTabs(app.page, 'Новая страница', 'Смета')
  expect(await widthOf(app.page)).toBe(width)
  await second.browser.close()
})

test('a window shows its own space beside another one, and finds there what it searches', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  await page.evaluate(async () => {
    const { invoke } = window.api
    const [first] = await invoke('projects:list')
    const home = await invoke('folders:create', { name: 'Дом' })
    const repair = await invoke('projects:create', { name: 'Ремонт', folder_id: home.id })
    for (const project of [first, repair]) {
      // Gives «Смета: Новый проект» in the first space and «Смета: Ремонт» in the new one, so one
      // search word fits a page in both.
      const title = `Смета: ${project?.name}`
      await invoke('items:create', { type: 'note', title, project_id: project?.id ?? '' })
    }
  })
  const second = await openSecondWindow(app.home)
  await goToSpace(second.page, 'Дом')
  for (const [own, title] of [
    [page, 'Смета: Новый проект'],
    [second.page, 'Смета: Ремонт'],
  ] as const) {
    await own.keyboard.press('Control+KeyK')
    await own.keyboard.type('Смета')
    // A single result shows that the search stays within the window's space. Were both searched,
    // there would be two.
    await expect(own.getByRole('option')).toHaveCount(1)
    await expect(own.getByRole('option')).toContainText(title)
    await own.keyboard.press('Escape')
    await own.keyboard.press('Escape')
  }

  // What either has folded on a board stays so, too.
  for (const own of [page, second.page]) {
    await own.getByRole('button', { name: 'Доска', exact: true }).first().click()
    await own.getByRole('button', { name: 'Свернуть колонку' }).first().click()
    await expect(own.getByRole('button', { name: 'Развернуть колонку' })).toHaveCount(1)
  }
  await second.browser.close()
  // Without a tab that would lead to its space.
  await page.getByRole('button', { name: 'Документы', exact: true }).first().click()
  await page.keyboard.press('Control+KeyW')
  await expect(page.locator('[data-tab-id]')).toHaveCount(0)
  await app.restart()
  // The other window was last in «Дом», so this name shows that the first one came back to its own
  // space.
  await expect(app.page.getByTestId('space-switcher')).toHaveText('Основной')
  await app.page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  await expect(app.page.getByRole('button', { name: 'Развернуть колонку' })).toHaveCount(1)
})

test('a tab of another browser finds its pages after it slept, and a copy of it leaves them alone', async ({
  app,
}) => {
  await leaveWelcome(app.page)
  await createPages(app.page, 'Смета', 'Паспорт')
  const { browserAddress } = (await askRunning(app.home)) ?? {}
  const extension = join(process.cwd(), 'host/window/extension')
  // Playwright loads extensions only into a persistent context, and its own switch that turns them
  // off has to be dropped as well.
  const browser = await chromium.launchPersistentContext(join(app.home, 'tmp/other'), {
    executablePath: process.env.ZELKORA_BROWSER,
    args: [`--disable-extensions-except=${extension}`, `--load-extension=${extension}`],
    ignoreDefaultArgs: ['--disable-extensions'],
  })
  // The worker may have started before this line or may still be starting, so both cases are
  // covered. It is needed because pages can't call `chrome.tabs`.
  const worker = browser.serviceWorkers()[0] ?? (await browser.waitForEvent('serviceworker'))
  // Runs in the worker, so the command and the place go along as an argument instead of being
  // captured. The place counts through the tabs the browser lists, from 0. Where there is no such
  // tab, nothing happens.
  const ask = (command: 'discard' | 'duplicate' | 'reload', place: number) =>
    worker.evaluate(
      async ([command, place]) => {
        const { tabs } = (globalThis as unknown as { chrome: Record<'tabs', Tabs> }).chrome
        const tab = (await tabs.query({}))[place]
        if (tab) await tabs[command](tab.id)
      },
      [command, place] as const,
    )
  const page = browser.pages()[0] ?? (await browser.newPage())
  await page.goto(browserAddress ?? '')
  await expectTabs(page, 'Новая страница')
  await openPage(page, 'Смета')

  // The wait begins before the copy is asked for, or the event could pass unseen.
  const copying = browser.waitForEvent('page')
  await ask('duplicate', 0)
  const copy = await copying
  await expectTabs(copy, 'Новая страница')
  await openPage(copy, 'Паспорт')
  // Chrome doesn't discard an active tab, so the copy has to come to the front before the first
  // one is put to sleep.
  await copy.bringToFront()
  // Longer than a change of the tabs waits to be kept.
  await page.waitForTimeout(500)
  await ask('discard', 0)
  const waking = browser.waitForEvent('page')
  await ask('reload', 0)
  // The woken tab arrives as a new page object, so the checks go to that one and not to `page`.
  // «Паспорт», opened in the copy, must be missing here.
  await expectTabs(await waking, 'Новая страница', 'Смета')
  await browser.close()
})

interface Tabs
  extends Record<'discard' | 'duplicate' | 'reload', (id: number) => Promise<unknown>> {
  query(wanted: object): Promise<{ id: number }[]>
}

async function goToSpace(page: Page, name: string): Promise<void> {
  await page.getByTestId('space-switcher').click()
  await page.getByRole('menu').getByText(name, { exact: true }).click()
  // Waits for the switch to be done, so that the caller's next keys reach the new space.
  await expect(page.getByTestId('space-switcher')).toHaveText(name)
}

const sidebarOf = async (page: Page) => {
  const box = await page.locator('aside').first().boundingBox()
  if (!box) throw new Error('The sidebar is not shown')
  return box
}

const widthOf = async (page: Page) => (await sidebarOf(page)).width

/**
 * Drags the right edge of the sidebar. With its left side at 0 and a width of 240, a change of 50
 * moves the mouse from 240 to 290.
 */
async function widenSidebar(page: Page, by: number): Promise<void> {
  const { x, width } = await sidebarOf(page)
  await page.mouse.move(x + width, 400)
  await page.mouse.down()
  await page.mouse.move(x + width + by, 400, { steps: 3 })
  await page.mouse.up()
}

const createPages = (page: Page, ...titles: string[]) =>
  page.evaluate(async titles => {
    const { invoke } = window.api
    const [project] = await invoke('projects:list')
    const project_id = project?.id ?? ''
    // One after the other, so the pages are made in the order of their titles. They are stored but
    // not opened.
    for (const title of titles) await invoke('items:create', { type: 'note', title, project_id })
  }, titles)

async function openPage(page: Page, title: string): Promise<void> {
  await page.keyboard.press('Control+KeyK')
  await page.keyboard.type(title)
  // Enter takes what the list offers at that moment, so the page has to be in it first.
  await expect(page.getByRole('option', { name: title }).first()).toBeVisible()
  await page.keyboard.press('Enter')
  await expect(page.locator('[data-tab-active]')).toContainText(title)
}

/**
 * Given a list, `toHaveText` compares number and order too, and tries again until they fit or time
 * runs out.
 */
const expectTabs = (page: Page, ...titles: string[]) =>
  expect(page.locator('[data-tab-id]')).toHaveText(titles)
