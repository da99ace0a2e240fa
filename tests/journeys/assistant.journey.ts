/*
 * Drives the assistant's panel against a model server that the test runs itself. A test lays the
 * coming replies into the server, then asks by keyboard or button, and looks at the log, the page
 * or the board for what came of it. Replies must be set before the question that uses them. The
 * journeys cover plain answers, proposals that are applied and undone, and a crash in the middle
 * of an answer.
 */
import type { Page } from '@playwright/test'
import {
  begins,
  calls,
  type ModelServer,
  proposes,
  says,
  startModelServer,
} from '../../backend/assistant/llm/testing'
import type { Item, Project } from '../../shared/records'
import { expect, test as journey, leaveWelcome } from './app'

declare const window: Window & { api: import('../../bridge/page-bridge').PageBridge }

/**
 * Adds a model server to the program's own fixture. Each test that asks for one gets its own, so
 * replies and recorded questions never mix.
 */
const test = journey.extend<{ model: ModelServer }>({
  // Playwright reads the wanted fixtures from this very form.
  // biome-ignore lint/correctness/noEmptyPattern: see above
  model: async ({}, use) => {
    const model = await startModelServer()
    await use(model)
    await model.close()
  },
})

const panel = (page: Page) => page.getByRole('complementary', { name: 'Ассистент' })
const log = (page: Page) => panel(page).getByRole('log')
const field = (page: Page) => panel(page).getByRole('textbox')

/**
 * Sets up the model through the bridge, for journeys that are not about the settings. The first
 * one goes through the dialog instead.
 */
async function connect(page: Page, model: ModelServer): Promise<void> {
  await page.evaluate(async address => {
    await window.api?.invoke('settings:save', { llm: { provider: 'custom' } })
    await window.api?.invoke('llm:set-endpoint', { field: 'endpoint', value: address })
  }, model.address)
}

/**
 * Types into whatever has the focus and clicks nothing. The caller has to see to it that the field
 * has it, or the question lands in the page.
 */
async function ask(page: Page, question: string): Promise<void> {
  await page.keyboard.type(question)
  await page.keyboard.press('Enter')
}

test('answers, stops, asks again and proposes, all by the keys', async ({ app, model }) => {
  const { page } = app
  await leaveWelcome(page)
  await page.keyboard.type('Предоплата 15 600')
  await page.keyboard.press('Control+KeyJ')
  await expect(field(page)).toBeFocused()

  // Without a model: it says so, and what needs none works.
  await expect(panel(page).getByRole('button', { name: 'Подключить' })).toBeVisible()
  await ask(page, 'Сколько?')
  // The question was not sent and stays in the field, so that it is not lost.
  await expect(field(page)).toHaveValue('Сколько?')
  // Selects the question that was left, so that the next typing replaces it.
  await page.keyboard.press('Control+KeyA')
  await ask(page, 'заметка: ворота склада открывают в девять')
  await expect(log(page)).toContainText('ворота склада открывают')

  await panel(page).getByRole('button', { name: 'Подключить' }).click()
  const settings = page.getByRole('dialog', { name: 'Настройки' })
  await settings.getByRole('button', { name: 'Провайдер LLM' }).click()
  await page.getByRole('option', { name: 'OpenAI-совместимый' }).click()
  await settings.getByRole('textbox', { name: 'Endpoint' }).fill(model.address)
  model.replies = [says('да')]
  // It tries what stands there, and that stays.
  await settings.getByRole('button', { name: 'Тест соединения' }).click()
  await expect(settings.getByText(/^Подключение успешно · URL: .*модель: /)).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(panel(page).getByText('Ассистент не подключён')).toBeHidden()
  await field(page).click()
  // The commands are offered again to whoever begins one again.
  const commands = page.getByRole('listbox', { name: 'Команды чата' })
  await page.keyboard.type('/')
  await expect(commands).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(commands).toBeHidden()
  // The slash is still there after Escape. It is taken out so that the next one begins a new
  // command.
  await page.keyboard.press('Backspace')
  await page.keyboard.type('/')
  await expect(commands).toBeVisible()
  await page.keyboard.press('Backspace')
  // Holds a tag with a handler and a link that is a script. Both must appear in the log letter for
  // letter, while the bold words beside them are formatted.
  const hostile = '<img src=x onerror="document.title=1"> [сюда](javascript:document.title=1)'
  model.replies = [says(`**Предоплата** 15 600\n\n${hostile}`)]
  await ask(page, 'Сколько?')
  await expect(log(page).locator('strong')).toHaveText('Предоплата')
  await expect(log(page)).toContainText(hostile)
  // What was typed a moment ago was read.
  expect(JSON.stringify(model.asked.at(-1)?.body)).toContain('Предоплата 15 600')

  // An answer that begins and does not end. It keeps the panel busy, so that there is something to
  // stop.
  model.replies = [begins('Долгий рассказ')]
  await ask(page, 'Расскажи')
  await expect(log(page)).toContainText('Долгий рассказ')
  // Nothing more comes, and it says that it waits.
  await expect(log(page)).toContainText('Думаю…')
  await panel(page).getByRole('button', { name: 'Остановить' }).press('Enter')
  await expect(panel(page).getByRole('button', { name: 'Отправить' })).toBeVisible()

  model.replies = [says('Короткий')]
  await panel(page).getByRole('button', { name: 'Перегенерировать' }).press('Enter')
  await expect(log(page)).toContainText('Короткий')
  // The new answer takes the place of the stopped one, while the earlier answer with 15 600 stays.
  await expect(log(page)).not.toContainText('Долгий рассказ')
  await expect(log(page)).toContainText('15 600')
})

