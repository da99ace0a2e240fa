/*
 * Walks a table of ways to change an item through the interface and checks that Ctrl+Z takes back
 * that one change and no typed words, once for rich pages and once for text pages. Each way runs
 * twice: first the key follows it at once and the stored items must equal an earlier snapshot,
 * then a word is typed after it and the key must take the word and leave the change. All ways of a
 * run share one program window, and what they change stays for the next, so the checks compare
 * snapshots instead of fixed lists. Two more tests put an older deletion behind a newer paste,
 * version or format change.
 */
import type { Page } from '@playwright/test'
import type { Item, Project } from '../../shared/records'
import { expect, leaveWelcome, test } from './app'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

// Ctrl+Z takes back the newest thing done, by whichever way, wherever the keyboard is. Writing is one, too.

interface Way {
  // With the thing's own page in front, and words in it. All else is done beside another page.
  isInFront?: boolean
  /**
   * Makes a task that is on the board, due today and has one checklist entry, so the board, the
   * calendar and the checklist can all find it. Otherwise a note is made.
   */
  isTask?: boolean
  go(page: Page, title: string): Promise<unknown>
}

/**
 * The exact name keeps "Удалить" and "Удалить…" apart. The first match is taken because a click on
 * a locator with several matches fails.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).first()
const row = (page: Page, name: string) => page.getByRole('treeitem', { name, exact: true })
/**
 * hasText is content with a part of the text, unlike the exact name of a tree row, so a title
 * mustn't be part of another one that is shown at the same time.
 */
const tab = (page: Page, name: string) => page.locator('[data-workspace-tab]', { hasText: name })
const card = (page: Page, name: string) => page.locator('.kanban-card', { hasText: name })
const text = (page: Page) => page.locator('.ProseMirror, .cm-content')
const event = (page: Page, title: string) => page.locator('.fc-event', { hasText: title })
const undo = (page: Page) =>
  page.locator('[data-toast-band]').getByRole('button', { name: /^Отменить/ })
const close = (page: Page) =>
  page.locator('[data-toast-band]').getByRole('button', { name: 'Закрыть' })

// That of a page is a panel.
const MENU = '[role=menu], [data-floating-popover]'

/**
 * Entries that begin with "Удалить", with or without the dots, ask in a dialog first. Nothing is
 * deleted until its button is pressed as well.
 */
async function choose(page: Page, name: string) {
  await page.locator(MENU).getByText(name, { exact: true }).click()
  if (!name.startsWith('Удалить')) return
  await page.getByRole('dialog').getByRole('button', { name: 'Удалить' }).click()
}

/**
 * The title is ignored: the menu is that of the page in front, so a way built with this needs
 * isInFront.
 */
const inPage = (name: string) => async (page: Page) => {
  await button(page, 'Действия').click()
  await choose(page, name)
}
/**
 * Builds the go of a way. `view` names the button that leads to where the item is shown; without
 * it the item must be in sight already.
 */
const inMenuOf =
  (what: (page: Page, title: string) => ReturnType<typeof row>, name: string, view?: string) =>
  async (page: Page, title: string) => {
    if (view) await button(page, view).click()
    await what(page, title).first().click({ button: 'right' })
    await choose(page, name)
  }

/**
 * A key is both the name of the step and the title of the item made for it, so the item is found
 * by that text wherever it is shown.
 */
