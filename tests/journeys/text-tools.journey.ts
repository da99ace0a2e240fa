/*
 * Drives the app's plain-text page through Playwright: JSON repair and conversion, counting, tag
 * closing, log filtering, folding and the paste limit. Each test calls begin, which waits for the
 * first page to take the focus, and then writeTextPage, which opens a fresh editor and fills it.
 * From there the toolbar is reached by its Russian button names and the result is read back from
 * the CodeMirror content. The steps within a test build on each other, since undo history, filters
 * and open tabs carry over.
 */
import type { Page } from '@playwright/test'
import { expect, leaveWelcome, test } from './app'

const text = (page: Page) => page.locator('.cm-content')
const tool = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

async function begin(page: Page): Promise<void> {
  await leaveWelcome(page)
  // A new store opens with a page to write on.
  await expect(page.locator('.ProseMirror')).toBeFocused()
}

async function writeTextPage(page: Page, body: string): Promise<void> {
  // The shortcut moves the focus to a new editor. Both waits must pass before the text is
  // inserted, or it would land in the page that had the focus until then.
  await page.keyboard.press('Control+Alt+KeyN')
  await expect(text(page)).toHaveText('')
  await expect(text(page)).toBeFocused()
  await page.keyboard.insertText(body)
}

function paste(page: Page, body: string): Promise<void> {
  // The event is built inside the page because a DataTransfer can't be handed over from the test.
  // This leaves the system clipboard alone, and `cancelable` lets the editor's handler stop the
  // default paste.
  return text(page).evaluate((element, body) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', body)
    const options = { clipboardData, bubbles: true, cancelable: true }
    element.dispatchEvent(new ClipboardEvent('paste', options))
  }, body)
}

test('broken JSON is told, found and repaired, and turns into YAML without a loss', async ({
  app,
}) => {
  const { page } = app
  await begin(page)
  // The number is beyond what a JavaScript number holds exactly, so a detour through JSON.parse
  // would change its last digits. The comma stands at column 27 and makes the brace at column 28
  // the error.
  await writeTextPage(page, '{"a": 12345678901234567890,}')
  await page.getByRole('button', { name: 'Язык подсветки' }).click()
  await page.getByRole('option', { name: 'JSON', exact: true }).click()
  await tool(page, '1 ошибка').click()
  await page.getByRole('button', { name: /1:28.*Ошибка JSON: строка 1, столбец 28/ }).click()
  await expect(text(page)).toBeFocused()
  expect(await page.evaluate(() => getSelection()?.toString())).toBe('}')

  await tool(page, 'Починить JSON').click()
  await expect(page.getByText('✓ JSON')).toBeVisible()
  await tool(page, 'Форматировать').click()
  // The lines are read without their breaks, so the two spaces are the indent of the second line.
  await expect(text(page)).toHaveText('{  "a": 12345678901234567890}')
  await tool(page, 'Конвертировать в YAML').click()
  await expect(text(page)).toHaveText('a: 12345678901234567890')
  await expect(page.getByText('✓ YAML')).toBeVisible()
  // One undo takes back the conversion as a whole: the text and the language that came with it.
  await text(page).press('Control+KeyZ')
  await expect(page.getByText('✓ JSON')).toBeVisible()
  await text(page).press('Control+KeyY')
  await expect(page.getByText('✓ YAML')).toBeVisible()

  await app.restart()
  // After the restart the window is read from `app.page` again, not from the `page` taken at the
  // start.
  await expect(app.page.getByRole('button', { name: 'Язык подсветки' })).toHaveText('YAML')
  await expect(text(app.page)).toHaveText('a: 12345678901234567890')
  await text(app.page).click()
  // The undo history has to outlive the restart as well, not just the text.
  await app.page.keyboard.press('Control+KeyZ')
  await expect(text(app.page)).toHaveText('{  "a": 12345678901234567890}')
})

test('a long text is counted and checked while one writes on', async ({ app }) => {
  const { page } = app
  await begin(page)
  // 4000 entries and the two bracket lines make the 4002 lines expected below.
  const entries = Array.from({ length: 4000 }, (_, id) => `  {"id": ${id}, "done": false}`)
  await writeTextPage(page, '')
  await paste(page, `[\n${entries.join(',\n')}\n]`)
  await page.getByRole('button', { name: 'Язык подсветки' }).click()
  await page.getByRole('option', { name: 'JSON', exact: true }).click()
  await expect(page.getByText('✓ JSON')).toBeVisible()
  await text(page).press('Control+End')
  // The word stands after the closing bracket on the last line, so it breaks the JSON without
  // adding a line.
  await page.keyboard.type(' конец')
  await expect(tool(page, '1 ошибка')).toBeVisible()
  await tool(page, '4002 строки · 120 КБ').click()
  // Split at blanks, an entry has four parts, such as `{"id":`, `0,`, `"done":` and `false},`.
  // That is 16000, and the two brackets and the typed word make 16003.
  await expect(page.getByText('16003', { exact: true })).toBeVisible()
})

