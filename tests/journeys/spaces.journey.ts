/*
 * Drives the page through spaces, tabs, boards and the project dialog, mostly by keys, and checks
 * what is then shown or stored. A test first leaves the welcome and waits until the editor has the
 * focus. Two tests lay down projects, folders and tasks through `window.api.invoke` inside the
 * page, so that the clicks after it meet known data. The locators are looked up anew at each use,
 * so they follow panes and tabs that come and go. After a restart the page has to be read from
 * `app` again.
 */
import type { Page } from '@playwright/test'
import type { Item, Project, ProjectFolder } from '../../shared/records'
import { expect, leaveWelcome, test } from './app'
import { makeTrouble, takeConnection } from './troubled-connection'

/**
 * Only a type. It lets the callbacks given to `page.evaluate`, which run in the browser, call
 * `window.api` with checked names and answers.
 */
declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

/**
 * Finds the editor of each pane. With one pane a plain string is compared; with two, an array is
 * compared with both in their order.
 */
const text = (page: Page) => page.getByRole('textbox', { name: 'Текст заметки' })
const tabs = (page: Page) => page.locator('[data-workspace-tab]')

async function begin(page: Page): Promise<void> {
  await leaveWelcome(page)
  // The keyboard types into whatever has the focus, so nothing may be typed before the editor has
  // it.
  await expect(text(page)).toBeFocused()
}

test('the space one worked in comes back after a restart, with both panes', async ({ app }) => {
  const { page } = app
  await begin(page)
  await page.keyboard.type('работа')
  await page.getByTestId('space-switcher').click()
  await page.getByText('Новый спейс').click()
  await page.keyboard.type('Дом')
  await page.keyboard.press('Enter')
  await expect(page.getByTestId('space-switcher')).toHaveText('Дом')
  for (const line of ['сад', 'огород']) {
    await page.keyboard.press('Control+KeyN')
    // The new page must be there, empty and focused, before the next word is typed. Otherwise
    // "огород" could end up behind "сад" in the page before.
    await expect(text(page)).toHaveText('')
    await expect(text(page)).toBeFocused()
    await page.keyboard.type(line)
  }
  await page.keyboard.press('Control+Backslash')
  await expect(text(page)).toHaveText(['сад', 'огород'])

  await app.restart()
  // `page` was taken before the restart, so from here on `app.page` is read instead.
  await expect(app.page.getByTestId('space-switcher')).toHaveText('Дом')
  await expect(text(app.page)).toHaveText(['сад', 'огород'])
})

test('whoever has named or chosen a space types on there before it is shown', async ({ app }) => {
  const { page } = app
  await begin(page)
  await page.keyboard.type('work')
  await takeConnection(page)
  // From here on answers are held up. What follows is sent without any waiting in between, up to
  // the first check: the name, Enter, the keys for a new page and "garden". A wait among them
  // would hide letters that get lost while the space is still coming.
  await makeTrouble(page, 'answer late', 60_000)
  await page.getByTestId('space-switcher').click()
  await page.getByText('Новый спейс').click()
  await page.keyboard.type('Home')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Control+KeyN')
  await page.keyboard.type('garden')
  await expect(page.getByTestId('space-switcher')).toHaveText('Home')
  await expect(text(page)).toHaveText('garden')

  await page.getByTestId('space-switcher').click()
  await page.getByRole('menuitemradio', { name: 'Основной' }).click()
  // Again typed at once after the choice. The letters belong at the end of the page left in this
  // space: "work" and " and play" give "work and play".
  await page.keyboard.type(' and play')
  await expect(text(page)).toHaveText('work and play')
})

test('whoever names and chooses spaces by keys goes on in the menu, and then in the page', async ({
  app: { page },
}) => {
  const { keyboard } = page
  await begin(page)
  await keyboard.type('work')
  const switcher = page.getByTestId('space-switcher')
  await switcher.focus()
  // Enter opens the menu, two steps down reach the entry that makes a space, and the second Enter
  // asks for its name.
  for (const key of ['Enter', 'ArrowDown', 'ArrowDown', 'Enter']) await keyboard.press(key)
  await keyboard.type('Office')
  await keyboard.press('Enter')
  await expect(switcher).toHaveText('Office')
  // The menu isn't opened again here, so it must have stayed open with the focus in it after the
  // naming. End and one step up reach the entry for a new space from behind, however many spaces
  // stand before it.
  await keyboard.press('End')
  await keyboard.press('ArrowUp')
  await keyboard.press('Enter')
  await keyboard.type('Home')
  await keyboard.press('Enter')
  await expect(switcher).toHaveText('Home')

  // Home is the key here, not the space of that name. It goes to the first entry, the space where
  // "work" was typed.
  for (const key of ['Enter', 'ArrowDown', 'Home', 'Enter']) await keyboard.press(key)
  await keyboard.type(' and play')
  await expect(text(page)).toHaveText('work and play')
})

