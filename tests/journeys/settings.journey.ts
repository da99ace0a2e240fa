/*
 * Drives the settings dialog through what can go wrong around it: restarts, slow loading, links
 * opened from outside, failed and slow saves. The tests act by mouse and keyboard and then look in
 * two places, at the window and, through settingsOf, at what the program has stored. Several of
 * them hold back or break one step on purpose, by a route, a folder or a wrapped api, and these
 * have to be set up before the key that opens the dialog or the click that saves.
 */
import { mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from '@playwright/test'
import { uriOfItem } from '../../shared/items/uri'
import { askRunning } from '../program'
import { expect, leaveWelcome, reload, test } from './app'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

test('what is chosen holds at once, everywhere, and after a restart', async ({ app }) => {
  let { page } = app
  await leaveWelcome(page)
  // The last that the program stores by itself. It can come after the welcome has gone.
  await expect.poll(() => settingsOf(page)).toHaveProperty('changelogSeenVersion')
  // Taken only after that last write, or the comparison below would see a change that the dialog
  // did not make.
  const before = await settingsOf(page)

  // Looking changes nothing.
  await page.getByRole('button', { name: 'Настройки', exact: true }).click()
  await page.getByRole('button', { name: 'Редактор', exact: true }).click()
  await expect(page.getByRole('heading', { name: 'Редактор' })).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(page.getByRole('dialog')).toBeHidden()
  expect(await settingsOf(page)).toEqual(before)

  // The key opens the tab that was shown last.
  await page.keyboard.press('Control+Comma')
  await expect(page.getByRole('heading', { name: 'Редактор' })).toBeVisible()
  await page.getByRole('switch', { name: 'Проверка орфографии' }).click()
  await expect(page.locator('.ProseMirror')).toHaveAttribute('spellcheck', 'false')
  // Measured before the switch is pressed, since the check is only that the text grows wider than
  // it was. The layout may take a moment, hence the poll.
  const width = await widthOf(page)
  await page.getByRole('switch', { name: 'Во всю ширину по умолчанию' }).click()
  await expect.poll(() => widthOf(page)).toBeGreaterThan(width)

  await page.getByRole('button', { name: 'Оформление', exact: true }).click()
  await page.getByRole('switch', { name: 'Кнопки «Назад/Вперёд»' }).click()
  await page.getByRole('switch', { name: 'Показывать «Недавнее»' }).click()
  await expect(page.getByText('Недавнее', { exact: true })).toBeVisible()
  const count = page.getByRole('spinbutton', { name: 'Своё количество' })
  await count.click()
  // Whoever scrolls on from there leaves the number as it is.
  for (const distance of [4, 4, -8]) await page.mouse.wheel(0, distance)
  await expect(count).toHaveValue('5')
  await page.getByRole('button', { name: 'Крупнее' }).click()
  await expect(page.getByText('110 %').first()).toBeVisible()
  await page.getByRole('button', { name: 'Тёмная' }).click()
  await expect(page.locator('html')).toHaveAttribute('data-theme', 'dark')
  // From this click on, names are looked up in English, also after the restart.
  await page.getByRole('button', { name: 'English' }).click()
  await expect(page.getByRole('heading', { name: 'Settings' })).toBeVisible()
  // The day has 24 hours there, too: what is typed over an evening is not taken for one.
  await page.getByRole('dialog').getByRole('button', { name: 'Calendar', exact: true }).click()
  const end = page.getByLabel('Work day end')
  await end.focus()
  await page.keyboard.type('1015')
  await expect(end).toHaveValue('10:15')

  // The last changes are as old as a blink when the program ends.
  await app.restart()
  page = app.page
  await expect(page.getByRole('button', { name: 'Settings', exact: true })).toBeVisible()
  await expect(page.locator('html')).toHaveAttribute('data-theme', 'dark')
  await expect(page.getByText('Recent', { exact: true })).toBeVisible()
  await expect(page.getByTestId('ui-zoom-pill')).toHaveText('110%')
  await expect(page.locator('.ProseMirror')).toHaveAttribute('spellcheck', 'false')
  // The switch for these buttons was pressed above, which turned them off.
  await expect(page.getByRole('button', { name: 'Back' })).toBeHidden()
})

test('what is typed while the settings load is for their search', async ({ app: { page } }) => {
  await leaveWelcome(page)
  await page.keyboard.type('garden')
  // Replaced by the promise's own resolve as soon as the promise is made. The empty function is
  // there so that the variable has a value from the start.
  let load = () => {}
  const isTyped = new Promise<void>(resolve => {
    load = resolve
  })
  // Holds the dialog's script until load is called. It is set before the reload, so that the fresh
  // page has to ask for the script through this route.
  await page.route('**/assets/settings-dialog-*.js', route => isTyped.then(() => route.continue()))
  // The text must be stored before the reload, or the last check would find the page without it.
  await expect(page.getByText(/^Сохранено/)).toBeVisible()
  await reload(page)
  // With the caret in the page, keys typed too early would land there, and the text would no
  // longer be just garden.
  await expect(page.locator('.ProseMirror')).toBeFocused()
  await page.keyboard.press('Control+Comma')
  await page.keyboard.type('zoom')
  load()
  await expect(page.getByRole('dialog').getByRole('combobox')).toHaveValue('zoom')
  await expect(page.locator('.ProseMirror')).toHaveText('garden')
})

test('a link that is opened elsewhere leaves the keyboard to the settings', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  const text = page.locator('.ProseMirror')
  await page.keyboard.type('Offer')
  await page.keyboard.press('Control+Comma')
  await expect(page.getByPlaceholder('Поиск настроек…')).toBeFocused()
  const [item] = await page.evaluate(() => window.api.invoke('items:list'))
  if (!item) throw new Error('The page is not stored')
  const other = await page.evaluate(
    ({ project_id }) =>
      window.api.invoke('items:create', { type: 'note', title: 'Linked', project_id }),
    item,
  )
  // The new note comes first and the old page last, so that the text checked at the end is that of
  // the first page again. Each round types one x, which makes xx in the search field.
  for (const each of [other, item]) {
    await askRunning(app.home, { address: uriOfItem(each) })
    // Typing before the other tab is active would prove nothing about who has the keyboard then.
    await expect(page.locator('[data-tab-active]')).toHaveAttribute('data-tab-id', each.id)
    await page.keyboard.type('x')
  }
  await expect(page.getByPlaceholder('Поиск настроек…')).toHaveValue('xx')
  await expect(text).toHaveText('Offer')
})

