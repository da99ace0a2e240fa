/*
 * Drives the versions of a page through the interface: saving them by name, comparing them, going
 * to an older one and coming back to the newest text. The tests build up known texts by typing,
 * save some of them, and then check what the editor shows after each move, often across a kill or
 * a restart. Much depends on order: the panel or the list must be open before a version is saved,
 * and Escape closes the list before typing goes on. A restart replaces the page of the program, so
 * whatever follows one has to start from app.page again.
 */
import type { Locator, Page } from '@playwright/test'
import { expect, leaveWelcome, test } from './app'

const code = (page: Page) => page.locator('.cm-content')
const rich = (page: Page) => page.locator('.ProseMirror')
const drawer = (page: Page) => page.getByRole('dialog', { name: 'Версии' })

/**
 * `place` narrows just the first button; the field and the confirming button are looked for in the
 * whole page. A caller with the list open passes the drawer, the others open the versions panel
 * beforehand.
 */
async function saveVersion(page: Page, name: string, place: Page | Locator = page): Promise<void> {
  await place.getByRole('button', { name: 'Сохранить версию…' }).click()
  await page.getByPlaceholder('Название (необязательно)').fill(name)
  await page.getByRole('button', { name: 'Сохранить', exact: true }).click()
}

test('a named version is compared with a former one, word by word', async ({ app: { page } }) => {
  await leaveWelcome(page)
  // Letters typed before the editor has the keyboard would be lost.
  await expect(rich(page)).toBeFocused()
  await page.keyboard.type('Машина придёт в среду\nКлючи у Марины')
  await page.getByRole('button', { name: 'Версии' }).click()
  await saveVersion(page, 'начало')
  // The text is found as part of its paragraph, so the position decides which word the double
  // click selects. It has to fall on "среду", behind "Машина придёт в", and depends on the width
  // of the letters.
  await rich(page)
    .getByText('среду')
    .dblclick({ position: { x: 150, y: 8 } })
  await page.keyboard.type('четверг')

  await page.getByRole('button', { name: 'Версии' }).click()
  await page.getByRole('button', { name: 'Все версии…' }).click()
  await saveVersion(page, 'черновик', drawer(page))
  await expect(page.getByText('Версия сохранена').last()).toBeVisible()
  const card = drawer(page).getByRole('article').filter({ hasText: 'черновик' })
  await expect(card).toContainText('Текущая')
  // What it changed of the version below it, though the text was saved by itself just before.
  await expect(card.getByText('текст', { exact: true })).toBeVisible()
  const showAll = drawer(page).getByLabel('Показать все сохранения')
  await showAll.check()
  const compare = card.getByRole('button', { name: /^Сравнить/ })
  await compare.click()
  await page.getByRole('button', { name: 'Сравнить с версией' }).click()
  await page.getByRole('option', { name: /^начало/ }).click()
  // One of the two lines differs, which counts as one added and one removed. The marks inside it
  // are narrower and cover just the word that was replaced.
  await expect(page.getByText('Текст: +1 / −1 строк')).toBeVisible()
  await expect(page.locator('[data-diff="delete"]')).toHaveText('среду')
  await expect(page.locator('[data-diff="insert"]')).toHaveText('четверг')
  // Three clicks select the whole line. The copy is pasted at the end of this test.
  await page.locator('[data-diff="delete"]').click({ clickCount: 3 })
  await page.keyboard.press('Control+KeyC')

  // The list is where it was left.
  await page.getByRole('dialog').getByRole('button', { name: 'Назад' }).click()
  await expect(showAll).toBeChecked()
  await expect(compare).toBeFocused()

  // The current state goes on while another window writes.
  await compare.click()
  // The comparison stays open while paragraphs are added through the bridge. It has to count them
  // by itself: +1 after the first pass, +2 after the second, and nothing removed.
  for (const added of [1, 2]) {
    await page.evaluate(async () => {
      const [{ id = '' } = {}] = (await window.api?.invoke('items:list')) ?? []
      const item = await window.api?.invoke('items:get', { id })
      await window.api?.invoke('items:update', { id, body: `${item?.body}<p>Код 45</p>` })
    })
    await expect(page.getByText(`Текст: +${added} / −0 строк`)).toBeVisible()
  }

  // A line that was copied there is the line alone.
  await page.keyboard.press('Escape')
  await rich(page).click()
  await page.keyboard.press('Control+End')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Control+KeyV')
  // The page itself says "в четверг" by now, so the pasted paragraph is the one with "в среду".
  // Its inner HTML must be bare text, without the marks of the comparison.
  const pasted = rich(page).locator('p').filter({ hasText: 'в среду' })
  expect(await pasted.innerHTML()).toBe('Машина придёт в среду')
})

