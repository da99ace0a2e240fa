/*
 * Walks through the sync wizard against a WebDAV server of its own. It is first offered a folder
 * and then a password that it must refuse, and only then goes through. Later the server changes
 * its password, and the program must ask for the new one and go on syncing.
 */
import { PASSWORD, startWebdavServer } from '../sync/storage-servers'
import { expect, leaveWelcome, test } from './app'

test('a storage is checked before sync is set up in it, and its new password is entered later', async ({
  app,
}) => {
  const server = await startWebdavServer()
  const { page } = app
  await leaveWelcome(page)
  await page.keyboard.press('Control+Comma')
  await page.getByRole('button', { name: 'Синхронизация' }).click()
  await page.getByRole('button', { name: 'Настроить с нуля' }).click()
  const wizard = page.getByRole('dialog', { name: 'Настройка синхронизации' })
  // Looks only inside the wizard, so that a button of the same name in the settings behind it
  // isn't pressed.
  const press = (name: string) => wizard.getByRole('button', { name }).click()

  // The dialogs of the test choose a folder inside the program's own.
  await press('Подключить моё облако')
  await press('Выбрать папку вручную…')
  await expect(wizard.getByText('программа хранит сами заметки')).toBeVisible()
  await expect(wizard.getByRole('button', { name: 'Далее' })).toBeDisabled()
  await press('Назад')

  await press('Настроить вручную')
  await wizard.getByPlaceholder('URL').fill(`http://127.0.0.1:${server.port}`)
  await wizard.getByPlaceholder('Пользователь').fill('anna')
  // Wrong on purpose. The wizard must name the reason and let one go back.
  await wizard.getByPlaceholder('Пароль').fill('не тот')
  await page.keyboard.press('Enter')
  await expect(wizard.getByText('не принял имя или пароль')).toBeVisible()
  await press('Назад')
  // The rest is as it was typed.
  await wizard.getByPlaceholder('Пароль').fill(PASSWORD)
  await page.keyboard.press('Enter')
  await expect(wizard.getByText('Хранилище пустое')).toBeVisible()
  await press('Далее')
  await expect(wizard.getByRole('radio', { name: 'Да, облако' })).toBeChecked()
  await press('Включить синхронизацию')
  await expect(wizard.getByText('Синхронизация включена')).toBeVisible()
  await press('Готово')
  await expect(wizard).toHaveCount(0)

  server.changePassword('new 2026')
  // The stored password no longer fits, so this attempt leads to the field for a new one.
  await page.getByRole('button', { name: 'Синхронизировать сейчас', exact: true }).click()
  await page.getByLabel('Пароль').fill('new 2026')
  await page.keyboard.press('Enter')
  await expect(page.getByText('Вход обновлён')).toBeVisible()
  await expect(page.getByText('Синхронизировано')).toBeVisible()
  await server.close()
})
