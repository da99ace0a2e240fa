/*
 * Converts pages between a document and plain text and back. The first test calls the backend
 * directly with a huge list and measures how long another request waits meanwhile. The second one
 * works in the two editors, where the caret, the undo history and the words have to survive each
 * change of format, and ends with a reload to see what was kept.
 */
import { expect, leaveWelcome, reload, test } from './app'

declare const window: { api: import('../../bridge/page-bridge').PageBridge }

test('a very long page changes its format while the program answers', async ({ app }) => {
  const { lines, waits, bodies } = await app.page.evaluate(async () => {
    const { api } = window
    const [project] = await api.invoke('projects:list')
    const lines = 20_000
    const { id } = await api.invoke('items:create', {
      type: 'note',
      title: 'Опись.md',
      project_id: project?.id ?? '',
      body: Array.from({ length: lines }, (_, index) => `- **Коробка** ${index}: книги\n`).join(''),
      body_format: 'text',
    })
    // For the first answer meanwhile, as a share of the conversion.
    const waits = { html: 1, text: 1 }
    const bodies = { html: '', text: '' }
    // HTML comes first: the way back to text starts from its result.
    for (const to of ['html', 'text'] as const) {
      const start = performance.now()
      // Not awaited yet, so that the next request is sent while the conversion is running.
      const conversion = api.invoke('items:convert-format', { id, to })
      await api.invoke('projects:list')
      const wait = performance.now() - start
      await conversion
      // An answer after 300 ms of a conversion that takes 1000 ms gives 0.3. A backend that
      // answers nobody until it is done would come close to 1.
      waits[to] = wait / (performance.now() - start)
      bodies[to] = (await conversion).item.body ?? ''
    }
    return { lines, waits, bodies }
  })
  // Splitting yields one piece more than there are matches: 20,000 boxes make 20,001 pieces.
  expect(bodies.html.split('<li><p><strong>Коробка</strong>')).toHaveLength(lines + 1)
  expect(bodies.text.split('Коробка')).toHaveLength(lines + 1)
  expect(waits.html).toBeLessThan(0.7)
  expect(waits.text).toBeLessThan(0.7)
})

test('a page becomes a plain text and a document again, and no word is lost', async ({ app }) => {
  const { page } = app
  const document = page.locator('.ProseMirror')
  const text = page.locator('.cm-content')
  const choose = async (row: RegExp) => {
    await page.getByRole('button', { name: /^Формат: / }).click()
    await page.getByRole('button', { name: row }).click()
  }
  await leaveWelcome(page)
  await expect(document).toBeFocused()
  await page.keyboard.type('# Отчёт')
  await page.keyboard.press('Enter')
  await page.keyboard.type('последнее слово')
  await choose(/^Простой текст/)
  // The heading typed above is the formatting that plain text can't hold.
  await expect(page.getByRole('dialog')).toContainText('Будут потеряны: форматирование текста.')
  await page.getByRole('button', { name: 'Преобразовать в простой текст' }).click()
  // Typed on at once, where one was.
  await page.keyboard.type(' и ещё')
  // The lines are compared without a break between them, hence the joined words.
  await expect(text).toHaveText('Отчётпоследнее слово и ещё')

  await page.getByRole('button', { name: 'Отменить преобразование' }).click()
  // What was written since would be gone from the page.
  await page.getByRole('button', { name: 'Вернуть документ' }).click()
  await expect(document.locator('h1')).toHaveText('Отчёт')
  await expect(document).toBeFocused()
  // The empty line that the caret stands in is none that was written since.
  await page.keyboard.press('Control+End')
  await choose(/^Простой текст/)
  await page.getByRole('button', { name: 'Преобразовать в простой текст' }).click()
  await expect(text.locator('.cm-line')).toHaveText(['Отчёт', 'последнее слово', ''])
  // No question follows this time, as nothing was written since the conversion.
  await page.getByRole('button', { name: 'Отменить преобразование' }).click()
  await expect(document.locator('h1')).toHaveText('Отчёт')
  await expect(document).toBeFocused()
  // Leaves the empty last line, so that the caret is at the end of a word when the format changes.
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('End')
  await choose(/^Простой текст/)
  await page.getByRole('button', { name: 'Преобразовать в простой текст' }).click()
  await expect(text).toHaveText('Отчётпоследнее слово')
  await choose(/^Преобразовать текущий текст/)
  await expect(document.locator('p').first()).toHaveText('Отчёт')
  // Converting text back is no undo: the heading has become an ordinary paragraph for good.
  await expect(document.locator('h1')).toHaveCount(0)
  await page.keyboard.type(' и ещё')
  await expect(document.locator('p').last()).toHaveText('последнее слово и ещё')
  // A new line was begun.
  await page.keyboard.press('Enter')
  // Nothing is asked, for the page has no formatting left to lose.
  await choose(/^Простой текст/)
  await page.keyboard.type('новая ')
  // The space at the end has to survive the next change, or the two words would be joined.
  await expect(text.locator('.cm-line').last()).toHaveText('новая ')
  await choose(/^Документ /)
  await page.keyboard.type('строка')
  await expect(document.getByText('строка')).toHaveText('новая строка')
  // The newest is undone first, wherever it was typed.
  await page.keyboard.press('Control+KeyZ')
  // "строка" was typed in the document and goes first. The second undo takes back "новая ", which
  // was typed in the other editor.
  await expect(document.locator('p').nth(2)).toHaveText('новая ')
  await page.keyboard.press('Control+KeyZ')
  await expect(document).toHaveText('Отчётпоследнее слово и ещё')
  await page.keyboard.press('Control+KeyY')
  await page.keyboard.press('Control+KeyY')
  // Begins an empty paragraph just before the reload. "третья" lands in a paragraph of its own
  // only if both that line and the caret come back.
  await page.keyboard.press('Enter')
  await reload(page)
  await expect(document).toBeFocused()
  await page.keyboard.type('третья')
  await expect(document.locator('p')).toHaveText([
    'Отчёт',
    'последнее слово и ещё',
    'новая строка',
    'третья',
  ])
})
