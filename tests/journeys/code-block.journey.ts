/*
 * Drives the running program through Playwright to check the code blocks of a note: plain code,
 * drawn diagrams, text shown as a page and texts compared side by side. Cases begin with a block
 * made by a slash command or with a body written through `window.api`, and go on by keys and
 * presses. The keyboard acts on whatever has the focus, so typing something and looking where it
 * landed is the usual proof that focus, caret or undo is in the right place. After a restart the
 * cases take `app.page` anew, because locators made before it belong to the old page.
 */
import type { Page } from '@playwright/test'
import { expect, leaveWelcome, test } from './app'

declare const window: { api: import('../../bridge/page-bridge').PageBridge }

const text = (page: Page) => page.locator('.ProseMirror')
const block = (page: Page) => text(page).locator('.note-code-block')

// A new store opens with a page to write on. This is its first block.
async function beginWith(page: Page, command: string): Promise<void> {
  await leaveWelcome(page)
  await expect(text(page)).toBeFocused()
  await page.keyboard.type(`/${command}`)
  await page.keyboard.press('Enter')
}

test('code keeps its language and its folds, and is copied, collapsed and searched in its place', async ({
  app,
}) => {
  const { page } = app
  const { keyboard } = page
  await beginWith(page, 'код')
  await keyboard.type('def port():')
  await keyboard.press('Enter')
  await keyboard.press('Control+KeyF')
  await expect(page.getByRole('search').getByRole('textbox')).toBeFocused()
  // Escape has to give the focus back to the code, or the next line of Python would be typed
  // elsewhere.
  await keyboard.press('Escape')
  await keyboard.type('  return 8080')
  await page.getByRole('button', { name: 'Язык блока кода' }).click()
  await keyboard.type('pyt')
  await keyboard.press('Enter')
  await expect(block(page)).toHaveAttribute('data-lang', 'python')
  await block(page).locator('.cm-foldGutter').getByText('▾').click()
  await expect(block(page).locator('.cm-foldPlaceholder')).toBeVisible()
  await expect(block(page).locator('.cm-content')).toBeFocused()

  await page.getByRole('button', { name: 'Копировать', exact: true }).click()
  await expect(page.getByRole('button', { name: 'Скопировано' })).toBeVisible()
  // The function is folded by now, yet the copy must hold its hidden line too.
  expect(await page.evaluate(() => navigator.clipboard.readText())).toContain('return 8080')
  const collapse = page.getByRole('button', { name: 'Свернуть весь блок' })
  await collapse.click()
  // Typed right after the block was collapsed, and the letters must still reach the code. The
  // second press then leaves it hidden for the restart.
  await keyboard.type(' # on')
  await expect(block(page).locator('.cm-content')).toContainText(' # on')
  await collapse.click()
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
  await beginWith(page, 'mermaid')
  const drawing = block(page).locator('svg[id^="mermaid"]')
  await expect(drawing).toContainText('Начало')
  await block(page).hover()
  await page.getByRole('button', { name: 'Вид схемы' }).click()
  await keyboard.press('ArrowDown')
  await keyboard.press('Enter')
  await expect(drawing).toContainText('Пользователь')
  await block(page).hover()
  await page.getByRole('button', { name: 'Развернуть на весь лист' }).click()
  // While the drawing covers the sheet, these letters must not slip into the text behind it.
  await keyboard.type('мимо')
  await keyboard.press('Escape')
  await expect(text(page).locator('[data-maximized]')).toHaveCount(0)
  await expect(text(page)).not.toContainText('мимо')
  await drawing.dblclick({ position: { x: 20, y: 20 } })
  await expect(block(page).locator('.cm-content')).toBeFocused()
  await keyboard.press('Control+End')
  await keyboard.type('!')
  await expect(block(page).locator('.cm-line').last()).toHaveText(/данные!$/)
  // The first undo takes back the `!`, the second the change of the diagram, which returns the
  // `flowchart TD` source.
  await keyboard.press('Control+KeyZ')
  await keyboard.press('Control+KeyZ')
  await expect(block(page).locator('.cm-line').first()).toHaveText('flowchart TD')

  // What is typed after a press on it stands below it.
  await page.getByRole('button', { name: 'Показать схему' }).click()
  await drawing.getByText('Начало').click()
  await keyboard.type('below')
  await expect(text(page).locator('.note-code-block + p')).toHaveText('below')

  // But not what is typed after a press in a menu that lay over it.
  await keyboard.press('Enter')
  await keyboard.type('/')
  await page.getByRole('option', { name: 'Секция' }).click()
  await keyboard.type('inside')
  await expect(text(page).locator('.note-section')).toHaveText('inside')

  // So it does below a text that is shown as a page, but what is selected there can be copied.
  await page.getByRole('button', { name: 'Язык блока кода' }).click()
  await keyboard.type('markd')
  await keyboard.press('Enter')
  await block(page).hover()
  await page.getByRole('button', { name: 'Показать превью' }).click()
  // The flowchart's source is now shown as Markdown, so its first paragraph begins with `flow`,
  // and that is what the drag from x 1 to x 40 copies.
  const written = block(page).frameLocator('iframe').locator('p').first()
  // The driver presses twice before the page has heard of the first press. No hand does.
  await written.hover({ position: { x: 1, y: 10 } })
  await page.mouse.down()
  await written.hover({ position: { x: 40, y: 10 } })
  await page.mouse.up()
  await keyboard.press('Control+KeyC')
  await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toMatch(/^flow/)
  await written.click()
  await expect(text(page)).toBeFocused()
  await keyboard.type('both')
  // Until now `below` stood right under the block. The exact match shows that `both` got a
  // paragraph of its own above it and wasn't added to the old one.
  await expect(text(page).locator('.note-code-block + p')).toHaveText('both')
})

