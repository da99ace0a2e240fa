/*
 * Writes, pastes, searches, selects and drags in pages as a user would, and compares the lines
 * shown afterwards, in several tests again after a restart. Most tests start from a helper that
 * leaves an empty page with the caret in it, and they type on without a click, so the order of
 * keys and clicks carries the state from step to step. Functions handed to page.evaluate run in
 * the browser and know nothing but their arguments; those for the clipboard prepare what Control+V
 * or a copy then works on. Longer contents are created through the bridge. After a restart the
 * tests take the page from the app anew.
 */
import type { Page } from '@playwright/test'
import { expect, leaveWelcome, test } from './app'
import { compose as composeIn } from './input-method'

declare const window: { api: import('../../bridge/page-bridge').PageBridge }

const text = (page: Page) => page.locator('.ProseMirror')

/**
 * Afterwards two tabs are open, the page of the start and the new one in front, and the caret is
 * in the new one.
 */
async function newPage(page: Page): Promise<void> {
  await leaveWelcome(page)
  // A new store opens with a page to write on.
  await expect(text(page)).toBeFocused()
  await page.keyboard.press('Control+KeyN')
  // Until then the keys go to the page that was open.
  await expect(page.getByRole('button', { name: 'Закрыть вкладку' })).toHaveCount(2)
  await expect(text(page)).toBeFocused()
}

// In the browser.
async function copyPicture({ width, height }: { width: number; height: number }): Promise<void> {
  const canvas = new OffscreenCanvas(width, height)
  // Without the filling the picture would be transparent; so it is a black area of the given size.
  canvas.getContext('2d')?.fillRect(0, 0, width, height)
  // The type defaults to PNG, which has to agree with the type named for the clipboard entry
  // below.
  const picture = await canvas.convertToBlob()
  await navigator.clipboard.write([new ClipboardItem({ 'image/png': picture })])
}

// Empty while something is being copied.
function copiedMarkup(page: Page): Promise<string> {
  // An empty clipboard, an entry without markup and a refused read all give an empty string, so
  // callers can poll this.
  return page
    .evaluate(async () => {
      const [item] = await navigator.clipboard.read()
      return (await item?.getType('text/html'))?.text() ?? ''
    })
    .catch(() => '')
}

// In the browser: copies the selection, and something else before its pictures have been read.
async function copyAddressMeanwhile(): Promise<string> {
  const { clipboard } = navigator
  const { fetch } = globalThis
  // Bound, because the method needs the clipboard as its this when it is called through a
  // variable.
  const write = clipboard.write.bind(clipboard)
  // Settles when the write has ended, also if it failed. If copying never wrote through this
  // method, the function would wait until the test runs out of time.
  const isOver = new Promise<void>(resolve => {
    // Puts a property on the object itself, in front of the one that it inherits.
    clipboard.write = items => write(items).finally(resolve)
  })
  // Holds back the loading of a picture until another text has been copied. That makes the unlucky
  // order certain, which would otherwise depend on timing.
  globalThis.fetch = async (address, options) => {
    if (String(address).endsWith('.png')) {
      await clipboard.readText()
      await clipboard.writeText('address')
    }
    return fetch(address, options)
  }
  document.execCommand('copy')
  await isOver
  globalThis.fetch = fetch
  // Removes the property set above, so that the inherited method is reached again.
  Reflect.deleteProperty(clipboard, 'write')
  // Gives address if the late pictures did not overwrite what was copied in between.
  return clipboard.readText()
}

test('a page is written, found again after a restart, and its steps can still be undone', async ({
  app,
}) => {
  await newPage(app.page)
  const { keyboard } = app.page
  // The slash opens a menu of blocks, and Enter takes the one that the letters have found.
  await keyboard.type('/h1')
  await keyboard.press('Enter')
  await keyboard.type('Поездка')
  await keyboard.press('Enter')
  // The brackets with an x turn the line into a ticked task. Enter then goes on in the same list,
  // so the next word is a task of its own.
  await keyboard.type('[x] паспорт')
  await keyboard.press('Enter')
  await keyboard.type('билеты')
  await expect(text(app.page).locator('h1')).toHaveText('Поездка')
  // Restarting before this is shown could cut off the last words.
  await expect(app.page.getByText(/^Сохранено/)).toBeVisible()

  await app.restart()
  await expect(text(app.page).locator('h1')).toHaveText('Поездка')
  await expect(text(app.page).locator('li[data-done="true"]')).toHaveText('паспорт')
  // Puts the caret into the text, as the undo key has to reach the editor of the restarted
  // program.
  await text(app.page).getByText('билеты').click()
  await app.page.keyboard.press('Control+KeyZ')
  await expect(text(app.page).getByText('билеты')).toHaveCount(0)
  await app.page.keyboard.press('Control+KeyY')
  await expect(text(app.page).getByText('билеты')).toBeVisible()

  // Leaves one step taken back when the program ends, so that after the next restart there is
  // something to do again.
  await app.page.keyboard.press('Control+KeyZ')
  await expect(text(app.page).getByText('билеты')).toHaveCount(0)
  await app.restart()
  await expect(text(app.page).locator('h1')).toHaveText('Поездка')
  // As another window or device does.
  await app.page.evaluate(async () => {
    for (const { id } of await window.api.invoke('items:list')) {
      const { body } = (await window.api.invoke('items:get', { id })) ?? {}
      if (!body?.includes('паспорт')) continue
      // Puts a paragraph in front of the stored body, past the editor that is open. This shifts
      // all places behind it, and the step kept for redoing must still find its own.
      await window.api.invoke('items:update', { id, body: `<p>Общее</p>${body}` })
    }
  })
  await text(app.page).getByText('Общее').click()
  // The word comes back and the foreign paragraph stays: redoing adds to the changed page instead
  // of restoring an old state of it.
  await app.page.keyboard.press('Control+KeyY')
  await expect(text(app.page).getByText('билеты')).toBeVisible()
  await expect(text(app.page).getByText('Общее')).toBeVisible()
})

test('tabs and blanks are there as they were seen, also on other ways than typing', async ({
  app,
}) => {
  await newPage(app.page)
  const { keyboard } = app.page
  await keyboard.type('Доски')
  await keyboard.press('Tab')
  await keyboard.type('1500')
  await keyboard.press('Enter')
  // Three lines with no, one and two tabs in front, and double blanks in the last. Pasted as plain
  // text, they must become three paragraphs.
  await app.page.evaluate(
    outline => navigator.clipboard.writeText(outline),
    'Дом\n\tкухня\n\t\tстол  и  стул',
  )
  await keyboard.press('Control+KeyV')
  await keyboard.press('Enter')
  await keyboard.type('Подпись:')
  await keyboard.press('Tab')
  // The lines joined by a bar, with the tab kept at the end of the last one.
  const written = 'Доски\t1500|Дом|\tкухня|\t\tстол  и  стул|Подпись:\t'
  // Reads the raw text contents, since toHaveText would fold runs of blanks and tabs into one and
  // miss what is tested here.
  const lines = async () => (await text(app.page).locator('p').allTextContents()).join('|')
  expect(await lines()).toBe(written)
  await expect(app.page.getByText(/^Сохранено/)).toBeVisible()

  await app.restart()
  await expect.poll(lines).toBe(written)
  // Taken after the restart, as the page from before it is gone.
  const { page } = app
  await page.getByRole('button', { name: /^Формат: / }).click()
  await page.getByRole('button', { name: /^Простой текст / }).click()
  await expect(page.locator('.cm-content')).toBeVisible()
  expect((await page.locator('.cm-line').allTextContents()).join('|')).toContain(
    '\t\tстол  и  стул',
  )
  // Back from plain text to the formatted page; no tab or blank may be lost on the way there and
  // back.
  await page.getByRole('button', { name: /^Формат: / }).click()
  await page.getByRole('button', { name: /^Документ / }).click()
  await expect.poll(lines).toBe(written)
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
    // Needed further down, where the link is turned to this page.
    const other = { type: 'note', title: 'План', project_id: project?.id ?? '', body: '' } as const
    await window.api.invoke('items:create', { ...other, prepend_note_date: false })
    return `zelkora://${project?.id}/note/${item.slug}`
  })
  // The address stands twice, before a comma and before an ellipsis. Neither sign may be taken as
  // part of it.
  await page.keyboard.type(`см. ${uri}, ${uri}…`)
  // An address becomes a title when one leaves the text.
  await page
    .getByRole('textbox', { name: /Название|заголов/i })
    .first()
    .click()
  await expect(text(page).locator('p')).toHaveText('см. Маршрут, Маршрут…')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Control+End')
  // Ten signs from the end: the ellipsis, seven letters of the second title, the blank and the
  // comma. One link is left, so the click below has a single target.
  for (let word = 0; word < 10; word++) await page.keyboard.press('Backspace')
  await text(page).getByRole('link', { name: 'Маршрут' }).click()
  await expect(text(page)).toContainText('Сначала на север')

  // By keys alone, from the field to the page that it found.
  await text(page).click()
  // The click above led to the other page, so the new link is written at the end of that one.
  await page.keyboard.press('Control+End')
  await page.getByRole('button', { name: 'Ссылка', exact: true }).click()
  await page.keyboard.type('@Марш')
  await expect(page.getByRole('button', { name: '@Маршрут' })).toBeVisible()
  // Leads from the field to the page offered below it, and Enter takes that.
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  // A right click opens the menu of the link instead of following it.
  await text(page).getByRole('link', { name: 'Маршрут' }).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Заменить страницу…' }).click()
  await page.keyboard.type('План')
  const picker = page.getByRole('dialog', { name: 'Заменить страницу' })
  // The name of the entry goes on with its kind and place, hence a pattern instead of the exact
  // title.
  await picker.getByRole('button', { name: /^План\s*Заметка · / }).click()
  await expect(text(page).getByRole('link')).toHaveText('План')

  await page.evaluate(async () => {
    const items = await window.api.invoke('items:list')
    const id = items.find(({ title }) => title === 'План')?.id ?? ''
    // Deleted past the open page, so its link still stands there and has to answer a click with
    // the notice.
    await window.api.invoke('items:delete', { id })
  })
  await text(page).getByRole('link').click()
  await expect(page.getByText('Страница удалена')).toBeVisible()
})