test('what an answer proposes is applied together and undone', async ({ app, model }) => {
  const { page } = app
  await leaveWelcome(page)
  await connect(page, model)
  const task = (title: string) => ({ action: 'create_item', type: 'task', title })
  // Two proposals in one answer, which is what the number on the button for applying all counts.
  model.replies = [says(`Вот они.\n\n${proposes(task('Внести предоплату'), task('Пропуск'))}`)]
  // Typed at once, as the panel opens.
  await page.keyboard.press('Control+KeyJ')
  await page.keyboard.type('Заведи задачи')
  // The second click would fall on the button that stops the answer.
  await panel(page).getByRole('button', { name: 'Отправить' }).dblclick()

  await log(page).getByRole('button', { name: 'Применить всё (2)' }).press('Enter')
  await expect(log(page)).toContainText('Применено изменений: 2')
  await expect(field(page)).toBeFocused()
  await page.getByRole('button', { name: 'Доска' }).first().click()
  const board = page.getByRole('main')
  await expect(board.getByText('Внести предоплату')).toBeVisible()
  // One press takes back the whole batch: the task leaves the board, and the log no longer says
  // that it was applied.
  await log(page).getByRole('button', { name: 'Отменить' }).press('Enter')
  await expect(board.getByText('Внести предоплату')).toBeHidden()
  await expect(log(page)).not.toContainText('Применено')

  // One alone, too.
  model.replies = [says(proposes(task('Купить краску')))]
  await ask(page, 'И краску')
  await log(page).getByRole('button', { name: 'Создать' }).press('Enter')
  await expect(log(page)).toContainText('Создано: «Купить краску»')
  await expect(board.getByText('Купить краску')).toBeVisible()
  await log(page).getByRole('button', { name: 'Отменить' }).press('Enter')
  await expect(board.getByText('Купить краску')).toBeHidden()
  // Typed without a click: after an undo the focus has to be back in the field.
  await page.keyboard.type('Дальше')
  await expect(field(page)).toHaveValue('Дальше')
})

