/*
 * Drops real files and folders onto the program's window and checks where they end up: as chips in
 * the text, in the strip of attachments below it, as new pages in a project, or as the text of a
 * code page. A test first writes its files into the directory that the app fixture hands over,
 * leaves the welcome screen, and then drops at window coordinates, taken from an element's box or
 * fixed by hand. Results are read off the page, and in one test from storage through the bridge.
 * Within a test the order of steps matters, since later ones work on the chips and pages that
 * earlier ones left behind.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { utils, write } from '@e965/xlsx'
import type { Locator } from '@playwright/test'
import { expect, leaveWelcome, test } from './app'
import { dropFiles } from './drop-files'

/**
 * Callbacks given to evaluate run in the browser, where this global exists. The declaration is for
 * the type checker and leaves nothing at run time.
 */
declare const window: { api: import('../../bridge/page-bridge').PageBridge }

test('files dropped on a page stay with it, as chips, tables and below the text', async ({
  app,
}) => {
  const { files } = app
  // Not a constant, because a restart brings a new page object. Locators made from the old one
  // don't follow, so after the restart they are built again.
  let { page } = app
  const book = utils.book_new()
  // The price is a real number in the workbook. The preview has to write it with a comma, so 12.5
  // is looked for as 12,5.
  const rows = [
    ['Товар', 'Цена'],
    ['Стол', 12.5],
  ]
  utils.book_append_sheet(book, utils.aoa_to_sheet(rows), 'Мебель')
  writeFileSync(`${files}/смета.xlsx`, write(book, { type: 'buffer', bookType: 'xlsx' }))
  writeFileSync(`${files}/план.pdf`, 'x')

  await leaveWelcome(page)
  const text = page.locator('.ProseMirror')
  await expect(text).toBeFocused()
  await page.keyboard.type('Ремонт')
  await page.keyboard.press('Enter')
  // A box is null while its element isn't visible, and then the zeros stand in for it.
  const { x = 0, y = 0 } = (await text.boundingBox()) ?? {}
  await dropFiles(page, [`${files}/смета.xlsx`, `${files}/план.pdf`], { x: x + 200, y: y + 60 })
  const chips = page.locator('.note-file-chip-name')
  await expect(chips).toHaveText(['смета.xlsx', 'план.pdf'])

  await page.getByRole('button', { name: 'Просмотр' }).click()
  await expect(page.locator('.note-sheet-table')).toContainText('12,5')
  await page.getByRole('button', { name: 'В таблицу' }).click()
  await expect(page.getByText('Преобразовано в таблицу')).toBeVisible()
  await expect(page.locator('.ProseMirror th')).toHaveText(['Товар', 'Цена'])
  // One undo has to take back the whole conversion: the table goes and both chips are there again.
  await page.keyboard.press('Control+z')
  await expect(chips).toHaveCount(2)

  // The last menu belongs to план.pdf, the second chip. Taking it out of the text keeps the file,
  // which is then counted in the strip below.
  await page.getByRole('button', { name: '⋯' }).last().click()
  await page.getByRole('menuitem', { name: 'Убрать из текста' }).click()
  await expect(page.getByText('Вложения (1)')).toBeVisible()
  // After a restart nothing can come from the window's memory, so the missing chip and the kept
  // attachment must both have been stored.
  await app.restart()
  page = app.page
  await expect(page.locator('.note-file-chip-name')).toHaveText(['смета.xlsx'])
  await page.getByText('Вложения (1)').click()
  await page.getByRole('button', { name: /^план.pdf/ }).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Вставить в текст' }).click()
  await expect(page.locator('.note-file-chip-name')).toHaveText(['смета.xlsx', 'план.pdf'])
  // With its last file back in the text the strip goes away altogether, rather than showing a
  // zero.
  await expect(page.getByText(/^Вложения/)).toHaveCount(0)

  // Deleted from the page, it doesn't come back with its chip.
  await page.getByRole('button', { name: '⋯' }).first().click()
  await page.getByRole('menuitem', { name: 'Убрать из текста' }).click()
  // Out of the text first, because the entry that deletes the file itself is used from the strip,
  // where a file without a chip is listed.
  await page.getByRole('button', { name: /^смета.xlsx/ }).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Удалить…' }).click()
  // Two confirmations follow one another, with the same name on their buttons. The exact match
  // keeps the menu's own entry, which ends in dots, from being taken for them.
  for (let asked = 0; asked < 2; asked++) {
    await page.getByRole('button', { name: 'Удалить', exact: true }).click()
  }
  await expect(page.getByText(/^Вложения/)).toHaveCount(0)
  // The click puts the caret back into the text, so that the undo reaches the editor. It brings
  // back the chip but not its deleted file, and of the buttons only the menu is left.
  await page.locator('.ProseMirror').getByText('Ремонт').click()
  await page.keyboard.press('Control+z')
  const former = page.locator('.note-file-chip', { hasText: 'смета.xlsx' })
  await expect(former).toContainText('файла больше нет')
  await expect(former.getByRole('button')).toHaveText(['⋯'])
})