test('find and replace, in a page of formatted text', async ({ app }) => {
  const { page } = app
  await newPage(page)
  await page.keyboard.type('кот и котёнок')
  await page.keyboard.press('Enter')
  await page.keyboard.type('кот спит на тёплом подоконнике у самого окна')
  await page.keyboard.press('Control+KeyF')
  await page.keyboard.type('кот')
  // Three, because the beginning of the longer word in the first line counts along with the two
  // that stand alone.
  await expect(page.getByRole('status').filter({ hasText: /^3$/ })).toBeVisible()
  await page.keyboard.press('Enter')
  await expect(page.getByText('1 из 3')).toBeVisible()
  // What can't be replaced is no hindrance the next time.
  const pattern = page.getByRole('button', { name: 'Регулярное выражение' })
  await pattern.click()
  // An open bracket alone is no valid expression, and the panel has to say so.
  await page.keyboard.type('(')
  await expect(page.getByText('неверное выражение')).toBeVisible()
  // It would never come to an end.
  await page.keyboard.type('.+)+;')
  // The field now holds a group repeated inside a repetition, followed by a semicolon that the
  // page lacks. The number of ways to try grows with each letter of a line, so the search has to
  // be broken off.
  await expect(page.getByText('слишком долго')).toBeVisible()
  await page.keyboard.press('Escape')
  await page.keyboard.press('Control+KeyH')
  // Switches expressions off again; they were left on when the panel was closed.
  await pattern.click()
  await page.keyboard.type('кот')
  await page.keyboard.press('Tab')
  await page.keyboard.type('пёс')
  await page.getByRole('button', { name: 'Заменить все' }).click()
  // Each place is replaced by itself, so the longer word keeps its ending.
  await expect(text(page)).toContainText('пёс и пёсёнок')
  // A single undo takes back all the replacing of one press.
  await page.keyboard.press('Control+KeyZ')
  await expect(text(page)).toContainText('кот и котёнок')
  await page.keyboard.press('Control+KeyY')
  await expect(text(page)).toContainText('пёс и пёсёнок')
  await page.keyboard.press('Control+KeyF')
  await page.keyboard.press('Escape')
  await expect(text(page)).toBeFocused()

  // Found without their marks, letters are replaced as they are typed.
  await page.keyboard.press('Control+KeyF')
  await page.keyboard.type('пес')
  // The letter е finds ё as well, hence the three hits below.
  await page.keyboard.press('Enter')
  await expect(page.getByText('1 из 3')).toBeVisible()
  await page.keyboard.press('Control+KeyH')
  // With replacing, the same word finds nothing, as there the letters have to agree exactly.
  await expect(page.getByText('Ничего не найдено')).toBeVisible()

  // Backslashes are sought as they are typed, where they stand so.
  await page.keyboard.press('Escape')
  await page.keyboard.press('Control+End')
  // Doubled for the source: the page gets two backslashes before srv01 and one before temp.
  await page.keyboard.insertText(' \\\\srv01\\temp')
  await page.keyboard.press('Control+KeyH')
  await page.keyboard.type('\\\\srv01\\temp')
  await page.keyboard.press('Tab')
  // The replacement goes in literally too. Read as escapes, the double backslash would shrink to
  // one and the other would make a tab of the t.
  await page.keyboard.type('\\\\srv02\\temp')
  await page.getByRole('button', { name: 'Заменить все' }).click()
  await expect(text(page)).toContainText(' \\\\srv02\\temp')

  // Whoever writes on in the page stays there when he closes the search.
  await page.keyboard.press('Escape')
  await page.keyboard.press('Control+KeyF')
  await page.keyboard.type('пёс')
  await page.keyboard.press('Enter')
  await expect(page.getByText('1 из 3')).toBeVisible()
  // Puts the caret into the text while the panel is still open with a hit marked elsewhere.
  await text(page).getByText('srv02').click()
  await page.keyboard.press('End')
  await page.keyboard.press('Control+KeyF')
  await page.keyboard.type('!')
  await expect(text(page)).toContainText('srv02\\temp!')
})

test('what can’t be replaced is counted, and leaves the others to be replaced', async ({ app }) => {
  const { page } = app
  await newPage(page)
  // Only the first three letters are bold. The word goes on in plain type, so its first occurrence
  // lies across two formats, the second in one.
  await page.keyboard.press('Control+KeyB')
  await page.keyboard.type('кот')
  await page.keyboard.press('Control+KeyB')
  await page.keyboard.type('ик ждёт, котик спит')
  await page.keyboard.press('Control+KeyH')
  // All before the matches are counted.
  await page.keyboard.type('котик')
  await page.keyboard.press('Tab')
  await page.keyboard.type('пёс')
  // Two places match, and the one across the change of format is counted as not replaceable.
  await expect(page.getByText('Ещё 1 совпадение заменить нельзя')).toBeVisible()
  await page.getByRole('button', { name: 'Заменить все' }).click()
  // The first word stays whole instead of being replaced in part.
  await expect(text(page)).toHaveText('котик ждёт, пёс спит')
  // An expression takes the field away, and nothing is written into the page.
  await page.getByLabel('Заменить на').click()
  await page.getByRole('button', { name: 'Регулярное выражение' }).click()
  await expect(page.getByLabel('Заменить на')).toHaveCount(0)
  await page.keyboard.type('и')
  // The field that had the focus is gone, so the letter typed above went to the field for
  // searching.
  await expect(page.getByLabel('Найти в заметке')).toBeFocused()
  await expect(text(page)).toHaveText('котик ждёт, пёс спит')
})

