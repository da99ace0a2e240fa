/*
 * Works in the note editor as a person would, with keys, presses and drags, and checks where text,
 * caret and blocks end up. The tests cover columns, foldable sections, callouts, changes made
 * beside the caret, trembling presses, and dragging a selection across blocks. Longer pages are
 * written as HTML through the bridge, shorter ones are typed. Where a test restarts the app, it
 * first waits for the saved notice and afterwards takes the page from the app again.
 */
import type { Page } from '@playwright/test'
import { expect, leaveWelcome, test } from './app'

declare const window: Window &
  typeof globalThis & { api: import('../../bridge/page-bridge').PageBridge }

/**
 * Both helpers take the page as an argument because a restart gives the app a new one. A locator
 * bound to the old page would be of no use after it.
 */
const text = (page: Page) => page.locator('.ProseMirror')
const cells = (page: Page) => text(page).locator('.note-layout-col')

test('text stands in columns, which are added, merged and sized by hand', async ({ app }) => {
  const { page } = app
  const { keyboard, mouse } = page
  await leaveWelcome(page)
  await expect(text(page)).toBeFocused()
  await keyboard.type('/колонки')
  await keyboard.press('Enter')
  await keyboard.type('Доводы за')
  await cells(page).nth(1).click()
  await keyboard.type('Доводы против')
  await cells(page).nth(0).click()
  // From the first cell the arrow leads out of the columns, so this word must become a paragraph
  // of the page itself and not of a cell.
  await keyboard.press('ArrowDown')
  await keyboard.type('Итог')
  await expect(text(page).locator('> p').last()).toHaveText('Итог')

  await page.locator('.note-layout-shell').hover()
  await page.getByRole('button', { name: 'Настроить колонки' }).click()
  await page.getByRole('button', { name: 'Добавить колонку' }).click()
  await expect(cells(page)).toHaveCount(3)
  // Dragging from the first cell into the second selects both, which is what the merge works on.
  await cells(page).nth(0).hover()
  await mouse.down()
  await cells(page).nth(1).hover()
  await mouse.up()
  const written = () => page.evaluate(() => getSelection()?.focusNode?.textContent)
  // The merge waits until the browser's selection has settled with its focus in the first cell.
  await expect.poll(written).toBe('Доводы за')
  await page.getByRole('button', { name: 'Объединить ячейки' }).click()
  // Three cells become two: the merged one holds both texts in their order, and the added one is
  // still empty.
  await expect(cells(page)).toHaveText(['Доводы заДоводы против', ''])

  const wide = async () => (await cells(page).first().boundingBox())?.width ?? 0
  const before = await wide()
  await page.getByRole('separator', { name: 'Изменить ширину колонок' }).hover()
  await mouse.down()
  const edge = await page.locator('.note-layout').boundingBox()
  // The separator is dragged to 300 pixels from the left edge of the columns, in four steps, so
  // that the page sees a movement and not one jump.
  await mouse.move((edge?.x ?? 0) + 300, (edge?.y ?? 0) + 10, { steps: 4 })
  await mouse.up()
  await page.getByRole('button', { name: 'Готово' }).click()
  const after = await wide()
  expect(after).toBeLessThan(before - 50)
  // The restart below reads what was stored, so the new width and the merged cells have to be
  // saved first.
  await expect(page.getByText(/^Сохранено/)).toBeVisible()

  await app.restart()
  await expect(cells(app.page)).toHaveText(['Доводы заДоводы против', ''])
  const kept = (await cells(app.page).first().boundingBox())?.width ?? 0
  // A few pixels may be lost to rounding when the width is stored and laid out again.
  expect(Math.abs(kept - after)).toBeLessThan(4)

  await app.page.getByRole('button', { name: 'Действия' }).click()
  await app.page.getByText('Просмотреть как код').click()
  await app.page.locator('.cm-content').click()
  await app.page.keyboard.press('Control+a')
  // This replaces the whole source. The paragraph is left unclosed on purpose of the test's input,
  // and going back to the note still has to make one paragraph of it.
  await app.page.keyboard.type('<p>Пусто')
  await app.page.getByRole('button', { name: 'Вернуться к заметке' }).click()
  await expect(text(app.page)).toHaveText('Пусто')
  // A single undo takes back the whole edit made as code, and the columns return with their text.
  await app.page.keyboard.press('Control+z')
  await expect(cells(app.page)).toHaveText(['Доводы заДоводы против', ''])
})

