/*
 * Drives the assistant's connection settings in the dialog behind Ctrl+Comma and checks which API
 * key goes along with which address. Keys and addresses are typed as a user would type them, and a
 * scripted model server records each request, so that the authorization headers show what was
 * really sent. Where no request is needed, the fields or the settings read through `window.api`
 * are compared instead. Each key has a value of its own, so a key that turns up at the wrong
 * server can be recognised.
 */
import { type Reply, refuses, says, startModelServer } from '../../backend/assistant/llm/testing'
import { expect, leaveWelcome, test } from './app'
import { protect, unlock } from './password'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

test('the assistant is connected to a server of the user, which gets no key of another', async ({
  app: { page },
}) => {
  await leaveWelcome(page)
  // Two models: the dialog has to count 2 of them, and the first, "small", is the one that the
  // successful test names below.
  const list: Reply = response => void response.end('{"data": [{"id": "small"}, {"id": "large"}]}')
  // A test asks for the list, too.
  const model = await startModelServer(
    list,
    ...[refuses(401, 'no'), refuses(401, 'no')],
    ...[list, says('да')],
  )
  await page.keyboard.press('Control+Comma')
  const dialog = page.getByRole('dialog')
  const press = (name: string) => dialog.getByRole('button', { name, exact: true }).click()
  await press('Подключение')
  const key = dialog.getByLabel('API Key')
  // Typed before the provider changes, so that there is a foreign key which could be taken along.
  await key.fill('of-openai')

  await dialog.getByRole('button', { name: 'Провайдер LLM' }).click()
  await page.getByRole('option', { name: /OpenAI-совместимый/ }).click()
  await expect(key).toHaveValue('')
  await dialog.getByLabel('Endpoint', { exact: true }).fill(model.address)
  await press('Применить')
  await expect(dialog.getByText('Адрес применён')).toBeVisible()
  await press('Загрузить список моделей с сервера')
  await expect(dialog.getByText('Найдено моделей: 2')).toBeVisible()
  await press('Тест соединения')
  // Both refusals are used up by this one attempt, which was made without a key.
  await expect(dialog.getByText(/Ошибка: .* требует ключ/)).toBeVisible()
  await key.fill('of-mine')
  await press('Тест соединения')
  await expect(dialog.getByText(/Подключение успешно .* модель: small/)).toBeVisible()
  // The headers stand in the order of the replies. Loading the list and the two refused requests
  // carry no key, then the list and the answer of the second test carry the new one: 3 + 2 = 5
  // requests.
  expect(model.asked.map(({ headers }) => headers.authorization)).toEqual([
    ...[undefined, undefined, undefined],
    ...['Bearer of-mine', 'Bearer of-mine'],
  ])

  await dialog.getByRole('button', { name: 'Провайдер LLM' }).click()
  await page.getByRole('option', { name: 'OpenAI', exact: true }).click()
  // Nobody has typed it again: each provider gets back the key that was entered for it.
  await expect(key).toHaveValue('of-openai')
  await model.close()
})

test('whoever fills in the connection from above to below is connected with his key', async ({
  app: { page },
}) => {
  await leaveWelcome(page)
  const model = await startModelServer(says('да'))
  await page.keyboard.press('Control+Comma')
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('button', { name: 'Подключение', exact: true }).click()
  const key = dialog.getByLabel('API Key')
  await key.fill('of-openai')
  await dialog.getByRole('button', { name: 'Изменить адрес…' }).click()
  const address = dialog.getByLabel('Endpoint', { exact: true })
  await address.fill(model.address)
  // Nothing was applied yet. Typing the address alone must empty the field, or the old key would
  // go to the new server with the test below.
  await expect(key).toHaveValue('')
  await key.fill('of-mine')
  await dialog.getByLabel('Модель').fill('small')
  await dialog.getByRole('button', { name: 'Тест соединения' }).click()
  await expect(dialog.getByText(/Подключение успешно/)).toBeVisible()
  await expect(key).toHaveValue('of-mine')
  expect(model.asked.at(-1)?.headers.authorization).toBe('Bearer of-mine')

  // The one before has kept its own.
  await address.fill('https://api.openai.com/v1')
  await dialog.getByRole('button', { name: 'Применить' }).click()
  await expect(key).toHaveValue('of-openai')
  await model.close()
})

