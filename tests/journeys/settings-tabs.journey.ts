/*
 * Changes settings in the dialog and checks that the board, calendar and space switcher behind it
 * follow, then restarts the program and checks that the changes were kept. A second test makes the
 * code of one tab fail to load and expects the dialog to close and open again. The steps of the
 * first test build on each other: the task created at the start is what later keeps its priority
 * level from being deleted.
 */
import type { Page } from '@playwright/test'
import { expect, leaveWelcome, test } from './app'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

/**
 * The search is limited to the dialog because the window behind has buttons of the same name, such
 * as the calendar's.
 */
const tab = (page: Page, name: string) =>
  page.getByRole('dialog').getByRole('button', { name, exact: true })

test('board, calendar and tree follow the settings that lie over them, and so they stay', async ({
  app,
}) => {
  // A restart brings a new page, so this is assigned again from app afterwards. The locators made
  // by column and days read the variable at each call and follow it.
  let { page } = app
  await leaveWelcome(page)
  // The task goes in through the api, with the high priority that the level test below relies on.
  await page.evaluate(async () => {
    const [project] = await window.api.invoke('projects:list')
    await window.api.invoke('items:create', {
      type: 'task',
      title: 'Позвонить',
      project_id: project?.id ?? '',
      priority: 'high',
    })
  })
  const column = (name: string) => page.getByRole('region', { name })
  await page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  await expect(column('Бэклог').getByText('Позвонить')).toBeVisible()

  // By the keyboard alone: the tree shows the new space, and leaves it again.
  await page.keyboard.press('Control+Comma')
  await tab(page, 'Спейсы').click()
  await page.getByRole('button', { name: 'Новый спейс' }).press('Enter')
  await page.keyboard.type('Дом')
  await page.keyboard.press('Enter')
  await expect(page.getByTestId('space-switcher')).toHaveText('Дом')
  await expect(page.getByRole('button', { name: 'Новый спейс' })).toBeFocused()
  await tab(page, 'Канбан').click()
  await page.getByRole('button', { name: 'Открыть доску спейса «Основной»' }).press('Enter')
  await expect(column('Бэклог').getByText('Позвонить')).toBeVisible()

  // No tab is chosen here: the dialog comes back with the one used last, the board's.
  await page.keyboard.press('Control+Comma')
  await page.getByRole('switch', { name: 'Показывать колонку завершения' }).click()
  await expect(page.getByText('Сделано', { exact: true })).toHaveCount(1)
  await page.getByRole('button', { name: 'Приоритеты' }).click()
  const high = page.getByRole('group', { name: 'Уровень 3' })
  // An empty name is refused with a message, and the next valid one takes its place.
  await high.getByRole('textbox', { name: 'Название' }).fill('')
  await expect(page.getByText('Не сохранено — проверьте поля')).toBeVisible()
  await high.getByRole('textbox', { name: 'Название' }).fill('Горит')
  // The task still has this level, so deleting it only brings up a message, which already uses the
  // new name.
  await high.getByRole('button', { name: 'Удалить уровень' }).press('Enter')
  await expect(page.getByText('Приоритет «Горит» стоит у 1 задачи.')).toBeVisible()
  await page.keyboard.press('Escape')
  await page.keyboard.press('Escape')
  await expect(page.getByRole('dialog')).toBeHidden()

  await page.getByRole('button', { name: 'Календарь', exact: true }).click()
  const days = () => page.locator('.fc-col-header-cell')
  await expect(days()).toHaveCount(7)
  await page.keyboard.press('Control+Comma')
  await tab(page, 'Календарь').click()
  await page.getByRole('button', { name: 'Режим выходных' }).click()
  await page.getByRole('option', { name: 'Скрыть' }).click()
  // Seven days less the weekend make 5, and less Monday 4. The same 4 are expected after the
  // restart.
  await expect(days()).toHaveCount(5)
  await page.getByRole('button', { name: 'Пн', exact: true }).click()
  await expect(days()).toHaveCount(4)
  // A day of 24 hours, as the window's language has it, whatever the browser's own one is.
  const end = page.getByLabel('Конец рабочего дня')
  await end.focus()
  await page.keyboard.type('2130')
  await expect(end).toHaveValue('21:30')

  await app.restart()
  page = app.page
  await page.getByRole('button', { name: 'Календарь', exact: true }).click()
  await expect(days()).toHaveCount(4)
  await page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  await expect(column('Бэклог').getByText('Позвонить')).toBeVisible()
  // With the dialog open one such text was left; with it closed there is none, as the board no
  // longer has the column.
  await expect(page.getByText('Сделано', { exact: true })).toHaveCount(0)
  // Three labels show that the level was not deleted, and the last one that its new name was
  // stored.
  const { priorities } = await page.evaluate(() => window.api.invoke('settings:get'))
  expect(priorities?.levels.map(({ label }) => label)).toEqual(['Низкий', 'Средний', 'Горит'])
})

test('a tab that fails takes neither the window nor the other tabs with it', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  // The route has to be in place before the tab is first opened, as its code is fetched only then.
  await page.route(/kanban-tab/, route => route.abort())
  await page.keyboard.press('Control+Comma')
  await tab(page, 'Канбан').click()
  await expect(page.getByText('Ошибка в диалоге')).toBeVisible()
  await page.getByRole('dialog').getByRole('button', { name: 'Закрыть', exact: true }).click()
  await expect(page.getByRole('dialog')).toBeHidden()
  await page.keyboard.press('Control+Comma')
  // The dialog opens on another tab this time, not on the one that failed.
  await expect(page.getByRole('heading', { name: 'Оформление' })).toBeVisible()
})