test('what is selected beside another version is copied from one side, and as a whole', async ({
  app: { page },
}) => {
  await leaveWelcome(page)
  const lines = Array.from({ length: 200 }, (_, place) => `Строка ${place}.`)
  await page.keyboard.insertText(lines.join('\n'))
  await page.getByRole('button', { name: 'Версии' }).click()
  await saveVersion(page, 'начало')
  // Changes the last line alone, so there is something to compare. The left side keeps the saved
  // text, without " end".
  await page.keyboard.type(' end')
  await page.getByRole('button', { name: 'Версии' }).click()
  await page.getByText('Сравнить', { exact: true }).last().click()
  await page.getByRole('button', { name: 'Рядом' }).click()
  const old = page.locator('[data-side="left"]')
  // A click at the very start and a Shift-click on the last line select natively across the rows.
  // The result must be all 200 old lines, with nothing from the right side between them.
  await old.first().click({ position: { x: 1, y: 8 } })
  await old.last().click({ modifiers: ['Shift'] })
  expect(await page.evaluate(() => `${getSelection()}`)).toBe(lines.join('\n'))
})

test('where the toolbar has no room for it, the menu of the page leads to its versions', async ({
  app: { page },
}) => {
  await leaveWelcome(page)
  await page.setViewportSize({ width: 800, height: 600 })
  // At this width the button is hidden, so the list has to be reached through the menu of the
  // page.
  await expect(page.getByRole('button', { name: 'Версии' })).toBeHidden()
  await page.getByRole('button', { name: 'Действия' }).click()
  await page.getByRole('button', { name: 'Все версии…' }).click()
  await expect(drawer(page)).toBeVisible()
})

test('a paragraph that a version has brought back is not doubled by an undo', async ({
  app: { page },
}) => {
  await leaveWelcome(page)
  await page.keyboard.type('один')
  await page.keyboard.press('Enter')
  await page.keyboard.type('два')
  await page.getByRole('button', { name: 'Версии' }).click()
  await saveVersion(page, 'обе')
  await rich(page).getByText('один').click()
  await page.keyboard.press('Home')
  // From the start of "один" this selects up to the start of "два", so Delete removes the first
  // paragraph together with its break.
  await page.keyboard.press('Shift+ArrowDown')
  await page.keyboard.press('Delete')
  await page.getByRole('button', { name: 'Версии' }).click()
  await page.getByRole('button', { name: 'Все версии…' }).click()
  // Cards are told apart by the offer to rename. One version was named here, and the click would
  // fail if more than one card matched.
  const card = drawer(page).getByRole('article').filter({ hasText: 'Переименовать…' })
  await card.getByRole('button', { name: 'Перейти к этой версии' }).click()
  await expect(rich(page).locator('> p')).toHaveText(['один', 'два'])
  // The newest text is called so when it would be deleted.
  const latest = drawer(page).getByRole('article').filter({ hasText: 'Последние правки' })
  // Opened just to read how the dialog names this text; it is cancelled right after.
  await latest.getByRole('button', { name: 'Удалить версию' }).click()
  await expect(page.getByText(/^Последние правки · /)).toBeVisible()
  await page.getByRole('button', { name: 'Отмена' }).click()
  await page.keyboard.press('Escape')
  await rich(page).getByText('два').click()
  await page.keyboard.press('Control+KeyZ')
  await page.keyboard.type('!')
  // A doubled paragraph would make three. The second is matched loosely, because the mark is typed
  // wherever the click and the undo have left the caret.
  await expect(rich(page).locator('> p')).toHaveText(['один', /!/])
})