test('a file moves to another place of its page, and the next one can be dropped', async ({
  app,
}) => {
  const { page, files } = app
  writeFileSync(`${files}/план.pdf`, 'x')
  writeFileSync(`${files}/счёт.pdf`, 'x')
  await leaveWelcome(page)
  const text = page.locator('.ProseMirror')
  await expect(text).toBeFocused()
  await page.keyboard.type('/колонки')
  await page.keyboard.press('Enter')
  const cells = text.locator('.note-layout-col')
  // Gives the middle of an element in window coordinates, as dropFiles expects them: a box at 100,
  // 40 that is 200 by 20 gives 200, 50.
  const centreOf = async (place: Locator) => {
    const { x = 0, y = 0, width = 0, height = 0 } = (await place.boundingBox()) ?? {}
    return { x: x + width / 2, y: y + height / 2 }
  }
  await dropFiles(page, [`${files}/план.pdf`], await centreOf(cells.first()))
  // A drag inside the page this time, of a chip that is already there. It must leave the first
  // column and not be copied.
  await page.getByText('план.pdf').dragTo(cells.last())
  await expect(cells.last()).toContainText('план.pdf')
  await expect(cells.first()).not.toContainText('план.pdf')

  // Below the code that it is dropped on, wherever one wrote last.
  await text.locator('> p').last().click()
  await page.keyboard.type('/код')
  await page.keyboard.press('Enter')
  // Moves the caret far from the code. If the drop went by the caret instead of the pointer, the
  // file would land in this column and the check below would fail.
  await cells.first().click()
  await dropFiles(page, [`${files}/счёт.pdf`], await centreOf(text.locator('.cm-content')))
  // The sibling selector matches what comes after the code block, so a chip above it or in the
  // columns isn't counted.
  const below = text.locator('.note-code-block ~ *').getByText('счёт.pdf')
  await expect(below).toBeVisible()
  await text.locator('> p').last().click()
  await page.keyboard.type('/секция')
  await page.keyboard.press('Enter')
  await cells.first().click()
  await dropFiles(page, [`${files}/счёт.pdf`], await centreOf(text.getByLabel('Название секции')))
  // The section was made in the last paragraph, which is below the code too. The same file dropped
  // there makes the second match.
  await expect(below).toHaveCount(2)

  // The moved chip is drawn anew: nobody heard that its drag had ended.
  const project = await centreOf(page.locator('[data-os-drop-project]').first())
  await page.mouse.move(project.x, project.y)
  await dropFiles(page, [`${files}/счёт.pdf`], project)
  await expect(page.getByText(/^Создано/)).toBeVisible()
})

test('a file in a narrow column has its name, and keeps its buttons there', async ({ app }) => {
  const { page, files } = app
  writeFileSync(`${files}/смета.xlsx`, 'x')
  await leaveWelcome(page)
  await page.keyboard.type('/колонки')
  await page.keyboard.press('Enter')
  await page.setViewportSize({ width: 730, height: 700 })
  const cell = page.locator('.note-layout-col').first()
  // Adds the right edge to the box, so that a button can be compared with the column it must not
  // stick out of.
  const boxOf = async (place: Locator) => {
    const { x = 0, y = 0, width = 0 } = (await place.boundingBox()) ?? {}
    return { x, y, width, right: x + width }
  }
  const { x, y, right } = await boxOf(cell)
  await dropFiles(page, [`${files}/смета.xlsx`], { x: x + 20, y: y + 20 })
  // Until it is stored, its name stands in its place.
  await expect(cell.getByRole('button').first()).toBeVisible()
  expect((await boxOf(cell.getByText('смета.xlsx'))).width).toBeGreaterThan(60)
  // This list is taken at once, without waiting for buttons to come. The check for the first
  // visible one has to stand before it, or the loop could run over nothing.
  for (const button of await cell.getByRole('button').all()) {
    expect((await boxOf(button)).right).toBeLessThan(right)
  }
})