test('a section folds under the title that is written on it, a callout changes its kind', async ({
  app,
}) => {
  const { page } = app
  const { keyboard } = page
  await leaveWelcome(page)
  await expect(text(page)).toBeFocused()
  await keyboard.type('/секция')
  await keyboard.press('Enter')
  await keyboard.type('Охрана: 112')
  const title = page.getByRole('textbox', { name: 'Название секции' })
  await title.click()
  await keyboard.type('Номера')
  // Inside the title this selects the title alone. Were it to take the whole page, the text of the
  // section would be typed over, and the checks for it further down would fail.
  await keyboard.press('Control+a')
  await keyboard.type('Телефоны')
  const fold = page.getByRole('button', { name: 'Свернуть или развернуть' })
  await fold.click()
  await expect(page.getByText('Охрана: 112')).toBeHidden()
  // Whoever goes on into a folded section sees what they write.
  await title.click()
  // Enter in the title leads to the start of the section's text and unfolds it, so the new words
  // stand in front of those already there.
  await keyboard.press('Enter')
  await keyboard.type('Ночью. ')
  await expect(page.getByText('Ночью. Охрана: 112')).toBeVisible()

  // Nor is the title lost to a Backspace too many.
  await keyboard.press('Home')
  await keyboard.press('Backspace')
  await keyboard.type('!')
  await expect(title).toHaveText('Телефоны!')

  // Above all of it one writes, too.
  await keyboard.press('ArrowUp')
  await keyboard.type('Адреса')
  await expect(text(page).locator('> *').first()).toHaveText('Адреса')
  // Takes the first line back so that the same can be tried from inside the section. From either
  // place, what is typed must become the first block of the page.
  await keyboard.press('Control+z')
  await page.getByText('Охрана: 112').click()
  await keyboard.press('ArrowUp')
  await keyboard.type('Всё важное')
  await expect(text(page).locator('> *').first()).toHaveText('Всё важное')

  // Whoever folds it while the caret is in it goes on in its title, and in the text where it opens.
  await page.getByText('Охрана: 112').click()
  await keyboard.press('End')
  // Folding and unfolding brings the caret back to the end of the line, where the dash goes. The
  // undo after the next folding takes back only that folding: the dash stays and the digits follow
  // it, giving 112-03. Folded once more, the caret is in the title, which gets its second
  // exclamation mark.
  await fold.click()
  await fold.click()
  await keyboard.type('-')
  await fold.click()
  await keyboard.press('Control+z')
  await keyboard.type('03')
  await expect(page.getByText('Охрана: 112-03')).toBeVisible()
  await fold.click()
  await keyboard.type('!')
  await expect(title).toHaveText('Телефоны!!')

  await text(page).locator('> p').last().click()
  await keyboard.type('/выноска')
  await keyboard.press('Enter')
  await keyboard.type('Не звонить')
  await page.getByRole('button', { name: 'Вид callout' }).click()
  await page.getByRole('menuitemradio', { name: 'Предупреждение' }).click()
  await expect(text(page).locator('[data-kind="warning"]')).toHaveText('Не звонить')
  await expect(page.getByText(/^Сохранено/)).toBeVisible()

  await app.restart()
  // By now the title ends in two marks; this search is for a part of the text and so finds it as
  // well.
  await expect(app.page.getByText('Телефоны!')).toBeVisible()
  await expect(text(app.page).locator('[data-kind="warning"]')).toHaveText('Не звонить')
})