test('a diagram that would be drawn for ever is ended, and one writes on', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  await expect(text(page)).toBeFocused()
  await page.evaluate(async () => {
    const [item] = await window.api.invoke('items:list')
    const codeOf = (source: string) =>
      `<div class="note-code-block note-code-mermaid" data-lang="mermaid"><span class="note-code-source-store">${source}</span></div>`
    // A diagram far too large to draw, a paragraph, and a small diagram. The small one must be
    // drawn although the one before it is given up.
    const body = `${codeOf('block-beta\n  space:2000000000')}<p>Ниже</p>${codeOf('flowchart TD\n  a[Дом]')}`
    await window.api.invoke('items:update', { id: item?.id ?? '', body })
  })
  await expect(block(page).first()).toContainText('слишком долго')
  await expect(block(page).last().locator('svg[id^="mermaid"]')).toContainText('Дом')
  await text(page).getByText('Ниже').click()
  await page.keyboard.type('!')
  await expect(text(page)).toContainText('Ниже!')
})

test('a block covers the page and is compared there, and Escape leads back step by step', async ({
  app,
}) => {
  // The program starts three times.
  const { page } = app
  const { keyboard } = page
  const code = block(page).locator('.cm-content')
  // The same name may also belong to a hidden button or to an earlier one, so the last visible one
  // is pressed.
  const press = (name: string) =>
    page.getByRole('button', { name, exact: true }).filter({ visible: true }).last().click()
  await beginWith(page, 'код')
  await keyboard.insertText('{"port": 80, "host": "port"}')
  await expect(block(page)).toHaveAttribute('data-lang', 'json')
  await press('Развернуть на весь лист')
  await expect(code).toBeFocused()
  await press('Конвертировать в YAML')
  await expect(code).toContainText('port: 80')
  await expect(page.getByText('Стр 1, стлб 1')).toBeVisible()
  // Whoever presses below the last line goes on at its end.
  await keyboard.press('Control+End')
  await code.locator('..').click({ position: { x: 200, y: 300 } })
  await expect(code).toBeFocused()

  await app.restart()
  // The page opens as it was left, and what one types goes where one looks.
  const again = app.page
  const sheet = again.locator('.note-code-block[data-maximized]')
  await expect(sheet).toContainText('port: 80')
  await text(again).focus()
  await expect(sheet.locator('.cm-content')).toBeFocused()
  await again.keyboard.press('Control+Home')
  await again.keyboard.press('Control+KeyF')
  await again.keyboard.type('port')
  // Two matches: the key in `port: 80` and the value of `host`.
  await expect(sheet.getByText('— из 2')).toBeVisible()
  await again.keyboard.press('Escape')
  await expect(sheet.locator('.cm-content')).toBeFocused()
  await again.getByRole('button', { name: 'Инструменты' }).click()
  // One Escape closes one thing: first the search, here the menu of tools, then the selections
  // made by Ctrl+D. The sheet has to outlast all three.
  await again.keyboard.press('Escape')
  await expect(again.getByText('Убрать дубли')).toBeHidden()
  await again.keyboard.press('Control+KeyD')
  await again.keyboard.press('Control+KeyD')
  await again.keyboard.press('Escape')
  await expect(sheet).toBeVisible()
  // Escape is not for it behind the board, but for whoever comes back by the row in the tree.
  await again.getByRole('button', { name: 'Доска', exact: true }).first().click()
  await again.keyboard.press('Escape')
  await again.getByRole('button', { name: 'Развернуть проект' }).click()
  await again.getByRole('treeitem').last().click()
  await expect(sheet).toBeVisible()
  await again.keyboard.press('Escape')
  await expect(sheet).toBeHidden()
  // The conversion was made before the restart, so its undo step must have been kept. One undo
  // brings back both the text and its language.
  await again.keyboard.press('Control+KeyZ')
  await expect(block(again).locator('.cm-content')).toContainText('"port": 80')
  await expect(block(again)).toHaveAttribute('data-lang', 'json')

  // `press` still holds the page from before the restart, hence a second helper for the new one.
  const pressAgain = (name: string) =>
    again.getByRole('button', { name, exact: true }).filter({ visible: true }).last().click()
  await pressAgain('Сравнить рядом')
  // The page keeps how one looks at the texts when one of them is written.
  await pressAgain('Подсветить отличия')
  await block(again).last().locator('.cm-content').focus()
  await again.keyboard.insertText('{"port": 81, "host": "port"}')
  // One text has 80 and the other 81, so this line is marked as different. Finding the mark again
  // after the restart shows that the chosen view was stored too.
  await expect(text(again).locator('.cm-note-diff-line--right')).toHaveText(/81/)
  await pressAgain('Развернуть на весь лист')
  await again.keyboard.press('Escape')
  await expect(again.getByText(/^Сохранено/)).toBeVisible()
  await app.restart()
  await expect(block(app.page).last()).toContainText('"port": 81')
  await expect(text(app.page).locator('.cm-note-diff-line--right')).toHaveText(/81/)
})