test('the search leads to a control, and a change that cannot be stored is not passed over', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  // In so low a window the control does not simply lie in view, and the search has to bring it
  // there.
  await page.setViewportSize({ width: 900, height: 420 })
  await page.keyboard.press('Control+Comma')
  await page.getByRole('combobox', { name: 'Поиск настроек' }).fill('ЁЛОЧКИ')
  await page.keyboard.press('Enter')
  const typography = page.getByRole('switch', { name: 'Типографика при наборе' })
  await expect(typography).toBeInViewport()

  // No file can take the place of a folder.
  const file = join(app.home, 'settings.json')
  rmSync(file, { force: true })
  // A folder with another one inside cannot be replaced by a file, so the save fails for as long
  // as it is there.
  mkdirSync(join(file, 'in the way'), { recursive: true })
  await typography.click()
  await expect(page.getByText('Ошибка сохранения')).toBeVisible()
  // Escape does not close the dialog while the change is still unsaved.
  await page.keyboard.press('Escape')
  await expect(typography).toBeVisible()

  // With the way free, the next Escape stores the change that the dialog has kept and closes it.
  // The switch is not pressed a second time.
  rmSync(file, { recursive: true })
  await page.keyboard.press('Escape')
  await expect(page.getByRole('dialog')).toBeHidden()
  expect((await settingsOf(page)).editor.typographyEnabled).toBe(true)
})

test('who closes the settings writes on in the page, however slowly they are stored', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  await expect(page.locator('.ProseMirror')).toBeFocused()
  await page.evaluate(() => {
    const { api } = window
    // Only saving waits, for half a second; all other requests go straight on. It calls the api
    // taken out before the replacement, as window.api would lead back to this function.
    const invoke = async (...request: Parameters<typeof api.invoke>) => {
      if (request[0] === 'settings:save') await new Promise(resolve => setTimeout(resolve, 500))
      return api.invoke(...request)
    }
    window.api = { ...api, invoke: invoke as typeof api.invoke }
  })
  await page.keyboard.press('Control+Comma')
  await page.getByRole('button', { name: 'Подключение', exact: true }).click()
  await page.getByRole('textbox', { name: 'Модель' }).fill('own')
  await page.keyboard.press('Escape')
  // Typed while the save is still held back, so these letters show where the keyboard is in the
  // meantime.
  await page.keyboard.type('next')
  await expect(page.locator('.ProseMirror')).toHaveText('next')
  expect((await settingsOf(page)).llm.model).toBe('own')

  // Whoever presses Escape again and again can open them anew at once.
  await page.keyboard.press('Control+Comma')
  await page.getByRole('textbox', { name: 'Модель' }).fill('other')
  // Marks the dialog that is about to close. It may still be in the document when the new one
  // opens, and only a dialog without the mark counts.
  await page.getByRole('dialog').evaluate(dialog => dialog.setAttribute('data-former', ''))
  for (let press = 0; press < 3; press++) await page.keyboard.press('Escape')
  await page.keyboard.press('Control+Comma')
  await expect(page.locator('[role=dialog]:not([data-former])')).toBeVisible()
})

function settingsOf(page: Page) {
  return page.evaluate(() => window.api.invoke('settings:get'))
}

/**
 * An element without a box counts as 0 wide, so a poll for a greater width goes on instead of
 * failing on null.
 */
async function widthOf(page: Page): Promise<number> {
  return (await page.locator('.ProseMirror').boundingBox())?.width ?? 0
}
