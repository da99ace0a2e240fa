/*
 * Drives the running app through Playwright as a user would and checks what the board does with
 * tasks. Each test passes the welcome, brings its data in by clicks and keys or through window.api
 * inside the page, and then acts with mouse and keyboard. Results are read in two ways: board
 * gives the titles on the screen, column by column, and stored gives the record behind a title.
 * Both are snapshots that wait for nothing, so most checks on them go through expect.poll until
 * the app has caught up. The helpers at the end find cards by a part of their text and drag with
 * raw mouse moves.
 */
import type { Locator, Page } from '@playwright/test'
import type { Item } from '../../shared/records'
import { expect, leaveWelcome, standsStill, test } from './app'

/**
 * Tells the compiler what callbacks given to page.evaluate find on window. They run in the page,
 * not in the test process, so what they need from a test has to be passed as an argument.
 */
declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

// A week of tasks on the board, as one makes, moves, chooses and finishes them.

test('cards are made, moved one by one and together, and stand where they were after a restart', async ({
  app,
}) => {
  await leaveWelcome(app.page)
  await app.page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  // Presses the button once and types all titles in a row. This relies on the field staying open,
  // empty and focused after each Enter; Escape closes it at the end.
  const add = async (button: Locator, ...titles: string[]) => {
    await button.click()
    for (const title of titles) {
      await app.page.keyboard.type(title)
      // The exact value shows that the Enter before has emptied the field. Otherwise the second
      // title would be found stuck to the first.
      await expect(app.page.locator(':focus')).toHaveValue(title)
      await app.page.keyboard.press('Enter')
    }
    for (const title of titles) await expect(card(app.page, title)).toBeVisible()
    await app.page.keyboard.press('Escape')
  }
  const first = app.page.getByRole('button', { name: 'Новая задача' })
  await add(first, 'Позвонить', 'Купить чай', 'Написать письмо')
  const inWork = app.page.getByRole('region', { name: 'В работе' })
  await add(inWork.getByRole('button', { name: '+ Задача' }), 'Смета')
  // A column without cards gives an empty list, so the number and order of the columns are checked
  // along with the titles.
  await expect
    .poll(() => board(app.page))
    .toEqual([['Позвонить', 'Купить чай', 'Написать письмо'], ['Смета'], []])

  // drag lets go near the upper edge of its target, so the card goes in before that one. The first
  // column becomes "Написать письмо", "Позвонить", "Купить чай"; the next drag takes the last of
  // these to a place above "Смета".
  await drag(card(app.page, 'Написать письмо'), card(app.page, 'Позвонить'))
  await drag(card(app.page, 'Купить чай'), card(app.page, 'Смета'))
  const moved = [['Написать письмо', 'Позвонить'], ['Купить чай', 'Смета'], []]
  await expect.poll(() => board(app.page)).toEqual(moved)

  // Two at once, and both are finished with one press.
  await card(app.page, 'Позвонить').click({ modifiers: ['Control'] })
  // One card is chosen from each column, so the counts go from 2, 2, 0 to 1, 1, 2 when both are
  // finished.
  await card(app.page, 'Смета').click({ modifiers: ['Control'] })
  await app.page.getByRole('toolbar', { name: 'Действия с выбранными' }).getByText('Готово').click()
  // Just the counts are waited for, because the order of the two finished cards isn't laid down
  // here. The order that came about is kept below and has to be the same after the cancelled
  // dialog and after the restart.
  await expect
    .poll(async () => (await board(app.page)).map(column => column.length))
    .toEqual([1, 1, 2])
  const finished = await board(app.page)

  // Behind the last column, another one would stand for what is done.
  const done = app.page.getByRole('region', { name: 'Сделано' })
  // The whole column is taken by its header and dropped on the count of the last one. That raises
  // a question, and after cancelling it every card must be where it was.
  await drag(inWork.locator('header'), done.locator('.column-count'))
  await app.page.getByRole('dialog').getByRole('button', { name: 'Отмена' }).click()
  await expect.poll(() => board(app.page)).toEqual(finished)

  // From here on app.page is read anew. The locators inWork and done were made from the page
  // before the restart and aren't used after it.
  await app.restart()
  await app.page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  await expect.poll(() => board(app.page)).toEqual(finished)
})

