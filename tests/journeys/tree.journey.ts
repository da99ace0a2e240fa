/*
 * Tests the project tree of the sidebar: walking it by keys, showing new pages, undoing moves and
 * deletions, renaming while another window moves the folder, and tooltips. Most tests build on
 * fillProject, which adds "Сад" with a folder and pages, and then "Второй", next to the project
 * that is already there. The order of creation matters, because the expected lists repeat it.
 * Actions go through the interface, while `window.api` prepares data or plays the part of another
 * window.
 */
import type { Page } from '@playwright/test'
import { expect, leaveWelcome, test } from './app'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

test('the keys alone lead through the tree, and a screen reader is told of it', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  // The first page takes the keyboard when it comes.
  await expect(page.locator('.ProseMirror')).toBeFocused()
  await fillProject(page)
  const tree = page.getByRole('tree', { name: 'Проекты' })
  const row = (name: string) => tree.getByRole('treeitem', { name, exact: true })
  // Each step is a key and the row that must have the focus after it. The key is also the message
  // of a failed check.
  const walk = async (steps: [key: string, name: string][]) => {
    for (const [key, name] of steps) {
      await page.keyboard.press(key)
      await expect(row(name), key).toBeFocused()
    }
  }

  await expect(row('Второй')).toBeVisible()
  await page.getByRole('button', { name: 'Добавить проект' }).focus()
  // Right on a closed row opens it and keeps the focus, which is why "Сад" comes twice. On an open
  // row the same key goes to the first child.
  await walk([
    ['Tab', 'Новый проект'],
    ['ArrowDown', 'Сад'],
    ['ArrowRight', 'Сад'],
  ])
  await expect(row('Список покупок')).toBeVisible()
  // The folder's name includes the number of documents while it is closed and loses it once it is
  // open.
  await walk([
    ['ArrowRight', 'Черновики Документов: 1'],
    ['ArrowRight', 'Черновики'],
    ['ArrowRight', 'Внутри'],
    ['ArrowDown', 'Смета'],
    ['ArrowUp', 'Внутри'],
    ['ArrowLeft', 'Черновики'],
    ['Space', 'Черновики'],
    ['End', 'Второй'],
    ['Home', 'Новый проект'],
  ])
  // The snapshot pins what a screen reader gets: level, open state and selection. "Черновики" is
  // selected because of Space, although the focus has moved on to the first row.
  await expect(tree).toMatchAriaSnapshot(`
    - tree "Проекты":
      - treeitem "Новый проект" [level=1]
      - treeitem "Сад" [expanded] [level=1]
      - group:
        - treeitem "Черновики" [expanded] [level=2] [selected]
        - group:
          - treeitem "Внутри" [level=3]
        - treeitem "Смета" [level=2]
        - treeitem "Meeting notes" [level=2]
        - treeitem "Список дел" [level=2]
        - treeitem "Список покупок" [level=2]
      - treeitem "Второй" [level=1]
  `)
  await expect(row('Черновики').locator('.sidebar-chosen')).toBeVisible()

  // The first letters.
  for (const [typed, name] of [
    ['с', 'Сад'],
    ['с', 'Смета'],
    ['список п', 'Список покупок'],
    ['mee', 'Meeting notes'],
  ] as const) {
    // All at once, for whoever is slow begins anew.
    await page.evaluate(typed => {
      for (const key of typed) {
        document.activeElement?.dispatchEvent(
          new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }),
        )
      }
    }, typed)
    await expect(row(name), typed).toBeFocused()
    // The pause lets the typed letters expire. Otherwise the second "с" would be added to the
    // first instead of leading to the next match.
    await page.waitForTimeout(900)
  }

  // The buttons of the row come next, then the page beside the tree.
  await walk([
    ['ArrowUp', 'Смета'],
    ['ArrowLeft', 'Сад'],
  ])
  await page.keyboard.press('Tab')
  await expect(row('Сад').getByRole('button', { name: 'Новая страница' })).toBeFocused()
  // Two more steps pass the remaining button of the row and leave the tree. The way back leads
  // straight to the row and not through its buttons.
  await page.keyboard.press('Tab')
  await page.keyboard.press('Tab')
  await expect(tree.locator(':focus')).toHaveCount(0)
  await page.keyboard.press('Shift+Tab')
  await expect(row('Сад')).toBeFocused()

  await page.keyboard.press('ContextMenu')
  await expect(page.getByRole('menuitem').first()).toBeFocused()
  await page.keyboard.press('Escape')
  await expect(row('Сад')).toBeFocused()
  await page.keyboard.press('F2')
  // Typing right after F2 replaces the old name, so the field must open with its text selected.
  await page.keyboard.type('Огород')
  await page.keyboard.press('Enter')
  await expect(row('Огород')).toBeFocused()
})

