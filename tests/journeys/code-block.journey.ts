import type { Page } from '@playwright/test'
import { expect, leaveWelcome, test } from './app'

const text = (page: Page) => page.locator('.ProseMirror')
const block = (page: Page) => text(page).locator('.note-code-block')

test('code keeps its language and its folds, and is copied, collapsed and searched in its place', async ({
  app,
}) => {
  const { page } = app
  const { keyboard } = page
  await leaveWelcome(page)
  await expect(text(page)).toBeFocused()
  await keyboard.type('/код')
  await keyboard.press('Enter')
  await keyboard.press('ArrowUp')
  await keyboard.type('def port():')
  await keyboard.press('Enter')
  await keyboard.type('  return 8080')
  await page.getByRole('button', { name: 'Язык блока кода' }).click()
  await keyboard.type('pyt')
  await keyboard.press('Enter')
  await expect(block(page)).toHaveAttribute('data-lang', 'python')
  await block(page).locator('.cm-foldGutter').getByText('▾').click()
  await expect(block(page).locator('.cm-foldPlaceholder')).toBeVisible()

  await page.getByRole('button', { name: 'Копировать', exact: true }).click()
  await expect(page.getByRole('button', { name: 'Скопировано' })).toBeVisible()
  expect(await page.evaluate(() => navigator.clipboard.readText())).toContain('return 8080')
  await page.getByRole('button', { name: 'Свернуть весь блок' }).click()
  await expect(block(page).locator('.cm-content')).toBeHidden()
  await expect(page.getByText(/^Сохранено/)).toBeVisible()

  await app.restart()
  const bar = block(app.page).getByText(/^Python · /)
  await expect(bar).toBeVisible()
  // What the search finds comes into sight.
  await text(app.page).locator('> p').last().click()
  await app.page.keyboard.press('Control+KeyF')
  await app.page.keyboard.type('port')
  await app.page.keyboard.press('Enter')
  await expect(bar).toBeHidden()
  await expect(block(app.page).locator('.cm-line').first()).toContainText('def port():')
  await expect(block(app.page).locator('.cm-foldPlaceholder')).toBeVisible()
})

test('a diagram is drawn in its place, and its text is a double click away', async ({ app }) => {
  const { page } = app
  const { keyboard } = page
  await leaveWelcome(page)
  await expect(text(page)).toBeFocused()
  await keyboard.type('/mermaid')
  await keyboard.press('Enter')
  const drawing = block(page).locator('svg[id^="mermaid"]')
  await expect(drawing).toContainText('Начало')
  await block(page).hover()
  await page.getByRole('button', { name: 'Вид схемы' }).click()
  await keyboard.press('ArrowDown')
  await keyboard.press('Enter')
  await expect(drawing).toContainText('Пользователь')
  await drawing.dblclick({ position: { x: 20, y: 20 } })
  await expect(block(page).locator('.cm-content')).toBeFocused()
  await keyboard.press('Control+End')
  await keyboard.type('!')
  await expect(block(page).locator('.cm-line').last()).toHaveText(/данные!$/)
  await keyboard.press('Control+KeyZ')
  await keyboard.press('Control+KeyZ')
  await expect(block(page).locator('.cm-line').first()).toHaveText('flowchart TD')
})
