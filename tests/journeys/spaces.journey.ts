import type { Page } from '@playwright/test'
import type { Item, Project, ProjectFolder } from '../../shared/records'
import { expect, leaveWelcome, test } from './app'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

const text = (page: Page) => page.getByRole('textbox', { name: 'Текст заметки' })
const tabs = (page: Page) => page.locator('[data-workspace-tab]')

async function begin(page: Page): Promise<void> {
  await leaveWelcome(page)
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
    await expect(text(page)).toHaveText('')
    await expect(text(page)).toBeFocused()
    await page.keyboard.type(line)
  }
  await page.keyboard.press('Control+Backslash')
  await expect(text(page)).toHaveText(['сад', 'огород'])

  await app.restart()
  await expect(app.page.getByTestId('space-switcher')).toHaveText('Дом')
  await expect(text(app.page)).toHaveText(['сад', 'огород'])
})

test('the keys lead back into the page from its title and its tab', async ({ app }) => {
  const { page } = app
  await begin(page)
  await page.getByRole('textbox', { name: 'Заголовок страницы' }).fill('Сад')
  await page.keyboard.press('Enter')
  await page.keyboard.type('яблони')
  await expect(text(page)).toHaveText('яблони')

  await page.keyboard.press('Control+KeyN')
  await expect(tabs(page)).toHaveCount(2)
  await tabs(page).first().click()
  await expect(text(page)).toHaveText('яблони')
  await page.keyboard.type('и ')
  await expect(text(page)).toContainText('и ')
  await tabs(page).first().dblclick()
  await page.keyboard.press('Escape')
  await expect(text(page)).toBeFocused()

  // On Linux the middle button also pastes what was selected last.
  const before = (await text(page).textContent()) ?? ''
  await text(page).getByText('яблони').dblclick()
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
    const tasks = { Смета: first, Отчёт: first, Краска: repair, Забытое: old }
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
  await page.getByRole('button', { name: 'Искать во всех спейсах' }).click()
  await page.getByRole('option').first().click()
  await expect(cards).toHaveText(['Краска'])
  await expect(space).toHaveText('Дом')
  await page.keyboard.press('Alt+ArrowLeft')
  await expect(cards).toHaveText(['Смета', 'Отчёт'])
  await expect(space).toHaveText('Основной')

  // Its tab stays, and says that the page is gone.
  await page.getByRole('button', { name: 'Смета', exact: true }).click()
  await expect(tabs(page)).toHaveCount(2)
  await page.evaluate(async () => {
    const items = (await window.api.invoke('items:list')) as Item[]
    const id = items.find(({ title }) => title === 'Смета')?.id ?? ''
    await window.api.invoke('items:delete', { id })
  })
  await page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  await expect(cards).toHaveText(['Отчёт'])
})
