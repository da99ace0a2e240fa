/*
 * Follows three deleted items, a page in a folder, a diagram and a task, into the trash and back.
 * fillProject creates them through the page's `window.api`, the test deletes them by keyboard and
 * menu, and then restores one by a direct call and two from the settings. The counts in the trash
 * button depend on this order. The last part checks where the focus goes after a deletion.
 */
import type { Page } from '@playwright/test'
import { expect, leaveWelcome, test } from './app'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

test('what was deleted a moment ago lies in the trash and comes back to its place', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  await fillProject(page)
  const row = (name: string) => page.getByRole('treeitem', { name, exact: true })
  const card = page.locator('.kanban-card', { hasText: 'Купить рассаду' })
  const confirm = page.getByRole('button', { name: 'Удалить', exact: true })
  // Waiting for the row to vanish lets the next deletion start from a settled tree.
  const deleteRow = async (name: string) => {
    await row(name).focus()
    await page.keyboard.press('Delete')
    await confirm.click()
    await expect(row(name)).toHaveCount(0)
  }

  await row('Новый проект').focus()
  await page.keyboard.press('ArrowRight')
  // A closed folder's accessible name includes its number of documents, and the exact match needs
  // all of it.
  await row('Черновики Документов: 1').focus()
  await page.keyboard.press('ArrowRight')
  await row('Грядки').click()
  const text = page.getByRole('textbox', { name: 'Текст заметки' })
  await text.click()
  await page.keyboard.type('Морковь и лук')
  // The page is deleted right after the typing, without waiting for a save. The text check after
  // the restore thus covers the last keystrokes too.
  await deleteRow('Грядки')
  await deleteRow('План сада')
  await page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  await card.click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Удалить…' }).click()
  await confirm.click()
  await expect(card).toHaveCount(0)

  await page.keyboard.press('Control+Comma')
  const settings = page.getByRole('dialog', { name: 'Настройки' })
  await settings.getByRole('button', { name: 'Корзина', exact: true }).click()
  await expect(settings.getByText('Очистить корзину (3)')).toBeVisible()
  // As by the message of its deletion, which stands over the settings.
  await page.evaluate(async () => {
    const entries = await window.api.invoke('items:trash-list')
    const id = entries.find(({ title }) => title === 'Купить рассаду')?.id ?? ''
    await window.api.invoke('items:trash-restore', { id })
  })
  await expect(settings.getByText('Очистить корзину (2)')).toBeVisible()
  // Each title is paired with the name of the control that should have the focus afterwards: the
  // next row's button, or the trash section's button once the list is empty.
  for (const [title, next] of [
    ['Грядки', 'Восстановить'],
    ['План сада', 'Корзина'],
  ] as const) {
    const entry = settings.getByRole('listitem').filter({ hasText: title })
    const restore = entry.getByRole('button', { name: 'Восстановить' })
    // The restore buttons share one name, so the description is what tells a screen reader which
    // entry is meant.
    await expect(restore).toHaveAccessibleDescription(title)
    await restore.press('Enter')
    await expect(page.getByText(`Восстановлено: «${title}»`)).toBeVisible()
    // The row is gone, and whoever presses Enter again deletes no other one.
    await expect(settings.locator(':focus')).toHaveAccessibleName(next)
  }
  await expect(settings.getByText('Корзина пуста.')).toBeVisible()
  await page.keyboard.press('Escape')

  await expect(card).toBeVisible()
  await expect(row('План сада')).toBeVisible()
  // The row can be clicked without opening anything, so the page must be back in its folder, which
  // is still unfolded.
  await row('Грядки').click()
  await expect(text).toHaveText('Морковь и лук')

  // Whoever deletes what is in front goes on with the next row, and not in the text that comes up.
  await row('Семена').click()
  await expect(text).toContainText('Тыква')
  await page.keyboard.press('Delete')
  await confirm.click()
  await expect(text).toHaveText('Морковь и лук')
  // In the text this key would delete a character. That it asks for confirmation again proves the
  // focus is on a row.
  await page.keyboard.press('Delete')
  await expect(confirm).toBeVisible()
})

// A page in a folder, a diagram and a task.
async function fillProject(page: Page): Promise<void> {
  // The callback runs in the page and can't use variables of the test. The calls are awaited one
  // by one, so the items are created in a fixed order.
  await page.evaluate(async () => {
    const { invoke } = window.api
    const [project] = await invoke('projects:list')
    const project_id = project?.id ?? ''
    const { id } = await invoke('item-folders:create', { project_id, name: 'Черновики' })
    await invoke('items:create', {
      type: 'note',
      title: 'Грядки',
      project_id,
      sidebar_folder_id: id,
      prepend_note_date: false,
    })
    await invoke('items:create', { type: 'diagram', title: 'План сада', project_id })
    await invoke('items:create', { type: 'task', title: 'Купить рассаду', project_id })
    await invoke('items:create', { type: 'note', title: 'Семена', project_id, body: 'Тыква' })
  })
}
