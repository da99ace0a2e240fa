/*
 * Takes two sets of notes through an import from end to end: a folder chosen in a wizard, and a
 * mail file dropped on an open page. Each test writes its sources into the directory the app
 * fixture hands out as `files`, then works the page by its visible labels. The first test imports
 * the same folder again with one more note in it, so its second half relies on the project the
 * first half has made. Results are read from the wizard's counts, the tree and the editor.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { expect, leaveWelcome, test } from './app'
import { dropFiles } from './drop-files'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

test('a folder of notes becomes a project, and a second time brings only what is new', async ({
  app,
}) => {
  const { files, page } = app
  mkdirSync(`${files}/Дом`)
  writeFileSync(`${files}/Ремонт.md`, '- [x] замерить\n\nКраска: [[Краска]]')
  // Sixty paragraphs push the link far below the heading it names, so following it has to scroll.
  // The pattern that checks the page counts the same sixty.
  const paint = `# Краска\n\n${'Белая\n\n'.repeat(60)}[Наверх](#краска)`
  writeFileSync(`${files}/Дом/Краска.md`, paint)

  // The new one comes below all others.
  await page.evaluate(async () => {
    for (let at = 1; at <= 30; at++) {
      await window.api.invoke('projects:create', { name: `Проект ${at}` })
    }
  })

  await page.getByRole('button', { name: 'Импортировать заметки…' }).click()
  const wizard = page.getByTestId('import-wizard')
  await wizard.getByRole('button', { name: 'Выбрать папку…' }).click()
  await expect(wizard.getByText('Краска.md')).toBeVisible()
  await wizard.getByLabel('Проект').fill('Квартира')
  await wizard.getByRole('button', { name: 'Импортировать', exact: true }).click()
  // Two files give 2 pages. The link between them is the 1 counted; the jump inside Краска.md adds
  // none.
  await expect(wizard.getByText('2 страницы · 0 текстовых · 0 схем · 1 ссылка')).toBeVisible()
  await wizard.getByRole('button', { name: 'Открыть проект' }).click()
  await expect(wizard).toHaveCount(0)

  const row = (name: string) => page.getByRole('treeitem', { name, exact: true })
  await expect(row('Ремонт')).toBeInViewport({ ratio: 1 })
  await row('Ремонт').click()
  const text = page.locator('.ProseMirror')
  await expect(text.getByRole('checkbox')).toBeChecked()
  await text.getByRole('link', { name: 'Краска' }).click()
  // Its title stands there once, and what led to that as a heading does so still.
  await expect(text).toHaveText(/^(?:Белая){60}Наверх$/)
  await text.getByRole('link', { name: 'Наверх' }).click()
  const title = page.getByRole('textbox', { name: 'Заголовок страницы' })
  await expect(title).toBeInViewport()
  await expect(title).toHaveValue('Краска')

  writeFileSync(`${files}/Новое.md`, 'Новое')
  await page.keyboard.press('Control+k')
  await page.keyboard.type('>импорт папк')
  await page.keyboard.press('Enter')
  // From here on by one key.
  const next = async (name: string) => {
    await expect(wizard.getByRole('button', { name })).toBeFocused()
    await page.keyboard.press('Enter')
  }
  await next('Выбрать папку…')
  // Only Новое.md is new: 1 page to bring, and the 2 from the first round are counted as present.
  await expect(
    wizard.getByText('1 страница · 0 текстовых · 0 схем · 0 вложений · 2 уже'),
  ).toBeVisible()
  await expect(wizard.getByRole('button', { name: 'Продолжить импорт' })).toBeFocused()
  // Playwright sends a further down for a key that is still held as an auto-repeat, so the next
  // one here is no fresh press.
  await page.keyboard.down('Enter')
  await expect(wizard.getByRole('button', { name: 'Открыть проект' })).toBeFocused()
  // Still down, it doesn't go on past the report.
  await page.keyboard.down('Enter')
  await page.keyboard.up('Enter')
  await expect(wizard.getByText('Импорт завершён.')).toBeVisible()
  await next('Открыть проект')
  await expect(row('Новое')).toBeVisible()
})

test('an e-mail dropped on a page comes into its project', async ({ app }) => {
  const { files, page } = app
  const mail = 'From: Анна <anna@example.org>\nSubject: Смета\n\nВо вложении'
  writeFileSync(`${files}/письмо.eml`, mail)
  await leaveWelcome(page)
  const text = page.locator('.ProseMirror')
  await expect(text).toBeFocused()
  const { x = 0, y = 0 } = (await text.boundingBox()) ?? {}
  await dropFiles(page, [`${files}/письмо.eml`], { x: x + 100, y: y + 20 })
  await expect(page.getByText('Импортировать «Смета» от Анна <anna@example.org>?')).toBeVisible()
  await page.getByRole('button', { name: 'Импортировать', exact: true }).click()
  await expect(page.getByText(/Новый проект/).last()).toBeVisible()
  const row = (name: string) => page.getByRole('treeitem', { name, exact: true })
  // The project's row is closed at first; the arrow opens it, so that the row of the mail can be
  // pressed.
  await row('Новый проект').press('ArrowRight')
  await row('Смета').click()
  await expect(text).toContainText('Во вложении')
})
