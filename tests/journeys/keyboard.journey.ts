/*
 * Checks that keys reach the right place after presses, dialogs, menus, changes of tab and slow
 * answers. The tests start from a helper that leaves the welcome page and types a first word; then
 * they act, type on, and compare what the editor or field holds, so that a lost, stray or
 * replacing letter shows. Where keys follow an action directly, a wait put between them would hide
 * the delay under test. Helpers that make the page busy or its answers late have to run before the
 * action they are meant to slow down.
 */
import type { Locator, Page } from '@playwright/test'
import type { Project } from '../../shared/records'
import { expect, leaveWelcome, test } from './app'
import { makeTrouble, takeConnection } from './troubled-connection'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

// People type on at once, whatever they have just done. Each word here is typed without a pause.

const text = (page: Page) => page.locator('.ProseMirror')
/**
 * Without `exact`, a name like "Удалить" would also match longer ones such as "Удалить пункт".
 * Where several buttons share a name the first is taken, as Playwright refuses to act on more than
 * one.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).first()

test('whoever has pressed a button or closed a dialog goes on writing', async ({ app }) => {
  const { page } = app
  const { keyboard } = page
  await begin(page, 'start')
  await button(page, 'Развернуть проект').click()
  const row = page.getByRole('treeitem', { name: 'Новая страница' })

  // Enter confirms the dialog with its field left as it was. The dialog has to be gone before this
  // returns, so here typing begins after it has closed; a later test types while it still saves.
  const saveVersion = async () => {
    await button(page, 'Версии').click()
    await button(page, 'Сохранить версию…').click()
    await expect(page.getByRole('dialog').getByRole('textbox')).toBeFocused()
    await keyboard.press('Enter')
    await expect(page.getByRole('dialog')).toHaveCount(0)
  }
  // Each way is named by the word typed after it. The text grows from "start" to "start button
  // again search" and so on, which tells at once after which way a word went missing.
  const ways: [string, () => Promise<unknown>][] = [
    ['button', () => button(page, 'Свернуть сайдбар').click()],
    ['again', () => button(page, 'Развернуть сайдбар').click()],
    [
      'search',
      () =>
        button(page, 'Поиск')
          .click()
          .then(() => keyboard.press('Escape')),
    ],
    ['menu', () => row.click({ button: 'right' }).then(() => keyboard.press('Escape'))],
    ['version', saveVersion],
  ]
  let written = 'start'
  for (const [word, go] of ways) {
    await go()
    // The blank comes first, and it is the harder key: a button that still had the keyboard would
    // take it as another press.
    await keyboard.type(` ${word}`)
    written += ` ${word}`
    await expect(text(page)).toHaveText(written)
  }

  // What is selected doesn't give way to the letter after the name.
  await keyboard.press('Control+KeyA')
  await row.click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Переименовать' }).click()
  await keyboard.type('Поездка')
  await keyboard.press('Enter')
  await expect(page.getByRole('textbox', { name: 'Заголовок страницы' })).toHaveValue('Поездка')
  await expect(page.getByRole('treeitem', { name: 'Поездка' })).toBeVisible()
  // The whole text was selected before the name was changed. Had that selection come back with the
  // keyboard, these letters would have replaced everything; they have to be added at the end.
  await keyboard.type(' name')
  await expect(text(page)).toHaveText(`${written} name`)

  // Where one was: in a title, and in code.
  await page.getByRole('textbox', { name: 'Заголовок страницы' }).click()
  // A press puts the caret wherever it hits the title, so End is needed for " sea" to be appended.
  await keyboard.press('End')
  await button(page, 'Свернуть сайдбар').click()
  await keyboard.type(' sea')
  await expect(page.getByRole('textbox', { name: 'Заголовок страницы' })).toHaveValue('Поездка sea')
  await keyboard.press('Enter')
  await keyboard.press('Control+End')
  await keyboard.press('Enter')
  await keyboard.type('/код')
  await keyboard.press('Enter')
  await keyboard.type('let')
  await button(page, 'Развернуть сайдбар').click()
  await keyboard.type(' a')
  // The code block is a CodeMirror editor inside the ProseMirror one. Giving the keyboard back to
  // the outer editor alone would not bring " a" into this line.
  await expect(text(page).locator('.cm-line').first()).toHaveText('let a')

  // The choices of a task stay open.
  await page.evaluate(async () => {
    // The page is put on the board because the status button pressed next belongs to a task.
    const [item] = await window.api.invoke('items:list')
    if (item) await window.api.invoke('items:set-board', { id: item.id, onBoard: true })
  })
  await page.getByRole('button', { name: /^Статус/ }).click()
  await button(page, 'В работе').click()
  // Choosing a status is one more press outside the code. The caret has to be back behind "let a"
  // before the blank comes.
  await keyboard.type(' = 1')
  await expect(text(page).locator('.cm-line').first()).toHaveText('let a = 1')
})

test('whoever opens a project by its row begins its page with a blank, too', async ({ app }) => {
  const { page } = app
  await begin(page, 'start')
  await page.evaluate(() => window.api.invoke('projects:create', { name: 'Второй' }))
  await page.getByRole('treeitem', { name: 'Второй' }).click()
  await expect(page.getByRole('button', { name: '+ Задача' }).first()).toBeVisible()
  // The new page is asked for and typed on without a wait; "another" alone shows that nothing went
  // into the page left behind.
  await page.keyboard.press('Control+KeyN')
  await page.keyboard.type('another')
  await expect(text(page)).toHaveText('another')
  await page.getByRole('treeitem', { name: 'Новый проект' }).click()
  // The row was pressed just before, and a blank is a key a focused row could take for itself. It
  // has to reach the page instead, behind "start".
  await page.keyboard.type(' here')
  await expect(text(page)).toHaveText('start here')
})

test('whoever presses a box, a menu or a message while he writes loses no letter and no entry', async ({
  app,
}) => {
  const { page } = app
  const { keyboard } = page
  await begin(page, '')
  await page.evaluate(async () => {
    const [project] = (await window.api.invoke('projects:list')) as Project[]
    // An entry's id is its own text, so it is unique within one task but not between the two. Two
    // tasks with two entries each give the 4 that is counted further on.
    const checklist = ['хлеб', 'сыр'].map(text => ({ id: text, text, done: false }))
    for (const title of ['Поход', 'Рынок']) {
      const task = { type: 'task' as const, title, on_board: true, checklist }
      await window.api.invoke('items:create', { ...task, project_id: project?.id ?? '' })
    }
  })
  // Reads the entries as stored, not as drawn. Items without a checklist add nothing, and a ticked
  // entry gets a plus: "сыр" becomes "сыр+". Storing takes a moment, so the callers poll this.
  const entries = () =>
    page.evaluate(async () => {
      const items = await window.api.invoke('items:list')
      const lists = items.map(({ checklist = [] }) => checklist)
      return lists.flat().map(({ text, done }) => text + (done ? '+' : ''))
    })

  // A card that is being typed, while others are looked at.
  await button(page, 'Доска').click()
  await page.getByRole('button', { name: '+ Задача' }).first().click()
  const card = page.getByRole('textbox', { name: 'Название карточки' })
  await keyboard.type('new')
  // A box on another card is ticked in the middle of the title. The field must keep both its "new"
  // and the keyboard for " card".
  await page.locator('.kanban-card').getByRole('checkbox', { name: 'сыр' }).first().click()
  await keyboard.type(' card')
  await expect(card).toHaveValue('new card')
  await expect.poll(entries).toHaveLength(4)
  // The field stays for the next one, also by a second press.
  await keyboard.press('Enter')
  // The first press has taken the title and left the field empty. This one meets the empty field,
  // which has to stay open for "next one".
  await keyboard.press('Enter')
  await keyboard.type('next one')
  await expect(card).toHaveValue('next one')
  await keyboard.press('Escape')

  await page.getByRole('button', { name: 'Поход', exact: true }).click()
  const rail = page.getByTestId('task-properties-rail')
  const entry = rail.getByPlaceholder('Добавить пункт')
  await entry.click()
  await keyboard.type('но')
  await rail.getByRole('button', { name: /^Приоритет/ }).click()
  await button(page, 'Высокий').click()
  // The word is cut in two by the choice of a priority: "но" before it and "ж" after it have to
  // make "нож" in the same field.
  await keyboard.type('ж')
  await expect(entry).toHaveValue('нож')
  await entry.fill('')
  await text(page).click()
  await keyboard.type('one')
  await rail.getByRole('checkbox', { name: 'хлеб' }).click()
  // Backspace shows where the keyboard is and what it would delete. In the text it turns "one"
  // into "on", and "ly" completes "only"; on the list it could cost an entry.
  await keyboard.press('Backspace')
  await keyboard.type('ly')
  await expect(text(page)).toHaveText('only')
  const bin = rail.getByRole('button', { name: /^Удалить пункт/ }).first()
  await bin.click()
  // This takes the "y" from "only", while the bin takes one entry: 4 become 3, not 2. After the
  // undo the entries are 4 again, and typing "y" restores the word.
  await keyboard.press('Backspace')
  await expect.poll(entries).toHaveLength(3)
  await button(page, 'Отменить').click()
  await keyboard.type('y')
  await expect(text(page)).toHaveText('only')
  await expect.poll(entries).toHaveLength(4)

  await keyboard.press('Enter')
  await keyboard.type('/код')
  await keyboard.press('Enter')
  await button(page, 'Язык блока кода').click()
  await page.getByRole('option', { name: 'Python' }).click()
  await keyboard.type('for x')
  await button(page, 'Язык блока кода').click()
  // The list of languages is opened once more and left without a choice. Python has to stay, and "
  // in a" has to follow "for x" in the code.
  await keyboard.press('Escape')
  await keyboard.type(' in a')
  await expect(text(page).locator('.cm-line').first()).toHaveText('for x in a')
  await expect(button(page, 'Язык блока кода')).toHaveText('Python')
})

test('what opens with a field has the keyboard before the next key', async ({ app }) => {
  const { page } = app
  const { keyboard } = page
  await begin(page, 'letter')
  // Loaded from now on.
  await keyboard.press('Control+Comma')
  // Waiting here lets the settings finish loading once, so the busy round below tests only who
  // gets the keys.
  await expect(page.getByLabel('Поиск настроек')).toBeFocused()
  await keyboard.press('Escape')
  await expect(page.getByRole('dialog')).toHaveCount(0)

  const fields: [string, string][] = [
    ['Comma', 'Поиск настроек'],
    ['KeyF', 'Найти в заметке'],
  ]
  for (const [key, name] of fields) {
    // Control goes down while the page still answers; the key that completes the shortcut is sent
    // once the page is busy.
    await keyboard.down('Control')
    await keepBusy(page)
    // The calls are started together and not awaited one by one, so their events queue up in order
    // while the page is blocked. Control is released before "theme", or its letters would come as
    // shortcuts.
    await Promise.all([keyboard.press(key), keyboard.up('Control'), keyboard.type('theme')])
    await expect(page.getByLabel(name)).toHaveValue('theme')
    await keyboard.press('Escape')
    // The field has to be gone before the next round, or the next word could be typed into the old
    // one.
    await expect(page.getByLabel(name)).toHaveCount(0)
  }
  await keyboard.press('Control+KeyK')
  await keyboard.type('>метки')
  await expect(page.getByRole('option', { name: /^Метки/ })).toBeVisible()
  await keepBusy(page)
  // Enter chooses the command and "home" follows while the page is blocked. The word belongs in
  // the field that the command opens, neither in the palette nor in the page, which still reads
  // "letter" afterwards.
  await Promise.all([keyboard.press('Enter'), keyboard.type('home')])
  await expect(page.getByPlaceholder('Найти или создать метку…')).toHaveValue('home')
  await expect(text(page)).toHaveText('letter')

  await button(page, 'Календарь').click()
  // The place is measured beforehand, since a busy page could not answer. The mouse then presses
  // bare coordinates, without the checks a locator makes first, which would wait until the page is
  // free.
  const { x, y } = await middleOf(button(page, 'Задача'))
  await keepBusy(page)
  await Promise.all([page.mouse.click(x, y), keyboard.type('dwt')])
  await expect(page.getByRole('textbox', { name: 'Название задачи' })).toHaveValue('dwt')
})

test('a page that is taken back from the trash gets what is typed meanwhile', async ({ app }) => {
  const { page } = app
  const { keyboard } = page
  await beginTwo(page)
  await keyboard.press('Control+KeyK')
  await keyboard.type('>удалить страницу')
  await keyboard.press('Enter')
  await expect(button(page, 'Отмена')).toBeFocused()
  // The question opens with the keyboard on its cancel button. Tab moves on to the one that
  // deletes, so that Enter confirms.
  await keyboard.press('Tab')
  await keyboard.press('Enter')
  await expect(text(page)).toHaveText('first')
  await expect(text(page)).toBeFocused()
  await button(page, 'Отменить').click()
  // No wait for the page to return: "first" may still be in front when these keys come. They have
  // to end up in "second", the page that was asked back.
  await keyboard.type(' again')
  await expect(text(page)).toHaveText('second again')
})

test('who presses a button of a dialog twice selects no word behind it', async ({ app }) => {
  const { page } = app
  const { keyboard } = page
  await begin(page, '')
  // Each of the 20 lines holds "many words " 20 times, which is 220 characters. That fills the
  // space behind the dialog, so a press that goes through it meets a word.
  const lines = Array<string>(20).fill('many words '.repeat(20)).join('\n')
  await keyboard.press('Control+Alt+KeyN')
  const code = page.locator('.cm-content')
  await expect(code).toBeFocused()
  // Inserted in one step, without a key event for each of the several thousand characters.
  await keyboard.insertText(lines)
  await page.locator('[data-tab-active]').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Удалить' }).click()
  const { x, y } = await middleOf(button(page, 'Отмена'))
  // Two presses are sent to one spot. The first closes the dialog, so the second can fall on the
  // code behind it, where a double press selects a word.
  await page.mouse.click(x, y, { clickCount: 2 })
  await expect(page.getByRole('dialog')).toHaveCount(0)
  // The caret was left behind the last blank. If a word were selected now, this letter would
  // replace it and stand amid the text instead of at its end.
  await keyboard.type('!')
  // Lines above the window may not be drawn.
  await expect(code).toHaveText(/^(many words )+!$/)
  // Nor does it close what the first press has opened.
  await button(page, 'Настройки').dblclick()
  await expect(page.getByRole('dialog')).toBeVisible()
})

test('who closes the last tab by two presses begins no new page', async ({ app }) => {
  const { page } = app
  await beginTwo(page)
  // The close button goes away with its tab, so the place is fixed before the first press. The
  // second press meets whatever lies there then.
  const { x, y } = await middleOf(page.locator('[data-tab-active] [data-tab-close]'))
  await page.mouse.click(x, y, { clickCount: 2 })
  await expect(text(page)).toHaveText('first')
  await page.keyboard.type('!')
  await expect(text(page)).toHaveText('first!')
  // One tab proves two things: the second press has not closed "first" as well, nor begun a page
  // beside it.
  await expect(page.locator('[data-tab-id]')).toHaveCount(1)
})

test('whoever closes tabs one by one presses at one place', async ({ app }) => {
  const { page } = app
  await begin(page, 'first')
  const tabs = page.locator('[data-tab-id]')
  for (let opened = 2; opened <= 9; opened++) {
    await page.keyboard.press('Control+KeyN')
    await expect(tabs).toHaveCount(opened)
  }
  // The fifth of nine tabs leaves four behind it. As each one closes, the next has to move up so
  // that its close button lies under the resting pointer.
  const { x, y } = await middleOf(tabs.nth(4).locator('[data-tab-close]'))
  await page.mouse.move(x, y)
  // Rising click counts make these presses one quick series, as the browser sees them, not three
  // separate clicks. The tabs go from 9 to 8, 7 and 6.
  for (const clickCount of [1, 2, 3]) {
    await page.mouse.down({ clickCount })
    await page.mouse.up({ clickCount })
    await expect(tabs).toHaveCount(9 - clickCount)
  }
  // The others have the room when he has left them.
  const width = async () => (await tabs.first().boundingBox())?.width ?? 0
  // Measured while the pointer still rests on the tabs. The plain comparison after the move is not
  // retried, so the tabs have to be wider by the time it is made.
  const before = await width()
  await text(page).hover()
  expect(await width()).toBeGreaterThan(before)
})

test('who chooses by two presses of Enter in a menu opens nothing behind it, and is asked before a deletion', async ({
  app,
}) => {
  const { page } = app
  const { keyboard } = page
  await begin(page, '')
  await page.evaluate(async () => {
    const [project] = (await window.api.invoke('projects:list')) as Project[]
    const task = { type: 'task' as const, title: 'Сборы', project_id: project?.id ?? '' }
    await window.api.invoke('items:create', task)
  })
  await button(page, 'Доска').click()
  const card = page.locator('.card-open')
  // Both events are sent as soon as this is called, and their promises are handed back unawaited.
  // Spreading two calls gives down, up, down, up with no pause for the page between them.
  const press = () => [keyboard.down('Enter'), keyboard.up('Enter')]
  // The second Enter meets something different each time: after "Завтра" the card behind the menu,
  // after "Удалить" the question whether to delete. It must neither open the one nor answer the
  // other.
  for (const name of ['Завтра', 'Удалить']) {
    await card.press('Shift+F10')
    await page.getByRole('menuitem', { name }).focus()
    // However busy the machine is, the second one comes in time.
    await Promise.all([...press(), ...press()])
  }
  // Nor has the one behind the date opened the card.
  await expect(page.getByRole('dialog')).toBeVisible()
  // Counted once, without retries. A check that waits would also pass for a panel that opened and
  // went away again.
  expect(await page.locator('[data-item-panel]').count()).toBe(0)
  // The question is still unanswered, with the keyboard on cancel. Only this Tab and the Enter
  // after it delete the card.
  await keyboard.press('Tab')
  await keyboard.press('Enter')
  await expect(card).toHaveCount(0)
})

test('who begins a page by two presses has one, and writes in it', async ({ app }) => {
  const { page } = app
  await begin(page, 'first')
  const tabs = page.locator('[data-tab-id]')
  const create = page.getByRole('button', { name: /^Создать страницу/ })
  await create.dblclick()
  // Two presses, but one page more: 1 becomes 2.
  await expect(tabs).toHaveCount(2)
  const { x, y } = await middleOf(create)
  await page.mouse.click(x, y)
  // Its tab lies there by now.
  await expect(tabs).toHaveCount(3)
  // The same double press again, pulled apart by a wait so that the tab is sure to lie under the
  // pointer. The click count of 2 still marks this as the second half of a double press, now on
  // the tab.
  await page.mouse.down({ clickCount: 2 })
  await page.mouse.up({ clickCount: 2 })
  // If the double press had started something on the tab, the word would go there instead of into
  // the page's text.
  await page.keyboard.type('second')
  await expect(text(page)).toHaveText('second')
  await expect(tabs).toHaveCount(3)
})

test('who chooses by two presses to change a name changes it', async ({ app }) => {
  const { page } = app
  await begin(page, 'first')
  const row = page.getByRole('treeitem', { name: 'Новый проект' })
  await row.click({ button: 'right' })
  const { x, y } = await middleOf(page.getByRole('menuitem', { name: 'Переименовать' }))
  await page.mouse.click(x, y)
  await expect(page.locator('aside input')).toBeFocused()
  // The menu is closed and the name field open when the second press comes, on whatever was under
  // the menu. The field must keep the keyboard, or "Party" would be typed elsewhere.
  await page.mouse.down({ clickCount: 2 })
  await page.mouse.up({ clickCount: 2 })
  await page.keyboard.type('Party')
  await page.keyboard.press('Enter')
  const party = page.getByRole('treeitem', { name: 'Party' })
  await expect(party).toBeVisible()

  // The row of a new folder goes that got no name, and the next page comes under the pointer.
  await page.evaluate(async () => {
    const [project] = (await window.api.invoke('projects:list')) as Project[]
    for (const title of ['Songs', 'Guests']) {
      const item = { type: 'note' as const, title, project_id: project?.id ?? '' }
      await window.api.invoke('items:create', item)
    }
  })
  await party.click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Новая папка заметок' }).click()
  await expect(page.locator('aside input')).toBeFocused()
  // The first press takes the keyboard from the unnamed folder, whose row then goes, and the rows
  // below move up. With each press held for 100 ms, there is time for that before the second. The
  // page to be renamed is still the one pressed first, "Songs", not "Guests".
  await page.getByRole('treeitem', { name: 'Songs' }).dblclick({ delay: 100 })
  await expect(page.locator('aside input')).toHaveValue('Songs')
})

test('who opens a page by two presses ticks no box in it', async ({ app }) => {
  const { page } = app
  await begin(page, '')
  await page.evaluate(async () => {
    const [project] = (await window.api.invoke('projects:list')) as Project[]
    // Thirty boxes in the text and eight cards on the board make it likely that box and card share
    // a spot, which this test needs.
    const body = `<ul class="note-checklist">${'<li><input type="checkbox">Дело</li>'.repeat(30)}</ul>`
    const task = { type: 'task' as const, title: 'Сборы', on_board: true, body }
    for (let made = 0; made < 8; made++) {
      await window.api.invoke('items:create', { ...task, project_id: project?.id ?? '' })
    }
  })
  const box = page.locator('.ProseMirror input').first()
  await button(page, 'Доска').click()
  await page.locator('.kanban-card').first().click()
  // The box can only be measured with its page open. The test opens a card for that, notes the
  // place and returns to the board, where a press on the same spot hits a card.
  const { x, y } = await middleOf(box)
  await button(page, 'Доска').click()
  // A card lies there as well.
  await page.mouse.click(x, y)
  await expect(box).toBeVisible()
  // The page has opened under the resting pointer, so this second half of the double press lies
  // right on the box. It must not tick it.
  await page.mouse.down({ clickCount: 2 })
  await page.mouse.up({ clickCount: 2 })
  await expect(box).not.toBeChecked()
  // The second one was for the card: it shows its page alone.
  await expect(page.getByTestId('space-switcher')).toBeHidden()
})

test('a page that is opened by keys is written on at once', async ({ app }) => {
  const { page } = app
  const { keyboard } = page
  await begin(page, '')
  await page.evaluate(async () => {
    const [project] = (await window.api.invoke('projects:list')) as Project[]
    for (const title of ['Грядки', 'Теплица']) {
      const item = { type: 'note' as const, title, prepend_note_date: false }
      await window.api.invoke('items:create', { ...item, project_id: project?.id ?? '' })
    }
  })
  const row = (name: string) => page.getByRole('treeitem', { name, exact: true })
  // A key pressed before the tree is ready may do nothing, so pressing and looking are repeated
  // together. The short limit on the look leaves time for another try.
  await expect(async () => {
    await row('Новый проект').press('ArrowRight')
    await expect(row('Теплица')).toBeVisible({ timeout: 1000 })
  }).toPass()
  // Walks down from the focused row until the wanted one has the keyboard. It goes only downwards
  // and has no limit of its own, so callers must start above that row.
  const openByKeys = async (name: string) => {
    while (!(await row(name).evaluate(each => each === document.activeElement))) {
      await keyboard.press('ArrowDown')
    }
    await keyboard.press('Enter')
  }
  await openByKeys('Грядки')
  await keyboard.type('one')
  await expect(text(page)).toHaveText('one')
  // It is in front already.
  await row('Новый проект').focus()
  await keyboard.press('ArrowDown')
  await openByKeys('Грядки')
  // Many people press twice.
  await keyboard.press('Enter')
  await keyboard.type(' two')
  await expect(text(page)).toHaveText('one two')
  // The text reads "one two" even if an Enter has split it, because paragraphs are joined without
  // a break. Only this count shows a second Enter that went into the page.
  await expect(text(page).locator('p')).toHaveCount(1)

  await row('Новый проект').focus()
  await keyboard.press('ArrowDown')
  await keyboard.press('Control+KeyF')
  await expect(page.getByLabel('Найти в заметке')).toBeFocused()
  // The search is opened from the tree and left again, so the palette that follows starts from a
  // place other than the text.
  await keyboard.press('Escape')
  await keyboard.press('Control+KeyK')
  await keyboard.type('Теплица')
  // The result has to be listed before Enter is pressed, so that there is something to choose. The
  // second Enter then comes while the page opens and must leave no paragraph in it.
  await expect(page.getByRole('option')).toContainText('Теплица')
  await keyboard.press('Enter')
  await keyboard.press('Enter')
  await expect(text(page)).toHaveText('')
  await keyboard.type('three')
  await expect(text(page)).toHaveText('three')
  await expect(text(page).locator('p')).toHaveCount(1)

  // In a narrow window not all tabs are in sight.
  const size = page.viewportSize() ?? { width: 1200, height: 800 }
  await page.setViewportSize({ ...size, width: 380 })
  await page.getByRole('button', { name: 'Все вкладки' }).press('Enter')
  await expect(page.getByPlaceholder('Поиск вкладок')).toBeFocused()
  await keyboard.type('Грядки')
  await keyboard.press('Enter')
  // The page was chosen from the list of tabs, and is typed on at its end, where "one two" was
  // left.
  await keyboard.type(' four')
  await expect(text(page)).toHaveText('one two four')
  await page.setViewportSize(size)

  // Its row has the keyboard after a press, which is the page's as soon as another one comes.
  await row('Грядки').click()
  await expect(text(page)).toHaveText('one two four')
  await keyboard.press('Control+KeyA')
  // The row was pressed, yet Control and A select the page's text and nothing of the tree.
  expect(await page.evaluate(() => `${getSelection()}`)).toBe('one two four')
  await row('Грядки').click()
  await keyboard.press('Control+KeyW')
  // Грядки is closed and Теплица holds "three", so an empty text means the page the test began
  // with. It has to have the keyboard, although a row was pressed last.
  await expect(text(page)).toHaveText('')
  await expect(text(page)).toBeFocused()
})

test('outside a text there is nothing to select', async ({ app }) => {
  const { page } = app
  await begin(page, 'rich')
  await button(page, 'Доска').click()
  await expect(page.getByRole('region', { name: 'Бэклог' })).toBeVisible()
  // On the board this selects nothing, while the same keys in a text select all of it and no more.
  // Both halves are needed: a page that ignored the keys altogether would pass the first.
  await page.keyboard.press('Control+KeyA')
  expect(await page.evaluate(() => `${getSelection()}`)).toBe('')
  await button(page, 'Документы').click()
  await text(page).click()
  await page.keyboard.press('Control+KeyA')
  expect(await page.evaluate(() => `${getSelection()}`)).toBe('rich')
})

test('a letter typed as soon as the calendar is chosen replaces nothing in the page behind it', async ({
  app,
}) => {
  const { page } = app
  await begin(page, 'Lesson')
  await page.keyboard.press('Control+KeyA')
  // Press, wait and key run in one call inside the page. Separate calls from the test would give
  // the browser time to show a frame in between.
  await button(page, 'Календарь').evaluate(async button => {
    ;(button as HTMLElement).click()
    // It is drawn by now, and the browser has shown no frame of it yet.
    for (let turn = 0; turn < 4; turn++) await null
    // A key event made by script inserts nothing by itself, so a change could only come from a
    // handler in the page. With all of it selected, "Lesson" would be replaced by the "x".
    const key = { key: 'x', charCode: 120, bubbles: true, cancelable: true }
    document.activeElement?.dispatchEvent(new KeyboardEvent('keypress', key))
  })
  await page.locator('[data-tab-id]').click()
  await expect(text(page)).toHaveText('Lesson')
})

test('a title is taken back by its words, not by its letters', async ({ app }) => {
  const { page } = app
  await begin(page, 'rich')
  const title = page.getByRole('textbox', { name: 'Заголовок страницы' })
  await title.click()
  await page.keyboard.press('End')
  // The title already has a text of its own, so later values are compared with what was read here,
  // not with a fixed one.
  const before = await title.inputValue()
  await page.keyboard.type(' mountains')
  await expect(title).toHaveValue(`${before} mountains`)
  // The blank is a step, and a busy machine may type slowly enough for one more.
  for (let press = 0; press < 3; press++) await page.keyboard.press('Control+KeyZ')
  await expect(title).toHaveValue(before)
  await page.keyboard.type(' mountains')
  // The blank and the nine letters of "mountains" make ten presses.
  for (let press = 0; press < 10; press++) await page.keyboard.press('Backspace')
  const isWhole = async () => (await title.inputValue()) === `${before} mountains`
  // Stops as soon as the title is whole, because one undo more would begin to take away the typing
  // itself.
  for (let press = 0; press < 3 && !(await isWhole()); press++) {
    await page.keyboard.press('Control+KeyZ')
  }
  expect(await isWhole()).toBe(true)

  // In a field of one line, too.
  await page.keyboard.press('Control+KeyK')
  await page.keyboard.type('sea and sky')
  await page.keyboard.press('Control+KeyZ')
  // The pattern leaves open how much of the last word goes, but "sea and" has to survive a single
  // undo.
  await expect(page.locator('input:focus')).toHaveValue(/^sea and/)
})

test('what is undone elsewhere takes no word from a page', async ({ app }) => {
  const { page } = app
  const { keyboard } = page
  await begin(page, 'rich')
  // Presses undo in the settings' search field and again on the board, then returns to the
  // documents. In both places the page lies behind, and its own history must not answer.
  const undoElsewhere = async () => {
    const undo = async () => {
      for (let press = 0; press < 3; press++) await keyboard.press('Control+KeyZ')
    }
    await keyboard.press('Control+Comma')
    await expect(page.getByLabel('Поиск настроек')).toBeFocused()
    await undo()
    await keyboard.press('Escape')
    await button(page, 'Доска').click()
    await undo()
    await button(page, 'Документы').click()
  }
  await undoElsewhere()
  await expect(text(page)).toHaveText('rich')

  // The same is asked of a code page, whose editor is CodeMirror with a history apart from that of
  // the text editor.
  await keyboard.press('Control+Alt+KeyN')
  const code = page.locator('.cm-content')
  await expect(code).toBeFocused()
  await keyboard.type('plain')
  await undoElsewhere()
  await expect(code).toHaveText('plain')
})

test('a page that comes when the user has gone on to the board stays behind it, with what was typed', async ({
  app,
}) => {
  const { page } = app
  await begin(page, 'first')
  await button(page, 'Развернуть проект').click()
  await answerLate(page)
  const rows = page.getByRole('treeitem', { name: 'Новая страница' })
  // One way asks for a new page and types at once, the other opens an existing one. Both leave for
  // the board while the answer is still on its way.
  const ways: [ask: () => Promise<unknown>, text: string][] = [
    [() => page.keyboard.press('Control+KeyN').then(() => page.keyboard.type('second')), 'second'],
    [() => rows.first().click(), 'first'],
  ]
  for (const [ask, written] of ways) {
    await ask()
    await button(page, 'Доска').click()
    // In the first round this waits until the new page exists. In the second there are two rows
    // already, so it passes at once.
    await expect(rows).toHaveCount(2)
    // Answered after what the page asked for.
    await page.evaluate(() => window.api.invoke('items:list'))
    await expect(button(page, 'Доска')).toHaveAttribute('aria-pressed', 'true')
    await button(page, 'Документы').click()
    // "second" was typed before its page came. It must be in that page and not in "first", which
    // was in front at the time.
    await expect(text(page)).toHaveText(written)
  }
})

test('whoever chooses what the search is still looking for writes on in it', async ({ app }) => {
  const { page } = app
  const { keyboard } = page
  await beginTwo(page)
  await answerLate(page)
  // Enter follows the query directly, while the answers are late, so it chooses something not yet
  // listed.
  const search = async (query: string) => {
    await keyboard.press('Control+KeyK')
    await keyboard.type(query)
    await keyboard.press('Enter')
  }
  await search('first')
  await keyboard.type(' again')
  // Two checks, not one whole text, because where the caret stands in the found page is left open.
  await expect(text(page)).toContainText('again')
  await expect(text(page)).toContainText('first')

  // Nothing is found: it goes on being looked for.
  await search('third')
  // No page holds "third", so Enter has nothing to open. The search stays, and the blank and the
  // word go on in its field.
  await keyboard.type(' one')
  await expect(page.getByLabel('Искать заметки, код, логи, задачи')).toHaveValue('third one')
})

test('what was typed for a page outlives an Escape before it comes', async ({ app }) => {
  const { page } = app
  const { keyboard } = page
  await begin(page, 'first')
  await answerLate(page)
  const tabs = page.locator('[data-tab-id]')
  const askAndGiveUp = async (word: string) => {
    const before = await tabs.count()
    await keyboard.press('Control+KeyN')
    await keyboard.type(word)
    await keyboard.press('Escape')
    // One tab more shows that the page came in spite of the Escape. Only then does it make sense
    // to look where the word went.
    await expect(tabs).toHaveCount(before + 1)
  }
  // The button that was pressed has no use for letters.
  await button(page, 'Документы').click()
  await askAndGiveUp(' and more')
  // A page was in front, so it keeps the words once the user has given up waiting. The new page
  // does not take them.
  await expect(text(page)).toHaveText('first and more')

  await button(page, 'Доска').click()
  await askAndGiveUp('second')
  // On the board no page is in front that could take the word. The board stays, and the late page
  // holds "second" when its tab is pressed.
  await expect(button(page, 'Доска')).toHaveAttribute('aria-pressed', 'true')
  await tabs.last().click()
  await expect(text(page)).toHaveText('second')
})

test('the key to the next tab goes on from the page that was asked for before it', async ({
  app,
}) => {
  const { page } = app
  const { keyboard } = page
  await beginTwo(page)
  await keyboard.press('Control+Digit1')
  await expect(text(page)).toHaveText('first')
  await answerLate(page)
  await keyboard.press('Control+KeyN')
  await keyboard.type('third')
  // "third" has been asked for but has not come. Counted from it, the next tab after the last is
  // "first" again; counted from "first", which is still shown, it would be "second".
  await keyboard.press('Control+Tab')
  await keyboard.type(' page')
  await expect(text(page)).toHaveText('first page')
  await keyboard.press('Control+Shift+Tab')
  // Going back leads to the third page, with the word typed before it came.
  await expect(text(page)).toHaveText('third')
})

test('whoever goes back past a deleted page writes on where he has left the next one', async ({
  app,
}) => {
  const { page } = app
  const { keyboard } = page
  await beginTwo(page)
  await keyboard.press('Control+KeyN')
  await keyboard.type('third')
  await expect(text(page)).toHaveText('third')
  // The rows share one name, so the page is picked by its place: index 1 is the second one.
  const second = page.getByRole('treeitem', { name: 'Новая страница' }).nth(1)
  await second.click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Удалить' }).click()
  await button(page, 'Удалить').click()
  await expect(page.locator('[data-tab-id]')).toHaveCount(2)

  await answerLate(page)
  // The step back from "third" would lead to the deleted page. It has to go past that to "first",
  // and " word" has to be put at the end there, though the page comes late.
  await keyboard.press('Alt+ArrowLeft')
  await keyboard.type(' word')
  await expect(text(page)).toHaveText('first word')
})

test('a page closes before it is stored, and comes back with all that was typed', async ({
  app,
}) => {
  const { page } = app
  const { keyboard } = page
  await beginTwo(page)
  await takeConnection(page)
  // From here on what is typed cannot be stored, so closing and reopening must work from what the
  // window itself still holds.
  await makeTrouble(page, 'stall', 60_000)
  await keyboard.type(' page')
  await keyboard.press('Control+KeyW')
  await keyboard.type(' again')
  await expect(text(page)).toHaveText('first again')
  await keyboard.press('Control+Shift+KeyT')
  await keyboard.type('!')
  // Looked for in two parts, since the place of the caret in a reopened page is not fixed here.
  // What matters is that neither " page" nor "!" is lost.
  await expect(text(page)).toContainText('second page')
  await expect(text(page)).toContainText('!')

  // What nobody stores is not gone for good.
  await keyboard.press('Control+KeyW')
  await expect(text(page)).toHaveText('first again')
  await expect(page.getByText(/^Не удалось сохранить изменения/)).toBeVisible()
  // This button belongs to the notice about the changes that could not be stored. It brings the
  // page back instead of giving them up.
  await button(page, 'Отмена').click()
  await expect(text(page)).toContainText('second page')
})

test('a page that is closed as soon as it came can be opened again', async ({ app }) => {
  const { page } = app
  // Set before the first page is begun, unlike in the neighbouring tests, so that the page is
  // closed while its own answers are still on their way.
  await answerLate(page)
  await begin(page, 'first')
  await page.keyboard.press('Control+KeyW')
  await expect(text(page)).toHaveCount(0)
  // Answered after what the page still asks for.
  for (let turn = 0; turn < 2; turn++) await page.evaluate(() => window.api.invoke('items:list'))
  await page.keyboard.press('Control+Shift+KeyT')
  await expect(text(page)).toHaveText('first')
})

test('whoever has given a name in the tree goes on writing before it is stored', async ({
  app,
}) => {
  const { page } = app
  const { keyboard } = page
  await begin(page, 'start')
  await button(page, 'Развернуть проект').click()
  await answerLate(page)
  const rename = async (row: string, name: string) => {
    await page.getByRole('treeitem', { name: row }).click({ button: 'right' })
    await page.getByRole('menuitem', { name: 'Переименовать' }).click()
    await keyboard.type(name)
    // Somebody with slow hands: it is still down when the page has the keyboard again.
    for (let times = 0; times < 3; times++) await keyboard.down('Enter')
    // Holding Enter sends one press and two repeats. The first ends the naming; the repeats reach
    // the page and must not break its text into paragraphs.
    await keyboard.up('Enter')
  }
  await rename('Новая страница', 'Trip')
  await keyboard.type(' page')
  await rename('Новый проект', 'Work')
  await keyboard.type('project')
  // "project" was typed without a blank, so it joins "page" directly. Both words were typed while
  // the names were still being stored.
  await expect(text(page)).toHaveText('start pageproject')
  await expect(page.getByRole('treeitem', { name: 'Trip' })).toBeVisible()
  await expect(page.getByRole('tree').getByRole('textbox')).toHaveCount(0)
  // Another name while the first one is on its way.
  await rename('Work', 'Play')
  // No row is pressed again: F2 starts the next naming while "Play" is still on its way. "Garden",
  // given later, has to be the name that stays.
  await keyboard.press('F2')
  await keyboard.type('Garden')
  await keyboard.press('Enter')
  await expect(page.getByRole('treeitem', { name: 'Garden' })).toBeVisible()
  await expect(text(page)).toHaveText('start pageproject')
  await expect(text(page).locator('p')).toHaveCount(1)
})

test('what is typed after a dialog was confirmed is for the page, while it still saves', async ({
  app,
}) => {
  // Each answer takes its time.
  test.slow()
  const { page } = app
  const { keyboard } = page
  const field = page.getByRole('dialog').getByRole('textbox').first()
  await begin(page, 'start')
  // Blank, pasted "ver" and typed "sion" make " version" together. A paste has to wait its turn
  // among the letters, or the parts would come in another order.
  await page.evaluate(() => navigator.clipboard.writeText('ver'))
  await answerLate(page)
  const saveVersion = async () => {
    await button(page, 'Версии').click()
    await button(page, 'Сохранить версию…').click()
    await expect(field).toBeFocused()
    await keyboard.press('Enter')
  }
  await saveVersion()
  await keyboard.press('Space')
  await keyboard.press('Control+KeyV')
  await keyboard.type('sion')
  await expect(text(page)).toHaveText('start version')

  await button(page, 'Добавить проект').click()
  await expect(field).toBeFocused()
  await keyboard.type('Sea')
  await keyboard.press('Enter')
  await keyboard.type('first page')
  // The project is confirmed and typed on at once. The words belong to its first page and not to
  // "start version", which was in front until then.
  await expect(text(page)).toHaveText('first page')
  await expect(page.getByRole('treeitem', { name: 'Sea', exact: true })).toBeVisible()

  await keyboard.press('Control+KeyK')
  await keyboard.type('>удалить страницу')
  await expect(page.getByRole('option', { name: 'Удалить страницу' })).toBeVisible()
  await keyboard.press('Enter')
  await button(page, 'Удалить').click()
  // The deleted page is the one in front, so these letters are for the page that takes its place.
  await keyboard.type(' again')
  await expect(text(page)).toHaveText('start version again')

  await page.getByRole('treeitem', { name: 'Sea', exact: true }).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Свойства…' }).click()
  await expect(field).toBeFocused()
  await keyboard.press('Enter')
  await keyboard.type(', and')
  await expect(text(page)).toHaveText('start version again, and')
  await page.getByRole('treeitem', { name: 'Sea', exact: true }).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Удалить…' }).click()
  // This deletes a project whose page is not being written on. The text in front must stay and
  // take the next word.
  await button(page, 'Удалить').click()
  await keyboard.type(' again')
  await expect(text(page)).toHaveText('start version again, and again')

  // The end of the program waits for it too.
  await saveVersion()
  await keyboard.type('!')
  // The restart follows the last letter at once, with both the version and the letter still to be
  // stored. `app.page` is read anew afterwards, because the restarted program has another page.
  await app.restart()
  await expect(text(app.page)).toHaveText('start version again, and again!')
})

test('a question that comes while one types takes no letter, and no blank answers it', async ({
  app: { page },
}) => {
  const { keyboard } = page
  await begin(page, 'start')
  // 2,500,000 characters, enough for the page to ask before it takes them in.
  await page.evaluate(() => navigator.clipboard.writeText('long '.repeat(500_000)))
  await keyboard.press('Control+KeyV')
  // The blanks in here would press a button of the question if it took the keyboard when it
  // appears.
  await keyboard.type(' and on')
  await expect(button(page, 'Вставить как есть')).toBeVisible()
  await keyboard.press('Escape')
  // Escape turns the paste down, and the word goes on where it stopped: " and on" and "ward" give
  // " and onward", with nothing of the long text between.
  await keyboard.type('ward')
  await expect(text(page)).toHaveText('start and onward')
})

test('a page that comes while a dialog saves has what was typed for it', async ({ app }) => {
  test.slow()
  const { page } = app
  const { keyboard } = page
  await begin(page, 'start')
  await button(page, 'Развернуть проект').click()
  await answerLate(page)
  await keyboard.press('Control+KeyN')
  // Meant for a page that has not come yet. The dialog opened next must neither swallow the words
  // nor let them slip into the page of the new project.
  await keyboard.type('new page')
  await button(page, 'Добавить проект').click()
  await expect(page.getByRole('dialog').getByRole('textbox').first()).toBeFocused()
  await keyboard.type('Sea')
  await keyboard.press('Enter')
  await keyboard.type('sea page')
  await expect(text(page)).toHaveText('sea page')
  // The page in question is not in front, so its text is read from storage. The list gives the
  // ids, and each item is then fetched for its body.
  const texts = () =>
    page.evaluate(async () => {
      const { invoke } = window.api
      const items = await invoke('items:list')
      const pages = await Promise.all(items.map(({ id }) => invoke('items:get', { id })))
      return pages.map(each => each?.body)
    })
  // Polled, because the text is stored some time after it was typed. The exact body shows that
  // nothing meant for the other page is mixed in.
  await expect.poll(texts).toContain('<p>new page</p>')
})

test('whoever leaves a dialog that does not come to an end goes on writing', async ({ app }) => {
  const { page } = app
  const { keyboard } = page
  await begin(page, 'start')
  // Else leaving the question still stops the deletion.
  await expect(page.getByText(/^Сохранено/)).toBeVisible()
  await takeConnection(page)
  await page.locator('[data-tab-active]').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Удалить' }).click()
  await expect(button(page, 'Удалить')).toBeVisible()
  // The stall starts only once the question is on screen, so it is the deletion itself that gets
  // no answer.
  await makeTrouble(page, 'stall', 60_000)
  await button(page, 'Удалить').click()
  await keyboard.type(' one')
  // " one" was typed while the dialog was still waiting, " two" after it was left. The page has to
  // get both, in this order.
  await keyboard.press('Escape')
  await keyboard.type(' two')
  await expect(text(page)).toHaveText('start one two')

  // Now the page is deleted, and those words are still there.
  await makeTrouble(page, 'stall', 0)
  await button(page, 'Отменить').click()
  await expect(page.getByText(/^Сохранено/)).toBeVisible()
  // The words were on screen before; the restart shows that they were stored as well.
  await app.restart()
  await expect(text(app.page)).toHaveText('start one two')
})

/**
 * An empty word leaves the page blank. The word is typed but not awaited, so callers that need it
 * shown or stored have to wait for that themselves.
 */
