/*
 * Drives the running app through Playwright and checks how tables in notes behave for someone at
 * the keyboard, the mouse or the touch screen. Small tables are typed cell by cell with
 * writeTable. Larger ones are stored as HTML through the page's bridge and opened from the search,
 * or grow out of a synthetic paste. The results are read back from the DOM, from element boxes and
 * from the exported spreadsheets. Steps within a test build on one another: caret, filters,
 * sorting and undo history carry over, so moving or adding a step changes what later key presses
 * and counts mean.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { read } from '@e965/xlsx'
import type { Locator, Page } from '@playwright/test'
import { expect, leaveWelcome, test } from './app'
import { compose } from './input-method'

/**
 * Types alone: the callbacks given to page.evaluate run in the browser, where window.api comes
 * from the page, so nothing is imported here at run time.
 */
declare const window: { api: import('../../bridge/page-bridge').PageBridge }

/**
 * The copy of the header that shows while scrolling is a table too, inside
 * .note-table-sticky-head. Asking for a direct child of .tableWrapper leaves it out, so locators
 * built on this one mean the real table.
 */
const table = (page: Page) => page.locator('.note-table-frame .tableWrapper > table')
/**
 * One string per visible body row, header included, with the paragraph texts joined by spaces.
 * Hidden rows and the totals in tfoot are left out, and an empty cell still adds its space: a name
 * and two empty cells read as 'Новый  '. It is a snapshot that does not wait, so let the page
 * settle first.
 */
const rows = (page: Page) =>
  table(page)
    .locator('tbody tr:visible')
    .evaluateAll(lines =>
      lines.map(line =>
        [...line.querySelectorAll('th p, td p')].map(cell => cell.textContent).join(' '),
      ),
    )

/**
 * Measures the cells of the first row, so merged header cells would give fewer numbers than there
 * are columns. Rounding to whole pixels lets the results be compared with toEqual.
 */
const columnWidths = (page: Page) =>
  table(page)
    .locator('tbody tr:first-child > *')
    .evaluateAll(cells => cells.map(cell => Math.round(cell.getBoundingClientRect().width)))

// The table's menu stays open for several switches.
async function choose(page: Page, ...names: string[]): Promise<void> {
  await page.getByRole('button', { name: 'Таблица', exact: true }).click()
  for (const name of names) {
    // Names that begin with 'В' or 'Экспорт' are plain commands, the others are switches with a
    // checkbox role, and asking for one role doesn't find the other. A plain command with a
    // different beginning needs a place in this pattern.
    await page
      .getByRole(/^(?:В|Экспорт)/.test(name) ? 'menuitem' : 'menuitemcheckbox', { name })
      .click()
  }
  // A plain command has closed the menu by now, while switches leave it open. Escape is pressed
  // only when the menu is still there, as otherwise the key would go to the page.
  if (await page.getByRole('menuitemcheckbox').first().isVisible()) {
    await page.keyboard.press('Escape')
  }
}

/**
 * Leaves a table of three columns and four rows, the first of them a header, with the caret in the
 * last cell, '4,5'. The tests rely on these numbers for their sums and orders.
 */
async function writeTable(page: Page): Promise<void> {
  await leaveWelcome(page)
  await page.locator('.ProseMirror').click()
  await page.getByRole('button', { name: 'Таблица' }).click()
  const cells = [
    'Кто',
    'Цена',
    'Вес',
    'Ильин',
    '31200',
    '3',
    'Ход',
    '4000',
    '12',
    'Груз',
    '900',
    '4,5',
  ]
  // The caret starts in the first cell, so the first word needs no Tab. The other eleven each
  // follow one, which also leads from 'Вес' at the end of a row to 'Ильин' at the start of the
  // next.
  for (const [at, cell] of cells.entries()) {
    if (at > 0) await page.keyboard.press('Tab')
    await page.keyboard.type(cell)
  }
  expect(await rows(page)).toEqual(['Кто Цена Вес', 'Ильин 31200 3', 'Ход 4000 12', 'Груз 900 4,5'])
}

