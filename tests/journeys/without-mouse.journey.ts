/*
 * Follows the keyboard focus through dialogs, panels, menus, the tree and tabs, and often proves
 * its place by typing on and looking where the letters went. Two helpers do most of the walking:
 * one runs a command from the palette, the other repeats a key until a given control has the
 * focus. Tasks and pages that a test needs beforehand are created through the bridge, which leaves
 * the focus to the steps under test. The order of key presses matters nearly everywhere, since
 * each one acts on what the former left focused.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import type { Locator, Page } from '@playwright/test'
import type { Project } from '../../shared/records'
import { expect, leaveWelcome, test } from './app'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

const text = (page: Page) => page.locator('.ProseMirror')
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

/**
 * Needs a state in which the window takes Control+K. The focus afterwards is wherever the command
 * puts it.
 */
async function command(page: Page, name: string): Promise<void> {
  await page.keyboard.press('Control+KeyK')
  await page.keyboard.type(`>${name}`)
  // Enter runs the option in front, so it must wait until the list has been narrowed to this name.
  await expect(page.getByRole('option').first()).toHaveText(name)
  await page.keyboard.press('Enter')
}

async function keyTo(page: Page, control: Locator, key = 'Tab'): Promise<void> {
  // Before it is there the keys would lead past its place, and into a text that keeps them.
  await expect(control).toBeVisible()
  // The focus is looked at before each press, so a control that already has it gets no key. After
  // forty presses without success the expectation below the loop fails with the name of the
  // control.
  for (let press = 0; press < 40; press++) {
    // Doesn't wait for the element: while the control is gone for a moment, found is undefined and
    // the next key is pressed.
    if (await control.evaluateAll(([found]) => found === document.activeElement)) return
    await page.keyboard.press(key)
  }
  await expect(control).toBeFocused()
}

test('a dialog keeps the keyboard when the control that had it works, or is gone', async ({
  app,
}) => {
  const { files, page } = app
  const { keyboard } = page
  mkdirSync(`${files}/Дом`)
  writeFileSync(`${files}/Дом/Краска.md`, 'Белая')
  await leaveWelcome(page)
  await command(page, 'Импортировать папку Markdown…')
  // No Tab is pressed from here to the end of the import: each Enter removes or replaces the
  // button it worked on, and the focus has to be on the next one by itself.
  await expect(button(page, 'Выбрать папку…')).toBeFocused()
  await keyboard.press('Enter')
  await expect(button(page, 'Импортировать')).toBeFocused()
  await keyboard.press('Enter')
  await expect(button(page, 'Открыть проект')).toBeFocused()
  await keyboard.press('Escape')

  // The button goes with the date that it clears, in the panel below the question.
  await page.evaluate(async () => {
    const [project] = (await window.api.invoke('projects:list')) as Project[]
    const task = { type: 'task' as const, title: 'Полить', project_id: project?.id ?? '' }
    const { id } = await window.api.invoke('items:create', { ...task, due_date: '2050-03-07' })
    const recurrence = JSON.stringify({ freq: 'weekly', interval: 1 })
    // The repetition is added by a second call. With it, clearing the date below leads to a
    // question in a dialog.
    await window.api.invoke('items:update', { id, recurrence })
  })
  await button(page, 'Доска').press('Enter')
  await expect(button(page, 'Полить')).toBeVisible()
  await keyTo(page, button(page, 'Полить'), 'F6')
  await keyboard.press('Enter')
  await expect(text(page)).toBeFocused()
  await keyboard.press('Escape')
  // Matches the due date 2050-03-07 as the button shows it.
  await keyTo(page, page.getByRole('button', { name: /7 мар/ }))
  await keyboard.press('Enter')
  await keyTo(page, button(page, 'Очистить'))
  await keyboard.press('Enter')
  // The panel below has a button of the same name, so the search is limited to the dialog.
  await keyTo(page, page.getByRole('dialog').getByRole('button', { name: 'Очистить' }))
  await keyboard.press('Enter')
  await expect(page.getByRole('dialog')).toHaveCount(0)
  // Which control has the focus is left open, but it must be inside the panel, although the button
  // pressed there has gone.
  await expect(page.locator('[data-floating-popover] :focus')).toHaveCount(1)
})