test('a card whose panel is open stays, though the board is narrowed to others by then', async ({
  app: { page },
}) => {
  await leaveWelcome(page)
  // The label is made together with the task, so that the filter has it to offer when it is
  // opened.
  await page.evaluate(async () => {
    const [project] = await window.api.invoke('projects:list')
    const labels = [{ name: 'Дом', color: '#22c55e' }]
    const task = { type: 'task', title: 'Смета', project_id: project?.id ?? '', labels } as const
    await window.api.invoke('items:create', task)
  })
  await page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  await page.getByRole('button', { name: 'Фильтр', exact: true }).click()
  await page.locator('[data-floating-popover]').getByText('Дом').click()
  await page.keyboard.press('Escape')
  await card(page, 'Смета').hover()
  // Counted from zero, so this is the third button of the card, the one whose popover holds the
  // labels.
  await card(page, 'Смета').locator('.card-actions').getByRole('button').nth(2).click()
  // Takes away the one label that lets the card through the filter. The card has to stay all the
  // same, since its popover is still in use for the next steps.
  await page.getByRole('button', { name: 'Убрать метку Дом' }).click()
  // Gives undefined when the task or its labels are missing, which doesn't equal an empty list. So
  // the check below passes just when an empty list is really stored.
  const labels = async () => {
    const items = await page.evaluate(() => window.api.invoke('items:list'))
    return items.find(({ title }) => title === 'Смета')?.labels?.map(({ name }) => name)
  }
  await expect.poll(labels).toEqual([])
  await page.locator('[data-floating-popover]').getByRole('textbox').click()
  // The new label doesn't fit the filter either, so the card is still held by its open popover
  // alone.
  await page.keyboard.type('Сад')
  await page.keyboard.press('Enter')
  await expect.poll(labels).toEqual(['Сад'])
  // With the popover closed nothing holds the card any longer, and the filter hides it.
  await page.keyboard.press('Escape')
  await expect(card(page, 'Смета')).toBeHidden()
})

test('a task that was begun is there after a restart, however long its project is called', async ({
  app,
}) => {
  await leaveWelcome(app.page)
  const name = 'Ремонт квартиры на Большой Пушкарской улице'
  // The name is handed over as an argument, because the callback can't see the variables of the
  // test.
  await app.page.evaluate(name => window.api.invoke('projects:create', { name }), name)
  // Goes to the board and begins a card in the first column. It chooses no project, so after the
  // restart the text must turn up without the project being picked again.
  const open = async () => {
    await app.page.getByRole('button', { name: 'Доска', exact: true }).first().click()
    await app.page.getByRole('region', { name: 'Бэклог' }).getByText('+ Задача').click()
  }
  await app.page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  // Matched by its beginning, as more may follow in the name of the button.
  await app.page.getByRole('button', { name: /^Все проекты/ }).click()
  await app.page.getByText(name).click()
  await open()
  await app.page.keyboard.type('Позвонить')
  // No Enter was pressed and nothing is waited for, so the unfinished text has to outlive a
  // restart that comes right after its last letter.
  await app.restart()
  await open()
  // The selector asks for the focus as well: the text must be back in a field that is ready for
  // typing.
  await expect(app.page.locator('textarea:focus')).toHaveValue('Позвонить')
})

