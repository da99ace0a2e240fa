/*
 * Starts, restarts, kills and interrupts the program, and checks which tabs and texts come back
 * and where early typing ends up. Most tests use the program of the `app` fixture and read
 * `app.page` anew after each start. The others start programs of their own, on a home directory
 * that they make or name themselves. Some watch a file in the home directory that is there while
 * the tabs of a session are still coming. Others hold up or cut the connection to reach a moment
 * that would otherwise pass too quickly.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Page } from '@playwright/test'
import { askRunning, startProgram } from '../program'
import { remove } from '../window'
import { expect, leaveWelcome, reload, test } from './app'
import { makeTrouble, takeConnection } from './troubled-connection'

declare const window: Window &
  typeof globalThis & { api: import('../../bridge/page-bridge').PageBridge }

const text = (page: Page) => page.locator('.ProseMirror')
const tabs = (page: Page) => page.locator('[data-workspace-tab]')

/**
 * Closes one tab and waits until none is left, so it serves only where a single tab is open.
 */
async function closeTab(page: Page): Promise<void> {
  await page.keyboard.press('Control+KeyW')
  await expect(tabs(page)).toHaveCount(0)
}

test('a start without tabs shows the page that one wrote last', async ({ app }) => {
  await expect(app.page.getByTestId('onboarding-welcome')).toContainText(`локально в ${app.home},`)
  await leaveWelcome(app.page)
  // The blank page of the first start comes back with its tab, and is written only then.
  await expect(text(app.page)).toBeFocused()
  await app.restart()
  await text(app.page).click()
  await app.page.keyboard.type('Список дел')
  // Without its tab the page can't come back as part of the session. The next start has to find it
  // as the one written last.
  await closeTab(app.page)

  await app.restart()
  await expect(text(app.page)).toHaveText('Список дел')
})

test('tabs with which the window stopped answering stay closed, and come back one by one', async ({
  app,
}) => {
  await leaveWelcome(app.page)
  await expect(text(app.page)).toBeFocused()
  await app.page.keyboard.type('Список дел')
  // The text must be stored before the reload, since the trap below closes only when that text is
  // drawn again.
  await expect(app.page.getByText(/^Сохранено/)).toBeVisible()
  // As soon as its text is drawn: five seconds later the page would have answered.
  await app.page.addInitScript(() => {
    // Looks every 50 ms. Once the editor holds exactly this text, the empty loop never ends, and
    // the page can't answer anything any more. An init script runs at each load of this page, so
    // it also works after the reload.
    setInterval(() => {
      while (document.querySelector('.ProseMirror')?.textContent === 'Список дел');
    }, 50)
  })
  await reload(app.page)
  // The file must be there when the program is killed. It is how the next start learns that these
  // tabs never came to answer.
  await expect.poll(() => existsSync(`${app.home}/session-tabs.coming`)).toBe(true)
  await app.kill()

  await app.start()
  await expect(app.page.getByText(/перестало отвечать/)).toBeVisible()
  await expect(tabs(app.page)).toHaveCount(0)
  // Brings back the closed tab. The restart after it shows that a tab which then did answer is
  // kept as usual.
  await app.page.keyboard.press('Control+Shift+KeyT')
  await expect(text(app.page)).toHaveText('Список дел')
  await app.restart()
  await expect(text(app.page)).toHaveText('Список дел')
  // A power cut is none of its doing, however soon after the start.
  await app.kill()
  // This time the text had been shown before the kill, so the tab has to come back without being
  // asked for.
  await app.start()
  await expect(text(app.page)).toHaveText('Список дел')
})

