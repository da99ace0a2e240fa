/*
 * Follows two pages from an archive into the panel beside the board and checks that no typed word
 * is lost on the way. The test writes the archive itself, imports it through the settings, and
 * then opens the pages by search while the board stays. It types without waiting, goes back and
 * forth, closes the panel, renames a page and looks at its source. In the end the program is
 * killed and started again, and the text must still be there.
 */
import { createHash } from 'node:crypto'
import { join } from 'node:path'
import type { Page } from '@playwright/test'
import { writeZip } from '../../backend/import/testing'
import { expect, leaveWelcome, test } from './app'

/**
 * All three are looked for in the panel only, so a field of the same name elsewhere in the window
 * can't stand in for them.
 */
const panel = (page: Page) => page.locator('[data-item-panel]')
const text = (page: Page) => panel(page).getByRole('textbox', { name: 'Текст заметки' })
const title = (page: Page) => panel(page).getByRole('textbox', { name: 'Заголовок страницы' })

// From the board of another project.
async function find(page: Page, words: string): Promise<void> {
  await page.keyboard.press('Control+KeyK')
  await page.keyboard.type(words)
  // Enter opens what the search offers, so the option must be there first. After Enter nothing is
  // awaited: the callers type on at once.
  await expect(page.getByRole('option', { name: words })).toBeVisible()
  await page.keyboard.press('Enter')
}

test('a page of another program’s archive is written beside the board, and every word stays', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  await writeArchive(join(app.files, 'archive.zip'), ['Яблони', 'Груши'])
  await page.keyboard.press('Control+Comma')
  const settings = page.getByRole('dialog', { name: 'Настройки' })
  await settings.getByRole('button', { name: 'Данные' }).click()
  await settings.getByRole('button', { name: 'Добавить…' }).click()
  await page.getByRole('button', { name: 'Восстановить', exact: true }).click()
  // One project and two pages, just what writeArchive puts in.
  await expect(page.getByText(/проектов 1, страниц 2/)).toBeVisible()
  await page.keyboard.press('Escape')
  await page.getByRole('treeitem', { name: 'Новый проект' }).click()
  const board = page.getByRole('button', { name: 'Доска', exact: true }).first()
  await board.click()

  // Typed on without waiting for the page.
  await find(page, 'Яблони')
  // The letters must reach the new page from the first one on, at its start: 'Обрезать ' before 'в
  // марте'.
  await page.keyboard.type('Обрезать ')
  await expect(text(page)).toHaveText('Обрезать в марте')
  await find(page, 'Груши')
  await page.keyboard.type('Привить ')
  await expect(text(page)).toHaveText('Привить в марте')

  await page.keyboard.press('Alt+ArrowLeft')
  await expect(title(page)).toHaveValue('Яблони')
  await expect(text(page)).toHaveText('Обрезать в марте')
  // Where one has left it.
  await page.keyboard.type('Завтра ')
  // Closing follows the typing at once, so the check after reopening also shows that 'Завтра ' was
  // kept. It has to stand behind 'Обрезать ', where the caret was left.
  await page.keyboard.press('Escape')
  await expect(panel(page)).toHaveCount(0)
  await expect(board).toBeFocused()

  // The way back also works from the board, when no panel is open any more.
  await page.keyboard.press('Alt+ArrowLeft')
  await expect(text(page)).toHaveText('Обрезать Завтра в марте')
  await title(page).fill('Старые яблони')
  // Waits until the new title is reported as saved before another page takes the panel.
  await expect(panel(page).getByText(/^Сохранено/)).toBeVisible()
  await find(page, 'Груши')
  await expect(title(page)).toHaveValue('Груши')
  await page.getByRole('button', { name: 'Назад' }).click()
  await expect(title(page)).toHaveValue('Старые яблони')
  await panel(page).getByRole('button', { name: 'Просмотреть как код' }).click()
  // The source shows one paragraph: typing in several goes has left no extra markup behind.
  await expect(panel(page).locator('.cm-content')).toHaveText('<p>Обрезать Завтра в марте</p>')
  await panel(page).getByRole('button', { name: 'Вернуться к заметке' }).click()
  await expect(text(page)).toBeVisible()
  // After a kill only what has reached the disk is left. The page is then found by its new title,
  // so both title and text are checked.
  await app.kill()
  await app.start()
  await app.page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  await find(app.page, 'Старые яблони')
  await expect(app.page.locator('.ProseMirror:visible')).toHaveText('Обрезать Завтра в марте')
})

// As another program writes one: its ids don't tell what they name.
async function writeArchive(path: string, titles: readonly string[]): Promise<void> {
  const createdAt = '2026-01-01T00:00:00.000Z'
  const times = { created_at: createdAt, updated_at: createdAt }
  const project = { id: 'garden', name: 'Сад', status: 'active', color: '#22c55e', sort_order: 1 }
  // The place in the list makes id and slug: 'page0' with 'page-0', then 'page1' with 'page-1'.
  // Both pages start with the same text, so what is typed tells them apart.
  const items = titles.map((title, place) => ({
    ...{ id: `page${place}`, slug: `page-${place}`, type: 'note', title, body: '<p>в марте</p>' },
    ...{ project_id: project.id, status: 'todo', priority: 'none', ...times },
  }))
  const lines = (records: readonly object[]) => records.map(each => JSON.stringify(each)).join('\n')
  const records = {
    'folders.jsonl': '',
    'projects.jsonl': lines([{ ...project, ...times }]),
    'item-folders.jsonl': '',
    'items.jsonl': lines(items),
    'files.jsonl': '',
  }
  // The hashes are taken from the very strings that go into the archive; a table changed after
  // this point would no longer match its entry.
  const hashes = Object.entries(records).map(([name, content]) => [
    name,
    createHash('sha256').update(content).digest('hex'),
  ])
  const files = Object.fromEntries(hashes)
  const manifest = { format: 'zelkora-portable', version: 1, appVersion: '1', createdAt, files }
  await writeZip(path, { ...records, 'manifest.json': JSON.stringify(manifest) })
}