test('a card gets a date and another column by its menu, and a filter says what it hides', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  await page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  await page.getByRole('region', { name: 'Бэклог' }).getByText('+ Задача').click()
  // A line break, two spaces and a break at the end have to become one title with single spaces,
  // "Отчёт за год", and one card.
  await page.evaluate(() => navigator.clipboard.writeText('Отчёт\n  за год\n'))
  await page.keyboard.press('Control+V')
  await page.keyboard.press('Enter')
  // toHaveText evens out white space by itself. That the title is stored in exactly this form is
  // shown by stored below, which compares it strictly.
  await expect(card(page, 'Отчёт').locator('.card-title')).toHaveText('Отчёт за год')
  await page.keyboard.press('Escape')

  // A missing date and a null one both count as none.
  const due = () => stored(page, 'Отчёт за год').then(item => item.due_date ?? null)
  await card(page, 'Отчёт').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Завтра' }).click()
  await expect(page.getByText(/^Срок: /)).toBeVisible()
  // Read once, without polling: when the message is on the screen, the date has to be stored
  // already.
  expect(await due()).not.toBeNull()
  await page.getByRole('button', { name: 'Отменить' }).click()
  await expect.poll(due).toBeNull()

  // Without the mouse.
  await page.getByRole('button', { name: 'Отчёт за год' }).focus()
  await page.keyboard.press('Shift+F10')
  await page.getByRole('menuitem', { name: 'В колонку «В работе»' }).press('Enter')
  await expect.poll(() => board(page)).toEqual([[], ['Отчёт за год'], []])
  // A locator is looked up anew at each use, so this one asks throughout the test which card has
  // the focus at that moment. Here it must have followed the card into its new column.
  const focused = page.locator('.card-open:focus')
  await expect(focused).toHaveAccessibleName('Отчёт за год')
  // Any sooner it would be the second press of two for the menu.
  await page.waitForTimeout(500)
  await page.keyboard.press('Enter')
  await expect(page.getByRole('textbox', { name: 'Текст заметки' })).toBeFocused()
  // Back leads to the board with the focus on the card that was opened, and forward leads into its
  // text again. Each check waits for the focus before the next key is pressed.
  await page.keyboard.press('Alt+ArrowLeft')
  await expect(focused).toHaveAccessibleName('Отчёт за год')
  await page.keyboard.press('Alt+ArrowRight')
  await expect(page.getByRole('textbox', { name: 'Текст заметки' })).toBeFocused()
  // While one way is under way, a press for another is dropped.
  await expect(page.getByRole('button', { name: 'Вперёд', exact: true })).toBeDisabled()
  await page.keyboard.press('Alt+ArrowLeft')
  await expect(focused).toHaveAccessibleName('Отчёт за год')
  await page.keyboard.press('Shift+F10')
  await page.getByRole('menuitem', { name: 'Дублировать' }).press('Enter')
  await expect.poll(() => board(page)).toEqual([[], ['Отчёт за год', 'Отчёт за год (копия)'], []])
  // Names given as text match by a part of them. The longer name finds just the copy, while the
  // shorter one would now find both cards.
  await page.getByRole('button', { name: 'Отчёт за год (копия)' }).focus()
  await page.keyboard.press('Shift+F10')
  await page.getByRole('menuitem', { name: 'Удалить…' }).press('Enter')
  // Deleting asks first. Tab goes from the control that has the focus to the next one, and Enter
  // presses that. Afterwards the focus must be on the card that is left, not lost with the deleted
  // one.
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await expect(focused).toHaveAccessibleName('Отчёт за год')

  await page.getByRole('button', { name: 'Фильтр' }).click()
  // The date of the only card was taken back above, so nothing is overdue and the filter hides
  // everything.
  await page.getByLabel('Просрочено').check()
  await page.keyboard.press('Escape')
  await expect(page.getByText('Фильтр скрыл все задачи')).toBeVisible()
  await page.getByRole('button', { name: 'Сбросить фильтры' }).click()
  await expect(card(page, 'Отчёт')).toBeVisible()

  // A new column is named at once, and what is pressed next has the next keys.
  await page.getByRole('button', { name: 'Колонки', exact: true }).click()
  await page.getByRole('button', { name: 'Оформление колонки' }).first().click()
  await page.getByRole('button', { name: 'Добавить колонку' }).click()
  await expect(page.getByRole('textbox', { name: 'Название колонки' })).toBeFocused()
  await page.keyboard.type('Проверка')
  // The press comes straight after the last letter of the name. The column that appears meanwhile
  // must not take the focus from the limit, or the digit typed below would go elsewhere.
  await page.getByLabel('WIP-лимит').click()
  // Waiting for the fourth column puts the digit after the change of the board, which is the
  // moment when the focus could be lost.
  await expect(page.locator('.kanban-column')).toHaveCount(4)
  await page.keyboard.type('5')
  await expect(page.getByLabel('WIP-лимит')).toHaveValue('5')
  await expect(page.getByRole('region', { name: 'Проверка' })).toBeAttached()
})