test('a window whose connection was cut while its tabs came says later that it answers', async ({
  app,
}) => {
  await leaveWelcome(app.page)
  await app.restart()
  await expect(text(app.page)).toBeVisible()
  await takeConnection(app.page)
  await makeTrouble(app.page, 'cut', 15_000)
  const isCalledSilent = () => existsSync(`${app.home}/session-tabs.coming`)
  // First the file has to appear, then to go. Waiting only for its absence would succeed at once,
  // before the cut had any effect.
  await expect.poll(isCalledSilent).toBe(true)
  await expect.poll(isCalledSilent).toBe(false)
})

test('what a browser showed for a moment comes back there with the next start', async () => {
  const browser = await chromium.launch({ executablePath: process.env.ZELKORA_BROWSER })
  const home = mkdtempSync(join(tmpdir(), 'zelkora-browser-'))
  // Three programs, one after another, on the same home directory and with the same browser. The
  // first run writes, the second only shows the page and closes it, and the third must still find
  // one tab with the text.
  for (const run of ['first', 'short', 'next']) {
    const program = await startProgram(home)
    try {
      program.leave()
      const page = await browser.newPage()
      await program.show(page)
      if (run === 'first') {
        await leaveWelcome(page)
        await page.keyboard.type('Список дел')
        await expect(page.getByText(/^Сохранено/)).toBeVisible()
      }
      await expect(text(page)).toHaveText('Список дел')
      await expect(tabs(page)).toHaveCount(1)
      await page.close()
    } finally {
      // Each run ends its program even if a check fails, so that the program doesn't outlive the
      // test.
      await program.end()
    }
  }
  await browser.close()
  await remove(home)
})

test('what is typed before the greeting comes, and behind it, stands in the first page', async ({
  app: { page },
}) => {
  // 52 letters at 40 ms each take about two seconds, so that the greeting can appear in the middle
  // of the typing.
  const letters = 'abcdefghijklmnopqrstuvwxyz'.repeat(2)
  await page.keyboard.type(letters, { delay: 40 })
  await expect(page.getByTestId('onboarding-welcome')).toBeVisible()
  // Also by who looks at something else in between.
  await page.keyboard.press('F1')
  await expect(page.getByText('Глобальные')).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(page.getByText('Глобальные')).toBeHidden()
  await page.keyboard.press('Control+Comma')
  // Belongs to the search of the settings. That it is missing from the page's text at the end is
  // checked as well.
  await page.keyboard.type('sound')
  const search = page.getByPlaceholder('Поиск настроек…')
  await expect(search).toHaveValue('sound')
  await page.keyboard.press('Escape')
  await expect(search).toBeHidden()
  // Typed behind the greeting, with a Tab in the middle. The parts must join without loss: the
  // letters, " my list " and "of things".
  await page.keyboard.type(' my list ')
  await page.keyboard.press('Tab')
  await page.keyboard.type('of things')
  await leaveWelcome(page)
  await expect(text(page)).toHaveText(`${letters} my list of things`)
})

test('what is typed before the page is there, and a dialog, stands in the page that comes behind it', async ({
  app: { page },
}) => {
  await leaveWelcome(page)
  await page.keyboard.type('garden')
  await expect(page.getByText(/^Сохранено/)).toBeVisible()
  await page.addInitScript(() => {
    // The window's program follows.
    document.onreadystatechange = () => {
      const { invoke } = window.api
      // The state changes more than once during a load. Wrapping `invoke` a second time would make
      // one request wait for two "late" events, and only one is sent.
      document.onreadystatechange = null
      window.api.invoke = async (...request) => {
        // Only the request for the tabs waits, until the test sends "late". All other requests go
        // through at once, so the window is drawn but its page is missing.
        const isLate = request[0] === 'session:tabs-take'
        if (isLate) await new Promise(resolve => window.addEventListener('late', resolve))
        return invoke(...request)
      }
    }
  })
  await reload(page)
  await expect(page.getByRole('button', { name: 'Настройки' })).toBeVisible()
  // There is no editor yet for these letters. They have to be kept and added to "garden" when the
  // page comes.
  await page.keyboard.type(' plan')
  await page.keyboard.press('Control+KeyK')
  const search = page.getByPlaceholder('Искать заметки, код, логи, задачи…')
  await expect(search).toBeFocused()
  await page.keyboard.type('tu')
  // Lets the page come while the search is open. "tu" was typed before and "lip" comes after, so
  // "tulip" shows that the arriving page didn't take the focus.
  await page.evaluate(() => window.dispatchEvent(new Event('late')))
  await expect(text(page)).toHaveText('garden plan')
  await page.keyboard.type('lip')
  await expect(search).toHaveValue('tulip')
  // Nor does a button keep them from it.
  await reload(page)
  await expect(page.getByRole('button', { name: 'Настройки' })).toBeVisible()
  await page.keyboard.type(' tall')
  await page.keyboard.press('Tab')
  // The init script has run again with the second reload, so the tabs were held up once more and
  // need their own "late". Tab had moved the focus away from the page before.
  await page.evaluate(() => window.dispatchEvent(new Event('late')))
  await expect(text(page)).toHaveText('garden plan tall')
})