test('a table is typed cell by cell, sorted, filtered and added up', async ({ app }) => {
  const { page } = app
  await writeTable(page)
  const widths = await columnWidths(page)
  // No letter has moved a column.
  expect(widths).toEqual(Array(3).fill(widths[0]))
  await choose(page, 'Сортировка', 'Фильтр', 'Итоги')
  const totals = table(page).locator('tfoot td')
  // 31200 + 4000 + 900 = 36100 and 3 + 12 + 4,5 = 19,5, written with Russian separators. The first
  // column holds no numbers and gets a dash.
  await expect(totals).toHaveText(['—', 'Σ 36 100', 'Σ 19,5'])
  // What is said of the first column stands below it, and not below the numbers.
  await choose(page, 'Нумерация строк')
  // Takes the first cell of the header, of each body row and of the totals. A set with one member
  // means that they share the same left padding.
  const rooms = await table(page)
    .locator('tr > :first-child')
    .evaluateAll(cells => cells.map(cell => getComputedStyle(cell).paddingLeft))
  expect(new Set(rooms).size).toBe(1)
  await choose(page, 'Нумерация строк')

  // A press beside the word in a header means its column.
  const price = table(page).locator('th').nth(1)
  // Half the column's width lies to the right of the short word, so the press hits the cell and
  // not its text. The caret must still land behind the word, which '?' then shows.
  await price.click({ position: { x: (widths[1] ?? 0) / 2, y: 16 } })
  await page.keyboard.type('?')
  await expect(price).toContainText('Цена?')
  await page.keyboard.press('Backspace')

  // A composed word keeps nothing of its keystrokes there, either.
  await page.keyboard.press('Shift+ArrowDown')
  // The selection made with Shift covers the header's word, so the composed character takes its
  // place. One undo must then bring the whole word back, not some step of the composition.
  await compose(page, 'n', 'に', '日')
  await expect(price.locator('p')).toHaveText('日')
  await page.keyboard.press('Control+KeyZ')
  await expect(price.locator('p')).toHaveText('Цена')

  // Arrows start at the end of what Tab has selected.
  for (const [key, cell] of Object.entries({ ArrowRight: 'Вес!', ArrowDown: '!3' })) {
    // Tab leads to 'Вес' and selects its text. ArrowRight puts the caret behind the word, giving
    // 'Вес!', and ArrowDown goes to the cell below, in front of its 3, giving '!3'. Backspace then
    // restores the text for the next round.
    await price.click()
    await page.keyboard.press('Tab')
    await page.keyboard.press(key)
    await page.keyboard.type('!')
    await expect(table(page).getByText(cell, { exact: true })).toBeVisible()
    await page.keyboard.press('Backspace')
  }

  const sort = table(page).getByRole('button', { name: 'Сортировать столбец' }).nth(1)
  await sort.click()
  expect((await rows(page))[1]).toBe('Груз 900 4,5')
  // The restart must not come before the note is stored, or the sort order checked afterwards
  // could be lost with it.
  await expect(page.getByText(/^Сохранено/)).toBeVisible()
  await app.restart()
  // The page is taken from app again after the restart, and the rest of the test goes through it
  // instead of the earlier one.
  const again = app.page
  await expect(table(again)).toBeVisible()
  expect((await rows(again))[1]).toBe('Груз 900 4,5')
  const sortAgain = table(again).getByRole('button', { name: 'Сортировать столбец' }).nth(1)
  await expect(sortAgain).toHaveText('▲')
  await sortAgain.click()
  await sortAgain.click()
  expect((await rows(again))[1]).toBe('Ильин 31200 3')

  await table(again).getByRole('button', { name: 'Фильтровать столбец' }).nth(1).click()
  await again.getByRole('button', { name: 'Оператор фильтра' }).click()
  await again.getByRole('option', { name: 'Больше (>)' }).click()
  await again.keyboard.type('5000')
  // Resetting must clear the value, keep the operator and leave the focus in the field, since 1000
  // is typed straight after. Above 1000 lie 31200 and 4000, and the total counts just these: 35
  // 200. The 900 is filtered out.
  await again.getByRole('button', { name: 'Сбросить' }).click()
  await again.keyboard.type('1000')
  await expect(table(again).locator('tfoot td').nth(1)).toHaveText('Σ 35 200')
  await again.keyboard.press('Escape')
  // A new row does not fit, and stays until it is filled.
  await table(again).getByText('12', { exact: true }).click()
  // '12' stands in the last visible cell, so Tab adds a row even though the hidden 'Груз' is still
  // part of the table. The new row has no price and doesn't pass the filter, but must show while
  // it is being filled.
  await again.keyboard.press('Tab')
  await again.keyboard.type('Новый')
  expect(await rows(again)).toEqual(['Кто Цена Вес', 'Ильин 31200 3', 'Ход 4000 12', 'Новый  '])

  // A row that fits no more goes with the press that leaves it, and another one comes under the mouse. A
  // hand that slips a little still means what it pressed.
  const pressBelow = async () => {
    // Tab selects the price 31200 and '5' replaces it. The row no longer passes the filter of more
    // than 1000, but stays as long as the caret is in it.
    await table(again).getByText('Ильин').click()
    await again.keyboard.press('Tab')
    await again.keyboard.type('5')
    // The place of 'Ход' has to be measured before the press, because the press hides the row
    // above and everything below moves up. The button then goes down where 'Ход' was, though
    // another row lies there a moment later.
    const { x = 0, y = 0 } =
      (await table(again).getByText('Ход', { exact: true }).boundingBox()) ?? {}
    await again.mouse.move(x + 9, y + 9)
    await again.mouse.down()
    await expect(table(again).getByText('Ильин')).toBeHidden()
    // One pixel is the slip of the hand. It must not turn the press into a selection that reaches
    // the row now under the mouse.
    await again.mouse.move(x + 10, y + 9)
  }
  await pressBelow()
  await again.mouse.up()
  // The press meant 'Ход', so End and the letter make it 'Ходы', and 'Ильин' with its price of 5
  // is gone from sight.
  await again.keyboard.press('End')
  await again.keyboard.type('ы')
  expect(await rows(again)).toEqual(['Кто Цена Вес', 'Ходы 4000 12', 'Новый  '])
  // The first undo takes back the letter, the second the price. With 31200 restored, 'Ильин'
  // passes the filter again and pressBelow can be run once more.
  for (const _change of ['ы', '5']) await again.keyboard.press('Control+KeyZ')
  // One that goes on selects from there.
  await pressBelow()
  await table(again).getByText('4000').hover()
  await again.mouse.up()
  await expect(table(again).locator('.selectedCell p')).toHaveText(['Ход', '4000'])

  // Nor does a letter go into the page while values are chosen from a list.
  const filter = table(again).getByRole('button', { name: 'Фильтровать столбец' }).first()
  await filter.click()
  await again.getByRole('button', { name: 'Оператор фильтра' }).click()
  await again.getByRole('option', { name: 'Равно любому' }).click()
  await again.getByRole('checkbox', { name: 'Ход' }).check()
  await again.keyboard.press('Escape')
  // Reopened on a list of checkboxes, the filter has no text field to take the letter. The rows
  // afterwards show that 'z' reached no cell. Both column filters now apply, which leaves 'Ход'
  // alone.
  await filter.click()
  await again.keyboard.type('z')
  await again.keyboard.press('Escape')
  expect(await rows(again)).toEqual(['Кто Цена Вес', 'Ход 4000 12'])

  // What the filter hides isn't replaced, nor is a total, and one is told of it.
  await again.keyboard.press('Control+KeyH')
  await again.keyboard.type('4')
  // One match can be replaced, the 4 in the visible 4000. The two others are the 4 in the total,
  // which now reads 4 000, and the one in '4,5' of the hidden row.
  await expect(again.getByRole('status').filter({ hasText: /^1$/ })).toBeVisible()
  await expect(again.getByText('Ещё 2 совпадения заменить нельзя')).toBeVisible()
  await again.keyboard.press('Tab')
  await again.keyboard.type('8')
  await again.getByRole('button', { name: 'Заменить все' }).click()
  await again.keyboard.press('Escape')
  // Switching the filter off shows the hidden rows again: 4000 has become 8000, while '4,5' is as
  // it was.
  await choose(again, 'Фильтр')
  expect(await rows(again)).toContain('Ход 8000 12')
  expect(await rows(again)).toContain('Груз 900 4,5')
})

