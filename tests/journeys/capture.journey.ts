/*
 * Drives the running program through Playwright to check quick capture: a small window, called by
 * a key or by a command, that turns typed lines into a note. Steps act on the pages as a user
 * would, and the results are read back over the page's own bridge, `window.api`, so what is stored
 * counts as well as what is shown. Typed text must outlive a window that is late, a refused note,
 * a reload and a kill. The last case starts a program of its own on a real screen instead of using
 * the shared `app`.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from '@playwright/test'
import { ProgramWindow, remove } from '../window'
import { expect, leaveWelcome, test } from './app'
import { openRealScreen } from './real-screen'
import { makeTrouble, takeConnection } from './troubled-connection'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

const field = (page: Page) => page.getByRole('textbox', { name: 'Быстрый захват' })

const notes = (page: Page) =>
  page.evaluate(async () => {
    // The list is used for its ids alone. Each body is fetched by a call of its own, and
    // `Promise.all` keeps the order of the list.
    const items = await window.api.invoke('items:list')
    const bodies = items.map(({ id }) => window.api.invoke('items:get', { id }))
    return (await Promise.all(bodies)).map(item => [item?.title, item?.project_id, item?.body])
  })

async function isHidden(page: Page): Promise<boolean> {
  // The window's state is asked of the browser over CDP. Hidden means minimized here, so a window
  // that was closed would make this throw.
  const session = await page.context().newCDPSession(page)
  const { bounds } = await session.send('Browser.getWindowForTarget')
  await session.detach()
  return bounds.windowState === 'minimized'
}

test('one key, a line and Enter make one note, and what fails stays in the field', async ({
  app,
}) => {
  await leaveWelcome(app.page)
  const home = await app.page.evaluate(
    async () => (await window.api.invoke('projects:create', { name: 'Дом' })).id,
  )
  await app.page.keyboard.press('Control+Shift+Space')
  // One doesn't wait for the window.
  await app.page.keyboard.type('LED ')
  const capture = await app.pageAt('/capture/')
  await expect(field(capture)).toBeFocused()
  await expect(field(capture)).toHaveValue('LED ')
  await expect(capture.getByRole('button', { name: 'Новый проект' })).toBeVisible()
  await capture.keyboard.press('Tab')
  await expect(capture.getByRole('button', { name: 'Дом' })).toBeVisible()
  // The text grows from «LED » to «LED лам», then «LED ламп» and «LED лампа». The focus event and
  // the closed list must each put the caret back at the end, or the next letter would land before
  // «лам».
  await capture.keyboard.type('лам')
  // Called again, or after the list of projects, it goes on at the end.
  await capture.keyboard.press('Control+ArrowLeft')
  await capture.evaluate(() => window.dispatchEvent(new Event('focus')))
  await capture.keyboard.type('п')
  await capture.keyboard.press('Control+ArrowLeft')
  for (const key of ['Alt+ArrowDown', 'Escape']) await capture.keyboard.press(key)
  await capture.keyboard.type('а')
  await capture.keyboard.press('Shift+Enter')
  await capture.keyboard.type('в прихожую, <60 Вт')
  // Just one of these presses may store a note: the comparison below wants exactly one with this
  // title.
  for (let press = 0; press < 5; press++) await capture.keyboard.press('Enter')
  await expect.poll(() => isHidden(capture)).toBe(true)
  const lamp = ['LED лампа', home, '<p>в прихожую, &lt;60 Вт</p>']
  expect((await notes(capture)).filter(([title]) => title === lamp[0])).toEqual([lamp])

  await app.page.evaluate(id => window.api.invoke('projects:archive', { id }), home)
  await app.page.keyboard.press('Control+Shift+Space')
  await expect.poll(() => isHidden(capture)).toBe(false)
  await capture.keyboard.type('Позвонить')
  // The window still holds the project that was archived. The first Enter is refused and drops
  // that project but keeps the text, and the second one stores the note.
  await capture.keyboard.press('Enter')
  await expect(capture.getByRole('status').first()).toHaveText(/Проект больше недоступен/)
  await expect(field(capture)).toHaveValue('Позвонить')
  await expect(capture.getByText('Новый проект')).toBeVisible()
  await capture.keyboard.press('Enter')
  await expect(field(capture)).toHaveValue('')
  expect((await notes(capture)).map(([title]) => title)).toContain('Позвонить')
})

test('what is typed for a window that does not come stands in the page', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  await expect(page.locator('.ProseMirror')).toBeFocused()
  await takeConnection(page)
  // The page's clock is replaced before the key is pressed, so that waits begun by the key follow
  // `fastForward`. Ten seconds then pass at once, fewer than the 60,000 ms given to the stall.
  await page.clock.install()
  await makeTrouble(page, 'stall', 60_000)
  await page.keyboard.press('Control+Shift+Space')
  await page.keyboard.type('buy bread')
  await page.clock.fastForward(10_000)
  await page.keyboard.type(', milk')
  await expect(page.locator('.ProseMirror')).toHaveText('buy bread, milk')
})

test('a command opens it beside the running program and without it, and no text is lost', async ({
  app,
}) => {
  // It starts the program twice.
  test.slow()
  const start = (script: string, ...args: string[]) => {
    const env = app.environment
    return once(spawn(process.execPath, [script, '--home', app.home, ...args], { env }), 'exit')
  }
  await leaveWelcome(app.page)
  expect(await start('dist/host/start.js', '--capture')).toEqual([0, null])
  const capture = await app.pageAt('/capture/')
  await expect(field(capture)).toBeFocused()
  // One types before it is loaded.
  await capture.route('**/assets/capture-*', async script => {
    // The script is held back until these letters stand in the early field, so the loaded page has
    // to take them over.
    await expect(capture.locator('#early')).toBeFocused()
    await capture.keyboard.type('Мыс')
    await script.continue()
  })
  await capture.reload()
  await expect(field(capture)).toHaveValue('Мыс')
  await capture.keyboard.type('ль')
  // The text must have reached the database's write-ahead log before the kill, or the next start
  // could have nothing to show.
  await expect.poll(() => readFileSync(`${app.home}/zelkora.db-wal`).includes('Мысль')).toBe(true)
  await app.kill()

  await app.start('--capture')
  await expect(field(app.page)).toHaveValue('Мысль')
  await app.page.keyboard.press('Enter')
  await expect.poll(() => isHidden(app.page)).toBe(true)
  expect((await notes(app.page)).map(([title]) => title)).toContain('Мысль')
  // The main window comes when somebody asks for it.
  await start('dist/host/main.js')
  await expect((await app.pageAt('/')).getByText('Все проекты').first()).toBeVisible()
})

test('its window takes every letter from the moment it has the keyboard', async () => {
  const screen = await openRealScreen()
  test.skip(screen === null, 'There is no Xvfb, openbox or xdotool')
  if (!screen) return
  const home = mkdtempSync(join(tmpdir(), 'zelkora-journey-'))
  const app = new ProgramWindow(home, undefined, screen.name)
  try {
    const letters = 'abcdefghijklmnopqrstuvwxyz'
    // Both run together because the typist must already be waiting when the window appears.
    await Promise.all([screen.typeIntoNextWindow(letters), app.start('--capture')])
    await expect(field(app.page)).toHaveValue(letters)
  } finally {
    // The program ends first, while its screen and its home still exist.
    await app.kill()
    screen.close()
    await remove(home)
  }
})