test('the blank page of a start goes with its tab, after a restart too', async ({ app }) => {
  await leaveWelcome(app.page)
  await expect(text(app.page)).toBeVisible()
  await app.restart()
  await expect(text(app.page)).toBeVisible()
  await closeTab(app.page)
  const items = () => app.page.evaluate(() => window.api.invoke('items:list'))
  // Polled, because the page may be removed a little after its tab has gone.
  await expect.poll(items).toHaveLength(0)
})

test('an interrupted program stays while a text is not saved', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  await expect(text(page)).toBeFocused()
  await takeConnection(page)
  await makeTrouble(page, 'refuse', 60_000)
  await page.keyboard.type('Список дел')
  // Sent while the text can't be stored. The program must still be there to show the message, and
  // to take the text once the connection works.
  app.interrupt()
  await expect(page.getByText(/^Правки не сохранились. Закройте/)).toBeVisible()
  // Ends the trouble at once instead of after its 60 seconds.
  await makeTrouble(page, 'refuse', 0)
  await expect(page.getByText(/^Сохранено/)).toBeVisible()
  await app.restart()
  await expect(text(app.page)).toHaveText('Список дел')
})

test('a window that is closed before anything stands in it ends the program', async ({ app }) => {
  // As that browser does: it ends, and has no complaint.
  const env = { ...process.env, ZELKORA_BROWSER: '/bin/true' }
  const home = join(app.home, 'another')
  // Run by the same Node, with a path relative to the working directory, so the program has to be
  // built first. If it hangs, it is killed after 200 seconds; the exit is then null and SIGKILL,
  // and the check fails.
  const program = spawn(process.execPath, ['dist/host/main.js', '--home', home], {
    env,
    timeout: 200_000,
    killSignal: 'SIGKILL',
  })
  expect(await once(program, 'exit')).toEqual([0, null])
})

test('a program without a window opens one for the next start, or says where a browser finds it', async () => {
  // One browser that opens a window, and one command that fails at once. Only in the second case
  // may an address be named.
  for (const [browser, isShown] of [
    [process.env.ZELKORA_BROWSER ?? '', true],
    ['/bin/false', false],
  ] as const) {
    const home = mkdtempSync(join(tmpdir(), 'zelkora-journey-'))
    const env = { ZELKORA_BROWSER: browser, ZELKORA_TEST_WINDOW: 'headless' }
    const program = await startProgram(home, { env })
    try {
      const taken = await askRunning(home, { hasWindow: true })
      // Null means that a window was opened. No answer at all gives undefined, which doesn't count
      // as a window.
      expect(taken?.browserAddress === null).toBe(isShown)
      if (!taken?.browserAddress) await program.invoke('window:close')
      // It goes on for the other pages.
      expect(await program.invoke('projects:list')).toHaveLength(1)
    } finally {
      await program.kill()
      await remove(home)
    }
  }
})
