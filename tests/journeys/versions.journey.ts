import type { Locator, Page } from '@playwright/test'
import { expect, leaveWelcome, test } from './app'

const code = (page: Page) => page.locator('.cm-content')
const rich = (page: Page) => page.locator('.ProseMirror')
const drawer = (page: Page) => page.getByRole('dialog', { name: 'Версии' })

async function saveVersion(page: Page, name: string, place: Page | Locator = page): Promise<void> {
  await place.getByRole('button', { name: 'Сохранить версию…' }).click()
  await page.getByPlaceholder('Название (необязательно)').fill(name)
  await page.getByRole('button', { name: 'Сохранить', exact: true }).click()
}

test('a named version is compared with a former one, word by word', async ({ app: { page } }) => {
  await leaveWelcome(page)
  await expect(rich(page)).toBeFocused()
  await page.keyboard.type('Машина придёт в среду\nКлючи у Марины')
  await page.getByRole('button', { name: 'Версии' }).click()
  await saveVersion(page, 'начало')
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
  await expect(page.getByText('Текст: +1 / −1 строк')).toBeVisible()
  await expect(page.locator('[data-diff="delete"]')).toHaveText('среду')
  await expect(page.locator('[data-diff="insert"]')).toHaveText('четверг')

  // The list is where it was left.
  await page.getByRole('dialog').getByRole('button', { name: 'Назад' }).click()
  await expect(showAll).toBeChecked()
  await expect(compare).toBeFocused()

  // The current state goes on while another window writes.
  await compare.click()
  for (const added of [1, 2]) {
    await page.evaluate(async () => {
      const [{ id = '' } = {}] = (await window.api?.invoke('items:list')) ?? []
      const item = await window.api?.invoke('items:get', { id })
      await window.api?.invoke('items:update', { id, body: `${item?.body}<p>Код 45</p>` })
    })
    await expect(page.getByText(`Текст: +${added} / −0 строк`)).toBeVisible()
  }
})

test('where the toolbar has no room for it, the menu of the page leads to its versions', async ({
  app: { page },
}) => {
  await leaveWelcome(page)
  await page.setViewportSize({ width: 800, height: 600 })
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
  await page.keyboard.press('Shift+ArrowDown')
  await page.keyboard.press('Delete')
  await page.getByRole('button', { name: 'Версии' }).click()
  await page.getByRole('button', { name: 'Все версии…' }).click()
  const card = drawer(page).getByRole('article').filter({ hasText: 'Переименовать…' })
  await card.getByRole('button', { name: 'Перейти к этой версии' }).click()
  await expect(rich(page).locator('> p')).toHaveText(['один', 'два'])
  // The newest text is called so when it would be deleted.
  const latest = drawer(page).getByRole('article').filter({ hasText: 'Последние правки' })
  await latest.getByRole('button', { name: 'Удалить версию' }).click()
  await expect(page.getByText(/^Последние правки · /)).toBeVisible()
  await page.getByRole('button', { name: 'Отмена' }).click()
  await page.keyboard.press('Escape')
  await rich(page).getByText('два').click()
  await page.keyboard.press('Control+KeyZ')
  await page.keyboard.type('!')
  await expect(rich(page).locator('> p')).toHaveText(['один', /!/])
})

test('what is typed while an older version comes back is kept, in both panes', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  await expect(rich(page)).toBeFocused()
  await page.keyboard.press('Control+Alt+KeyN')
  await expect(code(page)).toBeFocused()
  await page.keyboard.press('Control+Backslash')
  await expect(page.locator('[data-workspace-pane]')).toHaveCount(2)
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
  await page.keyboard.press('Control+End')
  await page.keyboard.type(', иначе')
  await page.getByRole('button', { name: 'Вернуться к текущей' }).click()
  await expect(page.getByTestId('version-checkout-banner')).toBeHidden()
  await expect(code(page)).toHaveText('первая, иначе')

  await app.kill()
  await app.start()
  await expect(code(app.page)).toHaveText('первая, иначе')
  await expect(rich(app.page)).toContainText('слева')
})

for (const kind of ['document', 'text']) {
  test(`whoever only looked at an older version has his steps again: ${kind}`, async ({
    app: { page },
  }) => {
    await leaveWelcome(page)
    await expect(rich(page)).toBeFocused()
    if (kind === 'text') await page.keyboard.press('Control+Alt+KeyN')
    const text = kind === 'text' ? code(page) : rich(page)
    await expect(text).toBeFocused()
    await page.keyboard.type('one')
    for (const name of ['a', 'b']) {
      await page.getByRole('button', { name: 'Версии' }).click()
      await saveVersion(page, name)
      await text.click()
      await page.keyboard.press('Control+End')
      await page.keyboard.type(` ${name}`)
    }
    await page.keyboard.press('Control+Shift+Home')
    await page.keyboard.press('Delete')
    await expect(text).toHaveText('')

    await page.getByRole('button', { name: 'Версии' }).click()
    await page.getByRole('button', { name: 'Все версии…' }).click()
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
  const last = page.getByText('Версия 1', { exact: true })
  await expect(async () => {
    await page
      .getByRole('button', { name: /^Версия/ })
      .last()
      .scrollIntoViewIfNeeded()
    await expect(last).toBeInViewport({ timeout: 500 })
  }).toPass()
})