test('a new page is in sight, also in a folded project', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  await fillProject(page)
  const rows = page.locator('aside [data-drag-row-owner]')
  // An array here must fit all rows and their number, so this also proves that the projects are
  // folded.
  await expect(rows).toHaveText(['Новый проект', 'Сад', 'Второй'])
  // The button is looked for in the whole sidebar, so the hover decides which project gets the
  // page.
  await rows.filter({ hasText: 'Второй' }).hover()
  await page.locator('aside').getByRole('button', { name: 'Новая страница' }).click()
  await expect(rows).toHaveText(['Новый проект', 'Сад', 'Второй', 'Новая страница'])
})

test('a move says what went where, and is taken back to the very place', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  await fillProject(page)
  // "Сад" is the second folded project, after the one that was there from the start.
  await page.getByRole('button', { name: 'Развернуть проект' }).nth(1).click()
  const rows = page.locator('aside [data-open-item]')
  const order = ['Смета', 'Meeting notes', 'Список дел', 'Список покупок']
  await expect(rows).toContainText(order)

  for (const title of ['Смета', 'Meeting notes']) {
    await rows.filter({ hasText: title }).click({ button: 'right' })
    await page.getByRole('menuitem', { name: 'Переместить…' }).click()
    await page.keyboard.type('черновики')
    await page.keyboard.press('Enter')
    await expect(page.getByText(`Страница перемещена · ${title} · Сад / Черновики`)).toBeVisible()
  }
  const undo = page.getByRole('button', { name: 'Отменить', exact: true })
  await undo.first().click()
  // One message must be gone before the next click, or that click could hit the one that is
  // leaving.
  await expect(undo).toHaveCount(1)
  await undo.click()
  // "Внутри" is now visible as well, because the moves have opened the folder.
  await expect(rows).toContainText(['Внутри', ...order])

  const text = page.getByRole('textbox', { name: 'Текст заметки' })
  await text.click()
  await page.keyboard.type('tea')
  await rows.filter({ hasText: 'Смета' }).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Удалить' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Удалить' }).click()
  await expect(undo).toBeVisible()
  // The last action was the deletion, so the key has to bring back the page and leave the typed
  // "tea" alone, even though it was typed in the editor.
  await page.keyboard.press('Control+KeyZ')
  await expect(rows).toContainText(['Внутри', ...order])
  await expect(text).toHaveText('tea')

  // Above the board the key means the same.
  await page.getByRole('button', { name: 'Доска' }).click()
  await rows.filter({ hasText: 'Смета' }).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Удалить' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Удалить' }).click()
  await expect(undo).toBeVisible()
  await page.keyboard.press('Control+KeyZ')
  await expect(rows).toContainText(['Внутри', ...order])
  await page.getByRole('button', { name: 'Документы' }).click()
  await text.click()

  // A moved folder offers no way back, and the page isn't meant either.
  const folder = page.getByRole('treeitem', { name: 'Черновики' })
  await folder.click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Переместить в другой проект…' }).click()
  await page.keyboard.press('Enter')
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await page.keyboard.press('Control+KeyZ')
  // It stands folded in the other project.
  await expect(rows.filter({ hasText: 'Внутри' })).toHaveCount(0)
  await folder.click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Переименовать' }).click()
  await page.keyboard.type('Drafts')
  await page.keyboard.press('Enter')
  await expect(page.getByText('Название изменено. Было: «Черновики»')).toBeVisible()
  await page.keyboard.press('Control+KeyZ')
  await expect(folder).toBeVisible()
  await page.getByRole('treeitem', { name: 'Сад' }).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Удалить…' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Удалить' }).click()
  await expect(page.getByRole('treeitem', { name: 'Сад' })).toHaveCount(0)
  // After the project is deleted the key must not reach the text. If it undid the typing there,
  // "tea" would be missing from the last check.
  await page.keyboard.press('Control+KeyZ')
  await page.keyboard.type(' and milk')
  await expect(text).toHaveText('tea and milk')
})