test('the search finds what a shown page and a total say, and replaces the rest alone', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  await page.evaluate(async () => {
    const { invoke } = window.api
    const [first] = await invoke('items:list')
    const page = { type: 'note', project_id: first?.project_id ?? '' } as const
    const add = (title: string, body: string) =>
      invoke('items:create', { ...page, title, body, prepend_note_date: false })
    // Fifty short paragraphs push the hit far down in the page that is shown inside the other.
    const shown = await add('Другая', `${'<p>а</p>'.repeat(50)}<p>ещё 77</p>`)
    // The sum of 55 and 22 is 77, a number that stands in no cell and shows only in the row of
    // totals.
    const table =
      '<table class="note-table" data-table-summary="true" data-note-aggs="[&quot;sum&quot;]"><tr><td><p>55</p></td></tr><tr><td><p>22</p></td></tr></table>'
    await add(
      'Счёт',
      `<div class="note-page-embed" data-page-id="${shown.id}"></div>${table}<p>77</p>`,
    )
  })
  await page.getByRole('button', { name: 'Развернуть проект' }).click()
  await page.getByRole('treeitem', { name: 'Счёт' }).click()
  await expect(text(page)).toContainText('ещё 77')
  await page.keyboard.press('Control+KeyF')
  await page.keyboard.type('77')
  await page.keyboard.press('Enter')
  // One hit is in the embedded page, one in the total and one in the page's own last paragraph.
  await expect(page.getByText('1 из 3')).toBeVisible()
  // The first hit belongs to the embedded page and lies below its fifty paragraphs, so it has to
  // be scrolled to.
  await expect(text(page).getByText('ещё 77')).toBeInViewport()
  await page.keyboard.press('Control+KeyH')
  // Neither the embedded page nor a computed total can be written to from here, which leaves one
  // of three.
  await expect(page.getByText('Ещё 2 совпадения заменить нельзя')).toBeVisible()
  // Whoever comes from the search stands in the page's own text.
  await page.keyboard.press('Escape')
  await page.keyboard.press('Control+KeyK')
  await page.keyboard.type('77')
  await page.getByRole('option', { name: 'Счёт' }).click()
  // The hit in the page's own text is the last of the three; coming from the general search leads
  // to it, past the two before.
  await expect(page.getByText('3 из 3')).toBeVisible()
})

test('what is sought shows at its place in code, and one goes on writing there', async ({
  app,
}) => {
  const { page } = app
  await newPage(page)
  await page.keyboard.type('/код')
  await page.keyboard.press('Enter')
  // With 150 lines on either side the sought one is far outside the drawn part of the code, as the
  // code editor draws just the lines near the view.
  await page.keyboard.insertText(`${'строка\n'.repeat(150)}кот спит${'\nстрока'.repeat(150)}`)
  await page.keyboard.press('Control+KeyF')
  await page.keyboard.type('кот')
  await page.keyboard.press('Enter')
  const line = text(page).locator('.cm-line', { hasText: 'кот' })
  await expect(line).toBeInViewport()
  // The mark is a highlight registered with the browser, not an element, so no locator finds it.
  // Turning its ranges into strings gives the marked text.
  const marked = () =>
    page.evaluate(() => [...(CSS.highlights.get('note-match-active') ?? [])].map(String))
  expect(await marked()).toEqual(['кот'])
  await page.keyboard.press('Escape')
  // Closing the search leaves the found word selected, so the new letters take its place and the
  // rest of the line stays.
  await page.keyboard.type('пёс')
  await expect(text(page).locator('.cm-line', { hasText: 'пёс спит' })).toBeInViewport()

  // Whoever writes on elsewhere in it stays there when he closes the search by its key.
  await page.keyboard.press('Control+KeyF')
  await page.keyboard.type('пёс')
  await page.keyboard.press('Enter')
  await expect(page.getByText('1 из 1')).toBeVisible()
  // Moves the caret into the found line by hand. From here on it belongs to the writer, and the
  // old hit must not claim it back.
  await text(page).locator('.cm-line', { hasText: 'пёс спит' }).click()
  await page.keyboard.press('End')
  await page.keyboard.press('Control+KeyF')
  await page.keyboard.type('!')
  await expect(text(page).locator('.cm-line', { hasText: 'пёс' })).toHaveText('пёс спит!')
})

test('whoever turns from the search to where he wrote goes on there', async ({ app }) => {
  const { page } = app
  const { keyboard } = page
  await newPage(page)
  await keyboard.type('one')
  await keyboard.press('Enter')
  await keyboard.type('two')
  const title = page.locator('[data-title-field]')
  // The title is where one wrote last before the search opens, so Escape has to lead back there
  // and not into the text.
  await title.fill('Name')
  await page.getByRole('button', { name: 'Поиск по заметке' }).click()
  await expect(page.getByLabel('Найти в заметке')).toBeFocused()
  await keyboard.press('Escape')
  await keyboard.type('!')
  await expect(title).toHaveValue('Name!')

  const lines = text(page).locator('> p')
  await title.click()
  await keyboard.press('Control+KeyF')
  // From the title to the search, then into the last line and back into the field: the line is now
  // the latest place, not the title.
  await lines.last().click()
  await page.getByLabel('Найти в заметке').click()
  await keyboard.press('Escape')
  await keyboard.press('End')
  await keyboard.type('s')
  // The letter behind two shows that the caret came back to the line.
  await expect(lines).toHaveText(['one', 'twos'])
  // Restores the word, which is searched for next.
  await keyboard.press('Backspace')

  await lines.first().click()
  await keyboard.press('Control+KeyF')
  await keyboard.type('two')
  await keyboard.press('Enter')
  await expect(page.getByText('1 из 1')).toBeVisible()
  // The browser's caret never left this place.
  await lines.first().click()
  // A new line between the two, although the hit marked by the search is in the last one.
  await keyboard.press('Enter')
  await keyboard.type('new')
  await expect(lines).toHaveText(['one', 'new', 'two'])
  // It still knows the word that was found before, and leads back to the line.
  await keyboard.press('Control+KeyF')
  await keyboard.press('Control+KeyF')
  await expect(page.getByText('1 из 1')).toBeVisible()
  await keyboard.press('Control+KeyF')
  await keyboard.type('!')
  // The sign went to the line written last and not to the word that was found.
  await expect(lines).toHaveText(['one', 'new!', 'two'])
})

test('what is sought stands clear of the search, also in the narrowest window', async ({ app }) => {
  const { page } = app
  const { keyboard } = page
  await newPage(page)
  // Forty lines with a hit each overfill the small window set below, so going through them has to
  // scroll.
  for (let line = 0; line < 40; line++) {
    await keyboard.type('кот')
    await keyboard.press('Enter')
  }
  await page.setViewportSize({ width: 360, height: 600 })
  await keyboard.press('Control+KeyH')
  const search = page.getByRole('search')
  // Set in one go, as the words typed into the text before were for the hits.
  await search.getByRole('textbox').first().fill('кот')
  await expect(search.getByText('40')).toBeVisible()
  const isClear = async () => {
    const match = await text(page).locator('.note-match-active').boundingBox()
    const panel = await search.boundingBox()
    // The upper edge of the hit must not lie above the lower edge of the panel: with a panel from
    // 50 to 170, a hit at 180 is clear and one at 160 is not. Without a box the value is null and
    // the poll goes on.
    return match && panel && match.y >= panel.y + panel.height
  }
  for (let step = 0; step < 20; step++) {
    // Goes backwards, so the hits come from above, where the panel covers the text.
    await keyboard.press('Shift+Enter')
    await expect.poll(isClear).toBe(true)
  }

  // Neither does it cover what one writes meanwhile.
  await text(page).locator('.note-match-active').click()
  // Walks the caret up towards the panel, so that the line written in has to be kept clear of it
  // as well.
  for (let line = 0; line < 10; line++) await keyboard.press('ArrowUp')
  await keyboard.type('пёс')
  const written = text(page).locator('p', { hasText: 'пёс' })
  const isSeen = () =>
    written.evaluate(line => {
      const { left, top } = line.getBoundingClientRect()
      // Asks the browser what lies on top one pixel inside the corner of the line. If the panel
      // covered it, that would be found instead.
      return document.elementFromPoint(left + 1, top + 1) === line
    })
  await expect.poll(isSeen).toBe(true)
})