test('whoever has gone to an older version writes on in it', async ({ app: { page } }) => {
  const { keyboard } = page
  await leaveWelcome(page)
  await keyboard.type('first')
  await command(page, 'Версии страницы')
  await keyTo(page, button(page, 'Сохранить версию…'))
  await keyboard.press('Enter')
  // The first Enter opened the question for the version, this one accepts it. The list of versions
  // is still open after that, hence the one dialog expected and the Escape.
  await keyboard.press('Enter')
  await expect(page.getByRole('dialog')).toHaveCount(1)
  await keyboard.press('Escape')
  await keyboard.type(' second')
  await command(page, 'Версии страницы')
  await keyTo(page, button(page, 'Перейти к этой версии'))
  await keyboard.press('Enter')
  await keyboard.type(', third')
  // The saved version held first, so typing at its end gives first, third. The word second belongs
  // to the later state and must be missing.
  await expect(text(page)).toHaveText('first, third')
  await expect(page.getByRole('dialog')).toHaveCount(0)
})

test('a shape is found, placed and named on a Russian keyboard', async ({ app: { page } }) => {
  const { keyboard } = page
  await leaveWelcome(page)
  await keyboard.press('Control+Shift+KeyN')
  await expect(page.locator('.excalidraw-container')).toBeFocused()
  // On a Russian keyboard this letter is on the key of the Latin r. The tool has to answer to the
  // letter that arrives.
  await keyboard.type('к')
  await expect(button(page, 'Прямоугольник')).toHaveAttribute('aria-pressed', 'true')
  await keyboard.press('Escape')

  await keyboard.press('Control+Shift+KeyK')
  await keyboard.type('треуг')
  await keyTo(page, button(page, 'Треугольник'))
  await keyboard.press('Enter')
  await keyboard.press('Escape')
  // Selects the placed shape, so that Enter opens the field for its text.
  await keyboard.press('Control+KeyA')
  await keyboard.press('Enter')
  await expect(page.locator('.excalidraw-wysiwyg')).toBeFocused()
  await keyboard.type('peak')
  await keyboard.press('Escape')
  // Gives undefined until the diagram and its body are stored, which the poll takes as not yet
  // true.
  const isStored = () =>
    page.evaluate(async () => {
      const items = await window.api.invoke('items:list')
      const id = items.find(({ type }) => type === 'diagram')?.id ?? ''
      return (await window.api.invoke('items:get', { id }))?.body?.includes('peak')
    })
  await expect.poll(isStored).toBe(true)
})

test('whoever goes to the side of a page, or takes something away there, keeps the keyboard', async ({
  app: { page },
}) => {
  const { keyboard } = page
  await leaveWelcome(page)
  await keyboard.type('one')
  await command(page, 'Метки…')
  await expect(page.getByTestId('label-picker-input')).toBeFocused()
  await keyboard.press('Escape')
  // Landing behind one shows that Escape gave back both the focus and the caret.
  await keyboard.type(' two')
  await expect(text(page)).toHaveText('one two')

  const row = page.getByRole('treeitem', { name: 'Новый проект' })
  await expect(row).toBeVisible()
  await keyTo(page, row, 'F6')
  // At the first row an arrow leads nowhere, and not into the page.
  await keyboard.press('ArrowUp')
  await expect(row).toBeFocused()
  // The menu opens for whatever has the focus, so the row or card must be focused before this is
  // called.
  const choose = async (name: string) => {
    await keyboard.press('ContextMenu')
    const entry = page.getByRole('menuitem', { name })
    await expect(entry).toBeVisible()
    await keyTo(page, entry, 'ArrowDown')
    await keyboard.press('Enter')
  }
  await choose('В архив')
  await keyTo(page, page.getByRole('button', { name: /^Архив/ }))
  await keyboard.press('Enter')
  await keyboard.press('Tab')
  await choose('Восстановить')
  // The restored row has left the archive. Any focused place in the side bar will do, but the
  // focus must not be lost.
  await expect(page.locator('aside :focus')).toHaveCount(1)
  // None of the arrows, Enters and Tabs pressed at the side may have reached the page.
  await expect(text(page)).toHaveText('one two')

  await page.evaluate(async () => {
    const [project] = (await window.api.invoke('projects:list')) as Project[]
    const task = { type: 'task' as const, title: 'Полить', project_id: project?.id ?? '' }
    await window.api.invoke('items:create', task)
  })
  await button(page, 'Доска').press('Enter')
  const card = button(page, 'Полить')
  await expect(card).toBeVisible()
  await keyTo(page, card, 'F6')
  // The buttons of a card only show while the focus is in it.
  await keyTo(page, button(page, 'Метки'))
  await keyboard.press('Enter')
  await expect(page.getByTestId('label-picker-input').last()).toBeFocused()
  await keyboard.press('Escape')
  await expect(button(page, 'Метки')).toBeFocused()
  // The focus is on a button inside the card, so the way to the card itself leads backwards.
  await keyTo(page, card, 'Shift+Tab')
  await choose('Удалить')
  await keyTo(page, page.getByRole('dialog').getByRole('button', { name: 'Удалить' }))
  await keyboard.press('Enter')
  await expect(card).toHaveCount(0)
  // The card that had the focus is gone after the deletion, and the button for a new task beside
  // it takes over.
  const beside = page.getByRole('button', { name: '+ Задача' }).first()
  await expect(beside).toBeFocused()
  await keyTo(page, button(page, 'Отменить'), 'F6')
  await keyboard.press('Enter')
  await expect(card).toBeVisible()
  // Undoing was done from another button, which goes too. The focus returns here and not to the
  // card that came back.
  await expect(beside).toBeFocused()
})

