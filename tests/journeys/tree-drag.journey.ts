import type { Page } from '@playwright/test'
import { expect, test } from './app'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

test('pages, folders and projects are dragged to their place', async ({ app }) => {
  const { page } = app
  await expect(page.getByTestId('onboarding-welcome')).toBeVisible()
  await page.keyboard.press('Escape')
  await page.evaluate(async () => {
    const { invoke } = window.api
    const [project] = await invoke('projects:list')
    const project_id = project?.id ?? ''
    for (const name of ['Черновики', 'Архив'])
      await invoke('item-folders:create', { project_id, name })
    for (const title of ['Раз', 'Два', 'Три']) {
      await invoke('items:create', { type: 'note', title, project_id })
    }
    await invoke('projects:create', { name: 'Второй' })
  })
  await page.getByRole('button', { name: 'Развернуть проект' }).first().click()
  const rows = page.locator('[data-drag-row-owner]')
  const order = (...names: string[]) =>
    expect(rows.filter({ hasText: new RegExp(names.join('|')) })).toContainText(names)
  await order('Черновики', 'Архив', 'Раз', 'Два', 'Три', 'Второй')

  await drag(page, 'Раз', 'Три', 0.9)
  await page.mouse.up()
  await order('Два', 'Три', 'Раз')
  await drag(page, 'Черновики', 'Архив', 0.95)
  await page.mouse.up()
  await order('Архив', 'Черновики')
  await drag(page, 'Второй', 'Новый проект', 0.05)
  await page.mouse.up()
  await order('Второй', 'Архив')

  // The folder opens under the resting pointer.
  await drag(page, 'Раз', 'Черновики', 0.5)
  await expect(page.getByText('Переместить в «Черновики»')).toBeVisible()
  const branch = rows.filter({ hasText: 'Черновики' })
  await expect(branch.getByRole('button', { expanded: true }).first()).toBeVisible()
  await page.mouse.up()
  await order('Черновики', 'Раз', 'Два')
  await page.getByRole('button', { name: 'Отменить', exact: true }).click()
  await order('Черновики', 'Два', 'Три', 'Раз')
})

// `height` is where on the other row the pointer ends: 0 is its upper edge.
async function drag(page: Page, name: string, other: string, height: number): Promise<void> {
  const boxOf = async (text: string) => {
    const box = await page.locator('[data-drag-row-owner]', { hasText: text }).boundingBox()
    if (!box) throw new Error(`No row "${text}"`)
    return box
  }
  const from = await boxOf(name)
  await page.mouse.move(from.x + 50, from.y + from.height / 2)
  await page.mouse.down()
  await page.mouse.move(from.x + 60, from.y + from.height / 2, { steps: 3 })
  // By now lists may have made room.
  const to = await boxOf(other)
  await page.mouse.move(to.x + 60, to.y + to.height * height, { steps: 5 })
}
