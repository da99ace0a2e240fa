/*
 * Follows a user through the news after an update, the help, and a problem report sent to a small
 * HTTP server that the test runs itself. The server keeps what it receives and answers with a
 * status that the test changes midway, so the first report fails and the second gets through. Its
 * address reaches the program through an environment variable, which is set before the test
 * starts.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'
import type { Page } from '@playwright/test'
import { expect, leaveWelcome, test } from './app'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

// The makers' service, which is out of order at first.
let status = 503
const taken: { report: string; shot?: string }[] = []
/**
 * The status is read when a request comes in, so changing the variable later changes the next
 * answer without restarting the server.
 */
const service = createServer(async (request, response) => {
  taken.push((await json(request)) as (typeof taken)[number])
  response.writeHead(status).end()
})

test.beforeAll(async () => {
  // Port 0 lets the system choose a free one. The number is known once the server listens, which
  // is why the address is put together after that event.
  service.listen(0, '127.0.0.1')
  await once(service, 'listening')
  process.env.ZELKORA_TEST_REPORTS = `http://127.0.0.1:${(service.address() as AddressInfo).port}`
})
test.afterAll(() => {
  delete process.env.ZELKORA_TEST_REPORTS
  service.close()
})

test('who updated reads the news, looks around in the help and reports a problem', async ({
  app,
}) => {
  await leaveWelcome(app.page)
  // The program stores its own version first.
  await expect
    .poll(() => app.page.evaluate(() => window.api.invoke('settings:get')))
    .toHaveProperty('changelogSeenVersion')
  // An old version number makes the next start look like the first one after an update.
  await app.page.evaluate(() =>
    window.api.invoke('settings:save', { changelogSeenVersion: '0.0.1' }),
  )
  // A function, because each restart replaces app.page and a locator kept from before would still
  // ask the old one.
  const news = () => app.page.getByRole('dialog', { name: /Zelkora обновлён до/ })
  await app.restart()
  await expect(news()).toBeVisible()
  // Whoever was writing when the news came goes on in the page, also when he never answers.
  await app.page.keyboard.type('milk')
  await app.restart()
  const { page } = app
  await expect(page.locator('.ProseMirror')).toHaveText('milk')
  await expect(news()).toBeVisible()
  await page.keyboard.type(' and t')
  // What is selected in the news isn't selected there.
  await page.getByRole('dialog').getByRole('listitem').first().click()
  // Had this selected the text of the page, the next letters would replace it. Instead milk, and
  // t, and ea must join to milk and tea.
  await page.keyboard.press('Control+KeyA')
  await page.keyboard.type('ea')
  await page.getByRole('button', { name: 'Журнал изменений' }).click()
  await expect(page.locator('.ProseMirror')).toHaveText('milk and tea')
  await expect(page.getByRole('button', { name: /^v0\.1\.0/ })).toBeVisible()
  await page.getByRole('button', { name: 'Скопировать сведения' }).click()
  await expect(page.getByRole('button', { name: 'Скопировано' })).toBeVisible()

  const views = page.getByRole('group', { name: 'Разделы справки' })
  await views.getByRole('button', { name: 'Справка' }).click()
  await page.getByRole('button', { name: 'Открыть шпаргалку' }).click()
  await expect(page.getByText('Глобальные')).toBeVisible()
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Показать знакомство' }).click()
  await expect(page.getByTestId('onboarding-welcome')).toBeVisible()
  await page.keyboard.press('Escape')

  // By its name one comes right to the place where to write.
  await page.keyboard.press('Control+KeyK')
  await page.keyboard.type('>сообщить о проблеме')
  await page.keyboard.press('Enter')
  const field = page.getByRole('textbox', { name: 'Сообщить о проблеме' })
  // Typed in pieces, so that a field which loses the focus after the first one would miss the
  // rest.
  for (const word of ['Не ', 'открылась ', 'схема']) await page.keyboard.type(word)
  await expect(field).toBeFocused()
  await expect(field).toHaveValue('Не открылась схема')
  await attachPicture(page)
  await expect(page.getByAltText('Изображение, приложенное к отчёту')).toBeVisible()
  const report = page.locator('figure pre')
  await expect(report).toContainText('Данные: ')
  // Kept as the user saw it, to compare with the report after reopening and with what the server
  // got.
  const shown = await report.textContent()
  await page.getByRole('button', { name: 'Отправить' }).click()
  await expect(page.getByText('отчёт мог и не дойти')).toBeInViewport()

  // Closed and opened again, all of it is still there.
  await page.keyboard.press('Escape')
  await expect(page.getByRole('dialog')).toBeHidden()
  await page.keyboard.press('Control+Comma')
  await page.getByRole('button', { name: 'Сообщить о проблеме' }).click()
  await expect(field).toHaveValue('Не открылась схема')
  await expect(report).toHaveText(shown ?? '')
  status = 200
  await page.getByRole('button', { name: 'Отправить' }).click()
  await expect(page.getByText('Отчёт отправлен')).toBeInViewport()
  await expect(field).toHaveValue('')
  // Exactly two requests, equal in content: the one answered with 503 and its repetition after the
  // dialog was closed and opened again.
  expect(taken).toEqual([taken[0], taken[0]])
  expect(taken[0]).toEqual({ report: shown, shot: expect.stringMatching(/^UklGR/) })
})

async function attachPicture(page: Page): Promise<void> {
  // A screenshot of the program serves as the picture. It is handed over from memory, so no file
  // has to be written.
  const picture = await page.screenshot()
  const file = { name: 'window.png', mimeType: 'image/png', buffer: picture }
  await page.getByRole('dialog').locator('input[type=file]').setInputFiles(file)
}