test('the keys lead back into the page from its title and its tab', async ({ app }) => {
  const { page } = app
  await begin(page)
  await page.getByRole('textbox', { name: 'Заголовок страницы' }).fill('Сад')
  await page.keyboard.press('Enter')
  await page.keyboard.type('ябло')
  // Everything is selected before the page is left for its title. If Tab brought that selection
  // back, "ни" would replace "ябло"; the text has to become "яблони", so the caret must stand
  // behind it.
  await page.keyboard.press('Control+KeyA')
  await page.getByRole('textbox', { name: 'Заголовок страницы' }).click()
  await page.keyboard.press('Tab')
  await page.keyboard.type('ни')
  await expect(text(page)).toHaveText('яблони')

  await page.keyboard.press('Control+KeyN')
  await expect(tabs(page)).toHaveCount(2)
  await tabs(page).first().click()
  await expect(text(page)).toHaveText('яблони')
  await page.keyboard.type('и ')
  await expect(text(page)).toContainText('и ')
  // Opens the name of the tab for editing. Escape gives it up, and the focus must go to the page,
  // not stay on the tab.
  await tabs(page).first().dblclick()
  await page.keyboard.press('Escape')
  await expect(text(page)).toBeFocused()

  // Whoever has just renamed it wants the name back, and no words.
  const before = (await text(page).textContent()) ?? ''
  await tabs(page).first().dblclick()
  await page.keyboard.type('Lawn')
  await page.keyboard.press('Enter')
  await expect(tabs(page).first()).toContainText('Lawn')
  // Undo has to reach the renaming, not the writing: the tab is called "Сад" again, and the text
  // is compared with what it was before.
  await page.keyboard.press('Control+KeyZ')
  await expect(tabs(page).first()).toContainText('Сад')
  await expect(text(page)).toHaveText(before)

  // On Linux the middle button also pastes what was selected last.
  await text(page).getByText('яблони').dblclick()
  // The double click has selected the word, and End drops the selection but leaves the caret in
  // the page. A paste by the middle button would now add a second "яблони". Over a word still
  // selected it would put the same word, and nobody would notice.
  await page.keyboard.press('End')
  await tabs(page).last().click({ button: 'middle' })
  await expect(tabs(page)).toHaveCount(1)
  await expect(text(page)).toHaveText(before)
})

test('each board shows the tasks that belong there, wherever one comes from', async ({ app }) => {
  const { page } = app
  await begin(page)
  await page.evaluate(async () => {
    const { invoke } = window.api
    const [first] = (await invoke('projects:list')) as Project[]
    const home = (await invoke('folders:create', { name: 'Дом' })) as ProjectFolder
    const repair = (await invoke('projects:create', {
      name: 'Ремонт',
      folder_id: home.id,
    })) as Project
    const old = (await invoke('projects:create', { name: 'Старое' })) as Project
    // Two tasks in the first project, one in a project of the folder "Дом", and one in a project
    // that is archived below. Of these four the first board may show only the first two.
    const tasks = { Смета: first, Отчёт: first, Краска: repair, Забытое: old }
    // One after another, because the board is later compared in the order "Смета", "Отчёт".
    for (const [title, project] of Object.entries(tasks)) {
      const task = { type: 'task' as const, title, on_board: true }
      await invoke('items:create', { ...task, project_id: project?.id ?? '' })
    }
    await invoke('projects:archive', { id: old.id })
  })
  const cards = page.locator('.card-title')
  const space = page.getByTestId('space-switcher')
  await page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  await page.getByRole('button', { name: 'Все проекты' }).click()
  await expect(cards).toHaveText(['Смета', 'Отчёт'])

  await page.keyboard.press('Control+KeyK')
  await page.keyboard.type('Ремонт')
  // "Ремонт" lies in another space than the one that is open, so the search is widened before the
  // first result is taken.
  await page.getByRole('button', { name: 'Искать во всех спейсах' }).click()
  await page.getByRole('option').first().click()
  await expect(cards).toHaveText(['Краска'])
  await expect(space).toHaveText('Дом')
  // Going back has to restore both the board and the space it belongs to.
  await page.keyboard.press('Alt+ArrowLeft')
  await expect(cards).toHaveText(['Смета', 'Отчёт'])
  await expect(space).toHaveText('Основной')

  // Its tab stays, and says that the page is gone.
  await page.getByRole('button', { name: 'Смета', exact: true }).click()
  await expect(tabs(page)).toHaveCount(2)
  await page.evaluate(async () => {
    // Deleted through the program and not by a click in the page, so the page has to learn of it
    // by itself. The id is found by the title, which only one item has here.
    const items = (await window.api.invoke('items:list')) as Item[]
    const id = items.find(({ title }) => title === 'Смета')?.id ?? ''
    await window.api.invoke('items:delete', { id })
  })
  await page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  await expect(cards).toHaveText(['Отчёт'])
})

