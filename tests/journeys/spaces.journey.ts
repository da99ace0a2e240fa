import type { Page } from '@playwright/test'
import { expect, leaveWelcome, test } from './app'

const text = (page: Page) => page.getByRole('textbox', { name: 'Текст заметки' })
const tabs = (page: Page) => page.locator('[data-workspace-tab]')

async function begin(page: Page): Promise<void> {
  await leaveWelcome(page)
  await expect(text(page)).toBeFocused()
}

test('the space one worked in comes back after a restart, with both panes', async ({ app }) => {
  const { page } = app
  await begin(page)
  await page.keyboard.type('работа')
  await page.getByTestId('space-switcher').click()
  await page.getByText('Новый спейс').click()
  await page.keyboard.type('Дом')
  await page.keyboard.press('Enter')
  await expect(page.getByTestId('space-switcher')).toHaveText('Дом')
  for (const line of ['сад', 'огород']) {
    await page.keyboard.press('Control+KeyN')
    await expect(text(page)).toHaveText('')
    await expect(text(page)).toBeFocused()
    await page.keyboard.type(line)
  }
  await page.keyboard.press('Control+Backslash')
  await expect(text(page)).toHaveText(['сад', 'огород'])

  await app.restart()
  await expect(app.page.getByTestId('space-switcher')).toHaveText('Дом')
  await expect(text(app.page)).toHaveText(['сад', 'огород'])
})

test('the keys lead back into the page from its title and its tab', async ({ app }) => {
  const { page } = app
  await begin(page)
  await page.getByRole('textbox', { name: 'Заголовок страницы' }).fill('Сад')
  await page.keyboard.press('Enter')
  await page.keyboard.type('яблони')
  await expect(text(page)).toHaveText('яблони')

  await page.keyboard.press('Control+KeyN')
  await expect(tabs(page)).toHaveCount(2)
  await tabs(page).first().click()
  await expect(text(page)).toHaveText('яблони')
  await page.keyboard.type('и ')
  await expect(text(page)).toContainText('и ')
  await tabs(page).first().dblclick()
  await page.keyboard.press('Escape')
  await expect(text(page)).toBeFocused()

  // On Linux the middle button also pastes what was selected last.
  const before = (await text(page).textContent()) ?? ''
  await text(page).getByText('яблони').dblclick()
  await page.keyboard.press('End')
  await tabs(page).last().click({ button: 'middle' })
  await expect(tabs(page)).toHaveCount(1)
  await expect(text(page)).toHaveText(before)
})