test('a block that comes into sight is as high as it was, in a narrow window too', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  await page.setViewportSize({ width: 320, height: 700 })
  await page.evaluate(async () => {
    const [project] = await window.api.invoke('projects:list')
    const code = '<span class="note-code-source-store">{}</span>'
    await window.api.invoke('items:create', {
      type: 'note',
      title: 'Настройки',
      project_id: project?.id ?? '',
      body: `<div class="note-code-block" data-lang="json">${code}</div>`.repeat(60),
      prepend_note_date: false,
    })
  })
  await page.keyboard.press('Control+KeyK')
  await page.keyboard.type('Настройки')
  await page.getByRole('option', { name: 'Настройки' }).click()
  const last = block(page).last()
  const height = async () => (await last.boundingBox())?.height
  await expect(block(page).first().locator('button').first()).toBeAttached()
  // A block out of sight has no buttons yet. This makes sure that the height is measured before
  // the last of the 60 is built up, or the comparison below would prove nothing.
  await expect(last.locator('button')).toHaveCount(0)
  const before = await height()
  await last.scrollIntoViewIfNeeded()
  await last.hover()
  await expect(last.getByRole('button', { name: 'Свернуть весь блок' })).toBeInViewport()
  expect(await height()).toBe(before)

  // In so little room the tools scroll. The one that Tab comes to is seen as a whole.
  const isCutOff = () =>
    page.evaluate(() => {
      const tool = document.activeElement?.getBoundingClientRect()
      const tools = document.activeElement?.closest('.note-code-toolbar-actions')
      const room = tools?.getBoundingClientRect()
      // Gives `undefined` if the focus is outside the tools, which is why the loop checks for not
      // `true` instead of for `false`.
      return tool && room && (tool.left < room.left || tool.right > room.right)
    })
  await last.locator('.cm-content').click()
  await page.keyboard.press('Escape')
  const first = last.getByRole('button', { name: 'Язык блока кода' })
  // Goes back from tool to tool up to the language button. If the focus never reached it, only the
  // test's time limit would end this.
  while (!(await first.evaluate(button => button === document.activeElement))) {
    await page.keyboard.press('Shift+Tab')
    expect(await isCutOff()).not.toBe(true)
  }
})