test('whoever changes a block beside his text, or the one around it, goes on where he wrote', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  await page.evaluate(async () => {
    const { invoke } = window.api
    const [first] = await invoke('items:list')
    const page = { title: 'Blocks', project_id: first?.project_id ?? '' }
    const { id } = await invoke('items:create', { type: 'note', prepend_note_date: false, ...page })
    // The file is attached before the body is put together, because the file's block refers to the
    // id that this call returns.
    const bytes = new TextEncoder().encode('text')
    const file = await invoke('files:attach', { itemId: id, name: 'a.txt', mime: '', bytes })
    const body = [
      '<div class="note-code-block" data-lang="plaintext" data-lang-pinned="true"><span class="note-code-source-store">code</span></div>',
      '<div class="note-callout" data-kind="info"><div class="note-callout-icon"></div><div class="note-callout-body"><p>callout</p></div></div>',
      '<div class="note-section"><div class="note-section-header"><span class="note-section-title">title</span></div><div class="note-section-body"><p>inside</p><p>below</p></div></div>',
      '<div class="note-layout" data-layout="two-equal"><div class="note-layout-row"><div class="note-layout-col"><p>left</p></div><div class="note-layout-col"><p>right</p></div></div></div>',
      `<div class="note-file-chip" data-file-id="${file.id}" data-filename="a.txt"></div>`,
      '<div class="note-layout" data-layout="two-equal"><div class="note-layout-row"><div class="note-layout-col"><div class="note-code-block" data-lang="plaintext" data-lang-pinned="true"><span class="note-code-source-store">cell</span></div></div><div class="note-layout-col"><p></p></div></div></div>',
      '<p>end</p>',
    ]
    await invoke('items:update', { id, body: body.join('') })
  })
  await page.getByRole('button', { name: 'Развернуть проект' }).click()
  await page.getByRole('treeitem', { name: 'Blocks' }).click()

  // Several blocks can offer a button of the same name, and the first on the page is taken. The
  // order of the changes below relies on it.
  const press = (name: string) => page.getByRole('button', { name }).first().click()
  // Each entry names the line that holds the caret and a change made elsewhere or around it. The
  // order matters: the settings of the first columns are opened once and stay open for adding a
  // column and for ungrouping. Only when those columns are gone does the same button name lead to
  // the second ones, around the line "cell".
  const changes: [line: string, change: () => Promise<void>][] = [
    ['code', () => press('Настроить колонки')],
    ['code', () => press('Добавить колонку')],
    [
      'code',
      async () => {
        await press('Вид callout')
        await page.getByRole('menuitemradio', { name: 'Предупреждение' }).click()
      },
    ],
    [
      'code',
      async () => {
        await press('Вставить')
        await page.getByRole('button', { name: 'Встроить страницу' }).click()
        // The search field takes the focus, so Escape has to give the caret back to the line in
        // the code.
        await expect(page.getByRole('searchbox')).toBeFocused()
        await page.keyboard.press('Escape')
      },
    ],
    [
      'code',
      async () => {
        await text(page).locator('.note-file-chip button').last().click()
        await expect(page.getByRole('menuitem', { name: 'Убрать из текста' })).toBeVisible()
        // Moves the focus into the menu first, so that closing it has something to give back.
        await page.keyboard.press('ArrowDown')
        await expect(page.getByRole('menuitem').first()).toBeFocused()
        await page.keyboard.press('Escape')
      },
    ],
    ['left', () => press('Разгруппировать')],
    [
      'cell',
      async () => {
        await press('Настроить колонки')
        await press('Разгруппировать')
      },
    ],
    ['inside', () => press('Убрать секцию')],
  ]
  for (const [line, change] of changes) {
    const place = text(page).locator('.cm-line, p').filter({ hasText: line })
    await place.click()
    await page.keyboard.press('End')
    await change()
    await page.keyboard.type('!')
    // The marks pile up at the end of the line: "code" is used five times and ends as "code!!!!!".
    // A caret that was lost, or that came back in another place, would break the pattern.
    await expect(place).toHaveText(new RegExp(`^${line}!+$`))
  }
  // The title of the section that was removed last.
  await expect(
    text(page)
      .getByRole('paragraph')
      .filter({ hasText: /^title$/ }),
  ).toBeVisible()
})

