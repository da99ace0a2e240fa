import { mkdirSync, writeFileSync } from 'node:fs'
import { expect, test } from './app'

test('a folder of notes becomes a project, and a second time brings only what is new', async ({
  app,
}) => {
  const { files, page } = app
  mkdirSync(`${files}/Дом`)
  writeFileSync(`${files}/Ремонт.md`, '- [x] замерить\n\nКраска: [[Краска]]')
  writeFileSync(`${files}/Дом/Краска.md`, 'Белая')

  await page.getByRole('button', { name: 'Импортировать заметки…' }).click()
  const wizard = page.getByTestId('import-wizard')
  await wizard.getByRole('button', { name: 'Выбрать папку…' }).click()
  await expect(wizard.getByText('Краска.md')).toBeVisible()
  await wizard.getByLabel('Проект').fill('Квартира')
  await wizard.getByRole('button', { name: 'Импортировать', exact: true }).click()
  await expect(wizard.getByText('2 страниц · 0 текстовых · 0 схем · 1 ссылок')).toBeVisible()
  await wizard.getByRole('button', { name: 'Открыть проект' }).click()
  await expect(wizard).toHaveCount(0)

  const row = (name: string) => page.getByRole('treeitem', { name, exact: true })
  await row('Квартира').press('ArrowRight')
  await row('Ремонт').click()
  const text = page.locator('.ProseMirror')
  await expect(text.getByRole('checkbox')).toBeChecked()
  await text.getByRole('link', { name: 'Краска' }).click()
  await expect(text).toHaveText('Белая')

  writeFileSync(`${files}/Новое.md`, 'Новое')
  await page.keyboard.press('Control+k')
  await page.keyboard.type('>импорт папк')
  await page.keyboard.press('Enter')
  await wizard.getByRole('button', { name: 'Выбрать папку…' }).click()
  await expect(wizard.getByText('1 страниц · 0 текстовых · 0 схем · 0 вложений · 2 уже')).toBeVisible()
  await wizard.getByRole('button', { name: 'Продолжить импорт' }).click()
  await expect(wizard.getByText('Импорт завершён.')).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(row('Новое')).toBeVisible()
})