test('on the way up through the list by the keys no row hides below its head', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  // The demo data has to fill the list with more than thirty rows, since the walk begins at the
  // thirty-first.
  await page.evaluate(() => window.api.invoke('demo:seed'))
  await page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  await page.getByRole('button', { name: 'Все проекты', exact: false }).first().click()
  await page.getByText('Список', { exact: true }).click()
  const rows = page.getByRole('grid').getByRole('row')
  await rows.nth(30).focus()
  // The names are gathered instead of stopping at the first, so that a failure lists every row
  // that was covered.
  const hidden: (string | null)[] = []
  // Not each press lands on a row, as there can be other controls between them; such steps give
  // null and are passed over.
  for (let step = 0; step < 60; step++) {
    await page.keyboard.press('Shift+Tab')
    const name = await page.evaluate(() => {
      const row = document.activeElement
      if (!row?.matches('[role=row]')) return null
      const { left, top } = row.getBoundingClientRect()
      // Looks at a point one pixel below the upper edge of the focused row. If the topmost element
      // there isn't part of the row, something lies over it, such as the head of the list. Outside
      // the window elementFromPoint gives null, which counts as hidden too.
      return row.contains(document.elementFromPoint(left + 30, top + 1)) ? null : row.ariaLabel
    })
    if (name) hidden.push(name)
  }
  expect(hidden).toEqual([])
})

test('a time that is cut off in the list is told by the pointer', async ({ app: { page } }) => {
  await leaveWelcome(page)
  await page.evaluate(async () => {
    const [project] = await window.api.invoke('projects:list')
    await window.api.invoke('items:create', {
      ...{ type: 'task', title: 'Поезд', project_id: project?.id ?? '', all_day: false },
      scheduled_at: '2031-05-28T18:00:00.000Z',
      scheduled_end_at: '2031-05-30T09:30:00.000Z',
    })
  })
  await page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  await page.getByText('Список', { exact: true }).click()
  await page.getByRole('row', { name: 'Поезд' }).getByText('28 мая').hover()
  await expect(page.getByRole('tooltip')).toContainText(/28 мая, .* 30 мая, \d\d:30$/)
})

test('what a card asks and shows stays above it, and opens nothing', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  // Too long for the card, which is the condition for the tooltip with the full title that is
  // expected below.
  const title = 'Отчёт о поездке, который в две строки карточки никак не помещается целиком'
  await page.evaluate(async title => {
    const [project] = await window.api.invoke('projects:list')
    const task = { type: 'task', title, project_id: project?.id ?? '', status: 'todo' } as const
    const { id } = await window.api.invoke('items:create', task)
    // The date and the weekly repeat make the task a series, and clearing the date of it has to
    // ask first.
    await window.api.invoke('items:update', { id, due_date: '2030-01-07', recurrence: 'weekly' })
  }, title)
  await page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  await card(page, 'Отчёт').hover()
  await expect(page.getByRole('tooltip', { name: title })).toBeVisible()

  // The second is the date.
  await card(page, 'Отчёт').locator('.card-actions button').nth(1).click()
  // The second press comes when the first has already taken effect, and it must not reach anything
  // else.
  await page.getByRole('button', { name: 'Завтра' }).dblclick()
  await page.getByRole('button', { name: 'Очистить', exact: true }).click()
  // The button in the dialog has the same name as the one that raised it, so it is looked for
  // inside the dialog.
  await page.getByRole('dialog').getByRole('button', { name: 'Очистить', exact: true }).click()
  await expect.poll(async () => (await stored(page, title)).due_date ?? null).toBeNull()
  // The date panel is still open and the board still behind it, so neither the presses nor the
  // dialog have opened the card.
  await expect(page.getByRole('button', { name: 'Завтра' })).toBeVisible()
  await expect(page.getByRole('region', { name: 'Бэклог' })).toBeVisible()

  const { id } = await stored(page, title)
  await page.evaluate(async id => {
    // The checklist is changed from outside while the panel is open. The words serve as ids too,
    // as they differ from each other.
    const checklist = ['билет', 'чек'].map(text => ({ id: text, text, done: false }))
    await window.api.invoke('items:update', { id, checklist })
  }, id)
  await page.keyboard.press('Escape')
  const box = await page.getByRole('checkbox', { name: 'билет' }).boundingBox()
  // A little beside it, and twice. It stays there for the next press until the pointer has gone.
  await page.mouse.dblclick((box?.x ?? 0) - 3, (box?.y ?? 0) + 6)
  // Two counted presses would tick it and take the tick off again, so a ticked box means that the
  // second one did nothing.
  await expect(page.getByRole('checkbox', { name: 'билет' })).toBeChecked()
  await page.mouse.move(0, 0)
  await expect(page.getByRole('checkbox', { name: 'билет' })).toHaveCount(0)
  // By keyboard the ticked entry doesn't wait for a pointer to leave. When it goes, the focus has
  // to move to the card.
  await page.getByRole('checkbox', { name: 'чек' }).press('Space')
  await expect(card(page, 'Отчёт').locator('.card-open')).toBeFocused()

  await page.getByRole('button', { name: 'Действия колонки' }).first().press('Enter')
  // press focuses the field first, so the digit lands there, and Enter then closes the field.
  await page.getByRole('spinbutton').press('3')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('spinbutton')).toHaveCount(0)
})

