/*
 * Takes the program through setting a password, locking, unlocking and removing the protection,
 * and looks at what can be found meanwhile in its files, its memory and its windows. Most tests
 * set the password with `protect`, lock by the palette or by `storage:lock`, and come back through
 * `unlock`. Where timing matters, `lockSlowly` lets a second window with a stalled connection hold
 * up the lock, so that letters can be typed in the gap. A restart brings another page, so
 * `app.page` has to be read anew after it.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { chromium, type Page } from '@playwright/test'
import { startProgram } from '../program'
import { expect, leaveWelcome, reload, test } from './app'
import { protect, unlock } from './password'
import { openSecondWindow } from './second-window'
import { makeTrouble, takeConnection } from './troubled-connection'

const SECRET = 'Ключ от дачи под третьим камнем'

test('a password hides the store, and the phrase opens it again', async ({ app }) => {
  const { page } = app
  const { keyboard } = page
  const text = page.locator('.ProseMirror')
  const lockScreen = page.getByTestId('unlock-screen')
  await leaveWelcome(page)
  await expect(text).toBeFocused()
  await keyboard.type(SECRET)
  // The text has to be found here first, or its absence after the protection would prove nothing.
  // Polling gives the page time to save.
  await expect.poll(() => isOnDisk(app.home)).toBe(true)

  // By keys alone.
  await openProtection(page)
  await page.getByRole('button', { name: 'Защитить хранилище…' }).press('Enter')
  await keyboard.type('первый пароль')
  await keyboard.press('Tab')
  await keyboard.type('первый пароль')
  await keyboard.press('Enter')
  await expect(page.getByText('Хранилище зашифровано', { exact: true })).toBeVisible()
  const words = await page.getByTestId('recovery-phrase').locator('.select-all').allTextContents()
  expect(words).toHaveLength(12)
  const done = page.getByRole('button', { name: 'Готово' })
  await expect(done).toBeDisabled()
  // Escape must not close the phrase before it is confirmed: the checkbox is still needed below.
  await keyboard.press('Escape')
  const isSaved = page.getByRole('checkbox', { name: 'Я записал(а) фразу' })
  // The buttons below it stay in sight, and don't lie over it.
  await isSaved.click({ trial: true })
  await isSaved.press('Space')
  await done.press('Enter')
  await expect(page.getByText('Фраза восстановления: настроена')).toBeVisible()
  await keyboard.press('Escape')
  // Asked once, without polling: by the time the dialog is done, the readable text must already be
  // gone from the files.
  expect(isOnDisk(app.home)).toBe(false)

  await expect(text).toBeFocused()
  await keyboard.type('!')
  await lockByPalette(page)
  // Nor would it stand in a print of the window.
  await expect(page.getByText(SECRET)).toBeHidden()
  // In letters that come as keys.
  await keyboard.type('wrong')
  await keyboard.press('Enter')
  await expect(lockScreen.getByRole('alert')).toHaveText('Неверный пароль · набрано латиницей')
  // The order of focus on this screen is part of the test: two steps and Enter lead from the
  // password to the field for the phrase.
  await keyboard.press('Tab')
  await keyboard.press('Tab')
  await keyboard.press('Enter')
  // Two blanks in front, two between the first six words and line breaks among the other six: the
  // field has to accept the phrase however it was spaced when it was copied.
  await keyboard.insertText(`  ${words.slice(0, 6).join('  ')}\n${words.slice(6).join('\n')}\n`)
  for (const field of ['Новый пароль', 'Новый пароль ещё раз']) {
    await lockScreen.getByPlaceholder(field, { exact: true }).fill('второй пароль')
  }
  await keyboard.press('Enter')
  await expect(lockScreen).toBeHidden()
  await expect(text).toBeFocused()
  await keyboard.type('!')
  // One mark was typed before the lock and one after the phrase had opened the store, both at the
  // end of the text, so the caret came back as well.
  await expect(text).toHaveText(`${SECRET}!!`)

  await app.restart()
  await unlock(app.page, 'второй пароль')
  await expect(app.page.locator('.ProseMirror')).toBeFocused()
})

test('a locked page asks for the password, also after a start', async ({ app }) => {
  await leaveWelcome(app.page)
  await app.page.keyboard.type(SECRET)
  await app.page.evaluate(protect, 'мастер-пароль')
  await command(app.page, 'заблокировать страницу')
  await expect(app.page.getByText('Страница заблокирована')).toBeVisible()

  await app.restart()
  const { page } = app
  const { keyboard } = page
  const text = page.locator('.ProseMirror')
  // Two locks follow one another, and both take the same password: that of the store here, and
  // that of the page once its row is clicked.
  await unlock(page, 'мастер-пароль')
  await page.getByRole('treeitem', { name: 'Новый проект' }).focus()
  await keyboard.press('ArrowRight')
  const row = page.getByRole('treeitem', { name: 'Новая страница' })
  await row.click()
  // This placeholder belongs to the lock of the page. `unlock` looks for «Пароль» exactly, so the
  // two fields can't be taken for each other.
  await expect(page.getByPlaceholder('Мастер-пароль')).toBeFocused()
  await keyboard.type('мастер-пароль')
  await keyboard.press('Enter')
  await expect(text).toHaveText(SECRET)
  // A page of its own would have no lock.
  await text.getByText(SECRET).click({ clickCount: 3 })
  await text.getByText(SECRET).click({ button: 'right' })
  // Waits for an item that the menu does have. Without it, counting the absent one would pass
  // before the menu is open.
  await expect(page.getByRole('menuitem', { name: 'Вырезать' })).toBeVisible()
  await expect(page.getByRole('menuitem', { name: 'Вынести в страницу…' })).toHaveCount(0)
  await keyboard.press('Escape')

  await lockByPalette(page)
  await unlock(page, 'мастер-пароль')
  // Its lock is back with that of the store.
  await expect(text).toHaveCount(0)
  await row.click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Снять замок' }).click()
  await keyboard.type('мастер-пароль')
  await keyboard.press('Enter')
  await expect(page.getByText('Замок снят')).toBeVisible()
  await row.click()
  await expect(text).toHaveText(SECRET)

  await openProtection(page)
  await page.getByRole('button', { name: 'Снять защиту…' }).click()
  await keyboard.type('мастер-пароль')
  await keyboard.press('Enter')
  await expect(page.getByText('Защита снята')).toBeVisible()
  await expect(page.getByRole('button', { name: 'Защитить хранилище…' })).toBeVisible()
  // Without protection the store is readable again, so the same search that failed under the
  // password must now succeed.
  expect(isOnDisk(app.home)).toBe(true)
})

test('a locked window holds nothing of the store, and stands as it stood once it is open', async ({
  app,
}) => {
  const { page } = app
  const { keyboard } = page
  await leaveWelcome(page)
  // In letters that stand in memory as they are.
  await keyboard.type('Lilac Qz7')
  await page.evaluate(protect, 'мастер-пароль')
  await keyboard.press('Control+KeyJ')
  const question = page.getByPlaceholder(/^Спросить/)
  await question.fill('Poplar Qz7')
  const memory = () => memoryOf(page)
  // The snapshot has to show that it can find the words at all, before their absence counts for
  // anything.
  expect(await memory()).toContain('Lilac Qz7')

  await lockByPalette(page)
  const found = await memory()
  // The name of the lock screen proves that the second snapshot caught a living page. «Qz7» is the
  // end of both the page's text and the question that was not sent, so one search covers the two.
  expect(found).toContain('unlock-screen')
  expect(found).not.toContain('Qz7')
  const asked = page.evaluate(() => window.api.invoke('items:list'))
  // The program itself refuses as well; the lock is more than a screen over the window.
  await expect(asked).rejects.toThrow('Хранилище заблокировано')

  await unlock(page, 'мастер-пароль')
  await expect(page.locator('.ProseMirror')).toHaveText('Lilac Qz7')
  await keyboard.press('Control+KeyJ')
  await expect(question).toHaveValue('Poplar Qz7')
})

test('nobody looks into a locked window, and what he left there before goes with the lock', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  await page.evaluate(protect, 'мастер-пароль')
  const tools = await toolsFor(page)
  await tools.open()
  await expect.poll(tools.count).toBe(1)
  // Leaves a mark in each of three places: one that outlives the browser, one that lasts as long
  // as the tab, and one that goes with the document. All of them have to be gone after the lock.
  await page.evaluate(() => {
    localStorage.setItem('spy', 'left')
    sessionStorage.setItem('spy', 'left')
    Object.assign(window, { spy: 'left' })
    // It would rather stay.
    window.addEventListener('beforeunload', event => event.preventDefault())
  })
  await lockByPalette(page)
  await expect.poll(tools.count).toBe(0)
  // Gives one answer for each place, in the order of the list, or null while the document is being
  // replaced. Null equals no expected list, so the poll goes on.
  const left = () =>
    page
      .evaluate(() => [localStorage, sessionStorage, window].map(place => 'spy' in place))
      // It loads anew.
      .catch(() => null)
  await expect.poll(left).toEqual([false, false, false])

  // The page that they saw goes with them.
  await page.evaluate(() => Object.assign(window, { spy: 'left' }))
  // Opened on the locked window, the tools are closed again, and the document is replaced once
  // more, which takes the new mark along.
  await tools.open()
  await expect.poll(left).toEqual([false, false, false])
  await expect.poll(tools.count).toBe(0)
  await unlock(page, 'мастер-пароль')
})

test('a browser of the user’s own goes on after it has unlocked the store', async ({ app }) => {
  await leaveWelcome(app.page)
  await app.page.keyboard.type(SECRET)
  await app.page.evaluate(protect, 'мастер-пароль')
  await app.kill()
  const program = await startProgram(app.home)
  const browser = await chromium.launch({ executablePath: process.env.ZELKORA_BROWSER })
  try {
    const page = await browser.newPage()
    await program.show(page)
    const cookie = async () => (await page.context().cookies()).map(({ value }) => value)
    const former = await cookie()
    await unlock(page, 'мастер-пароль')
    await expect(page.locator('.ProseMirror')).toHaveText(SECRET)
    // Unlocking has to give the browser another cookie than it had while the store was locked. The
    // reload below shows that the new one is accepted.
    expect(await cookie()).not.toEqual(former)
    await page.reload()
    await expect(page.locator('.ProseMirror')).toHaveText(SECRET)
    // What takes the program's own window says so there.
    await command(page, 'открыть файл')
    await expect(page.getByText('собственное окно Zelkora').first()).toBeVisible()
  } finally {
    // The browser and this program were started by the test itself, so it has to end them, also
    // when a check fails.
    await browser.close()
    await program.kill()
  }
})

test('a window that can’t save keeps nobody from a lock who insists, and keeps what was typed in it', async ({
  app,
}) => {
  await leaveWelcome(app.page)
  await app.page.keyboard.type('Раз')
  await app.page.evaluate(protect, 'мастер-пароль')
  await app.kill()
  const program = await startProgram(app.home)
  // Opened from outside, so that the browser comes to the page without a lock screen.
  await program.invoke('storage:unlock', { password: 'мастер-пароль' })
  const browser = await chromium.launch({ executablePath: process.env.ZELKORA_BROWSER })
  try {
    const page = await browser.newPage()
    await program.show(page)
    const text = page.locator('.ProseMirror')
    await expect(text).toHaveText('Раз')
    await takeConnection(page)
    await makeTrouble(page, 'refuse', 180_000)
    await text.click()
    await page.keyboard.press('Control+End')
    await page.keyboard.type(' два')
    // The first request is turned down, because a window holds letters that it can't save. Asking
    // again is the insisting: it goes through although they still aren't stored.
    await expect(program.invoke('storage:lock')).rejects.toThrow('В другом окне')
    await program.invoke('storage:lock')
    await expect(page.getByTestId('unlock-screen')).toBeVisible()

    await makeTrouble(page, 'refuse', 0)
    await unlock(page, 'мастер-пароль')
    // « два» was typed while saving was refused, so it comes from what was kept over the lock. The
    // reload, after the news that it is saved, shows that it has reached the store too.
    await expect(text).toHaveText('Раз два')
    await expect(page.getByText(/^Сохранено/)).toBeVisible()
    await page.reload()
    await expect(text).toHaveText('Раз два')
  } finally {
    await browser.close()
    await program.kill()
  }
})

test('a lock waits for a slow window: what is typed meanwhile is kept, and each has its own view again', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  await page.evaluate(protect, 'мастер-пароль')
  const id = await openTask(page, 'Поездка')
  const second = await openSecondWindow(app.home)
  await second.page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  await expect(second.page.getByText('Поездка').first()).toBeVisible()
  await takeConnection(second.page)
  // Asks the program and not the window, so an entry that is merely shown doesn't count.
  const stored = () =>
    page.evaluate(async id => {
      const item = await window.api.invoke('items:get', { id })
      return item?.checklist?.map(({ text }) => text)
    }, id)
  const lock = (write: () => Promise<void>) => lockSlowly(page, second.page, write)

  await page.getByRole('textbox', { name: 'Добавить пункт' }).click()
  await page.keyboard.type('билеты')
  // The first entry is stored as part of the locking. The second is typed after that, without
  // Enter, and may appear in the store only once it is open again.
  await lock(async () => {
    await expect.poll(stored).toEqual(['билеты'])
    await page.keyboard.type('паспорт')
  })
  await expect.poll(stored).toEqual(['билеты', 'паспорт'])

  // Nothing is typed this time. The second window shows the board, and the first must still come
  // back to its task.
  await lock(async () => {})
  await expect(page.getByRole('textbox', { name: 'Добавить пункт' })).toBeVisible()
  await second.browser.close()
})

test('what is typed in any field while the store is being locked waits there, or is stored once it is open', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  await page.evaluate(protect, 'мастер-пароль')
  // Locks and unlocks once, with `letters` typed in between. No field is clicked here, so they go
  // wherever the caller has left the focus, and the focus has to come back there.
  const typeOn = async (letters: string) => {
    // Once the store is unlocked, browsers from before have no way in.
    const second = await openSecondWindow(app.home)
    await takeConnection(second.page)
    await lockSlowly(page, second.page, () => page.keyboard.type(letters))
    await second.browser.close()
  }

  await openTask(page, 'Поездка')
  await page.getByRole('button', { name: 'Метки' }).first().click()
  const label = page.getByTestId('label-picker-input')
  await label.click()
  await page.keyboard.type('срочно')
  // Nothing is added in the gap: the label was begun before the lock, and has to stand in its
  // field afterwards without having been chosen.
  await typeOn('')
  await expect(label).toHaveValue('срочно')
  await page.keyboard.press('Escape')
  await page.keyboard.press('Escape')

  const project = page.getByRole('treeitem', { name: 'Новый проект' })
  await project.click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Свойства' }).click()
  const goal = page.getByRole('textbox', { name: 'Цель' })
  // Empties the field and leaves the focus in it, so that the keys that follow are typed there.
  await goal.fill('')
  await page.keyboard.type('Доехать')
  await typeOn(' до моря')
  await expect(goal).toHaveValue('Доехать до моря')
  await expect(goal).toBeFocused()
  await page.getByRole('button', { name: 'Сохранить' }).click()

  await project.click()
  await page.keyboard.press('F2')
  // The whole name is typed in the gap. It has to be carried out as a renaming, with the field
  // closed and no message that asks to repeat it.
  await typeOn('Отпуск')
  const renamed = page.getByRole('treeitem', { name: 'Отпуск' })
  await expect(renamed).toBeVisible()
  await expect(renamed.getByRole('textbox')).toHaveCount(0)
  await expect(page.getByText('Повторите действие')).toHaveCount(0)

  await page.keyboard.press('Control+Comma')
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('button', { name: 'Ассистент', exact: true }).click()
  await dialog.getByRole('textbox', { name: 'Персона' }).click()
  await page.keyboard.press('Control+End')
  // Added at the end of whatever the field holds, which is why the check below looks for a part of
  // the settings and not for all of them.
  await typeOn(' Говори кратко.')
  const stored = () =>
    page.evaluate(async () => {
      const [project] = await window.api.invoke('projects:list')
      const assistant = await window.api.invoke('assistant:get-config')
      return [project?.name, project?.goal, JSON.stringify(assistant)]
    })
  await expect
    .poll(stored)
    .toEqual(['Отпуск', 'Доехать до моря', expect.stringContaining('Говори кратко.')])
})

test('a dialog half filled in goes on above its page, though the lock before came at the board', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  await page.keyboard.type('Уважаемый клиент')
  await page.evaluate(protect, 'мастер-пароль')
  // The first lock comes while the board is in front. At the second one, which comes over the
  // dialog, this older view must not be brought back in place of the page.
  await page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  await lockByPalette(page)
  await unlock(page, 'мастер-пароль')
  await page.locator('[data-tab-id]').first().click()

  await page.getByRole('button', { name: 'Действия', exact: true }).click()
  await page.getByText('Сохранить как шаблон…').click()
  const name = page.getByLabel('Имя шаблона')
  await expect(name).toBeFocused()
  await page.keyboard.type('Письмо')
  // The window may load anew while the call is under way, which makes `evaluate` fail. Its outcome
  // doesn't matter here: `unlock` waits for the password field itself.
  await page.evaluate(() => window.api.invoke('storage:lock')).catch(() => {})
  await unlock(page, 'мастер-пароль')
  await expect(name).toBeFocused()
  // Typed without a click, so both the focus and the caret behind «Письмо» have to be back.
  await page.keyboard.type(' клиенту')
  await expect(name).toHaveValue('Письмо клиенту')
  await expect(page.getByText('Уважаемый клиент')).toBeVisible()

  // So does a new card.
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  await page.getByRole('button', { name: '+ Задача' }).nth(1).click()
  await page.keyboard.type('Позвонить')
  await page.evaluate(() => window.api.invoke('storage:lock')).catch(() => {})
  await unlock(page, 'мастер-пароль')
  await page.keyboard.type(' в налоговую')
  await expect(page.getByLabel('Название карточки')).toHaveValue('Позвонить в налоговую')
})

test('a name that was left half typed is stored before the store is locked', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  await page.evaluate(protect, 'мастер-пароль')
  await page.getByRole('treeitem', { name: 'Новый проект' }).click()
  await page.keyboard.press('F2')
  await page.keyboard.type('Отпуск')
  // Nobody has been there for a minute.
  await page.evaluate(() => {
    // Puts the window's clock a minute ahead, so that the last key seems long past without any
    // waiting.
    const now = performance.now.bind(performance)
    performance.now = () => now() + 60_000
  })
  await page.evaluate(() => window.api.invoke('storage:lock')).catch(() => {})
  await expect(page.getByTestId('unlock-screen')).toBeVisible()
  // What the window held in memory ends with the program, so the name has to come from the store.
  // Enter was not pressed at any point.
  await app.kill()
  await app.start()
  await unlock(app.page, 'мастер-пароль')
  await expect(app.page.getByRole('treeitem', { name: 'Отпуск' })).toBeVisible()
})

test('another browser shows nothing of a locked store to its tools, though a name is half typed there', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  await page.evaluate(protect, 'мастер-пароль')
  await page.keyboard.type(SECRET)
  // The other browser can show the text only when it is stored, so this has to come before it is
  // opened.
  await expect(page.getByText(/^Сохранено/)).toBeVisible()
  const { browser, page: other } = await openSecondWindow(app.home)
  await other.getByRole('button', { name: 'Развернуть проект' }).click()
  await other.locator('[data-open-item]').first().click()
  await expect(other.locator('.ProseMirror')).toContainText(SECRET)
  await other.getByRole('treeitem', { name: 'Новый проект' }).click({ button: 'right' })
  await other.getByRole('menuitem', { name: 'Свойства' }).click()
  await other.getByRole('textbox', { name: 'Цель' }).fill('Доехать')

  await page.evaluate(() => window.api.invoke('storage:lock')).catch(() => {})
  await expect(other.getByTestId('unlock-screen')).toBeVisible()
  // `content` gives the whole markup, hidden elements included. A page that was merely covered by
  // the lock screen would still be found in it.
  await expect.poll(() => other.content()).not.toContain(SECRET)
  await browser.close()

  // The end of a name is that its field is left.
  await unlock(page, 'мастер-пароль')
  const naming = await openSecondWindow(app.home)
  await naming.page.getByRole('treeitem', { name: 'Новый проект' }).click()
  await naming.page.keyboard.press('F2')
  await naming.page.keyboard.type('Отпуск')
  await page.evaluate(() => window.api.invoke('storage:lock')).catch(() => {})
  // The program's own window opens with the other one.
  await unlock(naming.page, 'мастер-пароль')
  // The name was given in the other browser and ended by the lock alone. That it stands in this
  // window shows that it was stored, and not just kept where it was typed.
  await expect(page.getByRole('treeitem', { name: 'Отпуск' })).toBeVisible()
  await naming.browser.close()
})

// Answers its id.
async function openTask(page: Page, title: string): Promise<string> {
  const id = await page.evaluate(async title => {
    const [project] = await window.api.invoke('projects:list')
    const task = { type: 'task', title, project_id: project?.id ?? '' } as const
    return (await window.api.invoke('items:create', task)).id
  }, title)
  // Goes by the search, so that the task opens from whatever view is in front.
  await page.keyboard.press('Control+KeyK')
  await page.keyboard.type(title)
  await page.getByRole('option', { name: title }).first().click()
  return id
}

// Another window holds it up until `write` is done, which begins when this one has saved.
async function lockSlowly(page: Page, other: Page, write: () => Promise<void>): Promise<void> {
  // Null while the locked window loads anew.
  const notedView = () =>
    page.evaluate(() => sessionStorage.getItem('zelkora:view-over-lock')).catch(() => null)
  // A view noted at an earlier lock would end the poll below at once, before this lock has got
  // anywhere.
  await page.evaluate(() => sessionStorage.removeItem('zelkora:view-over-lock'))
  await makeTrouble(other, 'stall', 60_000)
  // Not awaited yet, as the call can't end while the other window is stalled. The promise is kept,
  // so that it can be awaited after the stall is lifted.
  const isLocked = page.evaluate(() => window.api.invoke('storage:lock')).catch(() => {})
  // A noted view is the sign that this window has saved. From here until the stall is lifted,
  // `write` types into the gap.
  await expect.poll(notedView).not.toBeNull()
  await write()
  await makeTrouble(other, 'stall', 0)
  await isLocked
  // Also over a page that stays behind the screen.
  await expect(page.getByRole('button', { name: 'Забыли пароль?' })).toBeVisible()
  await unlock(page, 'мастер-пароль')
}

async function toolsFor(page: Page) {
  const session = await page.context().browser()?.newBrowserCDPSession()
  // Asks the browser as a whole, because the tools are a target of their own that the page doesn't
  // list. Without a session the list is empty and the count 0.
  const targets = async () => (await session?.send('Target.getTargets'))?.targetInfos ?? []
  return {
    count: async () => (await targets()).filter(({ url }) => url.startsWith('devtools:')).length,
    async open() {
      const shown = (await targets()).find(({ url }) => url === page.url())
      // Younger than the types.
      await session?.send('Target.openDevTools' as 'Target.activateTarget', {
        targetId: shown?.targetId ?? '',
      })
    },
  }
}

// As the browser's tools for developers show it.
async function memoryOf(page: Page): Promise<string> {
  const session = await page.context().newCDPSession(page)
  const parts: string[] = []
  // The snapshot arrives as events while the command runs, so the listener has to stand before it
  // is sent. The parts are joined without a separator, since a word may be split between two of
  // them.
  session.on('HeapProfiler.addHeapSnapshotChunk', ({ chunk }) => parts.push(chunk))
  await session.send('HeapProfiler.takeHeapSnapshot')
  await session.detach()
  return parts.join('')
}

test('the password may be typed while the window is still loading', async ({ app }) => {
  await leaveWelcome(app.page)
  await app.page.keyboard.type('notes')
  await app.page.evaluate(protect, 'long password')
  await app.restart()
  const { page } = app
  const { keyboard } = page
  const field = page.getByPlaceholder('Пароль', { exact: true })
  await expect(field).toBeFocused()
  // Holds back the window's scripts until `write` is done, so that the keys come to a page that
  // has its `api` but none of its own code yet. What becomes of them is seen only after `goOn`.
  const loadSlowly = async (write: () => Promise<void>) => {
    let goOn = () => {}
    const isTyped = new Promise<void>(resolve => {
      goOn = resolve
    })
    // The routes of former calls stay, but Playwright asks the newest first, so each load waits
    // for its own `goOn`.
    await page.route(/\/assets\/.*\.js/, route => isTyped.then(() => route.continue()))
    await reload(page)
    // Nothing is painted yet.
    await page.waitForFunction(() => window.api, null, { polling: 50 })
    await write()
    goOn()
  }
  // These letters come before the scripts and the other four after them. Together they have to
  // make the password, with nothing lost or doubled.
  await loadSlowly(() => keyboard.type('long pass'))
  await expect(field).toHaveValue('long pass')
  await keyboard.type('word')
  await keyboard.press('Enter')
  await expect(page.locator('.ProseMirror')).toBeFocused()
  // A lock comes while one gives a name.
  const text = page.locator('.ProseMirror')
  await page.locator('[data-tab-active]').dblclick()
  await expect(page.locator('.tab-input')).toBeFocused()
  await keyboard.type('Let')
  const lock = page.evaluate(() => window.api.invoke('storage:lock')).catch(() => {})
  // The lock is on its way, so part of these letters may reach the password field. That is why it
  // is filled anew below, and why the name is only checked for «Let».
  await keyboard.type('ters to Anna and Maria')
  await lock
  await expect(field).toBeFocused()
  await field.fill('long password')
  await keyboard.press('Enter')
  // Behind it the page has been there all the time.
  await expect(field).toHaveCount(0)
  await expect(text).toHaveText('notes')
  await expect(page.locator('[data-tab-active]')).toContainText('Let')

  // An open store has a page for them.
  await text.click()
  // Puts «notes» on the clipboard; End then drops the selection, so that typing doesn't replace
  // the text.
  await keyboard.press('Control+KeyA')
  await keyboard.press('Control+KeyC')
  await keyboard.press('End')
  // Keys and pasting have to be carried out in their order: «notes», then « and», then « more »,
  // then the copied «notes».
  await loadSlowly(async () => {
    await keyboard.type(' and')
    await keyboard.press('End')
    await keyboard.type(' more ')
    await keyboard.press('Control+KeyV')
  })
  await expect(text).toHaveText('notes and more notes')
  // The new page divides the letters: the mark before the shortcut belongs to the old page, and
  // the words after it to the new one.
  await loadSlowly(async () => {
    await keyboard.type('!')
    await keyboard.press('Control+KeyN')
    await keyboard.type('a new page')
  })
  await expect(text).toHaveText('a new page')
  await page.locator('[data-tab-id]').first().click()
  await expect(text).toHaveText('notes and more notes!')
})

test('whoever types on as soon as the store is open writes in the page that comes back', async ({
  app,
}) => {
  const { page } = app
  const { keyboard } = page
  const text = page.locator('.ProseMirror')
  const lockAndType = async (words: string) => {
    await lockByPalette(page)
    // Comes after the lock, because the window loads anew with it and would lose the slower
    // `invoke`.
    await page.evaluate(answerSlowly)
    await page.getByPlaceholder('Пароль', { exact: true }).fill('мастер-пароль')
    await keyboard.press('Enter')
    // Goes on the moment the screen is gone. With every answer delayed, the page may not be back
    // yet, and the words have to wait for it.
    await page.getByTestId('unlock-screen').waitFor({ state: 'hidden' })
    await keyboard.type(words)
  }
  await leaveWelcome(page)
  await keyboard.type('notes')
  await page.evaluate(protect, 'мастер-пароль')
  await lockAndType(' and more')
  await expect(text).toHaveText('notes and more')

  // Without a tab it is the one last worked on.
  await keyboard.press('Control+KeyW')
  await expect(text).toHaveCount(0)
  await lockAndType(' words')
  await expect(text).toHaveText('notes and more words')

  // The calendar has single keys.
  await keyboard.press('Control+KeyW')
  await page.getByRole('button', { name: 'Календарь' }).click()
  // With no page in front, nothing may catch the keys: the «m» below has to reach the calendar,
  // which shows its month by it.
  await lockAndType('')
  await expect(page.getByRole('button', { name: 'Месяц' })).toBeVisible()
  await keyboard.press('m')
  await expect(page.getByRole('button', { name: 'Месяц' })).toHaveAttribute('aria-pressed', 'true')
})

test('what is typed after a lock where no page comes back is not written into the next new one', async ({
  app: { page },
}) => {
  const { keyboard } = page
  const text = page.locator('.ProseMirror')
  await leaveWelcome(page)
  await keyboard.type('diary')
  await page.evaluate(protect, 'мастер-пароль')
  await command(page, 'заблокировать страницу')
  await expect(text).toHaveCount(0)
  await lockByPalette(page)
  await unlock(page, 'мастер-пароль')
  await expect(page.getByRole('button', { name: 'Новая задача' })).toBeVisible()
  // No page is open to take this word. If it were kept for later, it would stand before «list» in
  // the page that is made next.
  await keyboard.type('secret')
  await keyboard.press('Control+KeyN')
  await expect(text).toBeFocused()
  await keyboard.type('list')
  await expect(text).toHaveText('list')
})

test('whoever has typed behind the news of an update can type the password after a lock', async ({
  app,
}) => {
  await leaveWelcome(app.page)
  await app.page.evaluate(protect, 'мастер-пароль')
  // Pretends that the news was last seen at an old version, so that the next start shows it.
  await app.page.evaluate(() =>
    window.api.invoke('settings:save', { changelogSeenVersion: '0.0.1' }),
  )
  await app.restart()
  const { page } = app
  await unlock(page, 'мастер-пароль')
  await expect(page.getByRole('dialog', { name: /Zelkora обновлён до/ })).toBeVisible()
  // Goes into the page behind the dialog, where it is found at the end. The keyboard must not stay
  // tied to that page once the store is locked.
  await page.keyboard.type('milk')
  await page.evaluate(() => window.api.invoke('storage:lock').catch(() => {}))
  const field = page.getByPlaceholder('Пароль', { exact: true })
  await expect(field).toBeFocused()
  // Just tries whether keys reach the field. `unlock` selects what stands there and types the
  // password over it.
  await page.keyboard.type('master')
  await expect(field).toHaveValue('master')
  await unlock(page, 'мастер-пароль')
  await expect(page.locator('.ProseMirror')).toHaveText('milk')
})

test('nothing that was written can be read on the disk', async ({ app }) => {
  const { page } = app
  const { keyboard } = page
  await leaveWelcome(page)
  // In letters that every form of storing leaves as they are.
  const words = ['Lilac', 'Poplar', 'Hazel', 'Willow', 'Rowan'].map(word => `${word}Qz7`)
  // Each word marks one place that might leave it on the disk: a project's name, a page, the
  // search, a question to the assistant and a quick note. A hit therefore tells which of them has
  // leaked.
  const [inProject = '', inText = '', inSearch = '', inQuestion = '', inNote = ''] = words
  await page.evaluate(protect, 'мастер-пароль')
  const id = await page.evaluate(
    async name => (await window.api.invoke('projects:create', { name })).id,
    inProject,
  )
  // Whatever the window remembers of it.
  await page.getByRole('treeitem', { name: inProject }).click()
  await page.getByRole('treeitem', { name: inProject }).press('ArrowRight')
  await page.getByRole('button', { name: 'Новая страница' }).first().click()
  await page.locator('.ProseMirror').first().click()
  await keyboard.type(inText)
  await keyboard.press('Control+KeyK')
  await keyboard.type(inSearch)
  await keyboard.press('Escape')
  await keyboard.press('Control+KeyJ')
  await keyboard.type(inQuestion)
  await lockByPalette(page)
  // The store is already locked, so the note can't go into it yet and is kept among the drafts.
  await page.evaluate(() => window.api.invoke('capture:show'))
  const capture = await app.pageAt('/capture/')
  const field = capture.getByRole('textbox', { name: 'Быстрый захват' })
  await field.pressSequentially(inNote)
  await expect.poll(() => existsSync(join(app.home, 'drafts'))).toBe(true)
  // Drafts are kept one after another: the first answer comes after the one that is on its way, the
  // second after the last one.
  for (let answers = 0; answers < 2; answers++) {
    await capture.evaluate(() => window.api.invoke('storage:status'))
  }

  // As after a theft: the program was not asked.
  await app.kill()
  // The project's id is looked for like the words, so what merely points to it counts as well.
  expect(readableWords(app.home, [...words, id])).toEqual([])

  // The note is there again.
  await app.start('--capture')
  // Opens the store without the lock screen. The window is then loaded anew, so that the note has
  // to come from the kept draft.
  await app.page.evaluate(() => window.api.invoke('storage:unlock', { password: 'мастер-пароль' }))
  await app.page.reload()
  await expect(app.page.getByRole('textbox', { name: 'Быстрый захват' })).toHaveValue(inNote)
})

// The archive that is made before a password is set is the user's own.
function readableWords(home: string, words: string[]): string[] {
  // Goes through all folders below `home` and gives a line for each hit, such as the file's name
  // followed by the word. Text is searched as UTF-8 and as UTF-16, since a file may hold it either
  // way.
  return readdirSync(home, { recursive: true, encoding: 'utf8' }).flatMap(name => {
    const content = name.startsWith('backups') ? null : contentOf(join(home, name))
    const isThere = (word: string) =>
      content?.includes(word) || content?.includes(word, 0, 'utf16le')
    return words.filter(isThere).map(word => `${name}: ${word}`)
  })
}

// Null: it is no file, or went along with the browser just now.
function contentOf(path: string): Buffer | null {
  try {
    return readFileSync(path)
  } catch {
    return null
  }
}

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

// In the database or anything beside it.
function isOnDisk(home: string): boolean {
  // `includes` looks for the UTF-8 bytes of the whole sentence, so it has to be stored in one
  // piece. The first check in the tests shows that it is.
  return readdirSync(home)
    .filter(name => name.includes('.db'))
    .some(name => readFileSync(join(home, name)).includes(SECRET))
}

async function openProtection(page: Page): Promise<void> {
  await page.keyboard.press('Control+Comma')
  await page.getByRole('button', { name: 'Защита', exact: true }).click()
}

async function command(page: Page, words: string): Promise<void> {
  await page.keyboard.press('Control+KeyK')
  // The «>» asks the search for commands instead of pages. Enter takes the one that is chosen, so
  // `words` must be enough to bring it to the front.
  await page.keyboard.type(`>${words}`)
  await page.keyboard.press('Enter')
  // Until the search is gone, the next keys of a test could still land in it.
  await expect(page.getByTestId('quick-search')).toBeHidden()
}

/**
 * Runs in the browser, so it may use nothing from this module but `window`. Each request is sent
 * 300 ms late. The method is replaced on `api`, so code that has taken out `invoke` before keeps
 * the fast one.
 */
function answerSlowly(): void {
  const { api } = window
  const { invoke } = api
  api.invoke = async (...request) => {
    await new Promise(resolve => setTimeout(resolve, 300))
    return invoke(...request)
  }
}

/**
 * Returns only when the password field has the focus, so that a caller may type at once.
 */
async function lockByPalette(page: Page): Promise<void> {
  await command(page, 'заблокировать хранилище')
  await expect(page.getByPlaceholder('Пароль', { exact: true })).toBeFocused()
}