test('whoever writes code sees the caret, at the lower edge and after scrolling away', async ({
  app,
}) => {
  const { page } = app
  const { keyboard } = page
  await beginWith(page, 'код')
  for (let line = 0; line < 30; line++) {
    await keyboard.type('строка')
    await keyboard.press('Enter')
  }
  const isCaretInSight = () =>
    page.evaluate(() => {
      // A collapsed selection has a rectangle without width at the caret. If there is none,
      // `caret` is undefined and the answer is false.
      const caret = getSelection()?.getRangeAt(0).getClientRects()[0]
      // The page scrolls and so does the code inside it, and either can cut the caret off, so its
      // height must lie within both.
      const boxes = ['.note-doc-desk', '.cm-focused .cm-scroller'].map(name =>
        document.querySelector(name)!.getBoundingClientRect(),
      )
      return boxes.every(box => caret && caret.top >= box.top && caret.bottom <= box.bottom)
    })
  // 16 characters twelve times make 192 keys on one line, and the caret is checked after each of
  // them.
  for (const letter of 'слово за словом '.repeat(12)) {
    await keyboard.type(letter)
    await expect.poll(isCaretInSight).toBe(true)
  }
  await block(page).hover()
  await page.mouse.wheel(0, -1000)
  // Confirms that the wheel took the caret out of sight, without which the next step would show
  // nothing.
  await expect.poll(isCaretInSight).toBe(false)
  await keyboard.type('и')
  await expect.poll(isCaretInSight).toBe(true)
  // What is undone there as well, and not the place below where one wrote last in the page.
  await keyboard.press('Control+Home')
  await keyboard.type('первая ')
  await expect.poll(isCaretInSight).toBe(true)
  await keyboard.press('Control+KeyZ')
  await expect(block(page).locator('.cm-line').first()).toHaveText('строка')
  expect(await isCaretInSight()).toBe(true)
})

test('an undo that leads from code back into the text goes on there', async ({ app }) => {
  const { page } = app
  const { keyboard } = page
  await beginWith(page, 'код')
  // Leaves the code for a paragraph below it, so the history holds first a change in the text and
  // then one in the code.
  await keyboard.press('Control+Enter')
  await keyboard.type('итог')
  const line = block(page).locator('.cm-line').first()
  await line.click()
  await keyboard.type('порт')
  await expect(line).toHaveText('порт')
  await keyboard.press('Control+KeyZ')
  await expect(line).toHaveText('')
  // The typing in the code is already undone, so this step removes `итог` from the paragraph and
  // must take the caret there. Finding `вывод` alone in it proves both.
  await keyboard.press('Control+KeyZ')
  await keyboard.type('вывод')
  const last = text(page).locator('> p').last()
  await expect(last).toHaveText('вывод')

  // Nor is it entered by an arrow in the open menu beside it, or a line selected by Ctrl.
  await keyboard.press('Home')
  // Makes an empty paragraph between the code and `вывод`, into which the caret then goes up.
  await keyboard.press('Enter')
  await keyboard.press('ArrowUp')
  await keyboard.type('/')
  // This arrow belongs to the open menu. If it led into the code, the `!` would not follow the
  // slash.
  await keyboard.press('ArrowUp')
  await keyboard.press('Escape')
  await keyboard.type('!')
  await expect(text(page).locator('> p').first()).toHaveText('/!')
  await last.click({ modifiers: ['Control'], position: { x: 20, y: 8 } })
  await keyboard.press('Backspace')
  // One letter of the five in `вывод` is gone, whichever the caret stood behind. A selected line
  // would have been removed whole.
  await expect(last).toHaveText(/^\p{L}{4}$/u)
})