const ways: Record<string, Way> = {
  'a page deleted in the tree': { go: inMenuOf(row, 'Удалить') },
  'a page taken to the board': { go: inMenuOf(row, 'Переместить на доску') },
  'the page in front deleted by its tab': { isInFront: true, go: inMenuOf(tab, 'Удалить') },
  'the page in front deleted': { isInFront: true, go: inPage('Удалить…') },
  'the task in front finished': {
    ...{ isInFront: true, isTask: true },
    go: inPage('Отметить выполненной'),
  },
  'the task in front archived': { isInFront: true, isTask: true, go: inPage('Архивировать') },
  'the task in front sent back': { isInFront: true, isTask: true, go: inPage('Вернуть в дерево') },
  'an entry taken off a checklist': {
    ...{ isInFront: true, isTask: true },
    async go(page) {
      const list = page.getByTestId('task-properties-rail')
      await list.getByText('сыр').hover()
      await list.getByRole('button', { name: /^Удалить пункт/ }).click()
    },
  },
  'a card deleted': { isTask: true, go: inMenuOf(card, 'Удалить…', 'Доска') },
  'two cards finished': {
    isTask: true,
    // "Вторая" is made once, before the loop. The menu is opened on one of the two chosen cards
    // and must act on both, as its plural entry says.
    async go(page, title) {
      await button(page, 'Доска').click()
      for (const name of [title, 'Вторая']) await card(page, name).click({ modifiers: ['Control'] })
      await inMenuOf(card, 'Отметить выполненными')(page, title)
    },
  },
  'an event without its date': { isTask: true, go: inMenuOf(event, 'Снять дату', 'Календарь') },
}

for (const [kind, body_format] of [
  ['a page', 'html'],
  ['a text page', 'text'],
] as const) {
  test(`the key takes back what was done last, and no word of ${kind}`, async ({ app }) => {
    const { page } = app
    const { keyboard } = page
    await leaveWelcome(page)
    // The Swedish locale writes the date as year-month-day in local time. The UTC day differs from
    // it around midnight, and the event would then not be due today.
    const create = (title: string, isTask = false) =>
      page.evaluate(
        async ([title, isTask, body_format, due_date]) => {
          const [project] = (await window.api.invoke('projects:list')) as Project[]
          const checklist = [{ id: title, text: 'сыр', done: false }]
          const task = { on_board: true, due_date, all_day: true, checklist }
          const kind = isTask
            ? ({ type: 'task', ...task } as const)
            : ({ type: 'note', body_format } as const)
          await window.api.invoke('items:create', { ...kind, title, project_id: project?.id ?? '' })
        },
        [title, isTask, body_format, new Date().toLocaleDateString('sv')] as const,
      )
    // The body is left out, so words typed or taken back don't count as a change here. Sorting the
    // strings makes the order of the list irrelevant.
    const stored = () =>
      page.evaluate(async () => {
        const items = (await window.api.invoke('items:list')) as Item[]
        return items
          .map(({ title, status, on_board, due_date, checklist }) =>
            JSON.stringify({ title, status, on_board, due_date, checklist }),
          )
          .sort()
      })
    // This page stays in front while things are done to other items, and its "notes" must outlive
    // every undo.
    await create('Заметки')
    await create('Вторая', true)
    await button(page, 'Развернуть проект').click()
    await row(page, 'Заметки').click()
    await text(page).fill('notes')

    for (const [name, { isInFront, isTask, go }] of Object.entries(ways)) {
      await test.step(name, async () => {
        await create(name, isTask)
        await button(page, 'Документы').click()
        if (isInFront) {
          await keyboard.press('Control+KeyK')
          await keyboard.type(name)
          await page.getByRole('option', { name }).first().click()
          await text(page).fill('words')
        } else await row(page, 'Заметки').click()
        const words = isInFront ? 'words' : 'notes'
        await text(page).click()
        const before = await stored()
        await go(page, name)
        // The offer to undo shows that the change has been made. A key pressed before it could
        // reach the words instead.
        await expect(undo(page)).toBeVisible()
        // Held a little too long, it repeats itself.
        await keyboard.down('Control')
        // A key that goes down again without coming up is sent as a repeat. The first of the three
        // takes the change back; the other two must touch neither an older change nor the words.
        for (let repeat = 0; repeat < 3; repeat++) await keyboard.down('KeyZ')
        await keyboard.up('KeyZ')
        await keyboard.up('Control')
        await expect.poll(stored).toEqual(before)
        await button(page, 'Документы').click()
        await expect(text(page)).toHaveText(words)

        // Written after it, words go instead.
        await go(page, name)
        // Waits until the second change is stored. Otherwise `done` could be read too early and
        // equal `before`.
        await expect.poll(stored).not.toEqual(before)
        const done = await stored()
        await button(page, 'Документы').click()
        await text(page).click()
        // Read afresh, since after a deletion of the page in front the text shown needn't be
        // "words" any more.
        const left = await text(page).innerText()
        await keyboard.insertText('later')
        await expect(text(page)).toContainText('later')
        await keyboard.press('Control+KeyZ')
        await expect(text(page)).toHaveText(left)
        expect(await stored()).toEqual(done)
        // It may go by itself before.
        await close(page)
          .click({ timeout: 1000 })
          .catch(() => {})
        // A toast that stayed would satisfy the wait for the offer in the next step before its own
        // change is made.
        await expect(undo(page)).toHaveCount(0)
      })
    }
  })
}