test('what is typed while an older version comes back is kept, in both panes', async ({ app }) => {
  const { page } = app
  await page.setViewportSize({ width: 1600, height: 800 })
  await leaveWelcome(page)
  await expect(rich(page)).toBeFocused()
  await page.keyboard.press('Control+Alt+KeyN')
  await expect(code(page)).toBeFocused()
  await page.keyboard.press('Control+Backslash')
  await expect(page.locator('[data-workspace-pane]')).toHaveCount(2)
  // Both panes can have such a button, so it is looked for in the pane that holds the text page.
  const versions = page
    .locator('[data-workspace-pane]', { has: code(page) })
    .getByRole('button', { name: 'Версии' })
  await code(page).click()
  await page.keyboard.type('первая')
  await versions.click()
  await saveVersion(page, 'первая')

  await rich(page).click()
  await page.keyboard.type('слева')
  await code(page).click()
  // These words are in no named version when the older one is opened right after. Getting them
  // back shows that they were kept all the same.
  await page.keyboard.type(' и последнее слово')
  await versions.click()
  await page.getByRole('button', { name: 'Все версии…' }).click()
  const card = drawer(page).getByRole('article').filter({ hasText: 'Переименовать…' })
  await card.getByRole('button', { name: 'Перейти к этой версии' }).click()
  await expect(code(page)).toHaveText('первая')
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Вернуться к текущей' }).click()
  await expect(code(page)).toHaveText('первая и последнее слово')

  // Whoever writes on in the older version has the newest text by that.
  await versions.click()
  await page.getByRole('button', { name: 'Все версии…' }).click()
  await card.getByRole('button', { name: 'Перейти к этой версии' }).click()
  await expect(code(page)).toHaveText('первая')
  await page.keyboard.press('Escape')
  await code(page).click()
  // No step leads back from it.
  await page.keyboard.press('Control+KeyZ')
  // If the undo above had stepped out of the older version, the final text would not be "первая,
  // иначе".
  await page.keyboard.press('Control+End')
  await page.keyboard.type(', иначе')
  // Once that is saved, the button goes by itself.
  await page
    .getByRole('button', { name: 'Вернуться к текущей' })
    .evaluateAll(([button]) => (button as HTMLElement | undefined)?.click())
  // evaluateAll neither waits nor fails when the button is gone already. Whether it was pressed or
  // had left by itself, the banner must go and the new words must stay.
  await expect(page.getByTestId('version-checkout-banner')).toBeHidden()
  await expect(code(page)).toHaveText('первая, иначе')

  // A kill gives the window no time to save, so what is shown after the start had been stored
  // before. The old `page` is dead from here on.
  await app.kill()
  await app.start()
  await expect(code(app.page)).toHaveText('первая, иначе')
  await expect(rich(app.page)).toContainText('слева')
})

