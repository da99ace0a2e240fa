/*
 * Follows links between pages in three ways: through the dialog that shows a page's connections,
 * through the history by keys and mouse buttons, and through a link to a heading. The pages are
 * made by calls to the backend inside the browser, and `makePages` hands out the ids with which
 * the first two tests rewrite bodies afterwards. From there on the tests act as a user does and
 * read the page's title, the dialog's name and the counts to learn where they have arrived.
 */
import type { Page } from '@playwright/test'
import { expect, leaveWelcome, pressSideButton, test } from './app'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

// "Маршрут" refers to "Вещи", and "План" refers to "Маршрут".
async function makePages(page: Page): Promise<{ things: string; way: string }> {
  // Runs in the browser, where nothing from the test's own scope exists. So `make` has to be
  // defined inside.
  return page.evaluate(async () => {
    const { invoke } = window.api
    const [project] = await invoke('projects:list')
    const make = async (title: string, linkedId?: string) => {
      const body = linkedId
        ? `<p><a data-zelkora-item-id="${linkedId}" href="#">дальше</a></p>`
        : ''
      const { id } = await invoke('items:create', {
        type: 'note',
        title,
        body,
        project_id: project!.id,
      })
      return id
    }
    // From the end of the chain to its start: a link needs the id of a page that exists already.
    const things = await make('Вещи')
    const way = await make('Маршрут', things)
    await make('План', way)
    return { things, way }
  })
}

test('leads along the links of a page, back again and into another page', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  const ids = await makePages(page)
  const tree = page.getByRole('tree')
  const title = page.getByRole('textbox', { name: 'Заголовок страницы' })
  // A collapsed tree doesn't show the page. The right arrow on the first entry opens it.
  if (!(await tree.getByRole('treeitem', { name: 'Маршрут' }).isVisible())) {
    await tree.getByRole('treeitem').first().focus()
    await page.keyboard.press('ArrowRight')
  }
  await tree.getByRole('treeitem', { name: 'Маршрут' }).click()
  await expect(title).toHaveValue('Маршрут')
  const counter = page.getByRole('button', { name: /^Связи ·/ })
  // References count in both directions: one to "Вещи" and one from "План".
  await expect(counter).toHaveAccessibleName('Связи · 2')

  // Another page refers to it meanwhile.
  await page.evaluate(async ({ things: id, way }) => {
    const body = `<p><a data-zelkora-item-id="${way}" href="#">назад</a></p>`
    await window.api.invoke('items:update', { id, body })
  }, ids)
  await expect(counter).toHaveAccessibleName('Связи · 3')

  await page.locator('.ProseMirror').focus()
  await page.keyboard.press('End')
  await counter.click()
  const dialog = page.getByRole('dialog', { name: 'Маршрут' })
  const card = (name: string) => page.locator('.ilg-card', { hasText: name })
  await expect(page.locator('.ilg-card')).toHaveCount(3)
  // Three references among three pages, since "Вещи" and "Маршрут" now refer to each other.
  await expect(page.locator('.ilg-edge path')).toHaveCount(3)
  await expect(card('Вещи')).toBeVisible()
  // The dialog has taken the focus by itself: nobody asks what its first control does.
  await expect(page.locator('[data-zelkora-tip]')).toHaveCount(0)
  await card('Вещи').click()
  // Only the two references between it and "Маршрут" touch this page.
  await expect(page.getByRole('dialog', { name: 'Вещи' })).toContainText('· 2')
  // The window has a button of the same name, which is used further down, so the last one in the
  // document is taken.
  await page.getByRole('button', { name: 'Назад', exact: true }).last().click()
  await expect(dialog).toContainText('· 3')

  // By keys: into the graph, to the right, and on.
  await page.keyboard.press('ArrowRight')
  await expect(card('Маршрут')).toBeFocused()
  // "План" refers to "Маршрут" and so stands to the left of it.
  await page.keyboard.press('ArrowLeft')
  await expect(card('План')).toBeFocused()
  await page.keyboard.press('Enter')
  await expect(page.getByRole('dialog', { name: 'План' })).toContainText('· 1')

  await page.getByRole('button', { name: 'Списком' }).click()
  await expect(page.getByRole('heading', { name: 'Ссылается на' })).toBeVisible()
  await page.getByRole('button', { name: 'Перейти к связям «Маршрут» · 2' }).click()
  // "Вещи" may be listed twice, as it refers to "Маршрут" and is referred to by it. The first
  // button of an entry opens the page itself and closes the dialog.
  await page
    .getByRole('listitem')
    .filter({ hasText: 'Вещи' })
    .first()
    .getByRole('button')
    .first()
    .click()
  await expect(page.getByRole('dialog')).toBeHidden()
  await expect(title).toHaveValue('Вещи')

  // The history leads back into the connections, over the page where they were opened, and past them
  // once they are closed.
  await page.getByRole('button', { name: 'Назад', exact: true }).click()
  await expect(dialog).toContainText('· 3')
  await page.keyboard.press('Escape')
  await expect(page.getByRole('dialog')).toBeHidden()
  await expect(title).toHaveValue('Маршрут')
  for (const [key, name] of [
    ['ArrowRight', 'Вещи'],
    ['ArrowLeft', 'Маршрут'],
    ['ArrowLeft', 'Новая страница'],
  ] as const) {
    // As long as a hand does. A step that is asked for within another one is left out.
    await page.keyboard.press(`Alt+${key}`, { delay: 100 })
    // Waits for each arrival before the next key, so that no step falls into the one before.
    await expect(title).toHaveValue(name)
  }
})

