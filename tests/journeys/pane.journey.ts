import type { Page } from '@playwright/test'
import { expect, test } from './app'
import { makeCuttable } from './connection'

declare const window: Window &
  typeof globalThis & {
    // Set by `makeCuttable`.
    connection: { cut(): void; mend(): void }
  }

const code = (page: Page) => page.locator('.cm-content')
const rich = (page: Page) => page.locator('.ProseMirror')

async function newTextPage(page: Page): Promise<void> {
  await page.keyboard.press('Control+Alt+KeyN')
  await expect(code(page)).toBeFocused()
}

async function leaveWelcome(page: Page): Promise<void> {
  await expect(page.getByTestId('onboarding-welcome')).toBeVisible()
  await page.keyboard.press('Escape')
  // A new store opens with a page to write on.
  await expect(rich(page)).toBeFocused()
}

test('what can’t be saved is told, never closed away, and saved as soon as it can be', async ({
  app,
}) => {
  const { page } = app
  await expect(page.getByTestId('onboarding-welcome')).toBeVisible()
  await makeCuttable(page)
  await leaveWelcome(page)
  await newTextPage(page)
  await page.keyboard.type('раз')
  await expect(page.getByText(/^Сохранено/)).toBeVisible()

  await page.evaluate(() => window.connection.cut())
  await page.keyboard.type(' два')
  await expect(page.getByText('Ошибка сохранения')).toBeVisible()
  // The shell may say so too, of its own lists.
  await page.getByRole('button', { name: 'Повторить', exact: true }).first().click()
  await page.keyboard.press('Control+KeyW')
  const question = page.getByRole('dialog', { name: 'Закрыть вкладку?' })
  await expect(question).toContainText('Закрыть без сохранения?')
  await question.getByRole('button', { name: 'Отмена' }).click()
  await expect(code(page)).toHaveText('раз два')

  await page.evaluate(() => window.connection.mend())
  await expect(page.getByText(/^Сохранено/)).toBeVisible()
  await app.kill()
  await app.start()
  await expect(code(app.page)).toHaveText('раз два')
})

test('a title is kept while it is still being typed', async ({ app }) => {
  const title = () => app.page.getByRole('textbox', { name: 'Заголовок страницы' })
  await leaveWelcome(app.page)
  await title().fill('Поездка')
  await app.page.keyboard.press('Control+KeyW')
  await expect(title()).toBeHidden()
  await app.page.keyboard.press('Control+Shift+KeyT')
  await expect(title()).toHaveValue('Поездка')

  await title().fill('Поездка на север')
  await app.restart()
  await expect(title()).toHaveValue('Поездка на север')
  await title().fill('Не туда')
  await app.page.keyboard.press('Escape')
  await expect(title()).toHaveValue('Поездка на север')
})

test('both panes of a split keep what was typed last', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  await page.keyboard.type('слева')
  await newTextPage(page)
  await page.keyboard.press('Control+Backslash')
  await expect(page.locator('[data-workspace-pane]')).toHaveCount(2)
  await rich(page).click()
  await page.keyboard.type('!')
  await code(page).click()
  await page.keyboard.type('справа')

  await app.restart()
  await expect(app.page.locator('[data-workspace-pane]')).toHaveCount(2)
  await expect(rich(app.page)).toContainText('слева!')
  await expect(code(app.page)).toHaveText('справа')
  // The undo history comes back as well.
  await code(app.page).click()
  await app.page.keyboard.press('Control+KeyZ')
  await expect(code(app.page)).toHaveText('')
})

test('a version is saved by its name, and stays listed after later edits', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  await newTextPage(page)
  await page.keyboard.type('черновик')
  await expect(page.getByText(/^Сохранено/)).toBeVisible()
  await page.getByRole('button', { name: 'Версии' }).click()
  await page.getByText('Сохранить версию…').click()
  await page.keyboard.type('до правок')
  await page.keyboard.press('Enter')
  await expect(page.getByText('Версия сохранена')).toBeVisible()

  await code(page).click()
  await page.keyboard.type(' и ещё')
  await expect(page.getByText(/^Сохранено/)).toBeHidden()
  await expect(page.getByText(/^Сохранено/)).toBeVisible()
  await page.getByRole('button', { name: 'Версии' }).click()
  await expect(page.getByText('Последние правки')).toBeVisible()
  await expect(page.getByText('до правок')).toBeVisible()
})