test('a key pressed while the window is busy acts where the caret is', async ({ app }) => {
  const { page } = app
  const { keyboard } = page
  await newPage(page)
  // In a page that has just got the focus, a caret at its very beginning is the browser's.
  await keyboard.type('а')
  await keyboard.press('Enter')
  await keyboard.type('абвг')
  // Blocks the window for half a second. The timer lets this call return first, so that the keys
  // arrive during the blocking.
  await page.evaluate(() => {
    setTimeout(() => {
      const end = performance.now() + 500
      while (performance.now() < end);
    })
  })
  // Sent together, without waiting for the first to be handled. Delete has to act where Home has
  // put the caret, and so takes the first letter, not something at the end of the line.
  await Promise.all([keyboard.press('Home'), keyboard.press('Delete')])
  await expect(text(page).locator('> p')).toHaveText(['а', 'бвг'])

  // An emoji panel writes without a key.
  await keyboard.press('Shift+ArrowUp')
  // Closes the selection at its right end, which is the beginning of the second line; the emoji
  // must go there and not where the browser last drew a caret.
  await keyboard.press('ArrowRight')
  // Brings text as an input event without any key events.
  await keyboard.insertText('😀')
  await expect(text(page).locator('> p')).toHaveText(['а', '😀бвг'])

  // Neither does dictation, which brings several lines at once.
  await keyboard.insertText('раз\nдва')
  await keyboard.insertText(' три ')
  // The line break splits the line behind the emoji: the first part ends with the first word, and
  // the rest of the old line follows the second. The later words go between them.
  await expect(text(page).locator('> p')).toHaveText(['а', '😀раз', 'два три бвг'])
})

test('what an input method composes stands where a typed letter would', async ({ app }) => {
  const { page } = app
  const { keyboard } = page
  await newPage(page)
  await keyboard.type('/колонки')
  await keyboard.press('Enter')
  await keyboard.type('лево')
  await text(page).locator('.note-layout-col').nth(1).click()
  await keyboard.type('право')
  await text(page).locator('> p').last().click()
  await keyboard.type('ниже')
  await keyboard.press('Enter')
  await keyboard.type('/разделитель')
  await keyboard.press('Enter')
  // The last argument is what stays in the text, as the expectations below show; the ones before
  // it are passing states.
  const compose = () => composeIn(page, 'n', 'に', '日')
  const selectAcrossColumns = () =>
    text(page).evaluate(editor => {
      const [left, right] = editor.querySelectorAll('.note-layout-col p')
      const [from, to] = [left?.firstChild, right?.firstChild]
      if (from && to) getSelection()?.setBaseAndExtent(from, 2, to, 2)
    })
  await selectAcrossColumns()
  await compose()
  // The composed sign joins the beginning of the selection, and the columns stay two.
  await expect(text(page).locator('.note-layout-col')).toHaveText(['ле日', 'аво'])
  // One undo brings back both columns, so the deletion and the composed sign are a single step.
  await keyboard.press('Control+KeyZ')
  await expect(text(page).locator('.note-layout-col')).toHaveText(['лево', 'право'])

  // The line is selected, and stays.
  await text(page).getByText('ниже').click()
  await keyboard.press('End')
  // At the end of the line this key selects the divider below instead of deleting it.
  await keyboard.press('Delete')
  await compose()
  await expect(text(page).locator('hr + p')).toHaveText('日')
  await expect(text(page).locator('> p').first()).toHaveText('ниже')
  // Selected from the line above, it goes, and joins no words.
  await text(page).getByText('ниже').click()
  await keyboard.press('End')
  // Extends the selection from the line above over the divider, which the composed text therefore
  // replaces.
  await keyboard.press('Shift+ArrowDown')
  await compose()
  // The first sign has a paragraph of its own where the divider was; the second is the one
  // composed before.
  await expect(text(page).locator('> p')).toHaveText(['ниже', '日', '日'])

  // Of selected cells the first one takes it.
  await text(page).getByText('ниже').click()
  await keyboard.press('End')
  await keyboard.press('Enter')
  await keyboard.type('/таблица')
  await keyboard.press('Enter')
  await keyboard.type('раз')
  await keyboard.press('Tab')
  await keyboard.type('два')
  const cells = text(page).locator('td')
  // The new table has nine cells: the two that are compared by name, and seven empty ones.
  const others = Array(7).fill('')
  // Selects the second cell and the one below it, as whole cells and not as text.
  await keyboard.press('Shift+ArrowDown')
  await expect(text(page).locator('.selectedCell')).toHaveCount(2)
  await compose()
  await expect(cells).toHaveText(['раз', '日', ...others])
  await keyboard.press('Control+KeyZ')
  await expect(cells).toHaveText(['раз', 'два', ...others])
  await text(page).locator('> p').last().click()

  // The browser writes beside what is partly bold.
  await keyboard.press('Enter')
  await keyboard.press('Control+KeyB')
  await keyboard.type('ночь')
  await keyboard.press('Control+KeyB')
  await keyboard.type(' и дождь')
  // One press for each of the five letters, so the caret stands before the last word. Shift+Home
  // then takes the bold word and the plain letters behind it.
  for (const _ of 'дождь') await keyboard.press('ArrowLeft')
  await keyboard.press('Shift+Home')
  await compose()
  // The selected beginning is gone and the sign stands directly before the rest. Beside it there
  // must be no leftover of the bold part.
  await expect(text(page).locator('> p').last()).toHaveText('日дождь')
  await keyboard.press('Control+KeyZ')
  await expect(text(page).locator('> p').last()).toHaveText('ночь и дождь')

  // Each line is taken back by itself.
  await keyboard.press('End')
  await keyboard.press('Enter')
  await compose()
  await keyboard.press('Enter')
  await compose()
  await keyboard.press('Control+KeyZ')
  // The undo emptied the last line and left the one before it, although both were composed in
  // quick succession.
  await expect(text(page).locator('> p').last()).toHaveText('')
  await expect(text(page).locator('> p').nth(-2)).toHaveText('日')

  // Hebrew runs from the right, and ends at the left.
  await keyboard.press('Enter')
  await keyboard.insertText('אני כאן.')
  const line = text(page).getByText('אני כאן.')
  const [start = 0, end = 0] = await line.evaluate(({ firstChild }) =>
    [0, 7].map(sign => {
      const range = new Range()
      range.setStart(firstChild as Node, sign)
      range.setEnd(firstChild as Node, sign + 1)
      return range.getBoundingClientRect().x
    }),
  )
  // In a line that runs from the right, the stop at its end has the smaller x. Laid out from the
  // left, it would be drawn behind the first letter's side.
  expect(end).toBeLessThan(start)
})

test('whoever writes goes on writing: below the text, after a tick, in code, in the next tab', async ({
  app,
}) => {
  const { page } = app
  const { keyboard } = page
  await newPage(page)
  await keyboard.press('Escape')
  // Well below the single empty line, after Escape has led out of the text. The press has to bring
  // the caret back.
  await text(page).click({ position: { x: 100, y: 300 } })
  await keyboard.type('[] билеты')
  // The tick is a click on a control, yet the letters typed next belong to the end of the task.
  await text(page).getByRole('checkbox').click()
  await keyboard.type(' туда')
  await expect(text(page).locator('li[data-done="true"]')).toHaveText('билеты туда')

  await keyboard.press('Enter')
  // The second Enter, in an empty task, ends the list.
  await keyboard.press('Enter')
  await keyboard.type('/код')
  await keyboard.press('Enter')
  await keyboard.type('let a')
  const line = text(page).locator('.cm-line').first()
  await expect(line).toHaveText('let a')
  // What is selected in the page stays when letters come into the code.
  await text(page).locator('> p').last().click()
  // Selects in the page around the code. If that selection were still in force, the next letter
  // would replace it all.
  await keyboard.press('Control+KeyA')
  await line.click()
  await keyboard.insertText('б')
  await expect(line).toHaveText('let aб')
  // Up leaves the code, which has a single line, and Down comes back in at its beginning. So the
  // next letter stands in front.
  await keyboard.press('ArrowUp')
  await keyboard.press('ArrowDown')
  await keyboard.insertText('в')
  await expect(line).toHaveText('вlet aб')
  await expect(text(page).locator('li')).toHaveText('билеты туда')

  await text(page).locator('> p').last().click()
  await keyboard.type('первая ')
  await keyboard.press('Control+KeyN')
  await expect(text(page)).toHaveText('')
  await keyboard.type('вторая')
  // Back to the tab before, where the caret has to be behind the blank typed last.
  await keyboard.press('Control+Shift+Tab')
  await keyboard.type('страница лишнее')
  // Deletes the last word as a whole.
  await keyboard.press('Control+Backspace')
  await expect(text(page).locator('> p').last()).toHaveText('первая страница')

  // The browser has a history of its own, which would take back half a word, or two.
  await keyboard.type(' готова')
  // Takes the focus out of the text. The undo key has to reach the history of the page all the
  // same.
  await page.getByText(/^Сохранено/).click()
  await keyboard.press('Control+KeyZ')
  // Exactly the last typed word is taken back.
  await expect(text(page).locator('> p').last()).toHaveText('первая страница')

  // Beside the sheet as well, at the line that one pressed beside.
  const desk = await page.getByTestId('note-editor-scroll').boundingBox()
  const tickets = await text(page).locator('li').boundingBox()
  // Four pixels from the left edge of the scrolling area, outside the sheet, at the height of the
  // task. The caret has to go to that line.
  await page.mouse.click((desk?.x ?? 0) + 4, (tickets?.y ?? 0) + 12)
  await keyboard.press('End')
  await keyboard.type(' и обратно')
  await expect(text(page).locator('li')).toHaveText('билеты туда и обратно')
  const right = (desk?.x ?? 0) + (desk?.width ?? 0) - 20
  await page.mouse.click(right, (tickets?.y ?? 0) + 12)
  // Pressed beside its right end, the line gets the sign behind its last word.
  await keyboard.type('!')
  await expect(text(page).locator('li')).toHaveText('билеты туда и обратно!')
  // A long address breaks like elsewhere, and the sheet stays where it is.
  await keyboard.insertText(` https://example.org/${'ab12'.repeat(40)}`)
  // The address has 160 signs in a row without a place to break. Any width beyond the visible one
  // would mean that the sheet scrolls sideways.
  const hidden = await text(page).evaluate(sheet => sheet.scrollWidth - sheet.clientWidth)
  expect(hidden).toBe(0)
  // Beside code nothing is selected that the next key would delete.
  const code = await line.boundingBox()
  await page.mouse.click((desk?.x ?? 0) + 4, code?.y ?? 0)
  await keyboard.press('Backspace')
  // Had the press beside it selected the block of code, Backspace would have deleted it.
  await expect(line).toHaveText('вlet aб')
})