test('a tag gets its end while it is written', async ({ app }) => {
  const { page } = app
  await begin(page)
  await writeTextPage(page, '<hr>')
  await page.getByRole('button', { name: 'Язык подсветки' }).click()
  await page.getByRole('option', { name: 'HTML', exact: true }).click()
  // A span within the line shows that highlighting has arrived. Typing sooner could run ahead of
  // the language that closes the tag.
  await expect(text(page).locator('.cm-line > span').first()).toBeVisible()
  await text(page).click()
  await page.keyboard.type('Очень <b>', { delay: 50 })
  // `<b>` gets its end, while `<hr>`, which has none in HTML, stays as it is.
  await expect(text(page)).toHaveText('<hr>Очень <b></b>')
})

test('a log shows the lines that were asked for, and each log keeps its filter', async ({
  app,
}) => {
  const { page } = app
  await begin(page)
  // The remainder is 3 for 3 and 8, so two of the ten lines are errors. The filter dims the other
  // eight and keeps them in the text.
  const lines = Array.from(
    { length: 10 },
    (_, at) => `10:00:0${at} ${at % 5 === 3 ? 'ERROR' : 'INFO'} line ${at}`,
  )
  await writeTextPage(page, lines.join('\n'))
  const dimmed = page.locator('.cm-log-dim')
  await tool(page, 'Фильтр логов (уровни + grep)').click()
  await tool(page, 'ERROR').click()
  await expect(page.getByText('показано 2 из 10')).toBeVisible()
  await expect(dimmed).toHaveCount(8)
  const query = page.getByPlaceholder('grep: текст или regex')
  await query.fill('line [38]')
  await expect(page.getByText('показано 2 из 10')).toBeVisible()
  await query.fill('line 3')
  await query.press('Enter')
  await expect(page.locator('.cm-activeLineGutter')).toHaveText('4')
  await expect(page.getByText('показано 1 из 10')).toBeVisible()
  await query.press('Control+KeyF')
  await expect(page.getByRole('textbox', { name: 'Найти', exact: true })).toBeFocused()
  await page.keyboard.press('Escape')

  await text(page).click()
  await writeTextPage(page, lines.slice(0, 5).join('\n'))
  // With a filter shared between logs, four of these five lines would be dimmed.
  await expect(tool(page, 'Фильтр логов (уровни + grep)')).toHaveAttribute('aria-pressed', 'false')
  await expect(dimmed).toHaveCount(0)
  // The first tab is the page the store opened with, so index 1 is the first log.
  await page.locator('[data-workspace-tab]').nth(1).click()
  await expect(query).toHaveValue('line 3')
  await expect(dimmed).toHaveCount(9)
  // Also when its tab was closed meanwhile.
  await page.keyboard.press('Control+KeyW')
  await page.keyboard.press('Control+Shift+KeyT')
  await expect(query).toHaveValue('line 3')
  await expect(dimmed).toHaveCount(9)
  await query.press('Escape')
  await expect(query).toBeHidden()
  await expect(dimmed).toHaveCount(0)
  await expect(text(page)).toBeFocused()
})

test('a text page is found again as it was left, and takes no paste that is too large', async ({
  app,
}) => {
  const { page } = app
  await begin(page)
  const shelves = Array.from({ length: 60 }, (_, at) => ({ полка: at, книги: { всего: at * 10 } }))
  await writeTextPage(page, JSON.stringify(shelves, null, 2))
  await page.keyboard.press('Control+Home')
  // The third shelf has 2 * 10 = 20, but the text also fits the 200 of shelf 20, hence `first()`.
  // Going to the top before puts the line among those the editor has rendered.
  await page.locator('.cm-line', { hasText: '"всего": 20' }).first().click()
  const path = tool(page, '[2].книги.всего')
  await path.click()
  await expect(page.getByText('Путь скопирован: $[2].книги.всего')).toBeVisible()

  await page.locator('.cm-foldGutter').getByText('▾').nth(1).click()
  const fold = page.locator('.cm-foldPlaceholder')
  await expect(fold).toHaveCount(1)
  await page.locator('[data-workspace-tab]').first().click()
  await expect(text(page)).toBeHidden()
  await page.locator('[data-workspace-tab]').nth(1).click()
  await expect(fold).toHaveCount(1)
  // The path depends on where the caret is, so its return shows that the caret was kept along with
  // the fold.
  await expect(path).toBeVisible()

  await paste(page, 'x'.repeat(6_000_000))
  await expect(page.getByText('Вставка слишком большая для страницы')).toBeVisible()
  // One digit of kilobytes proves that the six million characters weren't taken in. `строк.?`
  // allows for the different plural endings.
  await expect(page.getByText(/^\d+ строк.? · \d КБ$/)).toBeVisible()
})