test('behind a dialog neither a key nor a button of the mouse leads to another page, and both lead back in the connections', async ({
  app: { page },
}) => {
  await leaveWelcome(page)
  const { keyboard } = page
  const ids = await makePages(page)
  await page.evaluate(async ({ things, way: id }) => {
    // An empty canvas yields a valid picture without any file. It is there to be opened by a
    // double click.
    const picture = `<img src="${document.createElement('canvas').toDataURL()}">`
    const body = `<p><a data-zelkora-item-id="${things}" href="#">дальше</a></p>${picture}<p></p>`
    await window.api.invoke('items:update', { id, body })
  }, ids)
  await keyboard.press('Control+KeyK')
  await keyboard.type('Маршрут')
  await page.getByRole('option', { name: /Маршрут/ }).click()
  const text = page.locator('.ProseMirror')
  await expect(text).toContainText('дальше')
  const dialog = page.getByRole('dialog')
  // Both ways back are tried on the same three dialogs and then on the connections.
  for (const goBack of [
    () => keyboard.press('Alt+ArrowLeft'),
    () => pressSideButton(page, 'back'),
  ]) {
    for (const open of [
      () => text.locator('img').dblclick(),
      () => keyboard.press('Control+Comma'),
      () => keyboard.press('Control+KeyK'),
    ]) {
      await open()
      await expect(dialog).toBeVisible()
      // Must do nothing here. If it led to another page, the sign typed below would be missing
      // from this text.
      await goBack()
      await keyboard.press('Escape')
      await expect(dialog).toBeHidden()
      // Arrives only if the focus has returned to the text once the dialog is closed.
      await keyboard.type('!')
    }
    await page.getByRole('button', { name: /^Связи ·/ }).click()
    await page.locator('.ilg-card', { hasText: 'Вещи' }).click()
    await expect(dialog).toHaveAccessibleName('Вещи')
    // Within the connections the first step leads from "Вещи" to "Маршрут" and the second one
    // closes them.
    await goBack()
    await expect(dialog).toHaveAccessibleName('Маршрут')
    await goBack()
    await expect(dialog).toBeHidden()
  }
  // Two ways back times three dialogs make six signs. They stand in one row, so the caret has kept
  // its place as well.
  await expect(text).toContainText('!!!!!!')
})

test('a link to a heading leads to its text, though that was moved and its former page deleted', async ({
  app: { page },
}) => {
  await leaveWelcome(page)
  await page.evaluate(async () => {
    const { invoke } = window.api
    const [project] = await invoke('projects:list')
    const make = (title: string, body: string) =>
      invoke('items:create', { type: 'note', title, body, project_id: project!.id })
    const { id, slug } = await make('Черновик', '')
    // Both the address and the item id of the link name the draft. Only the part behind the # is
    // shared with the heading in "Итог".
    const uri = `zelkora://${project!.id}/note/${slug}#k3xw5`
    await make('Итог', '<h2 data-anchor-id="k3xw5">Сроки</h2>')
    await make('Оглавление', `<p><a href="${uri}" data-zelkora-item-id="${id}">сроки</a></p>`)
    // Last, because the link was built from the draft's id and slug. From now on the anchor alone
    // can lead to the text.
    await invoke('items:delete', { id })
  })
  await page.keyboard.press('Control+KeyK')
  await page.keyboard.type('Оглавление')
  await page.getByRole('option', { name: /Оглавление/ }).click()
  await page.locator('.ProseMirror').getByText('сроки').click()
  const title = page.getByRole('textbox', { name: 'Заголовок страницы' })
  await expect(title).toHaveValue('Итог')
})
