/*
 * Drives the app through its search overlay with real key presses and checks where the next typed
 * letter lands. Each test leaves the welcome state, makes a page with known words, searches with
 * Control+K, opens a result and types a mark such as "!" whose position proves where the caret
 * went. Steps within a test build on one another: later expectations include marks typed earlier,
 * and an earlier query is recalled. The last test also slows the connection so that opening and
 * typing overlap.
 */
import type { Page } from '@playwright/test'
import { expect, leaveWelcome, test } from './app'
import { makeTrouble, takeConnection } from './troubled-connection'

/**
 * Types only, for callbacks that run in the page; nothing is imported at run time.
 */
declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

/**
 * These locators are looked up anew at each use, so one made before the overlay closes still works
 * after it reopens.
 */
const input = (page: Page) => page.getByLabel('Искать заметки, код, логи, задачи')
const found = (page: Page) => page.getByRole('dialog', { name: 'Поиск и команды' })
const text = (page: Page) => page.locator('.ProseMirror')

test('a word typed a moment ago is found, and its page opens at its place', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  await expect(text(page)).toBeFocused()
  await page.keyboard.type('Звуки насторожат')
  // Sixty breaks push the two texts apart, so the preview shows the last line only if it scrolled
  // there. The first line holds the same letters inside "насторожат" and must not be the hit.
  for (let line = 0; line < 60; line++) await page.keyboard.press('Enter')
  await page.keyboard.type('Ключ лежит у сторожа')
  // Typed on without waiting for the overlay.
  await page.keyboard.press('Control+KeyK')
  await page.keyboard.type('сторож')
  const row = found(page).getByRole('option')
  await expect(row).toContainText('Ключ лежит у сторожа')
  const preview = found(page).getByRole('article')
  await expect(preview.getByText('Ключ лежит у сторожа').last()).toBeInViewport()
  await page.keyboard.press('Escape')
  await expect(text(page)).toBeFocused()

  // From another page, by the keys alone.
  await page.keyboard.press('Control+Alt+KeyN')
  await expect(page.locator('.cm-content')).toBeFocused()
  await page.keyboard.press('Control+KeyK')
  await expect(input(page)).toBeFocused()
  // The field is empty after reopening; ArrowUp brings back the last query.
  await page.keyboard.press('ArrowUp')
  await expect(input(page)).toHaveValue('сторож')
  await page.keyboard.press('Enter')
  await expect(found(page)).toBeHidden()
  await expect(page.getByLabel('Найти в заметке')).toHaveValue(/сторож/)
  await expect(text(page).getByText('Ключ лежит у сторожа')).toBeInViewport()
  // The query ends at "сторож" but the mark is expected after "сторожа", so the caret has to stand
  // behind the whole word.
  await page.keyboard.type('!')
  await expect(text(page)).toContainText('Ключ лежит у сторожа!')

  // Its tab was closed before.
  await page.keyboard.press('Control+KeyW')
  await expect(text(page)).toHaveCount(0)
  await page.keyboard.press('Control+KeyK')
  await page.keyboard.type('леж')
  // A click outside in the middle of a word must not take the keyboard: "леж" and "ит" still join
  // to "лежит".
  await page.mouse.click(20, 400)
  await page.keyboard.type('ит')
  await expect(row).toContainText('Ключ лежит')
  await expect(input(page)).toHaveValue('лежит')
  await page.keyboard.press('Enter')
  await expect(page.getByLabel('Найти в заметке')).toHaveValue('лежит')
  await page.keyboard.type(' тут')
  await expect(text(page)).toContainText('Ключ лежит тут у сторожа!')
  // The search that came along is led to before it closes.
  await page.keyboard.press('Control+KeyF')
  await page.keyboard.type('тут')
  await expect(page.getByLabel('Найти в заметке')).toHaveValue('тут')
  // From the title, too, and back to it, whatever was found before.
  await page.keyboard.press('Enter')
  const title = page.getByLabel('Заголовок страницы')
  await title.click()
  await page.keyboard.press('Control+KeyF')
  await page.keyboard.press('Escape')
  await page.keyboard.type('!')
  await expect(title).toHaveValue(/!/)
  await page.keyboard.press('Control+KeyF')
  await page.keyboard.type('леж')
  await expect(page.getByLabel('Найти в заметке')).toHaveValue('леж')
  await page.keyboard.press('Control+KeyF')
  await expect(page.getByLabel('Найти в заметке')).toHaveCount(0)
})