test('arrows lead out of tasks, and selections take what they show', async ({ app }) => {
  const { page } = app
  const { keyboard } = page
  const press = async (...keys: string[]) => {
    for (const key of keys) await keyboard.press(key)
  }
  await newPage(page)
  await keyboard.type('Поездка')
  await press('Enter')
  await keyboard.type('[] билеты')
  // Up from the first task has to leave the list for the line above, and End then goes to the end
  // of that line.
  await press('Home', 'ArrowUp', 'End')
  await keyboard.type('!')
  await press('Home', 'PageUp')
  await keyboard.type('? ')
  await expect(text(page).locator('> *')).toHaveText(['? Поездка!', 'билеты', ''])
  // More clicks than any selection needs: they must take this one line and not spread over the
  // list below.
  await text(page).getByText('? Поездка!').click({ clickCount: 5 })
  await keyboard.type('Отпуск')
  await expect(text(page).locator('> *')).toHaveText(['Отпуск', 'билеты', ''])

  // A line is selected alone, also where the next one stands further out, or is code.
  await press('Control+End')
  await keyboard.type('домой')
  await text(page).getByText('билеты').click()
  // The selection made by Shift+Down ends at the beginning of the next line. Deleting removes the
  // task with its list, and the line below stays what it was.
  await press('Home', 'Shift+ArrowDown', 'Delete')
  await expect(text(page).locator('> *')).toHaveText(['Отпуск', 'домой'])
  await press('End', 'Enter')
  await keyboard.type('/код')
  // Control+Enter leaves the code and opens a line below it.
  await press('Enter', 'Control+Enter')
  await keyboard.type('конец')
  await text(page).getByText('домой').click()
  // Down and up again ends where it began, so nothing is selected and the next word is put in
  // instead of replacing the line.
  await press('Home', 'Shift+ArrowDown', 'Shift+ArrowUp')
  await keyboard.type('скорее ')
  await expect(text(page).locator('> p').first()).toHaveText('Отпуск')
  await press('Home', 'Shift+ArrowDown', 'Delete')
  // So is an empty one.
  await press('Shift+ArrowDown')
  await keyboard.type('[] визы')
  // The empty line was selected by itself, so the task took its place while the code below it
  // stayed.
  await expect(text(page).locator('.note-code-block')).toBeVisible()
  await press('Control+End')
  for (let line = 0; line < 3; line++) await press('Shift+ArrowUp')
  await press('Shift+Home', 'Delete')
  await expect(text(page).locator('> *')).toHaveText([''])

  // A divider goes alone, and the next press takes the line above it. One that leads nowhere counts for nothing.
  await keyboard.type('[] паспорт')
  await press('Enter', 'Enter')
  await keyboard.type('/разделитель')
  await press('Enter')
  await keyboard.type('виза')
  // The first press up takes the divider and the second the task; the third and fourth lead
  // nowhere. One press down therefore gives back the task, and Delete removes the divider alone.
  // If the idle presses were counted, the task would go too.
  await press('Home', ...Array(4).fill('Shift+ArrowUp'), 'Shift+ArrowDown', 'Delete')
  await expect(text(page).locator('> *')).toHaveText(['паспорт', 'виза'])
  // Pressed twice, so that the whole page is selected whatever block the caret is in.
  await press('Control+KeyA', 'Control+KeyA', 'Delete')

  // Up goes on in the column that a key to the side has come to.
  await keyboard.type('раз\nраз\nдва')
  // From the beginning of the third line, Left goes to the end of the second and Up to the end of
  // the first. Deleting from there joins the first line with the third.
  await press('Home', 'Shift+ArrowLeft', 'Shift+ArrowUp', 'Delete')
  await expect(text(page).locator('> *')).toHaveText(['раздва'])
  await press('Control+KeyA', 'Control+KeyA', 'Delete')

  // Each row of a long line is one press, there and back.
  await keyboard.type('вдаль '.repeat(50))
  await press('Enter')
  await keyboard.type('дом')
  // Three rows up and three down: the selection must come back to nothing, or the sign typed next
  // would replace part of the text.
  await press('Home', ...['Up', 'Up', 'Up', 'Down', 'Down', 'Down'].map(way => `Shift+Arrow${way}`))
  await keyboard.type('!')
  await expect(text(page).locator('> p').last()).toHaveText('!дом')
  // Behind one the next is selected up to its own end.
  await press('ArrowUp', 'ArrowUp', 'End', 'Shift+ArrowDown', 'Delete')
  await expect(text(page).locator('> p').last()).toHaveText('!дом')
  await press('Control+KeyA', 'Control+KeyA', 'Delete')

  // From below a list and back, the first letter isn't taken along.
  await keyboard.type('- хлеб')
  await press('Enter', 'Enter')
  await keyboard.type('дом')
  // The caret stands behind the first letter. Up into the list and down again has to return to
  // this very column, so the sign comes between the first and the second letter.
  await press('Home', 'ArrowRight', 'Shift+ArrowUp', 'Shift+ArrowDown')
  await keyboard.type('!')
  await expect(text(page).locator('> p').first()).toHaveText('д!ом')
  // Nor are the words below columns, from the last of these.
  await press('End', 'Enter')
  await keyboard.type('/колонки')
  await press('Enter', 'Control+End')
  await keyboard.type('сад')
  await text(page).locator('.note-layout p').last().click()
  await keyboard.type('лук')
  // Two down and two up, from the last column into the line below it and back. The dash then
  // stands before the word instead of replacing it.
  await press('Home', ...['Down', 'Down', 'Up', 'Up'].map(way => `Shift+Arrow${way}`))
  await keyboard.type('-')
  await expect(text(page).locator('.note-layout')).toContainText('-лук')
  // Takes the line in the column, and must not reach the word below the columns.
  await press('Home', 'Shift+ArrowDown', 'Delete')
  await expect(text(page).locator('.note-layout')).not.toContainText('лук')
  await expect(text(page).locator('> p').last()).toHaveText('сад')
  await press('Control+KeyA', 'Control+KeyA', 'Delete')

  // A page that begins with code, come to from its title.
  await keyboard.type('/код')
  // Leaves the code for the line below, goes to the title and comes back. The caret has to return
  // to that line, not to the code with which the page begins.
  await press('Enter', 'Control+Enter', 'Shift+Tab', 'Tab')
  await keyboard.type('ниже')
  await expect(text(page).locator('> p')).toHaveText('ниже')

  // No key that leaves the selected page lets the next letter take its place.
  for (const key of ['ArrowRight', 'End', 'PageDown', 'ArrowDown']) {
    await press('Control+KeyA', 'Control+KeyA', key)
    await keyboard.type('.')
  }
  await expect(text(page).locator('> p')).toHaveText('ниже....')
  // Nor does the way through its title, which leads back into code as well.
  const title = page.locator('[data-title-field]')
  await press('Control+KeyA', 'Control+KeyA')
  await title.click()
  // Leads from the title back into the text, where nothing may be selected any more.
  await keyboard.press('Enter')
  await keyboard.type('!')
  await expect(text(page).locator('> p')).toHaveText('ниже....!')
  const code = text(page).locator('.cm-content')
  await code.click()
  await keyboard.type('let')
  // Pressed once, inside the code, this selects what the code holds. The way through the title has
  // to drop that selection too.
  await press('Control+KeyA')
  await title.click()
  await keyboard.press('Enter')
  await keyboard.type('!')
  await expect(code).toHaveText('let!')
})

