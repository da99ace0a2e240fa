/*
 * Drives the settings dialog through making a backup and replacing everything with one. Each test
 * types or protects something first, puts a backup or an archive into the folder where the file
 * dialogs choose, and then restores it by typing the confirmation word. They differ in what is
 * restored: a backup after its project was deleted, an exported archive over a page that is still
 * open, and a backup that opens only with its password.
 */
import { copyFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, leaveWelcome, test } from './app'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

test('a backup brings back a deleted project with what was typed a moment before', async ({
  app,
}) => {
  const { page, files } = app
  await leaveWelcome(page)
  // A locator looks the element up anew at each use, so this one also serves for the text that
  // comes back after the restore.
  const text = page.getByRole('textbox', { name: 'Текст заметки' })
  await expect(text).toBeFocused()
  // Nothing here waits for the note to be saved. The backup has to contain these words all the
  // same, which the last line of the test checks.
  await page.keyboard.type('Ключи у соседа')

  await page.keyboard.press('Control+Comma')
  const settings = page.getByRole('dialog', { name: 'Настройки' })
  await settings.getByRole('button', { name: 'Данные' }).click()
  // The dialogs of the test choose in one folder.
  await settings.getByRole('button', { name: 'Выбрать…' }).click()
  await expect(settings.getByText(files)).toBeVisible()
  await settings.getByRole('button', { name: 'Сделать бэкап сейчас' }).click()
  await expect(page.getByText(`Бэкап сохранён: ${files}`)).toBeVisible()
  // On a slow machine the first one has been made by itself meanwhile.
  await expect(settings.getByText(/Копий: [12]/)).toBeVisible()
  await page.keyboard.press('Escape')

  await page.getByRole('treeitem', { name: 'Новый проект' }).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Удалить…' }).click()
  await page.getByRole('button', { name: 'Удалить' }).click()
  // The page must be gone before the restore begins, or the text found at the end could be the old
  // one.
  await expect(text).toHaveCount(0)

  await page.keyboard.press('Control+Comma')
  await settings.getByRole('button', { name: 'Заменить всё…' }).click()
  await page.getByTestId('confirm-word-input').fill('ЗАМЕНИТЬ')
  await page.getByRole('button', { name: 'Восстановить', exact: true }).click()
  await expect(page.getByText('Восстановлено из образа: проектов 1, страниц 1.')).toBeVisible()
  await page.keyboard.press('Escape')
  await page.getByRole('treeitem', { name: 'Новый проект' }).click()
  // The restored project is opened in the tree with the arrow key, so that its page can be
  // clicked.
  await page.keyboard.press('ArrowRight')
  await page.getByRole('treeitem', { name: 'Новая страница' }).click()
  await expect(text).toHaveText('Ключи у соседа')
})

test('a portable archive takes the place of everything below an open page', async ({ app }) => {
  const { page, files } = app
  await leaveWelcome(page)
  await page.keyboard.type('Ключи у соседа')
  const { filePath } = await page.evaluate(() => window.api.invoke('export:all', {}))
  // The export chooses its own path, while the restore takes its file from the dialogs' folder, so
  // the archive is copied there.
  copyFileSync(filePath, join(files, 'archive.zip'))

  await page.keyboard.press('Control+Comma')
  const settings = page.getByRole('dialog', { name: 'Настройки' })
  await settings.getByRole('button', { name: 'Данные' }).click()
  await settings.getByRole('button', { name: 'Заменить всё…' }).click()
  await page.getByTestId('confirm-word-input').fill('ЗАМЕНИТЬ')
  await page.getByRole('button', { name: 'Восстановить', exact: true }).click()
  await expect(page.getByText('Восстановлено: проектов 1, страниц 1')).toBeVisible()
})

test('a backup with a password asks for it before it replaces anything', async ({ app }) => {
  const { page, files } = app
  await leaveWelcome(page)
  await page.evaluate(async () => {
    const { invoke } = window.api
    await invoke('storage:protect', { password: 'пароль бэкапа', trustDevice: false })
    // Protecting the storage goes on after the call has returned. The status is asked again and
    // again until the attachments are no longer busy, so that the backup is made from storage that
    // is protected throughout.
    while ((await invoke('storage:status')).attachments?.status === 'busy');
  })
  await page.keyboard.press('Control+Comma')
  const settings = page.getByRole('dialog', { name: 'Настройки' })
  await settings.getByRole('button', { name: 'Данные' }).click()
  await settings.getByRole('button', { name: 'Выбрать…' }).click()
  await expect(settings.getByText(files)).toBeVisible()
  await settings.getByRole('button', { name: 'Сделать бэкап сейчас' }).click()
  await expect(page.getByText(`Бэкап сохранён: ${files}`)).toBeVisible()
  await settings.getByRole('button', { name: 'Заменить всё…' }).click()

  const secret = page.getByLabel('Введите пароль или recovery-фразу этого бэкапа')
  await expect(secret).toBeFocused()
  // Fills in the password and the confirmation word anew for each try. The wrong password goes
  // first: it must leave the dialog usable, since the second call fills the same fields.
  const restore = async (password: string) => {
    await secret.fill(password)
    await page.getByTestId('confirm-word-input').fill('ЗАМЕНИТЬ')
    await page.getByRole('button', { name: 'Восстановить', exact: true }).click()
  }
  await restore('другой пароль')
  await expect(page.getByText('Этот пароль не открывает бэкап')).toBeVisible()
  await restore('пароль бэкапа')
  // After the restore the storage is locked, and it is the backup's password that opens it.
  await expect(page.getByTestId('unlock-screen')).toBeVisible()
  await expect(page.getByText('Разблокируйте хранилище паролем этого бэкапа.')).toBeVisible()
})
