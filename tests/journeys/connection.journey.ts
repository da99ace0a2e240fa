import { refuses, says, startModelServer } from '../../backend/assistant/llm/testing'
import { expect, leaveWelcome, test } from './app'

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