test('whoever types in an older version that he only reads gets the newest text back', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  await page.keyboard.type('one')
  const versions = page.getByRole('button', { name: 'Версии' })
  await versions.click()
  await saveVersion(page, 'a')
  await page.keyboard.type(' two')
  await versions.click()
  await page.getByRole('button', { name: 'Все версии…' }).click()
  // The newest entry comes first: place 0 is the current "one two", place 1 the version "a" with
  // "one".
  const card = drawer(page).getByRole('article').nth(1)
  await card.getByRole('button', { name: 'Перейти к этой версии' }).click()
  await expect(rich(page)).toHaveText('one')
  await page.keyboard.press('Escape')
  await page.keyboard.press('Control+End')
  // Writing turns the older version into the text of the page, "onex", and "one two" is set aside
  // behind a button.
  await page.keyboard.type('x')
  await page.getByRole('button', { name: 'Вернуть более новый текст' }).click()
  await expect(rich(page)).toHaveText('one two')
  await page.keyboard.press('Control+End')
  await page.keyboard.type(' three')
  await expect(rich(page)).toHaveText('one two three')
  // It is the newest one again.
  await expect(page.getByTestId('version-checkout-banner')).toBeHidden()
  await expect(page.getByRole('button', { name: 'Вернуть более новый текст' })).toHaveCount(0)
  await versions.click()
  await page.getByRole('button', { name: 'Все версии…' }).click()
  await drawer(page).getByLabel('Показать все сохранения').check()
  // Given a list, toContainText looks for these texts in this order and allows other entries
  // between or after them, such as the first "one".
  await expect(drawer(page).getByRole('article')).toContainText([
    'one two three',
    'one two',
    'onex',
  ])

  // Also when he closes the page by the next key.
  const older = drawer(page).getByRole('article').filter({ hasText: 'onex' })
  await older.getByRole('button', { name: 'Перейти к этой версии' }).click()
  await expect(rich(page)).toHaveText('onex')
  const banner = page.getByTestId('version-checkout-banner')
  await expect(banner).toBeVisible()
  await page.keyboard.press('Escape')
  await page.keyboard.press('Control+End')
  // The page is closed right after this letter. The offer to return must then appear outside the
  // page, and the reopened page must show the newest text.
  await page.keyboard.type('y')
  await page.keyboard.press('Control+KeyW')
  const newer = page.getByRole('button', { name: 'Вернуть более новый текст' })
  await expect(page.getByText('«Новая страница» продолжается с версии от')).toBeVisible()
  await newer.click()
  await page.keyboard.press('Control+Shift+KeyT')
  await expect(rich(page)).toHaveText('one two three')

  // Or closes it, ends the program, and changes it elsewhere.
  await versions.click()
  await page.getByRole('button', { name: 'Все версии…' }).click()
  await drawer(page).getByLabel('Показать все сохранения').check()
  // The filter matches a part of the text, so "onexy" from the step before fits as well as "onex".
  // Hence the first.
  await older.first().getByRole('button', { name: 'Перейти к этой версии' }).click()
  await expect(banner).toBeVisible()
  await page.keyboard.press('Escape')
  // Nothing was typed this time: the page is closed while it merely shows the older version.
  await page.keyboard.press('Control+KeyW')
  await expect(banner).toBeHidden()
  await app.restart()
  await app.page.evaluate(async () => {
    const [{ id = '' } = {}] = (await window.api?.invoke('items:list')) ?? []
    // A change that doesn't touch the text. It must neither take away the offer to return nor be
    // lost when the newer text comes back.
    await window.api?.invoke('items:update', { id, priority: 'high' })
  })
  await app.page.keyboard.press('Control+Shift+KeyT')
  await app.page.getByRole('button', { name: 'Вернуть более новый текст' }).click()
  await expect(rich(app.page)).toHaveText('one two three')
  // What was done there is no text.
  const items = await app.page.evaluate(() => window.api?.invoke('items:list'))
  expect(items).toMatchObject([{ priority: 'high' }])

  // Or saves it as a version.
  await app.page.getByRole('button', { name: 'Версии' }).click()
  await app.page.getByRole('button', { name: 'Все версии…' }).click()
  // The last entry is the oldest, "one".
  const first = drawer(app.page).getByRole('article').last()
  await first.getByRole('button', { name: 'Перейти к этой версии' }).click()
  await expect(rich(app.page)).toHaveText('one')
  // Naming the older text makes it the current one, just as writing in it does: the banner goes,
  // and the newer text is still on offer after the restart.
  await saveVersion(app.page, 'b', drawer(app.page))
  await expect(app.page.getByTestId('version-checkout-banner')).toBeHidden()
  await app.page.keyboard.press('Escape')
  await app.restart()
  await app.page.getByRole('button', { name: 'Вернуть более новый текст' }).click()
  await expect(rich(app.page)).toHaveText('one two three')
})

test('whoever writes in one older version and then in another gets the newest text back, also after the next start', async ({
  app,
}) => {
  await leaveWelcome(app.page)
  // Reads app.page at each call, as `newer` does below, because a restart puts another page there.
  const type = async (text: string) => {
    await app.page.keyboard.press('Control+End')
    await app.page.keyboard.type(text)
  }
  await type('one')
  // The name is saved before more is typed, so "a" holds "one", "b" holds "one two", and the page
  // ends as "one two three".
  for (const [name, more] of [
    ['a', ' two'],
    ['b', ' three'],
  ] as const) {
    await app.page.getByRole('button', { name: 'Версии' }).click()
    await saveVersion(app.page, name)
    await type(more)
  }
  const newer = () => app.page.getByRole('button', { name: 'Вернуть более новый текст' })
  // Writing in "b" gives "one two", "first" and sets "one two three" aside. Writing in "a" then
  // gives "one", "second" and sets the former aside too, so there are two texts to return to, one
  // behind the other.
  for (const [name, shown, more] of [
    ['b', 'one two', '\nfirst'],
    ['a', 'one', '\nsecond'],
  ] as const) {
    await app.page.getByRole('button', { name: 'Версии' }).click()
    await app.page.getByRole('button', { name: 'Все версии…' }).click()
    const card = drawer(app.page)
      .getByRole('article')
      .filter({ has: app.page.getByText(name, { exact: true }) })
    await card.getByRole('button', { name: 'Перейти к этой версии' }).click()
    await expect(rich(app.page)).toHaveText(shown)
    await app.page.keyboard.press('Escape')
    await expect(app.page.getByTestId('version-checkout-banner')).toBeVisible()
    await type(more)
    await expect(app.page.getByTestId('version-checkout-banner')).toBeHidden()
    await expect(newer()).toBeVisible()
  }
  await app.restart()
  await newer().click()
  // The first return leads one text back, not to the very newest, and takes along the line written
  // since: "second" now stands below "first".
  await expect(rich(app.page).locator('> p')).toHaveText(['one two', 'first', 'second'])
  // The one that was pressed is still on its way out.
  await newer().last().click({ trial: true })
  // The trial click above waits until the next offer can be pressed but doesn't press it. The
  // restart then shows that this second offer is kept as well.
  await app.restart()
  await newer().click()
  await expect(rich(app.page).locator('> p')).toHaveText(['one two three', 'first', 'second'])
  await expect(newer()).toBeHidden()
})