test('a table is worked on by the pointer, and leaves as a file and as a page', async ({ app }) => {
  const { page } = app
  await writeTable(page)
  await choose(page, 'Строка заголовка', 'Нумерация строк')
  const press = (cell: Locator) => cell.click({ button: 'right' })
  await press(table(page).getByText('4000'))
  await page.getByRole('menuitem', { name: 'Разряды в числах' }).click()
  // Marks numbers that are drawn with separated thousands. Their text in the DOM stays as typed,
  // so 31200 is still compared without a space.
  const written = table(page).locator('.note-table-numfmt')
  // The cell with the caret shows what was typed.
  await expect(written).toHaveText(['31200'])
  await table(page).getByText('Груз').click()
  // With the caret moved to 'Груз', 4000 is drawn with its separator as well. 900 has no thousands
  // to set apart and isn't counted.
  await expect(written).toHaveCount(2)

  // A press on a number that is only drawn finds its cell.
  await written.nth(1).click()
  await page.keyboard.press('End')
  await page.keyboard.type('1')
  expect((await rows(page))[2]).toBe('Ход 40001 12')
  const coloured = table(page).locator('td[style*="background"]')
  await press(table(page).getByText('Груз'))
  await page.getByRole('menuitem', { name: 'Синий фон' }).click()
  await expect(coloured).toContainText('Груз')
  await press(coloured)
  await page.getByRole('menuitem', { name: 'Убрать фон' }).click()
  await expect(coloured).toHaveCount(0)
  // The menu is about the row whose number was pressed, not about the one with the caret.
  const badges = table(page).locator('.note-table-rownum-badge')
  await table(page).getByText('Ильин').click()
  // The header has a badge of its own, number 0, so number 3 belongs to 'Груз'. The caret stands
  // in 'Ильин', which must survive.
  await press(badges.nth(3))
  await page.getByRole('menuitem', { name: 'Удалить строку' }).click()
  expect(await rows(page)).toEqual(['Кто Цена Вес', 'Ильин 31200 3', 'Ход 40001 12'])

  // Over selected cells one types into the first of them.
  await table(page).getByText('Ильин').click()
  await table(page)
    .getByText('Ход')
    .click({ modifiers: ['Shift'] })
  await page.keyboard.type('Ёлкин')
  // The state that the following steps come back to: splits, drags and row moves are each undone
  // or must have changed nothing, and are compared with it.
  const typed = ['Кто Цена Вес', 'Ёлкин 31200 3', 'Ход 40001 12']
  expect(await rows(page)).toEqual(typed)
  // Of several selected rows the pressed one is meant.
  await table(page)
    .getByText('Ход')
    .click({ modifiers: ['Shift'] })
  await press(table(page).getByText('Ход'))
  await page.getByRole('menuitem', { name: 'Выделить строку' }).click()
  await expect(table(page).locator('.selectedCell')).toHaveText([/Ход/, '40001', '12'])
  // Merged cells are split where they are pressed, wherever the caret is.
  await press(table(page).getByText('40001'))
  // The three cells selected before become one, which leaves 4 of the 6 body cells. The merged
  // cell still contains 40001 and can be found by it.
  await page.getByRole('menuitem', { name: 'Объединить ячейки' }).click()
  await expect(table(page).locator('td')).toHaveCount(4)
  await table(page).getByText('Ёлкин').click()
  await press(table(page).getByText('40001'))
  await page.getByRole('menuitem', { name: 'Разделить ячейку' }).click()
  await expect(table(page).locator('td')).toHaveCount(6)
  // Two undos, the split first and then the merge. The names in the list merely say which step
  // each press takes back.
  for (const _step of ['split', 'merge']) await page.keyboard.press('Control+KeyZ')
  expect(await rows(page)).toEqual(typed)
  // Going over cells selects them and moves nothing, whatever was selected before.
  const below = page.locator('.ProseMirror > p').last()
  // What may be selected before the drag. Backspace in the line below the table selects the table,
  // Tab selects the content of 31200, and the press with Shift reaches out of the table. The keys
  // serve as messages when an expectation fails.
  const selections = {
    'the whole table': () => below.click().then(() => page.keyboard.press('Backspace')),
    'what a cell holds': () => page.keyboard.press('Tab'),
    'from a cell to the text below': () => below.click({ modifiers: ['Shift'] }),
  }
  for (const [name, select] of Object.entries(selections)) {
    await table(page).getByText('Ёлкин').click()
    await select()
    // The drag can begin on text that is already selected, where a browser would by itself start
    // to carry that text along. It has to select the two by two cells between its ends instead,
    // and leave the words where they are.
    await table(page)
      .getByText('31200')
      .dragTo(table(page).getByText('12', { exact: true }))
    const selected = table(page).locator('.selectedCell p')
    await expect(selected, name).toHaveText(['31200', '3', '40001', '12'])
    expect(await rows(page), name).toEqual(typed)
  }
  // Nor does a quick hand that is out of the table at once.
  await below.click()
  await table(page).getByText('Ход').dragTo(below)
  expect(await rows(page)).toEqual(typed)

  // Left of a table one is in the row beside.
  const row = await table(page).getByText('Ход').boundingBox()
  // 70 pixels left of the word is outside the cell's text, yet the caret must come to the start of
  // that row, making '1Ход'.
  await page.mouse.click((row?.x ?? 0) - 70, (row?.y ?? 0) + 5)
  await page.keyboard.type('1')
  await expect(table(page).getByText('1Ход')).toBeVisible()
  await page.keyboard.press('Backspace')

  // What the pointer does is taken back by keys, wherever they were before.
  await page.locator('.ProseMirror').blur()
  await badges.nth(2).hover()
  await page.mouse.down()
  // Two pixels below the upper edge of the first body row's badge means above that row, so 'Ход'
  // is dropped before 'Ёлкин'.
  await badges.nth(1).hover({ position: { x: 5, y: 2 } })
  await page.mouse.up()
  expect((await rows(page))[1]).toBe('Ход 40001 12')
  await page.keyboard.press('Control+KeyZ')
  expect(await rows(page)).toEqual(typed)
  await page.locator('.ProseMirror').blur()
  // Measured before any column is resized. It is used again further down, after two undos have
  // restored these widths.
  const head = await table(page).locator('th').nth(1).boundingBox()
  // Entry 0 holds the widths at the start, and entries 1 and 2 those after each drag.
  const widths = [await columnWidths(page)]
  // The border of a column is caught one pixel left of the next header cell. With right = 1 the
  // first column is drawn wider, with right = 2 the second, and each is compared with its own
  // width one entry earlier.
  for (const right of [1, 2]) {
    // Measured anew in each round, since the first drag has pushed the second border to the right.
    const border = await table(page).locator('th').nth(right).boundingBox()
    await page.mouse.move((border?.x ?? 0) - 1, (border?.y ?? 0) + 20)
    await page.mouse.down()
    await page.mouse.move((border?.x ?? 0) + 40, (border?.y ?? 0) + 20, { steps: 4 })
    await page.mouse.up()
    widths.push(await columnWidths(page))
    expect(widths[right]?.[right - 1]).toBeGreaterThan(widths[right - 1]?.[right - 1] ?? 0)
  }
  // Each drag has to be one undo step. The first undo makes the second column narrow again, the
  // next one brings back the widths of the start.
  await page.keyboard.press('Control+KeyZ')
  expect((await columnWidths(page))[1]).toBeLessThan(widths[2]?.[1] ?? 0)
  await page.keyboard.press('Control+KeyZ')
  expect(await columnWidths(page)).toEqual(widths[0])

  // The handle for a new column appears near a border of the header, so the mouse has to be there
  // before the handle can be pressed.
  await page.mouse.move((head?.x ?? 0) + 20, (head?.y ?? 0) + 8)
  await page.locator('.note-table-insert-handle').click()
  await expect(table(page).locator('th')).toHaveCount(4)
  // Empty as it is, it has room for words.
  expect(Math.min(...(await columnWidths(page)))).toBeGreaterThanOrEqual(140)
  // It is named where a name begins, and not filtered by it.
  await choose(page, 'Фильтр')
  // The new column has no name, so its header is the one without a letter. The press comes close
  // to its left edge, where the name has to start even with the filter's button in the cell.
  const unnamed = table(page).locator('th').filter({ hasNotText: /\p{L}/u })
  await unnamed.click({ position: { x: 12, y: 14 } })
  await page.keyboard.type('Срок')
  await expect(table(page).locator('th', { hasText: 'Срок' })).toBeVisible()

  await table(page).getByText('Ёлкин').click()
  await choose(page, 'Экспорт в Excel')
  // The file takes its name from the first header cell. It is written some time after the click,
  // hence the polling.
  await expect.poll(() => existsSync(join(app.files, 'Кто.xlsx'))).toBe(true)
  // The table gives way to a button with the same name, 'Кто', and a single undo has to put the
  // table back.
  await choose(page, 'В страницу')
  await expect(table(page)).toHaveCount(0)
  await expect(page.locator('.ProseMirror').getByRole('button', { name: 'Кто' })).toBeVisible()
  await page.keyboard.press('Control+KeyZ')
  await expect(table(page)).toHaveCount(1)
})

