/*
 * Joins two programs through a shared folder and follows a page from one to the other. One founds
 * the sync and protects itself with a password, the other asks to join, and both sides confirm the
 * same code. Only then are writing, a picture, and a deletion with its undoing expected to travel.
 * The steps build on each other: each needs the page and the state that the one before has left.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from '@playwright/test'
import { ProgramWindow, remove } from '../window'
import { expect, leaveWelcome, test } from './app'
import { protect } from './password'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

const PROJECT_ID = 'data-sidebar-project-id'
const text = (page: Page) => page.locator('.ProseMirror')

test('two computers are joined by a code, and a word typed on one appears on the other', async () => {
  const shared = mkdtempSync(join(tmpdir(), 'zelkora-shared-'))
  // Each program gets a home directory of its own, as two computers would have, but both get the
  // same shared folder.
  const windows = ['one', 'other'].map(
    name => new ProgramWindow(mkdtempSync(join(tmpdir(), `zelkora-${name}-`)), shared),
  )
  // The array has exactly two entries, which its type doesn't tell.
  const [first, second] = windows as [ProgramWindow, ProgramWindow]
  try {
    await Promise.all(windows.map(window => window.start()))
    // Read only after both have started.
    const [one, other] = [first.page, second.page]
    await leaveWelcome(one)
    await expect(text(one)).toBeFocused()
    await one.keyboard.type('паспорт')
    await one.getByRole('textbox', { name: /Название|заголов/i }).fill('В дорогу')
    await one.keyboard.press('Enter')
    await expect(one.getByText(/^Сохранено/)).toBeVisible()

    const founding = await openWizard(one, 'Настроить с нуля')
    await founding.getByRole('radio', { name: 'Нет, приватность важнее' }).click()
    await founding.getByRole('button', { name: 'Включить синхронизацию' }).click()
    await expect(founding.getByText('Синхронизация включена')).toBeVisible()
    await founding.getByRole('button', { name: 'Готово' }).click()

    const password = 'мастер-пароль'
    // Runs in the page of the first program, so it gets the password as an argument and can't see
    // the variables of this test.
    await one.evaluate(protect, password)

    await leaveWelcome(other)
    const joining = await openWizard(other, 'Подключить к уже работающей')
    // There is no phrase yet, and what was typed is mended where it stands.
    await joining.getByRole('button', { name: 'вручную по фразе' }).click()
    // Seven words and the beginning of the eighth. After the refusal "семь" is typed without a
    // click, and "во" becomes "восемь" only if text, focus and caret have stayed.
    await other.keyboard.type('раз два три четыре пять шесть семь во')
    await other.keyboard.press('Enter')
    await expect(joining.getByRole('alert')).toBeVisible()
    await other.keyboard.type('семь')
    await expect(joining.getByRole('textbox')).toHaveValue(/ восемь$/)
    await joining.getByRole('button', { name: 'Назад' }).click()
    await joining.getByRole('button', { name: 'Запросить подключение' }).click()
    const code = joining.getByText(/^\d{6}$/)
    await expect(code).toBeVisible()
    await one.getByRole('button', { name: 'Посмотреть' }).click()
    const asking = one.getByRole('dialog', { name: 'Подключить новый компьютер?' })
    // The first program has to show the very code that the second one displays. That is what the
    // two people compare.
    await expect(asking.getByText((await code.textContent()) ?? '')).toBeVisible()
    await asking.getByRole('button', { name: 'Коды совпали' }).click()
    // Whoever finds the window open lets nobody in.
    const owner = one.getByRole('dialog', { name: 'Подтвердите паролем' })
    await expect(owner.getByPlaceholder('Мастер-пароль')).toBeFocused()
    await one.keyboard.type(password)
    await one.keyboard.press('Enter')
    await expect(asking).toBeHidden()
    // The joining side confirms too. The approval of the first program alone doesn't finish it.
    await joining.getByRole('button', { name: 'Коды совпали' }).click()
    await expect(joining.getByText('Подключено — синхронизация включена')).toBeVisible()
    // The password of the first stays there.
    await expect(joining.getByRole('button', { name: 'Защитить хранилище…' })).toBeVisible()
    await joining.getByRole('button', { name: 'Готово' }).click()

    for (const page of [one, other]) await page.keyboard.press('Escape')
    // What the program made for the first page of a new computer is not brought along.
    const projects = other.getByRole('treeitem', { level: 1 })
    const id = await one.getByRole('treeitem', { level: 1 }).getAttribute(PROJECT_ID)
    // The same id, and not just the same name: both computers start with a project called "Новый
    // проект". The check after it allows just one project in the list, so the one of the second
    // computer must have gone.
    await expect(other.locator(`[${PROJECT_ID}="${id}"]`)).toBeVisible()
    await expect(projects).toHaveText(/Новый проект/)
    await projects.getByRole('button', { name: 'Развернуть' }).click()
    await other.getByRole('treeitem', { name: 'В дорогу' }).click()
    await expect(text(other)).toContainText('паспорт')
    await text(one).getByText('паспорт').click()
    // Puts the caret behind the word. It stays there for the typing at the same time below.
    await one.keyboard.press('End')
    await one.keyboard.type(', билеты')
    await expect(text(other)).toContainText('паспорт, билеты')

    // Both write on, each in the page as he last saw it.
    await text(other).getByText('паспорт').click()
    await other.keyboard.press('Home')
    // Both type at once in the same line, one at its end and one at its start. Neither may
    // overwrite the other: "взять ", "паспорт, билеты" and " и деньги" must all stand in both
    // windows.
    await Promise.all([one.keyboard.type(' и деньги'), other.keyboard.type('взять ')])
    for (const page of [one, other]) {
      await expect(text(page)).toContainText('взять паспорт, билеты и деньги')
    }

    await pastePicture(one)
    const picture = text(other).locator('img')
    await expect(picture).toBeVisible()
    // An image whose data hasn't arrived can have its place in the page as well. Its natural width
    // is 0 until it is loaded.
    await expect
      .poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth))
      .toBe(1)

    const row = other.getByRole('treeitem', { name: 'В дорогу' })
    await row.focus()
    await other.keyboard.press('Delete')
    await other.getByRole('button', { name: 'Удалить', exact: true }).click()
    await expect(one.getByText('Страница удалена')).toBeVisible()
    // Undone in the window that didn't delete the page. The row must then come back in the other
    // one, where it was deleted.
    await one.getByRole('button', { name: 'Восстановить' }).click()
    await expect(one.getByText('Страница удалена')).toBeHidden()
    await expect(row).toBeVisible()
  } finally {
    for (const window of windows) {
      // The program has to end before its home directory is removed. The shared folder goes last,
      // when neither uses it any more.
      await window.kill()
      await remove(window.home)
    }
    await remove(shared)
  }
})

async function pastePicture(page: Page): Promise<void> {
  // Builds the file and the paste event within the browser, so the clipboard of the system is
  // neither needed nor changed.
  await text(page).evaluate(editor => {
    const point = 'R0lGODlhAQABAIAAAP8AAP///yH5BAAAAAAALAAAAAABAAEAAAICRAEAOw=='
    // `atob` gives one character for each byte, and its code is the value of that byte.
    const bytes = Uint8Array.from(atob(point), letter => letter.charCodeAt(0))
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File([bytes], 'point.gif', { type: 'image/gif' }))
    // The event must bubble and be cancelable, like a real paste, so that the editor's handlers
    // get it and can stop the default.
    const paste = { clipboardData, bubbles: true, cancelable: true }
    editor.dispatchEvent(new ClipboardEvent('paste', paste))
  })
}

// Up to the step behind the check of the folder.
async function openWizard(page: Page, role: string) {
  await page.keyboard.press('Control+Comma')
  await page.getByRole('button', { name: 'Синхронизация' }).click()
  await page.getByRole('button', { name: role }).click()
  // Found by a part of its name, so that it serves for founding as well as for joining.
  const wizard = page.getByRole('dialog', { name: /синхронизаци/ })
  await wizard.getByRole('button', { name: 'Подключить моё облако' }).click()
  await wizard.getByRole('button', { name: 'Выбрать папку вручную…' }).click()
  return wizard
}