test('the key takes back what a menu pasted, and nothing older', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  await button(page, 'Развернуть проект').click()
  await page.keyboard.press('Control+KeyN')
  const title = page.getByRole('textbox', { name: 'Заголовок страницы' })
  await title.fill('Черновик')
  await title.press('Enter')
  // This leaves an older change that could be undone. The title on screen now belongs to another
  // page, "Новая страница".
  await inMenuOf(row, 'Удалить')(page, 'Черновик')
  await expect(undo(page)).toBeVisible()
  await page.evaluate(() => navigator.clipboard.writeText('Смета'))
  await title.click({ button: 'right' })
  await choose(page, 'Вставить')
  await expect(title).toHaveValue('Смета')
  await page.keyboard.press('Control+KeyZ')
  await expect(title).toHaveValue('Новая страница')
  // The row would be back if the key had gone past the paste to the deletion.
  await expect(row(page, 'Черновик')).toHaveCount(0)
})

test('the key brings back nothing older once the page is another version of itself, or a text', async ({
  app,
}) => {
  const { page } = app
  const { keyboard } = page
  const titles = () =>
    page.evaluate(async () => (await window.api.invoke('items:list')).map(({ title }) => title))
  await leaveWelcome(page)
  await button(page, 'Развернуть проект').click()
  await text(page).fill('Смета')
  await button(page, 'Версии').click()
  await button(page, 'Сохранить версию…').click()
  await page.getByPlaceholder('Название (необязательно)').fill('начало')
  await button(page, 'Сохранить').click()
  // The text now differs from the saved version, so going back to "Смета" is a real change of the
  // page.
  await text(page).fill('Смета на год')

  const steps = {
    async version() {
      await button(page, 'Версии').click()
      await button(page, 'Все версии…').click()
      const list = page.getByRole('dialog', { name: 'Версии' })
      const version = list.getByRole('article').filter({ hasText: 'начало' })
      await version.getByRole('button', { name: 'Перейти к этой версии' }).click()
      await expect(text(page)).toHaveText('Смета')
      // The list has to be gone before Ctrl+Z is pressed, so that the key goes to the page and not
      // to the dialog.
      await keyboard.press('Escape')
      await expect(list).toBeHidden()
    },
    async text() {
      await page.getByRole('button', { name: /^Формат: / }).click()
      await page.getByRole('button', { name: /^Простой текст/ }).click()
      await expect(page.locator('.cm-content')).toBeVisible()
    },
  }
  // A note is deleted before each step, and the key comes after it. The step must cut off the way
  // back to that deletion, so the titles stay as they were.
  for (const [title, go] of Object.entries(steps)) {
    await page.evaluate(async title => {
      const [project] = await window.api.invoke('projects:list')
      await window.api.invoke('items:create', {
        type: 'note',
        title,
        project_id: project?.id ?? '',
      })
    }, title)
    await inMenuOf(row, 'Удалить')(page, title)
    await expect(row(page, title)).toHaveCount(0)
    const left = await titles()
    await go()
    await keyboard.press('Control+KeyZ')
    expect(await titles(), title).toEqual(left)
  }
})