test('what deletes keeps its place in the menus of a table, whatever can be done', async ({
  app,
}) => {
  const { page } = app
  await writeTable(page)
  await choose(page, 'Сортировка')
  const cells = table(page).locator('td')
  const deleting = page.getByRole('menuitem', { name: /^Удалить/ })
  const placesIn = async (open: () => Promise<void>) => {
    await open()
    await expect(deleting).toHaveCount(3)
    // The offsets are relative to the menu's own box and not to the window, so it makes no
    // difference where on the screen the menu opens.
    const places = await deleting.evaluateAll((items: HTMLElement[]) =>
      items.map(({ offsetLeft, offsetTop }) => [offsetLeft, offsetTop]),
    )
    await page.keyboard.press('Escape')
    // Waits until the menu is gone, so that the next call can't measure the entries of the one
    // before.
    await expect(deleting).toHaveCount(0)
    return places
  }
  // Selects two cells again on each call and then measures both menus, the one under the pointer
  // and the one of the toolbar. Sorting in between changes what can be done with the table, but
  // must not move these entries.
  const places = async () => {
    await cells.first().click()
    await cells.nth(1).click({ modifiers: ['Shift'] })
    return [
      await placesIn(() => cells.first().click({ button: 'right' })),
      await placesIn(() => page.getByRole('button', { name: 'Таблица', exact: true }).click()),
    ]
  }
  const before = await places()
  await table(page).getByRole('button', { name: 'Сортировать столбец' }).first().click()
  expect(await places()).toEqual(before)
})

