import type { Page } from '@playwright/test'
import { expect, test } from './app'

declare const window: { api: import('../../bridge/page-bridge').PageBridge }

const text = (page: Page) => page.locator('.ProseMirror')

async function newPage(page: Page): Promise<void> {
  await expect(page.getByTestId('onboarding-welcome')).toBeVisible()
  await page.keyboard.press('Escape')
  // A new store opens with a page to write on.
  await expect(text(page)).toBeFocused()
  await page.keyboard.press('Control+KeyN')
  // Until then the keys go to the page that was open.
  await expect(page.getByRole('button', { name: 'Закрыть вкладку' })).toHaveCount(2)
  await expect(text(page)).toBeFocused()
}

test('a page is written, found again after a restart, and its steps can still be undone', async ({
  app,
}) => {
  await newPage(app.page)
  const { keyboard } = app.page
  await keyboard.type('/h1')
  await keyboard.press('Enter')
  await keyboard.type('Поездка')
  await keyboard.press('Enter')
  await keyboard.type('[x] паспорт')
  await keyboard.press('Enter')
  await keyboard.type('билеты')
  await expect(text(app.page).locator('h1')).toHaveText('Поездка')
  await expect(app.page.getByText(/^Сохранено/)).toBeVisible()

  await app.restart()
  await expect(text(app.page).locator('h1')).toHaveText('Поездка')
  await expect(text(app.page).locator('li[data-done="true"]')).toHaveText('паспорт')
  await text(app.page).getByText('билеты').click()
  await app.page.keyboard.press('Control+KeyZ')
  await expect(text(app.page).getByText('билеты')).toHaveCount(0)
  await app.page.keyboard.press('Control+KeyY')
  await expect(text(app.page).getByText('билеты')).toBeVisible()
})

test('a link to another page shows its title, and leads there', async ({ app }) => {
  const { page } = app
  await newPage(page)
  const uri = await page.evaluate(async () => {
    const [project] = await window.api.invoke('projects:list')
    const item = await window.api.invoke('items:create', {
      type: 'note',
      title: 'Маршрут',
      project_id: project?.id ?? '',
      body: '<p>Сначала на север</p>',
      prepend_note_date: false,
    })
    return `zelkora://${project?.id}/note/${item.slug}`
  })
  await page.keyboard.type(`см. ${uri} `)
  // An address becomes a title when one leaves the text.
  await page
    .getByRole('textbox', { name: /Название|заголов/i })
    .first()
    .click()
  const link = text(page).getByRole('link', { name: 'Маршрут' })
  await expect(link).toBeVisible()
  await link.click()
  await expect(text(page)).toContainText('Сначала на север')
})

test('find and replace, in a page of formatted text', async ({ app }) => {
  const { page } = app
  await newPage(page)
  await page.keyboard.type('кот и котёнок')
  await page.keyboard.press('Enter')
  await page.keyboard.type('кот спит')
  await page.keyboard.press('Control+KeyF')
  await page.keyboard.type('кот')
  await expect(page.getByRole('status').filter({ hasText: /^3$/ })).toBeVisible()
  await page.keyboard.press('Enter')
  await expect(page.getByText('1 из 3')).toBeVisible()
  await page.keyboard.press('Control+KeyH')
  await expect(page.getByRole('textbox', { name: 'Заменить на' })).toBeFocused()
  await page.keyboard.type('пёс')
  await page.getByRole('button', { name: 'Заменить все' }).click()
  await expect(text(page)).toContainText('пёс и пёсёнок')
  await page.keyboard.press('Escape')
  await expect(text(page)).toBeFocused()
})

test('whoever writes goes on writing: below the text, after a tick, in code, in the next tab', async ({
  app,
}) => {
  const { page } = app
  const { keyboard } = page
  await newPage(page)
  await keyboard.press('Escape')
  await text(page).click({ position: { x: 100, y: 300 } })
  await keyboard.type('[] билеты')
  await text(page).getByRole('checkbox').click()
  await keyboard.type(' туда')
  await expect(text(page).locator('li[data-done="true"]')).toHaveText('билеты туда')

  await keyboard.press('Enter')
  await keyboard.press('Enter')
  await keyboard.type('/код')
  await keyboard.press('Enter')
  await keyboard.press('ArrowUp')
  await keyboard.type('let a')
  await expect(text(page).locator('.cm-line')).toHaveText('let a')
  // What is selected in the page stays when letters come into the code.
  await text(page).locator('> p').last().click()
  await keyboard.press('Control+KeyA')
  await text(page).locator('.cm-line').click()
  await keyboard.insertText('б')
  await expect(text(page).locator('.cm-line')).toHaveText('let aб')
  await expect(text(page).locator('li')).toHaveText('билеты туда')

  await text(page).locator('> p').last().click()
  await keyboard.type('первая ')
  await keyboard.press('Control+KeyN')
  await expect(text(page)).toHaveText('')
  await keyboard.type('вторая')
  await keyboard.press('Control+Shift+Tab')
  await keyboard.type('страница')
  await expect(text(page).locator('> p').last()).toHaveText('первая страница')
})