test('whoever types the name of a folder goes on when another window moves it', async ({ app }) => {
  const { page } = app
  const { keyboard } = page
  await leaveWelcome(page)
  const place = await page.evaluate(async () => {
    const { invoke } = window.api
    const { id: project_id } = await invoke('projects:create', { name: 'Сад' })
    const { id: parent_id } = await invoke('item-folders:create', { project_id, name: 'Черновики' })
    const { id } = await invoke('item-folders:create', { project_id, parent_id, name: 'Письма' })
    return { project_id, id }
  })
  const row = (name: string) => page.getByRole('treeitem', { name, exact: true })
  for (const name of ['Сад', 'Черновики']) await row(name).press('ArrowRight')
  await row('Письма').press('F2')
  await keyboard.type('Garen')
  // One step left for each letter of "en" puts the caret after "Gar". The "d" typed later makes
  // "Garden" only if both draft and caret survive the move.
  for (const _letter of 'en') await keyboard.press('ArrowLeft')
  await page.evaluate(
    place => window.api.invoke('item-folders:move', { ...place, parent_id: null }),
    place,
  )
  // The folder was on level 3, and without a parent folder it is on level 2. The typing must wait
  // for this, or it would finish before the move shows.
  await expect(
    page.locator('[aria-level="2"]').filter({ has: page.getByRole('textbox') }),
  ).toBeVisible()
  await keyboard.type('d')
  await keyboard.press('Enter')
  await expect(row('Garden')).toBeVisible()
})

test('a name has a tooltip only while it is cut off', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  await fillProject(page)
  const tip = page.locator('.tooltip')
  for (const name of ['Основной', 'Второй']) {
    await page.locator('aside').getByText(name).hover()
    // A check for no tooltip would pass at once, so the test first waits long enough for one to
    // appear.
    await page.waitForTimeout(600)
    await expect(tip, name).toHaveCount(0)
  }
  const name = 'Проект с названием, которое не помещается в колонку целиком'
  await page.evaluate(name => window.api.invoke('projects:create', { name }), name)
  await page.getByText(name).hover()
  await expect(tip).toHaveText(name)
})

async function fillProject(page: Page): Promise<void> {
  await page.evaluate(async () => {
    const { invoke } = window.api
    const { id: project_id } = await invoke('projects:create', { name: 'Сад' })
    const folder = await invoke('item-folders:create', { project_id, name: 'Черновики' })
    // `as const` keeps the type as the literal "note" instead of a plain string when the object is
    // spread into the calls.
    const place = { type: 'note', project_id } as const
    await invoke('items:create', { ...place, title: 'Внутри', sidebar_folder_id: folder.id })
    for (const title of ['Смета', 'Meeting notes', 'Список дел', 'Список покупок']) {
      await invoke('items:create', { ...place, title })
    }
    await invoke('projects:create', { name: 'Второй' })
  })
}