test('amounts and days count as the language shown writes them, here and in spreadsheets', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  await page.locator('.ProseMirror').click()
  // From an English spreadsheet, whose head is white on blue. Numbers stand at the right there.
  await page.evaluate(() => {
    // The second column is text and is read by the language shown: '12,345' is a little over
    // twelve in Russian. The third is aligned right and comes from a source with a decimal point,
    // so there '85,000' is eighty-five thousand.
    const rows = [
      ['15.01.2027', '1\u00a0234,50 ₽', '85,000'],
      ['01.02.2026', '\u2212500', '120,000'],
      ['02.01.2027', '12,345', '1950'],
      ['31.12.2026', '(20)', '(1,000)'],
    ]
    const cells = ([day, text, number]: string[], style = '') =>
      `<tr><td style="${style}">${day}</td><td style="${style}">${text}</td><td align=right>${number}</td></tr>`
    const head = cells(['Когда', 'Сколько', 'Всего'], 'color: white; background: #1f3864')
    const marks = '<style>table { mso-displayed-decimal-separator: "\\." }</style>'
    const html = `${marks}<table>${head}${rows.map(row => cells(row)).join('')}`
    // Puts the HTML on the clipboard in place of the page's selection. Catching the event first
    // and stopping it keeps other copy handlers from overwriting the data, and without
    // preventDefault the browser would ignore what was set.
    const put = (event: ClipboardEvent) => {
      event.clipboardData?.setData('text/html', html)
      event.preventDefault()
      event.stopImmediatePropagation()
    }
    // The listener has to be there before the copy command fires its event. With once it is gone
    // again afterwards and leaves later copying alone.
    document.addEventListener('copy', put, { capture: true, once: true })
    document.execCommand('copy')
  })
  // The menu reads the clipboard by itself.
  await page.locator('.ProseMirror p').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Вставить', exact: true }).click()
  const head = table(page).getByRole('cell', { name: 'Когда' })
  await expect(head).toHaveCSS('color', 'rgb(255, 255, 255)')
  await table(page).getByText('31.12.2026').click()
  await choose(page, 'Сортировка', 'Фильтр', 'Итоги')
  const total = table(page).locator('tfoot td').nth(1)
  const told = table(page).locator('tfoot td').nth(2)
  // 1234,5 − 500 + 12,345 = 746,845. '(20)' in a text column doesn't count as a number and is
  // reported as left out.
  await expect(total).toHaveText('Σ 746,845не учтено: 1')
  // 85000 + 120000 + 1950 − 1000 = 205950: in the column of numbers, brackets mean a negative
  // amount.
  await expect(told).toHaveText('Σ 205 950')

  await table(page).getByRole('button', { name: 'Сортировать столбец' }).first().click()
  const days = async () => (await rows(page)).slice(1).map(row => row.split(' ')[0])
  // Ordered as days. Sorted as text, 02.01.2027 would come before 31.12.2026.
  expect(await days()).toEqual(['01.02.2026', '31.12.2026', '02.01.2027', '15.01.2027'])
  await choose(page, 'Экспорт в Excel')
  const file = join(app.files, 'Когда.xlsx')
  await expect.poll(() => existsSync(file)).toBe(true)
  const sheet = read(readFileSync(file), { cellDates: true }).Sheets.Когда
  // The sheet follows the sorted order: row 2 is 01.02.2026 with −500, row 3 has '(20)', which
  // stays a string, and row 5 has 1234,5. cellDates makes the reader report days as 'd' instead of
  // as numbers.
  expect(['A2', 'B2', 'B3', 'B5'].map(place => sheet?.[place]?.t)).toEqual(['d', 'n', 's', 'n'])

  await table(page).getByRole('button', { name: 'Фильтровать столбец' }).first().click()
  await page.getByRole('button', { name: 'Оператор фильтра' }).click()
  await page.getByRole('option', { name: 'Больше (>)' }).click()
  await page.keyboard.type('01.01.2027')
  await page.keyboard.press('Escape')
  expect(await days()).toEqual(['02.01.2027', '15.01.2027'])
  // The days after 01.01.2027 leave 12,345 + 1234,5 = 1246,845 here and 1950 + 85000 = 86950 in
  // the next column.
  await expect(total).toHaveText('Σ 1 246,845')
  await expect(told).toHaveText('Σ 86 950')

  await table(page).getByText('85 000').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Разряды в числах' }).click()
  const drawn = table(page).locator('.note-table-numfmt:visible')
  // An attribute is compared to the letter, so the non-breaking space has to be written out.
  // toHaveText treats runs of white space as one plain space.
  await expect(drawn).toHaveAttribute('data-num', '1\u00a0950')
  await page.keyboard.press('Control+Comma')
  await page.getByRole('button', { name: 'Оформление', exact: true }).click()
  await page.getByRole('button', { name: 'English' }).click()
  // With English shown, the text '12,345' is read as twelve thousand and more: 12345 + 1234.5 =
  // 13579.5. The pasted numbers keep their value and just change their separators.
  await expect(total).toHaveText('Σ 13,579.5')
  await expect(told).toHaveText('Σ 86,950')
  await expect(drawn).toHaveAttribute('data-num', '1,950')
})

test('the header of a long table is at hand again after scrolling, up to its borders', async ({
  app,
}) => {
  const { page } = app
  await writeTable(page)
  await choose(page, 'Сортировка')
  await table(page).getByText('900').click()
  // A paste event made by hand, sent to the focused element, so the real clipboard isn't touched.
  // Its 120 lines of two fields start at the cell with 900 and make the table long enough for its
  // header to scroll away.
  await page.evaluate(() => {
    const clipboardData = new DataTransfer()
    const lines = Array.from({ length: 120 }, (_, at) => `строка ${at}\t${at}`)
    clipboardData.setData('text/plain', lines.join('\n'))
    const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
    document.activeElement?.dispatchEvent(paste)
  })
  const copy = page.locator('.note-table-sticky-head > table')
  await expect(copy).toBeVisible()
  // It leaves the search in reach.
  await page.keyboard.press('Control+KeyF')
  // The click fails if the header's copy lies over the search field.
  await page.getByRole('search').getByRole('textbox').click()
  await page.keyboard.press('Escape')
  // What is pressed there is meant, not where the caret was.
  await copy.getByText('Кто').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Удалить столбец' }).click()
  await expect(table(page).locator('th p')).toHaveText(['Цена', 'Вес'])
  await page.keyboard.press('Control+End')
  // A press in the copy must bring the caret into the real header cell. That cell comes into view
  // with it, and the copy is no longer needed.
  await copy.getByText('Вес').click()
  await page.keyboard.type('!')
  await expect(table(page).locator('th').nth(1)).toContainText('!')
  await expect(copy).toBeHidden()

  const head = table(page).locator('th').first()
  const widthOf = async () => (await head.boundingBox())?.width ?? 0
  const { x, y, width } = (await head.boundingBox()) ?? { x: 0, y: 0, width: 0 }
  // The border is caught one pixel inside the cell and let go 39 pixels outside, which makes the
  // column 40 wider. The comparison allows half a pixel.
  await page.mouse.move(x + width - 1, y + 10)
  await page.mouse.down()
  await page.mouse.move(x + width + 39, y + 10, { steps: 4 })
  await page.mouse.up()
  expect(await widthOf()).toBeCloseTo(width + 40, 0)

  await head.click()
  // Four times the phrase wraps over several lines and makes the header tall, so its copy hides
  // more of the rows that pass beneath it.
  await page.keyboard.type(' и всё, что о нём известно'.repeat(4))
  await table(page).getByRole('button', { name: 'Сортировать столбец' }).nth(1).click()
  // The end of the document is below the table, and one step up from there is its last row.
  await page.keyboard.press('Control+End')
  await page.keyboard.press('ArrowUp')
  await page.keyboard.type('!')
  await expect(table(page).locator('tbody tr').last()).toContainText('!')
  // On the way up one sees where one writes.
  for (let row = 0; row < 30; row++) await page.keyboard.press('ArrowUp')
  await expect(copy).toBeVisible()
  await page.keyboard.type('?')
  const written = table(page).locator('td', { hasText: '?' })
  // Asks what is drawn at a point inside the cell. If the header's copy covered the row, the
  // answer would be an element of the copy.
  const isSeen = () =>
    written.evaluate(cell => {
      const { left, top, height } = cell.getBoundingClientRect()
      return cell.contains(document.elementFromPoint(left + 20, top + height / 2))
    })
  await expect.poll(isSeen).toBe(true)
  // Once all of it has gone by, no head is drawn.
  await page.keyboard.press('Control+End')
  // The line breaks go into the text below the table and push the table out at the top.
  for (let line = 0; line < 40; line++) await page.keyboard.press('Enter')
  await expect(page.locator('.note-table-sticky-head.is-stuck')).toHaveCount(0)
})

