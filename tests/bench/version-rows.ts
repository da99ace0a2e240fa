/*
 * The one row looks at the page's longest task while it compares two large versions of a note.
 * `fill` writes the note and its history through a program of its own, `openPage` brings the note
 * on screen, and the last step opens the history and returns the comparison as a function, so that
 * the opening stays apart from what is measured.
 */
import type { Page } from '@playwright/test'
import { startProgram } from '../program'
import { frameRow, longestTask } from './frames'
import type { Row } from './measure'

// A page with 4,000 versions, of which the last two have 5,000 lines. Every tenth differs.
const LINES = 5000
const SAVES = 2000 // two versions each
const TITLE = 'Опись'

export const versionRows: Row[] = [
  frameRow(
    'two versions of 5,000 lines are compared',
    fill,
    openPage,
    async page => {
      // The dialog may still be open from the last time; it is closed so that the history opens
      // anew.
      const close = page.getByTestId('modal-close')
      if (await close.isVisible()) await close.click()
      await openHistory(page)
      return async () => {
        await page.locator('[aria-label^="Сравнить ("]').nth(1).click()
        await page.locator('[data-diff]').first().waitFor()
      }
    },
    longestTask,
  ),
]

// By plain selectors: looking for a role keeps the page busy as well.
async function openHistory(page: Page): Promise<void> {
  await page.locator('[aria-label="Версии"]').first().click()
  await page.locator('.menu-item').last().click()
  await page.locator('[aria-modal] article').first().waitFor()
}

async function openPage(page: Page): Promise<void> {
  await page.getByTestId('onboarding-welcome').waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Развернуть проект' }).first().click()
  await page.getByRole('treeitem', { name: TITLE }).click()
  await page.waitForSelector('.cm-content')
}

async function fill(home: string): Promise<void> {
  const program = await startProgram(home)
  const [project] = await program.invoke('projects:list')
  const textOf = (edit: number) =>
    Array.from(
      { length: LINES },
      (_, line) => `Коробка ${line}: книги${line % 10 === 0 ? `, ${edit}` : ''}`,
    ).join('\n')
  const { id } = await program.invoke('items:create', {
    type: 'note',
    title: TITLE,
    project_id: project?.id ?? '',
    body: 'Коробка',
    body_format: 'text',
  })
  for (let save = 0; save < SAVES; save++) {
    // Low and high take turns, so each save changes the item.
    await program.invoke('items:update', { id, priority: save % 2 ? 'high' : 'low' })
    await program.invoke('versions:create', { itemId: id })
  }
  await program.invoke('items:update', { id, body: textOf(0) })
  await program.invoke('versions:create', { itemId: id })
  await program.invoke('items:update', { id, body: textOf(1) })
  await program.kill()
}
