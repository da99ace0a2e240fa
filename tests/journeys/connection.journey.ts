import { refuses, says, startModelServer } from '../../backend/assistant/llm/testing'
import { expect, leaveWelcome, test } from './app'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

test('the assistant is connected to a server of the user, which gets no key of another', async ({
  app: { page },
}) => {
  await leaveWelcome(page)
  const model = await startModelServer(
    response => void response.end('{"data": [{"id": "small"}, {"id": "large"}]}'),
    refuses(401, 'no'),
    says('да'),
  )
  await page.keyboard.press('Control+Comma')
  const dialog = page.getByRole('dialog')
  const press = (name: string) => dialog.getByRole('button', { name, exact: true }).click()
  await press('Подключение')
  const key = dialog.getByLabel('API Key')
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
  await expect(dialog.getByText(/Ошибка: .* требует ключ/)).toBeVisible()
  await key.fill('of-mine')
  await press('Тест соединения')
  await expect(dialog.getByText(/Подключение успешно .* модель: small/)).toBeVisible()
  expect(model.asked.map(({ headers }) => headers.authorization)).toEqual([
    ...[undefined, undefined],
    'Bearer of-mine',
  ])

  await dialog.getByRole('button', { name: 'Провайдер LLM' }).click()
  await page.getByRole('option', { name: 'OpenAI', exact: true }).click()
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

  const fields = dialog.locator('input[type=text]:not([role]), input[type=password]')
  const read = () => fields.evaluateAll(all => all.map(field => (field as HTMLInputElement).value))
  const stored = () => page.evaluate(() => window.api.invoke('settings:get'))
  await expect(fields).toHaveCount(4)
  for (const nth of [3, 2, 1, 0]) await fields.nth(nth).fill(`http://127.0.0.1:1/${nth} `)
  const typed = await read()
  await expect.poll(async () => (await stored()).llm.model).toBe(typed[2])
  // The dialog reads the settings once more behind each save.
  await stored()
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