test('a first column that stays is drawn as before, also in a long table that was moved sideways', async ({
  app,
}) => {
  const { page } = app
  await writeTable(page)
  await choose(page, 'Закрепить первый столбец')
  await table(page).getByText('4,5').click()
  await page.evaluate(() => {
    // 120 lines of 12 fields make the table both long and wider than its frame, so that it can be
    // scrolled sideways.
    const clipboardData = new DataTransfer()
    const line = Array.from({ length: 12 }, (_, at) => at).join('\t')
    clipboardData.setData('text/plain', Array(120).fill(line).join('\n'))
    const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
    document.activeElement?.dispatchEvent(paste)
  })
  await expect(table(page)).toHaveAttribute('data-long')
  const name = table(page).getByText('Ильин')
  const lookAt = async (left: number) => {
    await page
      .locator('.tableWrapper')
      .evaluate((wrapper, left) => wrapper.scrollTo({ left }), left)
    // The fade at its edge follows a frame later.
    await name.screenshot()
    return name.screenshot()
  }
  // The pictures of the name, unmoved and moved by 300 pixels, have to be equal byte by byte.
  // Polling repeats the pair until drawing has settled.
  await expect.poll(async () => (await lookAt(0)).equals(await lookAt(300))).toBe(true)
})

const HUNDREDS = Array.from({ length: 400 }, (_, at) => at)

/**
 * For tables long enough to get the data-long mark. Waiting for it keeps a test from acting before
 * the table is treated as long.
 */
async function openList(page: Page, body: string): Promise<void> {
  await openTable(page, body)
  await expect(table(page)).toHaveAttribute('data-long')
}

async function openTable(page: Page, body: string): Promise<void> {
  await leaveWelcome(page)
  // The callback runs in the browser and sees no variables from here, so the body is handed over
  // as an argument. Storing the note this way is far quicker than typing hundreds of rows.
  await page.evaluate(async body => {
    const [project] = await window.api.invoke('projects:list')
    const place = { project_id: project?.id ?? '', prepend_note_date: false }
    await window.api.invoke('items:create', { type: 'note', title: 'Список', body, ...place })
  }, body)
  await page.keyboard.press('Control+KeyK')
  await page.keyboard.type('Список')
  await page.getByRole('option', { name: 'Список' }).click()
  await expect(table(page)).toBeVisible()
}

test('rows of several lines keep their places in a long table, whatever was seen of it', async ({
  app,
}) => {
  const { page } = app
  const text = 'a text of several lines '.repeat(20)
  const rows = HUNDREDS.map(at => `<tr><td><p>${at}</p><p>${text}</p></td></tr>`)
  const head = '<tr><th><p>Number</p></th></tr>'
  await openList(page, `<table data-table-sort="true">${head}${rows.join('')}</table><p>end</p>`)
  const height = () => table(page).evaluate(rows => rows.getBoundingClientRect().height)
  // The height must be the same before and after the jump, and the end must still be in view once
  // the rows there have been drawn. Otherwise rows out of sight were given a wrong height.
  // Control+Home leads back for the next call.
  const goToEnd = async () => {
    await table(page).getByText('Number').click()
    const before = await height()
    await page.keyboard.press('Control+End')
    await expect(page.getByText('end', { exact: true })).toBeInViewport()
    // What comes into sight is drawn a moment later.
    await page.waitForTimeout(300)
    await expect(page.getByText('end', { exact: true })).toBeInViewport()
    expect(await height()).toBe(before)
    await page.keyboard.press('Control+Home')
  }
  const whole = await height()
  await goToEnd()

  const top = () => table(page).evaluate(rows => rows.getBoundingClientRect().top)
  // The first press sorts upwards, with 0 on top and 399 at the bottom, the second downwards, the
  // other way round.
  for (const first of [0, 399]) {
    // Nor does the page follow a row that was in sight.
    const by = (await top()) - 20
    await page.locator('.note-doc-desk').evaluate((desk, by) => desk.scrollBy(0, by), by)
    // A plain click() might scroll first and spoil the position just set. The event is sent
    // directly, so that a change of place can come only from the sorting.
    await table(page).getByRole('button', { name: 'Сортировать столбец' }).dispatchEvent('click')
    await expect(table(page).locator('td').first()).toContainText(`${first}a text`)
    await expect(table(page).locator('td').last()).toContainText(`${399 - first}a text`)
    await expect(table(page).locator('td')).toHaveCount(HUNDREDS.length)
    expect(await height()).toBe(whole)
    expect(await top()).toBeGreaterThan(0)
  }
  await goToEnd()

  await page.setViewportSize({ width: 600, height: 700 })
  // In a narrower window the texts wrap onto more lines. Heights remembered from the wide window
  // would no longer fit, so the way to the end is checked again.
  await expect.poll(height).toBeGreaterThan(whole)
  await goToEnd()
})

