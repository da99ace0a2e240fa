/*
 * Types Markdown, HTML and Mermaid into text pages and reads the result inside the preview's
 * frame. Each test leaves the welcome and lets `writeTextPage` make its page; the locators above
 * that look anew at every use, so they follow whichever page is in front. Besides the drawing
 * itself the tests cover search, undo, the requests a preview makes, the activity it reports and
 * the messages that lie over it.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Page } from '@playwright/test'
import { expect, leaveWelcome, test } from './app'

const text = (page: Page) => page.locator('.cm-content').first()
const tool = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const preview = (page: Page) => page.frameLocator('iframe[title="Превью"]')

/**
 * Waits until the new editor is empty and has the focus, since text inserted sooner could land in
 * the page before. The language is chosen once the body is there.
 */
async function writeTextPage(page: Page, language: string, body: string): Promise<void> {
  await page.keyboard.press('Control+Alt+KeyN')
  await expect(text(page)).toHaveText('')
  await expect(text(page)).toBeFocused()
  await page.keyboard.insertText(body)
  await page.getByRole('button', { name: 'Язык подсветки' }).click()
  await page.getByRole('option', { name: language, exact: true }).click()
}

test('Markdown and HTML show what comes out of them, and nothing gets out of there', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  await writeTextPage(page, 'Markdown', '# Один\n\nслово\n\n## Два\n\nслово')
  await tool(page, 'Сплит').click()
  const headings = preview(page).getByRole('heading')
  await expect(headings).toHaveText(['Один', 'Два'])
  // A handle holds this very element, where a locator would find its successor. If the preview
  // were built anew for the third heading, the old one would no longer be connected.
  const first = await headings.first().elementHandle()
  await text(page).click()
  await page.keyboard.press('Control+End')
  await page.keyboard.insertText('\n\n## Три')
  await expect(headings).toHaveText(['Один', 'Два', 'Три'])
  expect(await first?.evaluate(heading => heading.isConnected)).toBe(true)

  await tool(page, 'Превью').click()
  await expect(text(page)).toBeHidden()
  // It comes back as a preview, which has no use for letters, and its keys act.
  await page.keyboard.press('Control+KeyW')
  // Shows that the page is really closed; otherwise the same three headings below would prove no
  // return.
  await expect(headings).toHaveCount(0)
  await page.keyboard.press('Control+Shift+KeyT')
  await expect(headings).toHaveText(['Один', 'Два', 'Три'])
  await page.keyboard.press('Control+KeyF')
  await expect(page.getByLabel('Найти в превью')).toBeFocused()
  await page.keyboard.insertText('слово')
  // The word stands under «Один» and under «Два», hence 2. No match is chosen until Enter.
  await expect(page.getByText('— из 2')).toBeVisible()
  await page.keyboard.press('Enter')
  await expect(page.getByText('1 из 2')).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(page.getByLabel('Найти в превью')).toBeHidden()
  await tool(page, 'Сплит').click()
  await text(page).click()
  // One step takes back «## Три», which was inserted before the page was closed, so the undo
  // history has to outlive the closing.
  await page.keyboard.press('Control+KeyZ')
  await expect(headings).toHaveText(['Один', 'Два'])

  let calls = 0
  // Counts whatever reaches it. Port 0 lets the system choose a free one, which is known once the
  // server listens.
  const elsewhere = createServer((_request, response) => {
    calls += 1
    response.end()
  }).listen(0, '127.0.0.1')
  await once(elsewhere, 'listening')
  const address = `http://127.0.0.1:${(elsewhere.address() as AddressInfo).port}`
  // Each part would leave a trace: the script and the image's handler replace the whole text, so
  // «Счёт» would vanish, and the image and the link would raise `calls`.
  const hostile =
    '<body><p>Счёт</p><script>parent.api; document.body.textContent = "script"</script>' +
    `<img src="${address}/seen.png" onerror="document.body.textContent = 'event'">` +
    `<a href="${address}">Оплатить</a>`
  await writeTextPage(page, 'HTML', hostile)
  await expect(page.locator('iframe')).toHaveCount(0)
  await tool(page, 'Сплит').click()
  await preview(page).getByText('Оплатить').click()
  await expect(preview(page).getByText('Счёт')).toBeVisible()
  expect(calls).toBe(0)
  elsewhere.close()

  // Each page keeps its own way.
  await tool(page, 'Исходник').click()
  await page.locator('[data-workspace-tab]').nth(1).click()
  await expect(headings).toHaveText(['Один', 'Два'])
  // The keys of the window hold in there too.
  await headings.first().click()
  await page.keyboard.press('Control+Digit1')
  await expect(page.locator('.ProseMirror')).toBeVisible()
})