test('a word that is found in code or in the title of a section is written on there', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  // The heading holds every query inside longer words: "fox" in Firefox, "wolf" in werewolf,
  // "hare" in 5001 times "share". The mark must land at the whole word further down instead.
  const body =
    `<h2>Firefox, werewolf, ${'share '.repeat(5001)}</h2>` +
    '<div class="note-code-block"><span class="note-code-source-store">let fox = 1</span></div>' +
    '<div class="note-section"><span class="note-section-title">Hare here</span><div class="note-section-body"><p>in it</p></div></div>' +
    '<p>The wolf below</p>'
  // The body is passed as an argument because the callback runs in the page and can't see
  // variables of the test.
  await page.evaluate(async body => {
    const { invoke } = window.api
    const [first] = await invoke('items:list')
    const item = { title: 'Animals', project_id: first?.project_id ?? '', body }
    await invoke('items:create', { type: 'note', prepend_note_date: false, ...item })
  }, body)
  for (const [word, selector, written] of [
    ['fox', '.cm-content', 'let fox! = 1'],
    ['wolf', '.ProseMirror > p', 'The wolf! below'],
    ['hare', '.note-section-title', 'Hare! here'],
  ] as const) {
    await page.keyboard.press('Control+KeyK')
    await page.keyboard.type(word)
    await expect(found(page).getByRole('option')).toContainText(new RegExp(word, 'i'))
    await page.keyboard.press('Enter')
    await expect(page.getByLabel('Найти в заметке')).toHaveValue(new RegExp(word, 'i'))
    await page.keyboard.type('!')
    // Compares the full text, so a mark misplaced by one letter fails. The child selector for
    // "wolf" leaves out the paragraph inside the section.
    await expect(page.locator(selector)).toHaveText(written)
  }
})

test('the search key is the window’s own, also over a selected shape', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  await expect(text(page)).toBeFocused()
  // It stays in the search while the new drawing comes.
  await page.keyboard.press('Control+Shift+KeyN')
  await page.keyboard.press('Control+KeyK')
  await page.keyboard.type('план')
  // Without this wait the two checks below could pass before the drawing had a chance to take the
  // focus.
  await expect(page.locator('[data-fonts-settled=true]')).toBeVisible()
  await expect(input(page)).toHaveValue('план')
  await expect(input(page)).toBeFocused()
  await page.keyboard.press('Escape')
  const canvas = page.locator('canvas.interactive')
  await canvas.click()
  await page.keyboard.press('r')
  const box = await canvas.boundingBox()
  if (!box) throw new Error('The canvas has no place')
  await page.mouse.move(box.x + 300, box.y + 250)
  await page.mouse.down()
  await page.mouse.move(box.x + 450, box.y + 350, { steps: 5 })
  await page.mouse.up()
  // The fresh rectangle is still selected, and Excalidraw has its own link command on this key; no
  // link box may appear.
  await page.keyboard.press('Control+KeyK')
  await expect(input(page)).toBeFocused()
  await expect(page.locator('.excalidraw-hyperlinkContainer')).toHaveCount(0)
  // The same key closes it.
  await page.keyboard.press('Control+KeyK')
  await expect(found(page)).toBeHidden()
})

test('a place that is shown late tears no word that is being typed', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  await page.keyboard.press('Control+Alt+KeyN')
  await expect(page.locator('.cm-content')).toBeFocused()
  await page.keyboard.type('ключ у сторожа')
  // Saving has to finish before answers are delayed, or the search might not find the note.
  await expect(page.getByText(/^Сохранено/)).toBeVisible()
  await takeConnection(page)
  await makeTrouble(page, 'answer late', 20_000)
  await page.keyboard.press('Control+KeyK')
  await page.keyboard.type('ключ')
  await expect(found(page).getByRole('option').first()).toContainText('ключ')
  await page.keyboard.press('Enter')
  // Eight keys at 200 ms take about 1.6 seconds, leaving time for a late jump of the caret to
  // split the word. The check needs the letters in one run.
  await page.keyboard.type(' вечером', { delay: 200 })
  await expect(page.locator('.cm-content')).toContainText(' вечером')
})