test('whoever goes from the tree to another page by a key writes on there', async ({
  app: { page },
}) => {
  const { keyboard } = page
  await leaveWelcome(page)
  await keyboard.type('one')
  await keyboard.press('Control+KeyN')
  await keyboard.type('two')
  await expect(text(page)).toHaveText('two')
  // In the tree one row at a time has tabindex 0, and that is where F6 arrives.
  const row = page.locator('[role=treeitem][tabindex="0"]')
  // Page two is in front at first. Control+Tab goes round to one, the digit to two, the arrow back
  // to one, and closing one leaves two.
  for (const [key, former] of [
    ['Control+Tab', 'one'],
    ['Control+Digit2', 'two'],
    ['Alt+ArrowLeft', 'one'],
    ['Control+KeyW', 'two'],
  ] as const) {
    await keyTo(page, row, 'F6')
    await keyboard.press(key)
    await keyboard.type(` ${key}`)
    // The plus becomes a dot, as it would be a quantifier in the pattern. The middle part allows
    // for earlier visits: at the third key page one reads one Control+Tab Alt+ArrowLeft.
    await expect(text(page)).toHaveText(new RegExp(`^${former}.* ${key.replace('+', '.')}$`))
  }
})

test('whoever deletes a page by the mouse while he writes goes on, wherever keys led him before', async ({
  app: { page },
}) => {
  const { keyboard } = page
  await leaveWelcome(page)
  for (const name of ['apple', 'banana', 'cherry']) {
    await keyboard.press('Control+KeyN')
    await keyboard.type(name)
    await expect(text(page)).toHaveText(name)
  }
  const rows = page.getByRole('treeitem', { name: 'Новая страница' })
  // The three pages made here and the one that was open at the start; none of them has a title of
  // its own.
  await expect(rows).toHaveCount(4)
  await keyTo(page, page.locator('[role=treeitem][tabindex="0"]'), 'F6')
  // Leaves a remembered place in the tree that is not the page in front. After the deletion the
  // focus must not go back to it.
  for (let step = 0; step < 4; step++) await keyboard.press('ArrowUp')
  await text(page).click()
  await rows.nth(1).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Удалить' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Удалить' }).click()
  await expect(rows).toHaveCount(3)
  await keyboard.type('pie')
  // The deleted page was another one, so the letters go on behind cherry.
  await expect(text(page)).toHaveText('cherrypie')
})

test('whoever closes another tab by keys goes on at the next one', async ({ app: { page } }) => {
  await leaveWelcome(page)
  for (const title of ['one', 'two', 'three']) {
    await page.keyboard.press('Control+KeyN')
    await page.keyboard.type(title)
    await expect(text(page)).toHaveText(title)
  }
  const tabs = page.locator('[data-tab-title]')
  // Counted beforehand, as the tab that was open at the start is among them.
  const count = await tabs.count()
  // In the text Tab writes a tab, so Escape comes first to let it lead away.
  await page.keyboard.press('Escape')
  await keyTo(page, page.locator('[data-tab-close]').first())
  await page.keyboard.press('Space')
  await expect(tabs).toHaveCount(count - 1)
  // The closed tab was the first, so the next one has moved to its place.
  await expect(tabs.first()).toBeFocused()
})