test('what is sought in a table of a long page shows, though nobody has seen that table yet', async ({
  app,
}) => {
  const { page } = app
  const lines = '<p>line</p>'.repeat(160)
  const rows = HUNDREDS.slice(0, 90).map(at => `<tr><td><p>row ${at}.</p></td></tr>`)
  // 160 lines above keep the table out of sight when the page opens. Its rows may not have been
  // drawn yet when the search has to scroll to one of them.
  await openTable(page, `${lines}<table>${rows.join('')}</table>${lines}`)
  await page.keyboard.press('Control+KeyF')
  await page.keyboard.type('row 70.')
  await page.keyboard.press('Enter')
  await expect(page.locator('.note-match-active')).toBeInViewport()
})

test('rows that a filter had hidden move nothing when they come into sight above', async ({
  app,
}) => {
  const { page } = app
  const rows = HUNDREDS.map(at => `<tr><td><p>row ${at}</p><p>more</p><p>and more</p></td></tr>`)
  const head = '<tr><th><p>Name</p></th></tr>'
  // A filter matches part of a cell's text, so 'row 1' lets 1, 10 to 19 and 100 to 199 through.
  // The rows 200 to 399 have not been shown when the reset brings them in.
  const filter = `data-table-filter="true" data-note-filters='["row 1"]'`
  await openList(page, `<table ${filter}>${head}${rows.join('')}</table>`)
  await table(page).getByRole('button', { name: 'Фильтровать столбец' }).click()
  await page.getByRole('button', { name: 'Сбросить' }).click()
  await page.keyboard.press('Escape')
  await table(page)
    .getByText('row 250', { exact: true })
    .evaluate(line => line.scrollIntoView({ block: 'center' }))
  await page.waitForTimeout(300)
  // The wheel acts on what lies under the mouse, so the mouse has to be over the page.
  await page.mouse.move(700, 400)
  for (const at of [248, 245, 242, 239]) {
    const row = table(page).getByText(`row ${at}`, { exact: true })
    const top = () => row.evaluate(line => line.getBoundingClientRect().top)
    const before = await top()
    await page.mouse.wheel(0, -200)
    await expect.poll(top).toBeGreaterThan(before)
    await page.waitForTimeout(300)
    // Exactly the 200 pixels of the wheel. If rows above turned out taller or lower than assumed
    // when they were drawn, the row in view would be off by the difference.
    expect(await top()).toBe(before + 200)
  }
})

/**
 * Returns the time with the filter divided by the time without it, on the same table and machine,
 * so the tests need no limit in milliseconds. 300 ms against 100 ms gives 3. The callback must
 * wait for its own result, because that wait is what is measured.
 */
async function timesSlowerFiltered(page: Page, select: () => Promise<void>): Promise<number> {
  const timed = async () => {
    await table(page).getByText('Name').click()
    const start = performance.now()
    await select()
    return performance.now() - start
  }
  // The filtered run has to come first: the filter is part of the opened note, and the reset below
  // removes it.
  const filtered = await timed()
  await table(page).getByRole('button', { name: 'Фильтровать столбец' }).first().click()
  await page.getByRole('button', { name: 'Сбросить' }).click()
  await page.keyboard.press('Escape')
  // The second run may start only when the hidden rows are back.
  await expect(table(page).getByText('row 1', { exact: true })).toBeVisible()
  return filtered / (await timed())
}

test('a column is selected no slower when a filter leaves only the last of its many rows', async ({
  app,
}) => {
  const { page } = app
  const rows = Array.from({ length: 2000 }, (_, at) => `<tr><td><p>row ${at}</p></td></tr>`)
  const head = '<tr><th><p>Name</p></th></tr>'
  const filter = `data-table-filter="true" data-note-filters='["row 1999"]'`
  await openList(page, `<table ${filter}>${head}${rows.join('')}</table>`)
  const pressColumn = async () => {
    await page.locator('.note-table-gutter--col').click()
    await expect(table(page).locator('th')).toHaveClass(/selectedCell/)
  }
  expect(await timesSlowerFiltered(page, pressColumn)).toBeLessThan(10)
})

test('cells below a merged header are selected no slower when a filter leaves only the last rows', async ({
  app,
}) => {
  const { page } = app
  const row = (at: number) => `<tr><td><p>row ${at}</p></td><td><p>cell ${at}</p></td></tr>`
  const rows = Array.from({ length: 2000 }, (_, at) => row(at))
  const head = '<tr><th colspan="2"><p>Name</p></th></tr>'
  const filter = `data-table-filter="true" data-note-filters='["row 199"]'`
  await openTable(page, `<table ${filter}>${head}${rows.join('')}</table>`)
  // Goes up the first column from row 1992 to 1990. 'row 199' as a filter leaves row 199 and 1990
  // to 1999, so these three show in both runs, and three cells are selected each time.
  const dragOverCells = async () => {
    await table(page).getByText('row 1992').hover()
    await page.mouse.down()
    for (const at of [1991, 1990]) await table(page).getByText(`row ${at}`).hover()
    await page.mouse.up()
    await expect(table(page).locator('.selectedCell')).toHaveCount(3)
  }
  expect(await timesSlowerFiltered(page, dragOverCells)).toBeLessThan(10)
})