test('a press at the end of a line takes hold of nothing below it, when the hand trembles', async ({
  app: { page },
}) => {
  await leaveWelcome(page)
  await page.evaluate(async () => {
    const [item] = await window.api.invoke('items:list')
    const section =
      '<div class="note-section"><div class="note-section-header"><span class="note-section-title">title</span></div><div class="note-section-body"><p>inside</p></div></div>'
    const code =
      '<div class="note-code-block" data-lang="plaintext"><span class="note-code-source-store">code</span></div>'
    const body = `<p>one</p>${section}<p>two</p>${code}<p>end</p>`
    await window.api.invoke('items:update', { id: item?.id ?? '', body })
  })
  // The first time it lets go beside the page.
  const edge = (await text(page).boundingBox())!
  // Each press starts 4 pixels above the lower edge of a line, far to the right of its text, and
  // lets go 4 pixels below that edge. That small slip would be enough to reach into the section or
  // the code underneath.
  for (const [line, end] of [
    ['one', edge.x + edge.width + 8],
    ['two', edge.x + 465],
  ] as const) {
    const { x, y, height } = (await text(page).getByText(line, { exact: true }).boundingBox())!
    await page.mouse.move(x + 400, y + height - 4)
    await page.mouse.down()
    await page.mouse.move(end, y + height + 4, { steps: 4 })
    await page.mouse.up()
    await page.keyboard.type('!')
  }
  // The marks must stand right behind "one" and "two", with both blocks still in place between the
  // lines. Had a block been selected, the typing would have replaced it.
  await expect(text(page)).toContainText(/one!.*title.*inside.*two!.*code.*end/s)

  // Whoever presses in what he has selected leaves it, and types over nothing.
  const from = (await text(page).getByText('one!').boundingBox())!
  const to = (await text(page).getByText('end').boundingBox())!
  // The first round presses without moving, the second with a slip of one pixel. In both, the text
  // is selected from the first line to the last and then pressed at its start. A selection that
  // survived the press would be typed over; instead two question marks gather in front of "one!".
  for (const tremble of [0, 1]) {
    await page.mouse.move(from.x + 1, from.y + 8)
    await page.mouse.down()
    await page.mouse.move(to.x + 60, to.y + 8, { steps: 4 })
    await page.mouse.up()
    await page.mouse.move(from.x + 1, from.y + 8)
    await page.mouse.down()
    await page.mouse.move(from.x + 1 + tremble, from.y + 8)
    await page.mouse.up()
    await page.keyboard.type('?')
  }
  await expect(text(page)).toContainText(/\?\?one!.*title.*inside.*two!.*code.*end/s)
})