test('a project goes to another space with its cards in sight, and to the archive with all that was typed about it', async ({
  app,
}) => {
  const { page } = app
  await begin(page)
  await page.evaluate(async () => {
    const { invoke } = window.api
    const [project] = await invoke('projects:list')
    await invoke('folders:create', { name: 'Дом' })
    const columns = ['contract', 'done'].map(id => ({ id, label: id, color: '#22c55e' }))
    // Only the default space is given the columns "contract" and "done". The card below has the
    // status "contract", so moving its project to "Дом" raises the question of what becomes of the
    // card.
    await invoke('settings:save', { kanbanBySpace: { __default__: { columns } } })
    const task = { type: 'task', title: 'Зал', status: 'contract' } as const
    await invoke('items:create', { ...task, project_id: project?.id ?? '' })
  })
  // What the program has stored, not what the dialog shows: goal, folder, status of the project
  // and status of its card. It takes the first project and the first task, which is enough as long
  // as there is one of each.
  const stored = () =>
    page.evaluate(async () => {
      const [[project], [card]] = await Promise.all([
        window.api.invoke('projects:list'),
        window.api.invoke('items:list').then(items => items.filter(({ type }) => type === 'task')),
      ])
      // The id of the folder is made anew in each run, so its name stands in for it.
      return [project?.goal, project?.folder_id ? 'Дом' : null, project?.status, card?.status]
    })
  const dialog = page.getByRole('dialog')
  const edit = async (goal: string) => {
    await page.getByRole('treeitem', { name: 'Новый проект' }).click({ button: 'right' })
    // The second press of the double click may come when the dialog is already opening. It must
    // neither close it nor keep the goal from being filled in.
    await page.getByRole('menuitem', { name: 'Свойства' }).dblclick()
    await dialog.getByLabel('Цель').fill(goal)
  }
  await edit('Сад')
  await dialog.getByRole('button', { name: /^Папка проектов/ }).click()
  await page.getByRole('option', { name: 'Дом' }).click()
  await dialog.getByRole('button', { name: 'Сохранить' }).click()
  await expect(dialog).toContainText('Переместить карточки?')
  await dialog.getByRole('button', { name: 'Отмена' }).click()
  // Refusing the move keeps the project in its space, with the folder still null, but the goal
  // typed in the same dialog is stored. This is read once and not polled.
  expect(await stored()).toEqual(['Сад', null, 'active', 'contract'])

  await edit('Сад, остался счёт')
  await dialog.getByRole('button', { name: 'В архив' }).click()
  // The dialog has to be gone before the store is read, as that happens just once. "Сохранить" was
  // not pressed this time, and yet the new goal must be there beside "archived".
  await expect(dialog).toHaveCount(0)
  expect(await stored()).toEqual(['Сад, остался счёт', null, 'archived', 'contract'])

  // The second press falls beside the dialog that the first one has opened.
  await page.getByRole('button', { name: 'Добавить проект' }).dblclick()
  // No field is clicked first: the dialog itself must have put the focus into the name.
  await page.keyboard.type('Party')
  await expect(dialog.getByLabel('Название')).toHaveValue('Party')
})
