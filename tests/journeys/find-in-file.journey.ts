/*
 * Searches a log of 400,000 lines inside the program and turns the matches into a page of their
 * own. The file is dropped into the text through the browser's debugging protocol, then searched
 * twice: from its chip, with a query that finds nothing, and from the strip below the text, where
 * the matches are cut into whole records and extracted. The popover's locator serves both
 * searches.
 */
import { writeFileSync } from 'node:fs'
import iconv from 'iconv-lite'
import { expect, leaveWelcome, test } from './app'

test('what is found in a long file becomes a page, and the file stays as it is', async ({
  app,
}) => {
  const { page, files } = app
  const line = (n: number) => `строка ${n}${n % 50_000 === 7 ? ' Ошибка диска' : ''}\r\n`
  const log = Array.from({ length: 400_000 }, (_, n) => line(n)).join('')
  writeFileSync(`${files}/сервер.log`, iconv.encode(log, 'win1251'))

  await leaveWelcome(page)
  const text = page.locator('.ProseMirror')
  await expect(text).toBeFocused()
  const { x = 0, y = 0 } = (await text.boundingBox()) ?? {}
  const browser = await page.context().newCDPSession(page)
  const data = { items: [], files: [`${files}/сервер.log`], dragOperationsMask: 1 }
  // The browser expects a drag in this order: it enters, moves over the target, and is dropped.
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await browser.send('Input.dispatchDragEvent', { type, x: x + 200, y: y + 20, data })
  }

  await page.getByRole('button', { name: 'Найти в файле…' }).click()
  const popover = page.getByRole('dialog', { name: 'Извлечение из «сервер.log»' })
  await expect(popover).toBeVisible()
  // At once, while the file is being read.
  await page.keyboard.type('no such')
  // The gap between the thousands may be a no-break space, which \s matches as well.
  await expect(popover).toContainText(/Windows-1251 · строк: 400\s000/)
  await expect(popover.getByLabel('Что искать')).toHaveValue('no such')
  await page.keyboard.press('Enter')
  await expect(popover).toContainText('Совпадений нет')
  await page.keyboard.press('Escape')
  await expect(popover).toBeHidden()

  // The same file from the strip below the text.
  await page.getByRole('button', { name: '⋯' }).last().click()
  await page.getByRole('menuitem', { name: 'Убрать из текста' }).click()
  await page.getByText('Вложения (1)').click()
  await page.getByRole('button', { name: /^сервер.log/ }).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Найти в файле…' }).click()
  // In lower case, while the file has a capital letter: the search has to ignore case.
  await popover.getByLabel('Что искать').fill('ошибка')
  await page.keyboard.press('Enter')
  await expect(popover).toContainText('Нашлось совпадений: 8')
  await expect(popover.locator('mark').first()).toBeInViewport()
  await popover.getByRole('button', { name: 'Настроить' }).click()
  await expect(popover.getByRole('button', { name: 'В страницу' })).toBeVisible()
  await popover.getByLabel('Записи целиком').check()
  await expect(popover.getByRole('button', { name: 'В страницу' })).toBeHidden()
  await expect(popover.getByText('Задайте разделитель записи')).toBeVisible()
  // Each line begins with this word, so splitting at it gives one record a line, and 8 matching
  // records.
  await popover.getByLabel('Разделитель записи').fill('строка')
  await popover.getByLabel('Что искать').press('Enter')
  // The first record is checked by its text, the other 7 just for not being empty.
  await expect(popover.locator('li')).toHaveText([/^строка 7 Ошибка диска/, ...Array(7).fill(/./)])
  await popover.getByRole('button', { name: 'В страницу' }).click()

  await expect(page.getByText('Извлечено: записано 8 из 8 совпавших')).toBeVisible()
  await expect(popover).toBeHidden()
  await expect(page.getByRole('button', { name: /ошибка — сервер.log/ })).toBeVisible()
  // Counted from zero, this is the eighth line: 7 + 7 × 50,000 = 350007.
  await expect(page.locator('.cm-line').nth(7)).toHaveText('строка 350007 Ошибка диска')
})