test('an amount that is wider than the last column of a long table is not cut off', async ({
  app,
}) => {
  const { page } = app
  const rows = HUNDREDS.map(() => '<tr><td data-colwidth="50"><p>1234567.89</p></td></tr>')
  await openList(page, `<table data-note-formats='["number"]'>${rows.join('')}</table>`)
  await expect(table(page)).toHaveAttribute('data-drawn')
  const isWhole = await table(page)
    .locator('td')
    .nth(5)
    .evaluate(cell => {
      // The point lies 20 pixels beyond the right edge of the cell. It belongs to the cell only if
      // the amount, too wide for 50 pixels, is drawn past the edge.
      const { right, top } = cell.getBoundingClientRect()
      return cell.contains(document.elementFromPoint(right + 20, top + 15))
    })
  expect(isWhole).toBe(true)
})

test('the menu of a file lies over the next rows of a long table, and over the next lines of a long page', async ({
  app,
}) => {
  const { page } = app
  const chip = '<div class="note-file-chip" data-file-id="x" data-filename="a.txt"></div>'
  const lines = HUNDREDS.map(at => `<p>${at}</p>${at === 5 ? chip : ''}`)
  const rows = lines.map(cell => `<tr><td>${cell}</td></tr>`)
  await openList(page, `<table>${rows.join('')}</table>${lines.join('')}`)
  const chips = page.locator('.note-file-chip')
  // The number of files left after each round. Once the one in the table is gone, first() means
  // the one in the page.
  for (const left of [1, 0]) {
    await chips.first().getByRole('button', { name: '⋯' }).click()
    await page.getByRole('menuitem', { name: 'Убрать из текста' }).click()
    await expect(chips).toHaveCount(left)
  }
})

// Chromium crashes there when it has left out what was pressed.
test('a press goes where it was made, before a long page or table is drawn again', async ({
  app,
}) => {
  const { page } = app
  const lines = (text: string) => HUNDREDS.map(at => `<p>${at === 30 ? text : at}</p>`)
  const rows = lines('a row').map(cell => `<tr><td>${cell}</td></tr>`)
  await openList(page, `<table>${rows.join('')}</table>${lines('a line').join('')}`)
  // Playwright's touch screen offers just whole taps. Here the finger must go down before the page
  // scrolls and be lifted after it, so the two events are sent apart.
  const screen = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchEnd', touchPoints: { x: number; y: number }[]) =>
    screen.send('Input.dispatchTouchEvent', { type, touchPoints })
  // A press by mouse adds '!' to its line, so the rounds with a finger look for the longer text.
  for (const [text, hand] of [
    ['a row', 'mouse'],
    ['a line', 'mouse'],
    ['a row!', 'finger'],
    ['a line!', 'finger'],
  ] as const) {
    const words = page.locator('.ProseMirror').getByText(text, { exact: true })
    // Brings the line to the middle to learn where it will be, before the selection to the end of
    // the document scrolls far away. The pointer then waits at that spot.
    await words.evaluate(line => line.scrollIntoView({ block: 'center' }))
    const { x, y } = (await words.boundingBox()) ?? { x: 0, y: 0 }
    await table(page).locator('td').first().click()
    await page.keyboard.press('Control+Shift+End')
    await expect(page.locator('.ProseMirror > :last-child')).toBeInViewport()
    if (hand === 'mouse') await page.mouse.move(x + 8, y + 8)
    else await touch('touchStart', [{ x: x + 8, y: y + 8 }])
    // Listening has to start before the callback below logs its message, or the message could be
    // missed.
    const isBack = page.waitForEvent('console')
    // Not awaited on purpose: the line is scrolled back, the message goes out, and the loop then
    // blocks the page for 300 ms. The press falls into that time, when the page has moved but
    // could not yet be drawn.
    const isBusy = words.evaluate(line => {
      line.scrollIntoView({ block: 'center' })
      console.debug('back')
      for (const start = performance.now(); performance.now() - start < 300; );
    })
    await isBack
    await (hand === 'mouse' ? page.mouse.down() : touch('touchEnd', []))
    await isBusy
    if (hand === 'mouse') await page.mouse.up()
    await page.keyboard.press('End')
    await page.keyboard.type('!')
    await expect(page.getByText(`${text}!`, { exact: true })).toBeVisible()
  }
})

test('whoever goes through a wide table sees where he is, also beside a first column that stays', async ({
  app,
}) => {
  const { page } = app
  await writeTable(page)
  await choose(page, 'Закрепить первый столбец')
  await table(page).getByText('Вес').click()
  await page.evaluate(() => {
    const clipboardData = new DataTransfer()
    // The thirty fields start at 'Вес', the third column, which makes 32 columns. The last one
    // holds 29.
    clipboardData.setData('text/plain', Array.from({ length: 30 }, (_, at) => at).join('\t'))
    const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
    document.activeElement?.dispatchEvent(paste)
  })
  await table(page).getByText('29').click()
  // Twenty steps back from 29 lead to the cell with 9. Its content is selected by then, so 'here'
  // replaces it.
  for (let column = 0; column < 20; column++) await page.keyboard.press('Shift+Tab')
  await page.keyboard.type('here')
  // Returns a function, as expect.poll calls it again and again. The point is just inside the
  // start of the line, where a fixed first column would cover it first.
  const isSeen = (text: string) => () =>
    table(page)
      .getByText(text)
      .evaluate(line => {
        const { left, top } = line.getBoundingClientRect()
        return line.contains(document.elementFromPoint(left + 4, top + 4))
      })
  await expect.poll(isSeen('here')).toBe(true)
  // The search leads there and back, too.
  for (const text of ['29', 'here']) {
    await page.keyboard.press('Escape')
    await page.keyboard.press('Control+KeyF')
    await page.keyboard.type(text)
    await page.keyboard.press('Enter')
    await expect.poll(isSeen(text)).toBe(true)
  }
  // Closed by its key, it leaves nothing that the next letter would replace.
  await page.keyboard.press('Control+KeyF')
  await page.keyboard.type('!')
  await expect(table(page).getByText('here!')).toBeVisible()
  // So does the way back from another page.
  await page.keyboard.press('Control+KeyN')
  await expect(table(page)).toBeHidden()
  // Closing the new page leads back to the note, which has to show the place where one was writing
  // and not its beginning.
  await page.keyboard.press('Control+KeyW')
  await expect.poll(isSeen('here!')).toBe(true)
})