async function begin(page: Page, word: string): Promise<void> {
  await leaveWelcome(page)
  await expect(text(page)).toBeFocused()
  await page.keyboard.type(word)
}

// Leaves a page "first" behind one that is called "second", which is in front.
async function beginTwo(page: Page): Promise<void> {
  await begin(page, 'first')
  // The second page is typed on without waiting for it, as a user would. The check at the end
  // makes sure that both pages are settled before the test goes on.
  await page.keyboard.press('Control+KeyN')
  await page.keyboard.type('second')
  await expect(text(page)).toHaveText('second')
}

/**
 * Takes hold of the connection first and then delays its answers. Call it after the steps that
 * should still run at full speed.
 */
async function answerLate(page: Page): Promise<void> {
  await takeConnection(page)
  await makeTrouble(page, 'answer late', 60_000)
}

/**
 * Gives a point for the bare mouse: a box at x 100 with a width of 40 gives 120. An element that
 * is not visible has no box and yields 0, 0, so callers should have it on screen.
 */
async function middleOf(locator: Locator): Promise<{ x: number; y: number }> {
  const { x, y, width, height } = (await locator.boundingBox()) ?? {
    x: 0,
    y: 0,
    width: 0,
    height: 0,
  }
  return { x: x + width / 2, y: y + height / 2 }
}

// What is pressed meanwhile comes all at once.
async function keepBusy(page: Page): Promise<void> {
  await page.evaluate(() => {
    // The timer lets the call return before the loop begins. Run directly, the loop would hold up
    // the test as well, and the keys would be sent only when the page is free again.
    setTimeout(() => {
      const end = performance.now() + 500
      while (performance.now() < end);
    })
  })
}
