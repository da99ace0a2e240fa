import type { Page } from '@playwright/test'
import { expect, leaveWelcome, reload, test } from './app'
import { openSecondWindow } from './second-window'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

// Two windows of one store show different things. Each finds its own again.

test('a window keeps its tabs beside another one, when it loads anew and at the next start', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  await page.evaluate(async () => {
    const { invoke } = window.api
    const [project] = await invoke('projects:list')
    const project_id = project?.id ?? ''
    for (const title of ['Смета', 'Паспорт', 'Билеты']) {
      await invoke('items:create', { type: 'note', title, project_id })
    }
  })
  await openPage(page, 'Смета')
  const second = await openSecondWindow(app.home)
  second.page.on('dialog', question => question.accept())
  await expectTabs(second.page, 'Новая страница', 'Смета')
  await openPage(page, 'Паспорт')
  await openPage(second.page, 'Билеты')
  // Longer than a change of the tabs waits to be kept.
  await page.waitForTimeout(500)

  await second.page.reload()
  await expectTabs(second.page, 'Новая страница', 'Смета', 'Билеты')
  await reload(page)
  await expectTabs(page, 'Новая страница', 'Смета', 'Паспорт')
  await page.keyboard.press('Control+KeyW')
  await app.restart()
  await expectTabs(app.page, 'Новая страница', 'Смета')
  await second.browser.close()
})

async function openPage(page: Page, title: string): Promise<void> {
  await page.keyboard.press('Control+KeyK')
  await page.keyboard.type(title)
  await expect(page.getByRole('option', { name: title }).first()).toBeVisible()
  await page.keyboard.press('Enter')
  await expect(page.locator('[data-tab-active]')).toContainText(title)
}

const expectTabs = (page: Page, ...titles: string[]) =>
  expect(page.locator('[data-tab-id]')).toHaveText(titles)