test('a box that a screen reader leads to has the keys, whatever was pressed before', async ({
  app: { page },
}) => {
  await leaveWelcome(page)
  await page.evaluate(async () => {
    const [project] = (await window.api.invoke('projects:list')) as Project[]
    const checklist = [{ id: 'can', text: 'Лейка', done: false }]
    const task = { type: 'task' as const, title: 'Полить', project_id: project?.id ?? '' }
    await window.api.invoke('items:create', { ...task, checklist })
  })
  await button(page, 'Доска').click()
  await button(page, 'Полить').click()
  await text(page).last().click()
  const box = page.getByRole('checkbox', { name: 'Лейка' })
  // Nobody comes there in the very moment of a press.
  await page.evaluate(() => new Promise(resolve => setTimeout(resolve)))
  // Sets the focus with neither a click nor a key, as assistive software does.
  await box.focus()
  await page.keyboard.press('Space')
  await expect(box).toBeChecked()
  // It takes no letters: the keys of the window hold there.
  await page.keyboard.press('Control+KeyN')
  await expect(page.locator('[data-tab-active]')).toHaveText('Новая страница')
  await expect(text(page)).toBeFocused()
})

test('Tab leads through a page and writes nothing into it', async ({ app: { page } }) => {
  const { keyboard } = page
  await leaveWelcome(page)
  await page.evaluate(async () => {
    const [project] = (await window.api.invoke('projects:list')) as Project[]
    // Holds one of each block with controls inside: tasks, a table with a row of totals, and code.
    // The paragraphs around them show whether a key has written anything.
    const body = [
      '<p>one</p>',
      '<ul class="note-checklist"><li><input type="checkbox"><span>tea</span></li><li><input type="checkbox"><span>milk</span></li></ul>',
      '<table data-table-summary="true"><tr><td>1</td><td>2</td></tr></table>',
      '<div class="note-code-block" data-lang="plaintext" data-lang-pinned="true"><span class="note-code-source-store">code</span></div>',
      '<p>end</p>',
    ]
    const note = { type: 'note' as const, title: 'Everything', project_id: project?.id ?? '' }
    await window.api.invoke('items:create', { ...note, body: body.join('') })
    await window.api.invoke('items:create', { ...note, title: 'Other' })
  })
  const row = (name: string) => page.getByRole('treeitem', { name })
  await keyTo(page, row('Новый проект'), 'F6')
  // Opens the project, as its pages have no visible rows before.
  await keyboard.press('ArrowRight')
  await keyTo(page, row('Everything'), 'ArrowDown')
  await keyboard.press('Enter')
  await expect(text(page)).toBeFocused()
  await keyboard.type('all')
  await keyboard.press('Escape')
  const total = text(page).locator('tfoot td').first()
  await keyTo(page, total)
  for (const key of ['Enter', 'ArrowDown', 'Enter']) await keyboard.press(key)
  // The first column holds the single value 1, so its sum is 1 as well.
  await expect(total).toHaveText('Σ 1')
  await expect(total).toBeFocused()
  await keyboard.press('Escape')
  await expect(text(page)).toBeFocused()
  // Taken after the wanted changes. The later comparisons with it show that moving about has added
  // nothing.
  const written = await text(page).innerText()

  const box = (name: string) => page.getByRole('checkbox', { name })
  await keyboard.press('Escape')
  await keyboard.press('Tab')
  await expect(box('tea')).toBeFocused()
  await keyboard.press('Space')
  await expect(box('tea')).toBeChecked()
  // A second press takes the tick back, so the list is as it was before the next box.
  await keyboard.press('Space')
  await expect(box('tea')).not.toBeChecked()
  await keyboard.press('Tab')
  await keyboard.press('Space')
  // Works while the focus is on the box, and takes back its tick, not the typed word.
  await keyboard.press('Control+KeyZ')
  await expect(box('milk')).not.toBeChecked()
  await keyTo(page, button(page, 'Колонка'))
  expect(await text(page).innerText()).toBe(written)
  // Whoever has passed the code writes on where he wrote.
  await keyTo(page, text(page), 'F6')
  await keyboard.type('!')
  await expect(text(page)).toContainText('all!')
  // Removes the sign again, since the text is compared with the earlier state at the end.
  await keyboard.press('Backspace')

  // What is taken back there is none of the page's words.
  await keyTo(page, row('Everything'), 'F6')
  await keyTo(page, row('Other'), 'ArrowDown')
  await keyboard.press('Delete')
  await keyTo(page, page.getByRole('dialog').getByRole('button', { name: 'Удалить' }))
  await keyboard.press('Enter')
  await expect(row('Other')).toHaveCount(0)
  // The focus is in the tree now. None of these three keys may undo, select or delete in the page
  // that is still shown beside it.
  await keyboard.press('Control+KeyZ')
  await keyboard.press('Control+KeyA')
  await keyboard.press('Backspace')
  expect(await text(page).innerText()).toBe(written)
})