test('a folder dropped on a project comes with all that lies in it', async ({ app }) => {
  const { page, files } = app
  mkdirSync(`${files}/Архив/2024`, { recursive: true })
  writeFileSync(`${files}/Архив/договор.txt`, 'Договор')
  writeFileSync(`${files}/Архив/2024/план.pdf`, 'x')
  await leaveWelcome(page)
  const project = page.locator('[data-os-drop-project]').first()
  const { x = 0, y = 0 } = (await project.boundingBox()) ?? {}
  // The second round drops the same folder where the first has already put one, and must report
  // the same numbers.
  for (const _ of ['once', 'again']) {
    await dropFiles(page, [`${files}/Архив`], { x: x + 60, y: y + 10 })
    await expect(page.getByText('Создано — страниц: 1, вложений: 1')).toBeVisible()
    await page.getByRole('button', { name: 'Открыть', exact: true }).click()
  }
  // The second folder went into the first, and its text beside the other one.
  await expect(page.getByText('договор (2).txt').first()).toBeVisible()
  await expect(page.locator('.cm-content')).toHaveText('Договор')
  await page.getByRole('button', { name: 'Развернуть проект' }).click()
  // The locator has to match a single element, so a second Архив beside the first would fail here.
  await expect(page.locator('[data-os-drop-folder]')).toContainText('Архив(4)')
})

test('a file dropped on a text page keeps its line breaks', async ({ app }) => {
  const { page, files } = app
  await leaveWelcome(page)
  await page.keyboard.press('Control+Alt+KeyN')
  const text = page.locator('.cm-content')
  await expect(text).toBeFocused()
  // Reads the body from storage, because the editor's lines don't show which kind of break ended
  // them.
  const stored = () =>
    page.evaluate(async () => {
      const pages = await window.api.invoke('items:list')
      const id = pages.find(({ body_format }) => body_format === 'text')?.id ?? ''
      return (await window.api.invoke('items:get', { id }))?.body
    })
  // Windows breaks first, into an empty page, then Unix ones. By then the page has text, so the
  // program asks whether to replace it, and the second round has to answer.
  for (const lines of ['@echo off\r\necho 1\r\n', '#!/bin/sh\necho 2\n']) {
    writeFileSync(`${files}/start.txt`, lines)
    await dropFiles(page, [`${files}/start.txt`], { x: 700, y: 400 })
    if (lines.startsWith('#')) {
      await page.getByRole('button', { name: 'Заменить', exact: true }).click()
    }
    // Storing takes a moment, hence the polling. The comparison is exact: a \r\n that became \n
    // would never match.
    await expect.poll(stored).toBe(lines)
  }
})

test('what is dropped stays away from pages and days that are hidden there', async ({ app }) => {
  const { page, files } = app
  writeFileSync(`${files}/план.txt`, 'План')
  await leaveWelcome(page)
  await page.keyboard.press('Control+Alt+KeyN')
  const text = page.locator('.cm-content')
  await expect(text).toBeFocused()
  const middle = { x: 700, y: 400 }
  // The text page stays open behind both views. The message of the first drop is still there at
  // the second, so 1 is expected and then 2.
  for (const [count, view] of ['Доска', 'Календарь'].entries()) {
    await page.getByRole('button', { name: view, exact: true }).first().click()
    await dropFiles(page, [`${files}/план.txt`], middle)
    await expect(page.getByText('Создано — страниц: 1')).toHaveCount(count + 1)
  }
  await expect(page.locator('.fc-timegrid')).toBeVisible()
  await page.getByRole('button', { name: 'Документы', exact: true }).click()
  await page.keyboard.press('Control+Comma')
  await expect(page.getByRole('dialog')).toBeVisible()
  await dropFiles(page, [`${files}/план.txt`], middle)
  // Asked by attribute, since a search by role passes over what an open dialog hides from
  // assistive technology. The 3 pages come from the board, the calendar and this drop.
  await expect(page.locator('[role=treeitem]').filter({ hasText: /^план/ })).toHaveCount(3)
  await page.keyboard.press('Escape')
  await expect(page.getByRole('treeitem', { name: /^план/ })).toHaveCount(3)
  // None of the three drops may have gone into the page that was open underneath.
  await expect(text).toHaveText('')

  const row = await page.getByRole('treeitem', { name: 'план.txt' }).boundingBox()
  if (!row) throw new Error('The page is not in the tree')
  await page.mouse.move(row.x + 40, row.y + 10)
  await page.mouse.down()
  // Moving in 12 steps sends pointer moves along the way, as a hand would, instead of one jump to
  // the end.
  await page.mouse.move(middle.x, middle.y, { steps: 12 })
  await page.mouse.up()
  // The page was let go where the calendar's days had been shown before. Had the hidden calendar
  // taken it, something would now be planned.
  await page.getByRole('button', { name: 'Календарь', exact: true }).click()
  await expect(page.getByText('Впереди ничего не запланировано')).toBeVisible()
})
