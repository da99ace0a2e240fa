/*
 * Sends captures over local HTTP with a bearer token and checks that the grant decides where they
 * may land. The port and a second project are set through the bridge, the token and the grant in
 * the settings, and the requests come from the test process, outside the window. The same port and
 * token are used again after a restart.
 */
import { freePort } from '../../backend/local-server/testing'
import { expect, leaveWelcome, test } from './app'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

test('a connector creates pages in the project that it was granted, and nowhere else', async ({
  app,
}) => {
  // Not a constant, since a restart brings another page.
  let { page } = app
  await leaveWelcome(page)
  const port = await freePort()
  const { id: other } = await page.evaluate(async port => {
    // The port is set before the switch below is turned on, so that the server starts where the
    // test will call.
    await window.api.invoke('ingress:config-set', { port })
    return window.api.invoke('projects:create', { name: 'Личное', color: '' })
  }, port)
  await page.keyboard.press('Control+Comma')
  await page.getByRole('button', { name: 'Доступ извне', exact: true }).click()
  const card = page.getByRole('region', { name: 'Приём захватов' })
  await card.getByRole('switch', { name: 'Приём захватов' }).click()
  await expect(card.getByText('Запущено на порту')).toBeVisible()
  await card.getByRole('button', { name: 'Выпустить токен' }).click()
  // Has to be read now: once the tab is opened again, the card shows the token no more.
  const token = (await card.locator('code').textContent()) ?? ''
  await card.getByRole('checkbox').first().check()
  await expect(card.getByText('Грантов нет')).toBeHidden()

  const capture = (wish: object) =>
    fetch(`http://127.0.0.1:${port}/capture`, {
      method: 'POST',
      headers: { Authorization: `Bearer ${token}` },
      body: JSON.stringify(wish),
    })
  expect((await capture({ title: 'Из браузера', body: '<p>Цитата</p>' })).status).toBe(201)
  // The token is valid here and only the project is wrong, hence 403.
  expect((await capture({ title: 'Чужое', project_id: other })).status).toBe(403)

  // A token is shown once, and the log is read when the tab opens.
  await page.getByRole('button', { name: 'Редактор', exact: true }).click()
  await expect(card).toBeHidden()
  await page.getByRole('button', { name: 'Доступ извне', exact: true }).click()
  await expect(card.getByText('Отказ: проект вне грантов · Личное')).toBeVisible()
  await expect(card.getByText(/^Успех/)).toBeVisible()
  await expect(card.getByText(token)).toBeHidden()
  await page.keyboard.press('Escape')
  await page.getByRole('treeitem', { name: 'Новый проект' }).press('ArrowRight')
  await page.getByText('Из браузера').click()
  await expect(page.locator('.ProseMirror')).toContainText('Цитата')

  // What was on is on again.
  await app.restart()
  page = app.page
  await expect.poll(async () => (await capture({ title: 'После' })).status).toBe(201)
  await expect(page.getByText('После', { exact: true })).toBeVisible()
})