test('an address that is typed stands there until it is applied, whatever is stored meanwhile', async ({
  app: { page },
}) => {
  await leaveWelcome(page)
  await page.keyboard.press('Control+Comma')
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('button', { name: 'Подключение', exact: true }).click()
  await dialog.getByRole('button', { name: 'Провайдер LLM' }).click()
  await page.getByRole('option', { name: /OpenAI-совместимый/ }).click()
  await expect(dialog.getByText('Адрес применён')).toBeVisible()
  await dialog.getByRole('switch', { name: 'Запросы через прокси' }).click()

  // Inputs with a role are left out. In this order the rest are endpoint, key, model and proxy
  // endpoint; the last is there because the proxy was switched on.
  const fields = dialog.locator('input[type=text]:not([role]), input[type=password]')
  const read = () => fields.evaluateAll(all => all.map(field => (field as HTMLInputElement).value))
  const stored = () => page.evaluate(() => window.api.invoke('settings:get'))
  await expect(fields).toHaveCount(4)
  // Each value ends in a space, which the stored addresses lack at the end of this test. An
  // address field rewritten from the store would therefore be noticed.
  for (const nth of [3, 2, 1, 0]) await fields.nth(nth).fill(`http://127.0.0.1:1/${nth} `)
  // Read back instead of assumed, as the address is filled last and may empty the key.
  const typed = await read()
  // The model is saved without being applied, which proves that a save happened while the
  // addresses were still waiting.
  await expect.poll(async () => (await stored()).llm.model).toBe(typed[2])
  // The dialog reads the settings once more behind each save.
  await stored()
  // A fixed wait, because the expected result is that nothing changes and there is no event to
  // poll for.
  await page.waitForTimeout(100)
  expect(await read()).toEqual(typed)

  // Whoever leaves means what he has typed.
  await page.keyboard.press('Escape')
  await expect(dialog).toBeHidden()
  expect((await stored()).llm).toMatchObject({
    endpoint: 'http://127.0.0.1:1/0',
    proxyEndpoint: 'http://127.0.0.1:1/3',
  })
})

test('a key that is typed reaches only the server that stood there, and nothing typed is lost', async ({
  app,
}) => {
  await leaveWelcome(app.page)
  const own = 'http://127.0.0.1:1/v1'
  // Takes the page from `app` at each call: the locators made before the restart may belong to a
  // page that is gone.
  const open = async () => {
    const { page } = app
    await page.keyboard.press('Control+Comma')
    const dialog = page.getByRole('dialog')
    await dialog.getByRole('button', { name: 'Подключение', exact: true }).click()
    return {
      key: dialog.getByLabel('API Key'),
      address: dialog.getByLabel('Endpoint', { exact: true }),
      proxy: dialog.getByRole('switch', { name: 'Запросы через прокси' }),
      press: (name: string) => dialog.getByRole('button', { name }).click(),
      dialog,
    }
  }
  const { address, dialog, key, press, proxy } = await open()
  await key.fill('of-openai')
  // Another server answers behind the proxy, so the key has to leave the field and return when the
  // proxy is switched off.
  await proxy.click()
  await expect(key).toHaveValue('')
  await proxy.click()
  await expect(key).toHaveValue('of-openai')

  await press('Изменить адрес…')
  await address.fill(own)
  await key.fill('of-mine')
  await proxy.click()
  await expect(key).toHaveValue('')
  await dialog.getByLabel('Endpoint прокси').fill('http://127.0.0.1:2/v1')
  await expect(key).toHaveValue('')
  await proxy.click()
  await expect(key).toHaveValue('of-mine')

  // The first attempt tells that it is none. The second one doesn't ask another server instead.
  await address.fill('127.0.0.1:3/v1')
  // One press for each of the two letters.
  for (const _ of 'ab') await press('Тест соединения')
  await expect(dialog.getByText('Не адрес: нужен http(s)-URL')).toBeVisible()
  await expect(dialog.getByText(/^Ошибка/)).toHaveCount(0)

  // As another window does.
  await app.page.evaluate(() =>
    window.api.invoke('llm:set-endpoint', { field: 'endpoint', value: 'http://127.0.0.1:4/v1' }),
  )
  // Neither applied nor closed before the restart, and the store holds port 4 by now. Only the
  // typed port 5 and its key may come back.
  await address.fill('http://127.0.0.1:5/v1')
  await key.fill('of-the-fifth')
  await app.restart()
  await expect(app.page.locator('.ProseMirror')).toBeVisible()
  const again = await open()
  await expect(again.address).toHaveValue('http://127.0.0.1:5/v1')
  await expect(again.key).toHaveValue('of-the-fifth')
})

test('an address and its key that wait for a word of the user are there again after a lock', async ({
  app: { page },
}) => {
  await leaveWelcome(page)
  await page.evaluate(protect, 'мастер-пароль')
  await page.keyboard.press('Control+Comma')
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('button', { name: 'Подключение', exact: true }).click()
  await dialog.getByRole('button', { name: 'Изменить адрес…' }).click()
  await dialog.getByLabel('Endpoint', { exact: true }).fill('https://llm.example.org/v1')
  await dialog.getByLabel('API Key').fill('of-mine')
  // The call may fail when the page goes away under it. Whether the lock took hold shows in the
  // unlocking that follows.
  await page.evaluate(() => window.api.invoke('storage:lock')).catch(() => {})
  await unlock(page, 'мастер-пароль')
  // The dialog isn't opened again by the test: it has to be back by itself, with an address that
  // was never applied.
  await expect(dialog.getByLabel('Endpoint', { exact: true })).toHaveValue(
    'https://llm.example.org/v1',
  )
  await expect(dialog.getByLabel('API Key')).toHaveValue('of-mine')
})