test('whoever adds an entry to the checklist of a card ticks others meanwhile', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  await page.evaluate(async () => {
    const [project] = await window.api.invoke('projects:list')
    const checklist = [{ id: 'tea', text: 'чай', done: false }]
    const task = { type: 'task', title: 'Отчёт', project_id: project?.id ?? '' } as const
    await window.api.invoke('items:create', { ...task, status: 'todo', checklist })
  })
  await page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  await card(page, 'Отчёт').hover()
  await card(page, 'Отчёт').locator('.card-actions button').last().click()
  // Half a word is left in the field while another entry is ticked. The rest is typed without a
  // click into the field, so the focus has to be there still or again.
  await page.keyboard.type('mi')
  const list = page.locator('[data-floating-popover]')
  await list.getByRole('checkbox', { name: 'чай' }).click()
  await page.keyboard.type('lk ')
  await page.keyboard.press('Enter')
  // Had the first half been lost, the entry would be "lk" and not be found under this name.
  await expect(list.getByRole('checkbox', { name: 'milk' })).toBeVisible()
  // The added entry must not bring back the list as it was before the tick.
  await expect(list.getByRole('checkbox', { name: 'чай' })).toBeChecked()
})

test('whoever types a new card moves others meanwhile', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  await page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  await page.getByRole('button', { name: 'Новая задача' }).click()
  // The line break is typed as Enter: it adds "tea" and leaves "mi" in the field for the next
  // card.
  await page.keyboard.type('tea\nmi')
  // An empty column has no card to aim at, so its notice serves as the target.
  await drag(
    card(page, 'tea'),
    page.getByRole('region', { name: 'В работе' }).getByText('Нет задач'),
  )
  // Goes on with the word that was begun before the drag: "mi" and "lk now" make one title. Tab
  // then leads to the next control, and Enter there adds the card.
  await page.keyboard.type('lk now')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await expect.poll(() => board(page)).toEqual([['milk now'], ['tea'], []])
  await page.keyboard.type('bread')
  await card(page, 'milk now').click()
  // Typed at once after the click, while the note may still be opening. Its text must get all of
  // these letters, and nothing of "bread", which stays behind in the field of the board. The space
  // in front doesn't matter to toHaveText.
  await page.keyboard.type(' cold')
  await expect(page.getByRole('textbox', { name: 'Текст заметки' })).toHaveText('cold')
})

test('below a long column, too, a new card is begun and added by two presses each', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  await page.evaluate(async () => {
    const [project] = await window.api.invoke('projects:list')
    const task = { type: 'task', title: 'Отчёт', project_id: project?.id ?? '' } as const
    // Thirty cards make the column long. They are made one after the other, each call awaited
    // before the next.
    for (let made = 0; made < 30; made++) await window.api.invoke('items:create', task)
  })
  await page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  await page.getByText('+ Задача').first().dblclick()
  await page.keyboard.type('tea')
  // The first press adds the card and leaves an empty field. The second must neither add another
  // nor take the focus from the field, as typing goes on directly.
  await page.getByRole('button', { name: 'Добавить карточку' }).dblclick()
  await page.keyboard.type('milk')
  await page.keyboard.press('Enter')
  // Leaves out the thirty cards made before. What follows has to be exactly these two in this
  // order, so a doubled or an empty card would be noticed.
  await expect.poll(async () => (await board(page))[0]?.slice(30)).toEqual(['tea', 'milk'])
})