test('what is selected across blocks moves as a whole, wherever it is taken hold of', async ({
  app,
}) => {
  const { page } = app
  const { keyboard, mouse } = page
  await leaveWelcome(page)
  await page.evaluate(async () => {
    const [item] = await window.api.invoke('items:list')
    const section =
      '<div class="note-section" data-collapsed="true"><div class="note-section-header"><span class="note-section-title">Title</span></div><div class="note-section-body"><p>Folded</p></div></div>'
    const drawing =
      '<div class="note-code-block note-code-mermaid" data-lang="mermaid"><span class="note-code-source-store">flowchart LR\n  a[Drawn]</span></div>'
    const body = `<p>First</p>${section}${drawing}<p>Last</p><p>Below</p><p>End</p>`
    await window.api.invoke('items:update', { id: item?.id ?? '', body })
  })
  const line = (words: string) => text(page).getByText(words, { exact: true })
  for (const held of ['Title', 'Drawn']) {
    // Waits until the diagram is drawn. Its source holds the word only as part of a longer line,
    // which an exact search passes over.
    await expect(line('Drawn')).toBeVisible()
    await line('First').click({ position: { x: 1, y: 10 } })
    await keyboard.press('Home')
    // The click lands far to the right of the word, so the selection reaches to the end of that
    // line.
    await line('Last').click({ position: { x: 600, y: 10 }, modifiers: ['Shift'] })
    await line(held).hover()
    await mouse.down()
    // The pointer passes over one line before it reaches the other, so the drag has movement
    // behind it when it is dropped.
    await line('Below').hover()
    await line('End').hover({ position: { x: 600, y: 10 } })
    await mouse.up()
    // The text content also includes what is folded away, so the order shows whether the hidden
    // line travelled with its section.
    const order = () =>
      text(page).evaluate(each => each.textContent.match(/First|Folded|Last|Below|End/g)?.join(' '))
    await expect.poll(order).toBe('Below End First Folded Last')
    // One undo must put back the whole move. The second round, held by the drawing, starts from
    // that same order.
    await keyboard.press('Control+z')
    await expect.poll(order).toBe('First Folded Last Below End')
  }
})

test('a chapter that is dragged in front of a heading stands above it', async ({
  app: { page },
}) => {
  const { keyboard, mouse } = page
  await leaveWelcome(page)
  await page.evaluate(async () => {
    const [item] = await window.api.invoke('items:list')
    const body = '<h3>Above</h3><p>Text</p><h2>Chapter</h2><p>Last words</p><p>End</p>'
    await window.api.invoke('items:update', { id: item?.id ?? '', body })
  })
  const line = (words: string) => text(page).getByText(words, { exact: true })
  await line('Chapter').click()
  await keyboard.press('Home')
  await line('Last words').click({ position: { x: 600, y: 10 }, modifiers: ['Shift'] })
  await line('Last words').hover({ position: { x: 20, y: 10 } })
  await mouse.down()
  await line('Text').hover()
  // The drop is aimed at the first pixel of the heading, in front of its text. The dragged chapter
  // has to become blocks of its own above it and not run into the heading.
  await line('Above').hover({ position: { x: 1, y: 10 } })
  await mouse.up()
  // Headings without text are left out, so only those with words are compared.
  const headings = () => text(page).locator('h2, h3').filter({ hasText: /./ })
  await expect(headings()).toHaveText(['Chapter', 'Above'])
  await keyboard.press('Control+z')
  await expect(headings()).toHaveText(['Above', 'Chapter'])
})

test('a page of nothing but a folded section is copied, and goes on below it', async ({ app }) => {
  await leaveWelcome(app.page)
  await expect(text(app.page)).toBeFocused()
  await app.page.keyboard.type('/секция')
  await app.page.keyboard.press('Enter')
  await app.page.keyboard.type('Охрана: 112')
  await app.page.getByRole('button', { name: 'Свернуть или развернуть' }).click()
  await expect(app.page.getByText(/^Сохранено/)).toBeVisible()

  await app.restart()
  const { page } = app
  const { keyboard } = page
  // The section is stored folded, so after the restart the caret waits in its title, the only text
  // to be seen.
  await expect(page.getByRole('textbox', { name: 'Название секции' })).toBeFocused()
  // From the title, selecting all would take the title alone. With the focus on the whole text,
  // the selection covers the page, and the copy has to include the folded line.
  await text(page).focus()
  await keyboard.press('Control+a')
  await keyboard.press('Control+c')
  await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toContain('112')
  await keyboard.press('Control+End')
  // Nothing stood below the section, so typing at the end of the page must make a paragraph there
  // instead of going into the folded text.
  await keyboard.type('Ниже')
  await expect(text(page).locator('> p')).toHaveText('Ниже')
})