for (const kind of ['document', 'text']) {
  test(`whoever only looked at an older version has his steps again: ${kind}`, async ({
    app: { page },
  }) => {
    await leaveWelcome(page)
    // The first page has to be ready before the shortcut for a text page is pressed.
    await expect(rich(page)).toBeFocused()
    if (kind === 'text') await page.keyboard.press('Control+Alt+KeyN')
    const text = kind === 'text' ? code(page) : rich(page)
    await expect(text).toBeFocused()
    await page.keyboard.type('one')
    // Saves "one" as "a" and "one a" as "b", each before its own name is typed, so the text ends
    // as "one a b".
    for (const name of ['a', 'b']) {
      await page.getByRole('button', { name: 'Версии' }).click()
      await saveVersion(page, name)
      await text.click()
      await page.keyboard.press('Control+End')
      await page.keyboard.type(` ${name}`)
    }
    // Selects from the end to the start, so the deletion of everything is the newest step to undo.
    await page.keyboard.press('Control+Shift+Home')
    await page.keyboard.press('Delete')
    await expect(text).toHaveText('')

    await page.getByRole('button', { name: 'Версии' }).click()
    await page.getByRole('button', { name: 'Все версии…' }).click()
    // Place 0 is the current, empty text. Place 1 is "b" with "one a", place 2 is "a" with "one".
    for (const [place, shown] of [
      [1, 'one a'],
      [2, 'one'],
    ] as const) {
      const card = drawer(page).getByRole('article').nth(place)
      await card.getByRole('button', { name: 'Перейти к этой версии' }).click()
      await expect(text).toHaveText(shown)
    }
    await page.keyboard.press('Escape')
    await page.getByRole('button', { name: 'Вернуться к текущей' }).click()
    await expect(text).toHaveText('')
    await text.click()
    // The first undo brings back the deleted "one a b", the second takes off " b". Looking at two
    // versions in between has neither added a step nor dropped one.
    await page.keyboard.press('Control+KeyZ')
    await expect(text).toHaveText('one a b')
    await page.keyboard.press('Control+KeyZ')
    await expect(text).toHaveText('one a')
  })
}

test('all saves of a page can be reached beside it', async ({ app: { page } }) => {
  await leaveWelcome(page)
  await page.evaluate(async () => {
    const [item] = (await window.api?.invoke('items:list')) ?? []
    for (let number = 1; number <= 120; number++) {
      const label = `Версия ${number}`
      await window.api?.invoke('versions:create', { itemId: item?.id ?? '', label })
    }
  })
  await page.getByRole('button', { name: 'Версии' }).click()
  await page.getByLabel('Показать все сохранения').check()
  // "Версия 1" was made first and stands at the far end of the list. The exact match keeps "Версия
  // 10" or "Версия 120" from passing for it.
  const last = page.getByText('Версия 1', { exact: true })
  // Scrolling to the last entry present may bring further ones, so this is repeated until the
  // oldest is in view. The short timeout inside leaves time for many tries.
  await expect(async () => {
    await page
      .getByRole('button', { name: /^Версия/ })
      .last()
      .scrollIntoViewIfNeeded()
    await expect(last).toBeInViewport({ timeout: 500 })
  }).toPass()
})