test('who finishes a card by two presses opens no other', async ({ app: { page } }) => {
  await leaveWelcome(page)
  await page.evaluate(async () => {
    const [project] = await window.api.invoke('projects:list')
    const place = { type: 'task', project_id: project?.id ?? '' } as const
    await window.api.invoke('items:create', { ...place, title: 'tea' })
    // By its date it is higher: where the button was, it opens.
    await window.api.invoke('items:create', { ...place, title: 'milk', due_date: '2050-03-07' })
  })
  await page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  const finish = card(page, 'tea').locator('.card-actions').getByRole('button').first()
  await card(page, 'tea').hover()
  await finish.hover()
  // Raw presses leave the pointer where it is. A click on a locator would look for the button
  // again and follow it, but here the card under the pointer has to change.
  await page.mouse.down()
  await page.mouse.up()
  // The second press has to wait until "tea" has gone to the last column and "milk" has taken its
  // place.
  await expect.poll(() => board(page)).toEqual([['milk'], [], ['tea']])
  // Whoever goes on there finds the same buttons, though he hasn't moved.
  await expect(card(page, 'milk').locator('.card-actions')).toBeAttached()
  // A click count of two makes the browser treat this as the second half of a double press, though
  // it lands on another card.
  await page.mouse.down({ clickCount: 2 })
  await page.mouse.up({ clickCount: 2 })
  // What it would open comes a moment later.
  await card(page, 'milk').click({ button: 'right' })
  await expect(page.getByRole('menuitem', { name: 'Архивировать' })).toBeVisible()
  // "milk" is neither finished nor opened: its menu could be called up on the board, and the
  // columns are unchanged.
  expect(await board(page)).toEqual([['milk'], [], ['tea']])
})

test('a card or event that was begun in one project waits there while another one is chosen', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  // Keeps the id of the project that was there first. In the end all tasks must belong to it,
  // although another project is chosen in between.
  const own = await page.evaluate(async () => {
    const [project] = await window.api.invoke('projects:list')
    await window.api.invoke('projects:create', { name: 'Склад' })
    return project?.id
  })
  const tasks = async () =>
    (await page.evaluate(() => window.api.invoke('items:list'))).filter(
      ({ type }) => type === 'task',
    )
  const choose = (project: string) => page.getByRole('treeitem', { name: project }).click()
  const field = page.locator('[data-composer]')
  // The same round is made on the board and in the calendar, which differ just in the button that
  // begins an entry.
  const views = [
    ['Доска', page.getByRole('region', { name: 'В работе' }).getByText('+ Задача')],
    ['Календарь', page.getByRole('button', { name: 'Задача', exact: true })],
  ] as const
  for (const [view, begin] of views) {
    await page.getByRole('button', { name: view, exact: true }).first().click()
    await choose('Новый проект')
    await begin.click()
    await page.keyboard.type('order tea')
    await choose('Склад')
    await expect(field).toHaveCount(0)
    // The field is gone, so this Enter must not store the text that was left behind. A task stored
    // by it would be a third one in the last check.
    await page.keyboard.press('Enter')
    await begin.click()
    // The text waits in its own project and isn't carried over to the other.
    await expect(field).toHaveValue('')
    await choose('Новый проект')
    await begin.click()
    await expect(field).toHaveValue('order tea')
    await expect(field).toBeFocused()
    // Without it the key could be the second press of two for the field that was opened before.
    await page.keyboard.type('!')
    await page.keyboard.press('Enter')
  }
  // One task from each round, and both in the project where they were begun.
  await expect.poll(async () => (await tasks()).map(task => task.project_id)).toEqual([own, own])
})

test('a popup stays where it was opened, whatever is chosen there', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  await page.evaluate(async () => {
    const [project] = await window.api.invoke('projects:list')
    const task = { type: 'task', title: 'Отчёт', project_id: project?.id ?? '' } as const
    await window.api.invoke('items:create', { ...task, status: 'todo' })
  })
  await page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  await card(page, 'Отчёт').hover()
  await card(page, 'Отчёт').locator('.card-actions button').nth(1).click()
  const days = page.locator('[data-day]')
  // Gives the height of an element on the screen once everything has come to rest. Measured during
  // a movement, two equal places could seem to differ.
  const place = async (element: Locator) => {
    await element.waitFor()
    await standsStill(page)
    return (await element.boundingBox())?.y
  }
  const before = await place(days.first())
  // The card grows by its date.
  await days.nth(15).click()
  await expect.poll(async () => (await stored(page, 'Отчёт')).due_date).not.toBeNull()
  // This choice appears with the date, so the popup has changed its contents and the card its size
  // before the place is compared.
  await expect(page.getByText('Повторять')).toBeVisible()
  expect(await place(days.first())).toBe(before)
  // Read before the press, because locators are looked up anew: if the days shown change, the last
  // one is another day. The second press of the two must not choose that one.
  const nextMonth = await days.last().getAttribute('data-day')
  await days.last().dblclick()
  await expect.poll(async () => (await stored(page, 'Отчёт')).due_date).toBe(nextMonth)
  await page.keyboard.press('Escape')

  await page.getByRole('button', { name: 'Фильтр' }).click()
  const choice = page.getByRole('checkbox', { name: 'Средний' })
  const choicePlace = await place(choice)
  await choice.check()
  expect(await place(choice)).toBe(choicePlace)
})