test('whoever comes back to a page goes on in the code, caption or title where he wrote', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  await page.evaluate(async () => {
    const [project] = await window.api.invoke('projects:list')
    const body =
      '<div class="note-code-block" data-lang="plaintext" data-lang-pinned="true"><span class="note-code-source-store">code</span></div>' +
      '<div class="note-section"><div class="note-section-header"><span class="note-section-title">name</span></div><div class="note-section-body"><p>a</p></div></div>' +
      '<figure class="note-img-figure"><img width="300" src="data:image/gif;base64,R0lGODlhAQABAIAAAP8AAP///yH5BAAAAAAALAAAAAABAAEAAAICRAEAOw=="><figcaption class="note-img-caption">wood</figcaption></figure>'
    const page = { type: 'note' as const, title: 'Blocks', project_id: project?.id ?? '', body }
    await window.api.invoke('items:create', page)
  })
  await page.getByRole('button', { name: 'Развернуть проект' }).click()
  await page.getByRole('treeitem', { name: 'Blocks' }).click()
  for (const css of ['.cm-line', '.note-section-title', 'figcaption']) {
    const field = text(page).locator(css).first()
    await field.click()
    // For the code this goes from `code` to `abcode`; after the return Backspace takes the `b`,
    // and `c` makes it `accode`. A caret lost on the way would put the change elsewhere.
    await page.keyboard.press('Home')
    await page.keyboard.type('ab')
    await page.keyboard.press('Control+Tab')
    await expect(text(page).locator('figcaption')).toHaveCount(0)
    await page.keyboard.press('Control+Tab')
    await page.keyboard.press('Backspace')
    await page.keyboard.type('c')
    await expect(field).toHaveText(/^ac(code|name|wood)$/)
    // A blank typed last doesn't hold whoever presses another text.
    await page.keyboard.type(' ')
    await text(page).locator('.note-section-body p').click()
    await page.keyboard.type('d')
    await expect(field).toHaveText(/^ac (code|name|wood)$/)
  }
  // One `d` from each of the three rounds, behind the first `a`.
  await expect(text(page).locator('.note-section-body p')).toHaveText('addd')

  // Also where the power failed.
  await text(page).locator('.cm-line').first().click()
  await page.keyboard.press('Home')
  const stored = () =>
    page.evaluate(async () => {
      const { invoke } = window.api
      // Reads what a new start would find: the stored body and the caret kept for the active tab.
      // Where nothing is kept yet, `{}` gives an undefined caret and the poll goes on.
      const id = document.querySelector('[data-tab-active]')?.getAttribute('data-tab-id') ?? ''
      const places = JSON.parse((await invoke('session:places'))['zelkora-editor-sessions'] ?? '{}')
      return { text: (await invoke('items:get', { id }))?.body, caret: places[id]?.inBlock?.head }
    })
  let typed = ''
  for (const word of ['echo ', '-n ']) {
    typed += word
    await page.keyboard.type(word)
    // The caret is at 5 after `echo ` and at 8 after `-n `. Text and caret must both be stored by
    // now, as the kill comes next.
    await expect.poll(stored).toEqual({ text: expect.stringContaining(word), caret: typed.length })
  }
  await app.kill()
  await app.start()
  await expect(text(app.page).locator('.cm-content')).toBeFocused()
  await app.page.keyboard.type('b')
  // The line was `ac code` before the two words, and `b` went in at the stored caret, 8.
  await expect(text(app.page).locator('.cm-line').first()).toHaveText('echo -n bac code')
})