test('who reads in a preview or dictates is there, so a store doesn’t lock itself', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  await writeTextPage(page, 'HTML', '<p>Счёт</p>')
  await tool(page, 'Сплит').click()
  await expect(preview(page).getByText('Счёт')).toBeVisible()
  // It is told every half minute at most.
  const told = await page.evaluateHandle(() => {
    const told = { count: 0, passMinute: () => {} }
    const { send } = WebSocket.prototype
    // Patched on the prototype, so that a socket which is already open is counted too.
    WebSocket.prototype.send = function (message) {
      const text =
        typeof message === 'string' ? message : new TextDecoder().decode(message as ArrayBuffer)
      if (text.includes('storage:input')) told.count += 1
      send.call(this, message)
    }
    // Bound, because `performance.now` throws when it is called without its object.
    const now = performance.now.bind(performance)
    let passed = 0
    told.passMinute = () => {
      passed += 60_000
    }
    performance.now = () => now() + passed
    return told
  })
  const count = () => told.evaluate(({ count }) => count)
  // The clock jumps by 60 seconds, past the half minute in which an earlier message would hold
  // back the next.
  await told.evaluate(({ passMinute }) => passMinute())
  await preview(page).getByText('Счёт').hover()
  await expect.poll(count).toBe(1)
  await told.evaluate(({ passMinute }) => passMinute())
  // Like dictation, `insertText` brings letters without any key events.
  await page.keyboard.insertText('слово')
  await expect.poll(count).toBe(2)
})

test('a message that lies over a preview is pressed there, though one has just read in it', async ({
  app: { page },
}) => {
  await leaveWelcome(page)
  await writeTextPage(page, 'Markdown', '# Один')
  await tool(page, 'Превью').click()
  const first = page.getByRole('treeitem').nth(1)
  await first.click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Удалить' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Удалить' }).click()
  await preview(page).getByText('Один').click()
  const undo = page.locator('.toast-item').getByRole('button', { name: 'Отменить' })
  // Playwright waits until nothing covers the button, so a frame that still takes the presses
  // there fails this after 3 seconds.
  await undo.click({ timeout: 3000 })
  await expect(undo).toBeHidden()
})

test('a diagram is drawn beside its text, and decoded text is read there', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  await writeTextPage(page, 'Mermaid', '')
  await tool(page, 'Flowchart').click()
  await expect(text(page)).toBeFocused()
  await expect(text(page)).toContainText('flowchart')
  await page.keyboard.press('Control+KeyA')
  await page.keyboard.insertText('flowchart TD\nA[Заявка] --> B[Отгрузка]')
  await expect(preview(page).getByText('Отгрузка')).toBeVisible()
  // An arrow without a target can't be drawn. The last good drawing has to stay beside the message
  // until the line is complete again.
  await page.keyboard.insertText(' -->')
  await expect(page.getByText('Схема не построена')).toBeVisible()
  await expect(preview(page).getByText('Отгрузка')).toBeVisible()
  await page.keyboard.insertText(' C[Счёт]')
  await expect(preview(page).getByText('Счёт')).toBeVisible()
  await expect(page.getByText('Схема не построена')).toBeHidden()

  await page.keyboard.press('Control+KeyA')
  await page.keyboard.insertText('0J/RgNC40LLQtdGC')
  await tool(page, 'Инструменты').click()
  await tool(page, 'Декодировать').click()
  await expect(page.getByText('Декодировано: Base64')).toBeVisible()
  await tool(page, 'Вставить в документ').click()
  await expect(page.getByText('Декодировано: Base64')).toBeHidden()
  await expect(text(page)).toHaveText('0J/RgNC40LLQtdGCПривет')
})