test('a line selected by keys or mouse is moved, copied and made a task without the next one', async ({
  app,
}) => {
  const { page } = app
  const { keyboard, mouse } = page
  const press = async (...keys: string[]) => {
    for (const key of keys) await keyboard.press(key)
  }
  // Skips the empty blocks, so the lists below name just the lines with words.
  const lines = text(page).locator('> *').filter({ hasText: /./ })
  await newPage(page)
  await keyboard.type('раз')
  await press('Enter')
  await keyboard.type('два')
  await press('Enter')
  await keyboard.type('## Три')
  // The selection reaches to the beginning of the next line. Moving must count the line as one, or
  // the heading line or its neighbour would come along.
  await press('ArrowUp', 'Home', 'Shift+ArrowDown', 'Alt+ArrowUp')
  await expect(lines).toHaveText(['два', 'раз', 'Три'])
  // The copy appears beside its original and is then moved down past the next line, and stays
  // selected, so that the last key copies it.
  await press('Control+KeyD', 'Alt+ArrowDown', 'Control+KeyC')
  await expect(lines).toHaveText(['два', 'раз', 'два', 'Три'])
  await press('End', 'Enter', 'Control+KeyV')
  await keyboard.type('ещё')
  // The pasted line comes behind the heading, and the word typed next has a line of its own, since
  // the copied line brought its end along.
  await expect(lines).toHaveText(['два', 'раз', 'два', 'Три', 'два', 'ещё'])
  await expect(text(page).locator('h2')).toHaveText(['Три'])

  // The left edge at half height of the first two lines. Dragging from one to the other selects
  // the first line up to the beginning of the second.
  const [from, to] = await lines.evaluateAll(all =>
    all.slice(0, 2).map(line => {
      const { x, y, height } = line.getBoundingClientRect()
      return [x, y + height / 2] as const
    }),
  )
  await mouse.move(...from!)
  await mouse.down()
  await mouse.move(...to!, { steps: 5 })
  await mouse.up()
  await page.getByRole('button', { name: 'Чек-лист', exact: true }).click()
  // One task and not two: the second line is merely touched by the end of the selection.
  await expect(text(page).locator('li')).toHaveText(['два'])
})

test('one writes on below a picture, in a new page and in a cell', async ({ app }) => {
  const { page } = app
  const { keyboard } = page
  await newPage(page)
  // Stays in the clipboard for the paste into the table cell further down.
  await page.evaluate(copyPicture, { width: 40, height: 20 })
  await keyboard.press('Control+KeyV')
  await keyboard.type('Вид из окна')
  // The pasted picture must not remain selected, or the letters typed next would replace it. They
  // go into a paragraph below.
  await expect(text(page).locator('figure + p')).toHaveText('Вид из окна')

  await keyboard.press('Enter')
  await keyboard.type('/таблица')
  await keyboard.press('Enter')
  await keyboard.press('Control+KeyV')
  await keyboard.type('Двор')
  await expect(text(page).locator('td').first().locator('figure + p')).toHaveText('Двор')

  // All of it, also by the menu of a right click.
  await text(page).getByText('Вид из окна').click()
  await keyboard.press('Control+KeyA')
  await keyboard.press('Control+KeyA')
  // The right click falls inside the selection and must leave it as it is, since the menu cuts
  // what is selected.
  await text(page).getByText('Вид из окна').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Вырезать' }).click()
  await expect(text(page).locator('> *')).toHaveText([''])
})

test('a picture finds room: above the line over it, beside a table, and turned in a cell', async ({
  app,
}) => {
  const { page } = app
  const { keyboard, mouse } = page
  await newPage(page)
  await page.evaluate(copyPicture, { width: 1200, height: 400 })
  await keyboard.type('Двор')
  await keyboard.press('Control+KeyV')
  const picture = text(page).locator('> figure img')
  await picture.click()
  const line = await text(page).getByText('Двор').boundingBox()
  // Straight up from its middle, where that line has no letters.
  const held = await picture.boundingBox()
  // The pointer is still on the picture from the click above, so this takes hold of it.
  await mouse.down()
  // Two pixels below the upper edge of the line, so the drop counts as above it. The steps in
  // between give the program several moves to follow.
  await mouse.move((held?.x ?? 0) + (held?.width ?? 0) / 2, (line?.y ?? 0) + 2, { steps: 9 })
  await mouse.up()
  await expect(text(page).locator('figure + p')).toHaveText('Двор')

  await page.getByRole('button', { name: 'Текст справа' }).click()
  await text(page).getByText('Двор').click()
  await keyboard.press('End')
  await keyboard.press('Enter')
  await keyboard.type('/таблица')
  await keyboard.press('Enter')
  await expect(text(page).locator('td')).not.toHaveCount(0)
  // With a table beside it, the picture must still be reachable for a click.
  await picture.click()

  await text(page).locator('td').first().click()
  await keyboard.press('Control+KeyV')
  await text(page).locator('td img').click()
  const widthOfCell = () =>
    text(page)
      .locator('td')
      .first()
      .evaluate(cell => cell.clientWidth)
  const before = await widthOfCell()
  await page.getByRole('button', { name: 'Повернуть' }).click()
  await page.getByRole('button', { name: 'Повернуть' }).click()
  // Two quarter turns make 180 degrees, where the picture is as wide as at the start.
  await expect(text(page).locator('td figure')).toHaveAttribute('data-rotation', '180')
  // Lying on its side in between, the picture must not have widened the column for good.
  expect(await widthOfCell()).toBe(before)
})