test('a text that it may write is taken back by the key that takes back typing', async ({
  app,
  model,
}) => {
  const { page } = app
  await leaveWelcome(page)
  await connect(page, model)
  const text = page.getByRole('textbox', { name: 'Текст заметки' })
  await text.click()
  await page.keyboard.type('Смета на кухню')
  await page.keyboard.press('Enter')
  await page.keyboard.type('Плитка: 100')
  await page.keyboard.press('Control+KeyJ')
  await expect(field(page)).toBeFocused()
  // The proposals below have to name the page by its id, which only the store knows.
  const id = await page.evaluate(async () => {
    const items = await window.api?.invoke('items:list')
    return items?.[0]?.id ?? ''
  })
  // In the first round the page is in front while it is changed; in the second a new page covers
  // it. Each round ends with the change undone, so both start from "Плитка: 100".
  for (const price of ['250', '300']) {
    const isInFront = price === '250'
    const body = `Смета на кухню\n\nПлитка: ${price}`
    // Two replies for one question: the model first calls the tool that reads the page, and
    // proposes the new text after that.
    model.replies = [
      calls(['read_item', { id }]),
      says(proposes({ action: 'update_item', id, fields: { body } })),
    ]
    if (!isInFront) {
      await page.keyboard.press('Control+KeyN')
      await expect(text).toHaveText('')
    }
    await field(page).click()
    await ask(page, `Плитка подорожала до ${price}`)
    await log(page).getByRole('button', { name: 'Изменить' }).click()
    await expect(log(page).getByRole('button', { name: 'Изменить' })).toBeHidden()
    if (!isInFront) await page.locator('[data-tab-id]').first().click()
    await expect(text).toContainText(`Плитка: ${price}`)
    // The key takes back typing where the focus is, and that was in the panel. One press has to
    // undo the whole change and no more: the old price is back, and the first line, typed by hand,
    // is still there.
    await text.click()
    await page.keyboard.press('Control+KeyZ')
    await expect(text).toContainText('Плитка: 100')
    await expect(text).toContainText('Смета на кухню')
  }
})

test('a page that an answer names is written on at once', async ({ app, model }) => {
  const { page } = app
  await leaveWelcome(page)
  await connect(page, model)
  const id = await page.evaluate(async () => {
    const [project] = (await window.api.invoke('projects:list')) as Project[]
    // The title is checked to the letter below, so no date may be put before it.
    const item = { type: 'note' as const, title: 'Смета', prepend_note_date: false }
    const made = { ...item, project_id: project?.id ?? '' }
    return ((await window.api.invoke('items:create', made)) as Item).id
  })
  model.replies = [says(`Смотрите \`#${id}\``)]
  await page.keyboard.press('Control+KeyJ')
  await ask(page, 'Где смета?')
  await log(page).getByText(`#${id}`).last().click()
  await expect(page.getByRole('textbox', { name: 'Заголовок страницы' })).toHaveValue('Смета')
  // No click before it: opening the page from the log has to leave the cursor in its text. The
  // title keeps its value, and 1500 goes into the body.
  await page.keyboard.type('1500')
  await expect(page.locator('.ProseMirror')).toHaveText('1500')
})

test('a question that a crash left without an answer is asked again', async ({ app, model }) => {
  await leaveWelcome(app.page)
  await connect(app.page, model)
  await app.page.keyboard.press('Control+KeyJ')
  await expect(field(app.page)).toBeFocused()
  await expect(panel(app.page).getByText('Ассистент не подключён')).toBeHidden()
  // The answer stays unfinished, so the program ends while it is still coming.
  model.replies = [begins('Начало')]
  await ask(app.page, 'Почему?')
  await expect(log(app.page)).toContainText('Начало')
  await app.kill()
  await app.start()

  // Taken only now, as the page from before the crash is gone.
  const { page } = app
  await page.getByRole('button', { name: 'Ассистент' }).click()
  model.replies = [says('Потому')]
  await panel(page).getByRole('button', { name: 'Спросить ещё раз' }).click()
  await expect(log(page)).toContainText('Потому')
  // Asking again must use the question that was kept, not add a second copy of it.
  await expect(log(page).getByText('Почему?')).toHaveCount(1)
})
