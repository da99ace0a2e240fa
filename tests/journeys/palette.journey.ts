/*
 * Checks the command list, which is the quick search with `>` typed first. The first test runs
 * commands on a code block, a link and the help, and sees that they act on the place where the
 * user was. The second makes a task by command and checks which commands are offered for it. The
 * `command` helper waits for the list to close, so that later keys go to the page.
 */
import type { Page } from '@playwright/test'
import { expect, leaveWelcome, test } from './app'

const code = (page: Page) => page.locator('.note-code-block .cm-content')

async function command(page: Page, words: string): Promise<void> {
  await page.keyboard.press('Control+KeyK')
  await page.keyboard.type(`>${words}`)
  await page.keyboard.press('Enter')
  await expect(page.getByTestId('quick-search')).toBeHidden()
}

test('commands are found by a few letters and act where the user has been', async ({ app }) => {
  const { page } = app
  const { keyboard } = page
  await leaveWelcome(page)
  await keyboard.type('/код')
  await keyboard.press('Enter')
  // Goes in as one input, not key by key. The block has to find out by itself that this is JSON.
  await keyboard.insertText('{"port": 8080, "hosts": ["a"]}')
  await expect(page.locator('.note-code-block')).toHaveAttribute('data-lang', 'json')

  await command(page, 'форм json')
  // The editor keeps its lines in separate elements, so their text is read without line breaks.
  // What is left of the formatting are the indents, two and four spaces.
  await expect(code(page)).toContainText('{  "port": 8080,  "hosts": [    "a"  ]}')
  await command(page, 'json yaml')
  await expect(page.locator('.note-code-block')).toHaveAttribute('data-lang', 'yaml')
  await expect(code(page)).toBeFocused()
  await command(page, 'блок в текст')
  await expect(page.locator('.ProseMirror p').first()).toHaveText('port: 8080')

  await command(page, 'скоп ссыл стр')
  await expect(page.getByText('Ссылка скопирована')).toBeVisible()
  expect(await page.evaluate(() => navigator.clipboard.readText())).toMatch(/^zelkora:.*\/note\//)
  await command(page, 'горяч')
  // The arrows scroll it.
  await expect(page.getByTestId('hotkey-cheatsheet').locator('div[tabindex="0"]')).toBeFocused()
  await keyboard.press('F1')
})

test('what is made by its name opens, and the list follows what is open', async ({ app }) => {
  const { page } = app
  const { keyboard } = page
  await leaveWelcome(page)
  await command(page, 'нов зад')
  await expect(page.locator('[data-workspace-tab]')).toHaveCount(2)
  await expect(page.locator('.ProseMirror')).toBeFocused()
  await keyboard.type('Позвонить')
  await expect(page.locator('.ProseMirror')).toHaveText('Позвонить')

  await keyboard.press('Control+KeyK')
  await keyboard.type('>')
  const row = (name: string) => page.getByRole('option', { name })
  // A task is open and there is no code block in it, so the list offers to delete the task and
  // leaves out the formatting of JSON.
  await expect(row('Удалить задачу')).toBeVisible()
  await expect(row('Форматировать JSON')).toBeHidden()
  await row('Закрыть вкладку').click()
  await expect(page.locator('[data-workspace-tab]')).toHaveCount(1)
})
