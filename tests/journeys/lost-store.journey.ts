/*
 * Takes the database file from the app twice and follows both ways out that the app then offers:
 * bringing a backup back, and starting with an empty store. The backup names read before the first
 * loss are held to the end, where all of them must still be there. Each step reads app.page anew,
 * because the window changes with every attach.
 */
import { readdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, leaveWelcome, test } from './app'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

test('a store whose file is gone is not taken for a new one: its backup comes back, or stays', async ({
  app,
}) => {
  await leaveWelcome(app.page)
  await app.page.keyboard.type('Ключи у соседа')
  await expect(app.page.getByText(/^Сохранено/)).toBeVisible()
  await app.page.evaluate(() => window.api.invoke('backup:run-now'))
  const backups = () =>
    readdirSync(join(app.home, 'backups')).filter(name => /^zelkora-backup.*\d-\w+$/.test(name))
  const made = backups()

  const loseStore = async () => {
    await app.end()
    // The app has ended before its files go. With force, a side file that isn't there is no error.
    for (const end of ['', '-wal', '-shm']) {
      rmSync(join(app.home, `zelkora.db${end}`), { force: true })
    }
    app.launch()
    await app.attach()
    await expect(app.page.getByText(/^Файла хранилища нет на месте/)).toBeVisible()
  }
  const open = async () => {
    // The old window has to be gone first, so that what follows is read from the new one.
    await expect.poll(() => app.page.isClosed()).toBe(true)
    await app.attach()
  }
  await loseStore()
  if (process.env.SHOT) await app.page.screenshot({ path: `${process.env.SHOT}-1.png` })
  await app.page.getByRole('button', { name: 'Вернуть бэкап от' }).click()
  await open()
  await expect(app.page.locator('.ProseMirror')).toHaveText('Ключи у соседа')

  await loseStore()
  await app.page.getByRole('button', { name: 'Начать с пустого хранилища' }).click()
  await open()
  await expect(app.page.getByRole('treeitem', { name: 'Новый проект' })).toBeVisible()
  await expect(app.page.getByText('Ключи у соседа')).toHaveCount(0)
  if (process.env.SHOT) await app.page.screenshot({ path: `${process.env.SHOT}-2.png` })
  // A former store keeps all that it has, however many the new one makes.
  await app.page.evaluate(async () => {
    const { invoke } = window.api
    await invoke('settings:save', { backup: { keepCount: 1 } })
    for (let count = 0; count < 2; count++) await invoke('backup:run-now')
  })
  expect(backups()).toEqual(expect.arrayContaining(made))
  // With keepCount at 1, two runs leave one new backup: if made holds 1 name, 2 are expected, not
  // 3.
  expect(backups()).toHaveLength(made.length + 1)
})