test('what is done with one date of a series is told of all, and can be taken back', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  await page.evaluate(async () => {
    const [project] = await window.api.invoke('projects:list')
    const task = { type: 'task', title: 'Зарядка', project_id: project?.id ?? '' } as const
    const { id } = await window.api.invoke('items:create', { ...task, status: 'todo' })
    await window.api.invoke('items:update', { id, due_date: '2030-01-07', recurrence: 'weekly' })
  })
  await page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  // Holds the three values that the steps below can change, so one comparison tells whether
  // everything is back.
  const state = async () => {
    const { status, due_date, recurrence } = await stored(page, 'Зарядка')
    return [status, due_date, recurrence]
  }
  const before = await state()
  // Checks the message first, then that something did change, and then takes it back. Without the
  // middle check a step that did nothing would pass. Each call ends in the state from before, so
  // the steps don't build on each other.
  const undo = async (told: RegExp) => {
    await expect(page.getByRole('status').getByText(told)).toBeVisible()
    expect(await state()).not.toEqual(before)
    await page.getByRole('button', { name: 'Отменить' }).click()
    await expect.poll(state).toEqual(before)
  }
  await drag(card(page, 'Зарядка'), page.getByRole('region', { name: 'Сделано' }).getByText('Нет'))
  await undo(/^Выполнена вся серия · Зарядка/)

  // Opens the date panel anew for each change, by the second button of the card, and closes it
  // again so that the message can be reached.
  const change = async (control: Locator) => {
    await card(page, 'Зарядка').hover()
    await card(page, 'Зарядка').locator('.card-actions button').nth(1).click()
    await control.click()
    await page.keyboard.press('Escape')
  }
  await change(page.getByRole('button', { name: 'Завтра' }))
  await undo(/^Срок: .* · вся серия$/)
  await change(page.getByRole('button', { name: 'Ежедн.' }))
  await undo(/^Ежедневно · вся серия$/)
  // The task repeats, so this press switches the repeating off.
  await change(page.getByRole('checkbox', { name: 'Повторять' }))
  await undo(/^Больше не повторяется · Зарядка$/)
})

/**
 * Matches a part of the text anywhere on the card, whatever the case. Where two cards share the
 * text, an action on this locator fails instead of taking one of them, so titles have to be told
 * apart.
 */
function card(page: Page, title: string): Locator {
  return page.locator('.kanban-card', { hasText: title })
}

// The titles of each column, from top to bottom.
function board(page: Page): Promise<(string | null)[][]> {
  // Reads the columns that are there at this moment, in the order of the document, and gives an
  // empty list if there are none yet.
  return page
    .locator('.kanban-column')
    .evaluateAll(columns =>
      columns.map(column =>
        [...column.querySelectorAll('.card-title')].map(title => title.textContent),
      ),
    )
}

/**
 * Both places are measured before the press, so a target that moves during the drag isn't
 * followed. Both have to be on the screen already, as nothing is scrolled here.
 */
async function drag(from: Locator, to: Locator): Promise<void> {
  const start = await from.boundingBox()
  const end = await to.boundingBox()
  if (!start || !end) throw new Error('A card is not shown')
  const { mouse } = from.page()
  await mouse.move(start.x + 40, start.y + 10)
  await mouse.down()
  // A short first move in several steps lets the page see that a drag has begun before the long
  // way starts.
  await mouse.move(start.x + 60, start.y + 14, { steps: 4 })
  // Ends four pixels below the upper edge of the target, which puts a card in front of the one it
  // is dropped on.
  await mouse.move(end.x + 40, end.y + 4, { steps: 12 })
  await mouse.up()
}

/**
 * Takes the first item with exactly this title, unlike card, which is content with a part. It
 * throws when there is none, so callers needn't handle a missing one.
 */
async function stored(page: Page, title: string): Promise<Item> {
  const items = await page.evaluate(() => window.api.invoke('items:list'))
  const item = (items as Item[]).find(each => each.title === title)
  if (!item) throw new Error(`${title} is not stored`)
  return item
}