test('pictures among copied text come along into other programs', async ({ app }) => {
  const { page } = app
  const { keyboard } = page
  await newPage(page)
  await page.evaluate(copyPicture, { width: 40, height: 20 })
  await keyboard.press('Control+KeyV')
  await keyboard.type('Двор')
  // Waits until the picture has an id of its own, by which the copies are compared below.
  await expect(text(page).locator('figure img')).toHaveAttribute('data-attachment-id', /./)
  await keyboard.press('Control+KeyA')
  await keyboard.press('Control+KeyA')
  await keyboard.press('Control+KeyC')
  // The picture comes as data inside the markup, before the word. The s flag lets the pattern run
  // over line breaks.
  await expect.poll(() => copiedMarkup(page)).toMatch(/<img src="data:image\/png.*Двор/s)
  // Here it stays the same one.
  await keyboard.press('ArrowRight')
  await keyboard.press('Control+KeyV')
  const names = () =>
    text(page)
      .locator('figure img')
      .evaluateAll(images => images.map(image => image.dataset.attachmentId))
  await expect.poll(async () => (await names()).length).toBe(2)
  // Two pictures and one id: the paste refers to the stored picture instead of storing another.
  expect(new Set(await names()).size).toBe(1)

  // They take a while, and what a button copies meanwhile stays: behind text, and behind one alone.
  await keyboard.press('Control+KeyA')
  await keyboard.press('Control+KeyA')
  expect(await page.evaluate(copyAddressMeanwhile)).toBe('address')
  // A picture selected alone may be copied on a different way than one among text, so both are
  // tried.
  await text(page).locator('figure img').first().click()
  expect(await page.evaluate(copyAddressMeanwhile)).toBe('address')
})

test('a page between two pictures is cut and pasted over as a whole', async ({ app }) => {
  const { page } = app
  const { keyboard } = page
  await newPage(page)
  await page.evaluate(async () => {
    const { invoke } = window.api
    const [project] = await invoke('projects:list')
    const canvas = document.createElement('canvas')
    // The page begins and ends with a picture, so there is no text before the first or behind the
    // last for a selection to start from.
    const picture = `<figure><img src="${canvas.toDataURL()}"></figure>`
    await invoke('items:create', {
      type: 'note',
      title: 'Двор',
      project_id: project?.id ?? '',
      body: `${picture}<p>Липы</p>${picture}`,
      prepend_note_date: false,
    })
  })
  await keyboard.press('Control+KeyK')
  await keyboard.type('Двор')
  await page.getByRole('option', { name: 'Двор' }).click()
  const blocks = text(page).locator('> *')
  await expect(blocks).toHaveText(['', 'Липы', ''])
  await text(page).getByText('Липы').click()
  // Pressed once here, from the paragraph between the pictures. That must already include both of
  // them.
  await keyboard.press('Control+KeyA')
  await keyboard.press('Control+KeyX')
  // An empty line is left to write on.
  await expect(blocks).toHaveText([''])
  await keyboard.press('Control+KeyV')
  await expect(text(page).locator('figure')).toHaveCount(2)
  await expect(text(page)).toContainText('Липы')
  // The browser mixes what is written in the same moment.
  await expect.poll(() => copiedMarkup(page)).toContain('<img src="data:image/png')
  // Written through the clipboard itself, once the cut page with its pictures has arrived there.
  await page.evaluate(() => navigator.clipboard.writeText('Клёны'))
  await keyboard.press('Control+KeyA')
  await keyboard.press('Control+KeyV')
  await expect(blocks).toHaveText(['Клёны'])
})

test('a picture chosen below the last line in sight comes into view', async ({ app }) => {
  const { page } = app
  await newPage(page)
  for (let line = 0; line < 30; line++) await page.keyboard.press('Enter')
  // The thirteenth of the empty lines. What is put in below it needs far more height than a line.
  await text(page).locator('> p').nth(12).click()
  const picture = await page.evaluate(() => {
    const canvas = document.createElement('canvas')
    canvas.width = canvas.height = 500
    // Drops everything up to the comma, so that the bare base64 data remains.
    return canvas.toDataURL().replace(/.*,/, '')
  })
  // Listened for before the click, as the event would otherwise be missed. It is awaited further
  // down.
  const choosing = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Картинка' }).click()
  const buffer = Buffer.from(picture, 'base64')
  await (await choosing).setFiles({ name: 'вид.png', mimeType: 'image/png', buffer })
  const shown = text(page).locator('figure img')
  // Set when it has loaded.
  await expect(shown).toHaveAttribute('height', '500')
  // The whole picture must be in view, not just its upper edge.
  await expect(shown).toBeInViewport({ ratio: 1 })
})

test('a long page leads to a heading that was never in view, and opens where it was left', async ({
  app,
}) => {
  const { page } = app
  await newPage(page)
  const uri = await page.evaluate(async () => {
    const [project] = await window.api.invoke('projects:list')
    // Nine paragraphs under each of forty headings, so the later ones begin far below the view.
    const section = '<p>Слова</p>'.repeat(9)
    const item = await window.api.invoke('items:create', {
      type: 'note',
      title: 'Отчёт',
      project_id: project?.id ?? '',
      body: `<p><a href="#глава-20">В середину</a></p>${Array.from({ length: 40 }, (_, n) => `<h2>Глава ${n + 1}</h2>${section}`).join('')}`,
      prepend_note_date: false,
    })
    const other = { type: 'note', title: 'План', project_id: project?.id ?? '', body: '' } as const
    await window.api.invoke('items:create', { ...other, prepend_note_date: false })
    return `zelkora://${project?.id}/note/${item.slug}`
  })
  // Becomes a link when the title is clicked, which then leads to the long page.
  await page.keyboard.insertText(uri)
  await page
    .getByRole('textbox', { name: /Название|заголов/i })
    .first()
    .click()
  await text(page).getByRole('link', { name: 'Отчёт' }).click()
  await expect(text(page)).toContainText('Глава 40')
  await text(page).getByText('В середину').click()
  await expect(text(page).getByText('Глава 20')).toBeInViewport()
  await page.keyboard.press('Control+Home')
  // Selects a word in the first chapter, so that a selection is left behind when the outline leads
  // away.
  await text(page).getByText('Глава 1', { exact: true }).dblclick()
  await page.keyboard.press('Control+Shift+KeyO')
  await page.getByRole('button', { name: 'Глава 30' }).focus()
  await page.keyboard.press('Enter')
  const heading = text(page).getByText('Глава 30')
  // Between 100 and 200 pixels from the top counts as arrived. Without a box y is 0, which fails,
  // and the poll tries again.
  const isOnTop = async () => {
    const { y = 0 } = (await heading.boundingBox()) ?? {}
    return y > 100 && y < 200
  }
  await expect.poll(isOnTop).toBe(true)
  // The blocks above it get their true heights only on the way.
  await page.waitForTimeout(500)
  // Looked at a second time, as heights that change above the heading could push it away after it
  // had arrived.
  expect(await isOnTop()).toBe(true)
  // One writes on there, and not over what was selected before.
  await page.keyboard.type('Новая ')
  await expect(text(page).getByText('Новая Глава 30')).toBeInViewport()
  // The word selected there before has not been overwritten.
  await expect(text(page).getByText('Глава 1', { exact: true })).toHaveCount(1)

  await page.keyboard.press('Control+Shift+KeyO')
  // The outline opens at the chapter in which the caret stands.
  await expect(page.getByRole('button', { name: 'Новая Глава 30' })).toBeFocused()
  await page.keyboard.press('Escape')
  await expect(text(page)).toBeFocused()

  // Reads app.page at each call, so the same function serves before and after the restart.
  const placeOf = async () => (await text(app.page).getByText('Глава 30').boundingBox())?.y
  const left = await placeOf()
  await app.restart()
  await expect.poll(placeOf).toBe(left)
  const { keyboard, mouse } = app.page
  // Nor does it move under what opens over it, though the caret is out of sight.
  await mouse.move(700, 400)
  // Scrolls far away from the caret, so that giving the focus back to the text could make the
  // browser jump to it.
  await mouse.wheel(0, 2000)
  await expect.poll(placeOf).toBeLessThan(0)
  await keyboard.press('Control+KeyK')
  await expect(text(app.page)).not.toBeFocused()
  await keyboard.press('Escape')
  await expect(text(app.page)).toBeFocused()
  // Still above the view: closing the search gave back the focus without scrolling.
  expect(await placeOf()).toBeLessThan(0)
  // Unless one comes for a word.
  await keyboard.press('Control+KeyW')
  await expect(text(app.page)).not.toContainText('Глава')
  await keyboard.press('Control+KeyK')
  await keyboard.type('Глава 1')
  await expect(app.page.getByRole('option').first()).toContainText('Глава 1')
  await keyboard.press('Enter')
  // Here the page has to scroll, since it was opened for the words that were sought.
  await expect(text(app.page).getByText('Глава 1', { exact: true }).first()).toBeInViewport()
})

test('who turns the wheel while he holds the button selects what comes by', async ({
  app: { page },
}) => {
  await newPage(page)
  // The full stop behind each number keeps the third line apart from the thirtieth.
  await page.keyboard.insertText(Array.from({ length: 60 }, (_, at) => `Строка ${at}.`).join('\n'))
  await page.keyboard.press('Control+Home')
  const line = text(page).getByText('Строка 3.')
  // The page is still on its way up.
  await line.hover({ position: { x: 20, y: 8 } })
  // Measured after hovering, which waits until the line has stopped moving.
  const { x = 0, y = 0 } = (await line.boundingBox()) ?? {}
  await page.mouse.down()
  // A first small move begins the selection before the wheel turns.
  await page.mouse.move(x + 21, y + 8)
  await page.mouse.wheel(0, 300)
  // Waits for the full 300 pixels, so that the last move happens over the scrolled text.
  await expect.poll(async () => (await line.boundingBox())?.y).toBe(y - 300)
  // One pixel is enough: the text under the pointer is another one now, and the selection has to
  // reach it.
  await page.mouse.move(x + 21, y + 9)
  await page.mouse.up()
  expect(await page.evaluate(() => `${getSelection()}`)).toContain('Строка 9.')
})

test('what office programs copy comes in with its lists, links and merged cells', async ({
  app,
}) => {
  const { page } = app
  await newPage(page)
  await copyAsHtml(page, WORD)
  await page.keyboard.press('Control+KeyV')
  await expect(text(page).locator('h2')).toHaveText('1.1 Сроки')
  // The raised digit of the copied markup arrives as the sign for square.
  await expect(text(page).locator('> p').first()).toHaveText('Площадь 10 м²')
  // The second entry is marked as level 2 and so becomes a list inside the first entry, although
  // the markup has plain paragraphs one after the other.
  await expect(text(page).locator('> ol > li > ol > li')).toHaveText('чинить')
  // The heading parts the list in two; the second part has to go on with number 2 instead of
  // beginning anew.
  await expect(text(page).locator('> ol[start="2"] > li')).toHaveText('Заказчик')

  await copyAsHtml(page, EXCEL)
  await page.keyboard.press('Control+KeyV')
  const table = text(page).locator('table')
  // Bold comes from a class in the style sheet, so the sheet must be read before it is dropped.
  await expect(table.locator('td[rowspan="2"] strong')).toHaveText('Москва')
  await expect(table.locator('td').nth(1).getByRole('link')).toHaveText('отчёт')
  await expect(table.locator('tr').nth(1)).toHaveText('1 200')
  // The copied markup has a third row that is hidden and merely sets widths. It must not arrive.
  await expect(table.locator('tr')).toHaveCount(2)

  await expect(page.getByText(/^Сохранено/)).toBeVisible()
  // Compared with the text after the restart, so that nothing of the pasted page is lost in
  // storing.
  const shown = await text(page).innerText()
  await app.restart()
  await expect(text(app.page).locator('table')).toBeVisible()
  expect(await text(app.page).innerText()).toBe(shown)
})

test('one goes on behind a pasted text that became a page', async ({ app }) => {
  const { page } = app
  const { keyboard } = page
  await newPage(page)
  const source = page.locator('.cm-content')
  // The pasted Markdown brings up an offer, and Enter accepts it. What comes next is typed without
  // a click, so the caret has to be at the end of the new page's source.
  const paste = async (name: string) => {
    await page.evaluate(name => navigator.clipboard.writeText(`# ${name}\n\n**Срок**: май`), name)
    await keyboard.press('Control+KeyV')
    await expect(page.locator('.zelkora-paste-chip')).toBeVisible()
    await keyboard.press('Enter')
  }
  // The empty page itself, and a page of its own.
  await paste('Смета')
  await keyboard.type(' или июнь')
  // The source ends with the date, and the words typed next follow it in the same line.
  await expect(source).toContainText('Срок**: май или июнь')

  await keyboard.press('Control+KeyN')
  await expect(text(page)).toBeFocused()
  await keyboard.type('Вот что пришло: ')
  await paste('План')
  // Waits for the page made from the paste, as the text typed next would otherwise go to the page
  // that it was pasted into.
  await expect(source).toContainText('План')
  await keyboard.type(' или июль')
  await expect(source).toContainText('Срок**: май или июль')
})

// As a program writes it: the clipboard of pages drops style sheets and comments.
async function copyAsHtml(page: Page, html: string): Promise<void> {
  await page.evaluate(html => {
    // Answers the copy event in place of the page. Preventing the default makes the browser keep
    // the data set here, and stopping the event keeps the editor from putting its own there.
    const put = (event: ClipboardEvent) => {
      event.clipboardData?.setData('text/html', html)
      event.clipboardData?.setData('text/plain', 'текст')
      event.preventDefault()
      event.stopImmediatePropagation()
    }
    // Listens in the capturing phase, before handlers further in, and for a single event, so that
    // later copies work as usual.
    document.addEventListener('copy', put, { capture: true, once: true })
    document.execCommand('copy')
  }, html)
}

/**
 * Builds the number in front of a list entry as a text program writes it: visible signs and
 * blanks, marked as not belonging to the text. They have to be dropped from entries, while the
 * heading keeps its number.
 */
const mark = (sign: string) =>
  `<![if !supportLists]><span style='mso-list:Ignore'>${sign}<span style='font:7.0pt "Times New Roman"'>&nbsp;&nbsp; </span></span><![endif]>`
/**
 * The lists exist just in the styles of paragraphs: level1 and level2 give the depth. The heading
 * belongs to another list, l1, and interrupts the first one between its entries.
 */
const WORD = `<html xmlns:o="urn:schemas-microsoft-com:office:office">
<head><meta name=Generator content="Microsoft Word 15"><!--[if gte mso 9]><xml><o:AllowPNG/></xml><![endif]-->
<style><!--
p.MsoNormal, p.MsoListParagraph {margin:0cm; font-size:11.0pt; font-family:"Calibri",sans-serif;}
@list l0 {mso-list-id:1;}
--></style></head>
<body lang=RU><!--StartFragment-->
<p class=MsoNormal>Площадь 10 м<sup>2</sup><o:p></o:p></p>
<p class=MsoListParagraph style='text-indent:-18.0pt;mso-list:l0 level1 lfo1'>${mark('1.')}Исполнитель</p>
<p class=MsoListParagraph style='text-indent:-18.0pt;mso-list:l0 level2 lfo1'>${mark('a.')}чинить</p>
<h2 style='mso-list:l1 level2 lfo2'>${mark('1.1')}Сроки</h2>
<p class=MsoListParagraph style='text-indent:-18.0pt;mso-list:l0 level1 lfo1'>${mark('2.')}Заказчик</p>
<p class=MsoNormal><o:p>&nbsp;</o:p></p>
<!--EndFragment--></body></html>`

/**
 * Holds what a plain table would not test: a cell over two rows, bold through a class, a link, a
 * number with a fixed blank, and a hidden last row in a conditional section.
 */
const EXCEL = `<html xmlns:x="urn:schemas-microsoft-com:office:excel">
<head><meta name=Generator content="Microsoft Excel 15"><style><!--
td {color:black; font-size:11.0pt; font-weight:400; white-space:nowrap;}
.xl65 {font-weight:700;}
--></style></head>
<body><table width=128 style='border-collapse:collapse'><!--StartFragment--><col width=64 span=2>
<tr height=20><td rowspan=2 class=xl65 width=64>Москва</td><td><a href="https://example.org/">отчёт</a></td></tr>
<tr height=20><td align=right>1&nbsp;200</td></tr><!--EndFragment-->
<![if supportMisalignedColumns]><tr height=0 style='display:none'><td width=64></td><td width=64></td></tr><![endif]>
</table></body></html>`

test('shapes pasted into a page are a diagram there, and one writes on below it', async ({
  app,
}) => {
  const { page } = app
  await newPage(page)
  await page.keyboard.type('План')
  const shape = { id: 'a', type: 'rectangle', x: 0, y: 0, width: 100, height: 50 }
  // Copied as plain text. The type at its beginning is what tells these shapes from any other
  // JSON.
  const copied = JSON.stringify({ type: 'excalidraw/clipboard', elements: [shape], files: {} })
  await page.evaluate(copied => navigator.clipboard.writeText(copied), copied)
  await page.keyboard.press('Control+KeyV')
  // Waits until the drawing stands in the page, as the next words are typed without a click and
  // belong below it.
  await expect(text(page).locator('.note-diagram-embed canvas.interactive')).toBeVisible()
  await page.keyboard.type('дальше')
  await expect(text(page).locator('> p').last()).toHaveText('дальше')
})

test('what is typed after folding is seen where the caret is', async ({ app }) => {
  const { page } = app
  await newPage(page)
  await page.keyboard.type('/код')
  await page.keyboard.press('Enter')
  // Five lines with the caret at the end of the last. Two presses up put it into the third, inside
  // the body of the function.
  await page.keyboard.insertText('function a() {\n  let b\n  let c\n}\nlast')
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('ArrowUp')
  // Folds the body away together with the line that holds the caret.
  await text(page).locator('.cm-foldGutter span').first().click()
  await page.keyboard.type(' xyz')
  // The hidden line can't show what is typed, so the letters have to appear in the line that stays
  // visible, behind the opening brace.
  await expect(text(page).locator('.cm-line').first()).toContainText('function a() { xyz')
})
