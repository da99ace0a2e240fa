/*
 * Tests what surrounds the pages: a lost connection, closing, recovery from a failure, the keys,
 * the content policy and a small window. Each test gets a running app and works it as a user
 * would, by keys and by buttons with their Russian names. Where it needs projects, tasks or
 * folders, it makes or reads them through the bridge inside the page. Several tests restart or
 * reload the window and then look at what has remained.
 */
import { expect, leaveWelcome, reload, test } from './app'
import { makeCuttable } from './connection'

/**
 * Only types: the functions given to page.evaluate run in the browser, where these objects exist.
 * connection is there only after makeCuttable has run on the page.
 */
declare const window: Window &
  typeof globalThis & {
    api: import('../../bridge/page-bridge').PageBridge
    // Set by `makeCuttable`.
    connection: { cut(): void; mend(): void; sendByAnother(channel: string, payload: object): void }
  }

test('the backend goes and comes back: the window says so, and misses nothing', async ({ app }) => {
  const { page } = app
  await makeCuttable(page)
  await expect(page.getByText('Новый проект').first()).toBeVisible()
  // The id has to be fetched now, as the window gets no answers once the connection is cut.
  const projectId = await page.evaluate(async () => {
    const [project] = await window.api.invoke('projects:list')
    return project?.id ?? ''
  })

  await page.evaluate(() => window.connection.cut())
  const notice = page.getByRole('alert').filter({ hasText: 'Не удалось загрузить' })
  // Each attempt reports a focus, which makes the window read again, and gives the notice two
  // seconds. A single focus could fall into a reading that is still going on and have no effect.
  await expect(async () => {
    // While the window still reads, it doesn't begin anew.
    await page.evaluate(() => window.dispatchEvent(new Event('focus')))
    await expect(notice).toContainText('Zelkora не отвечает', { timeout: 2000 })
  }).toPass()
  // The project gets its new name while the window is cut off. That the old one is still shown
  // proves that the window didn't hear of it; after mend() the new one must come without a reload.
  await page.evaluate(id => {
    window.connection.sendByAnother('projects:update', { id, name: 'Тем временем' })
  }, projectId)
  await expect(page.getByText('Новый проект').first()).toBeVisible()

  await page.evaluate(() => window.connection.mend())
  await expect(page.getByText('Тем временем').first()).toBeVisible()
  await expect(notice).toBeHidden()
})

test('the window closes without a wait', async ({ app }) => {
  await expect(app.page.getByText('Новый проект').first()).toBeVisible()
  // The time covers the whole restart, so closing has to stay well below the limit.
  const start = Date.now()
  await app.restart()
  // Nobody answering, the program waits 15 s for unsaved texts.
  expect(Date.now() - start).toBeLessThan(15_000)
})

test('a window that failed loads anew, with the last word', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  const text = page.getByRole('textbox', { name: 'Текст заметки' })
  await text.click()
  // The failure follows right upon the typing, so the last letters may not have been saved when
  // the window breaks.
  await page.keyboard.type('Последнее слово')
  // The window then fails to take the sidebar away.
  await page
    .locator('aside')
    .first()
    .evaluate(sidebar => sidebar.remove())
  await page.getByRole('button', { name: 'Свернуть сайдбар' }).click()
  // The program answers the browser's question.
  page.on('dialog', () => {})
  // With a listener for dialogs, even an empty one, Playwright doesn't answer them itself and
  // leaves the question open for the program.
  await page.getByRole('button', { name: 'Перезагрузить' }).click()
  await expect(text).toHaveText('Последнее слово')
})

test('a page is made by its key, in the space that is shown', async ({ app }) => {
  const { page } = app
  const tabs = page.locator('[data-tab-id]')
  await expect(page.getByTestId('onboarding-welcome')).toBeVisible()
  // Behind the welcome the key does nothing.
  await page.keyboard.press('Control+KeyN')
  await page.keyboard.press('Escape')
  await expect(page.getByTestId('onboarding-welcome')).toBeHidden()
  // The blank page that a start without any opens.
  await expect(tabs).toHaveCount(1)
  // The count of one before and two after also shows that the key pressed behind the welcome was
  // not merely late.
  await page.keyboard.press('Control+KeyN')
  await expect(tabs).toHaveCount(2)

  // From a button in the tree, whose menu was closed, and from the checklist of a task, too.
  await page.evaluate(async () => {
    // The task carries a checklist, so that there is a text field named 'milk' from which the key
    // can be tried later.
    const [project] = await window.api.invoke('projects:list')
    const checklist = [{ id: 'milk', text: 'milk', done: false }]
    const task = { type: 'task', title: 'Cake', project_id: project?.id ?? '', checklist } as const
    await window.api.invoke('items:create', task)
  })
  const openBoard = () => page.getByRole('button', { name: 'Доска', exact: true }).first().click()
  await openBoard()
  await page.getByRole('treeitem').first().hover()
  await page.getByRole('button', { name: 'Создать…' }).first().click()
  await page.keyboard.press('Escape')
  await page.keyboard.press('Control+KeyN')
  await expect(tabs).toHaveCount(3)
  await openBoard()
  await page.getByRole('button', { name: 'Cake' }).click()
  await page.getByRole('textbox', { name: 'milk' }).click()
  await page.keyboard.press('Control+KeyN')
  await expect(tabs).toHaveCount(5)

  await page.evaluate(() => window.api.invoke('folders:create', { name: 'Работа' }))
  await page.getByRole('button', { name: /^Основной/ }).click()
  await page.getByText('Работа').click()
  // The new space starts without tabs. The key must make the page here and not in the space left
  // behind, where the tabs were.
  await expect(tabs).toHaveCount(0)
  await page.keyboard.press('Control+KeyN')
  await expect(tabs).toHaveCount(1)
  // The space that was shown last is shown again after a restart.
  await app.restart()
  await expect(app.page.getByRole('button', { name: /^Работа/ })).toBeVisible()
})

test('the keyboard alone leads out of a page', async ({ app }) => {
  const { page } = app
  const text = page.getByRole('textbox', { name: 'Текст заметки' })
  // press focuses the button and then sends the key, so no mouse is involved up to the last step.
  await page.getByRole('button', { name: 'Создать первую страницу' }).press('Enter')
  await expect(text).toBeFocused()
  // Inside the text Tab belongs to the writing and doesn't move the focus. Escape first releases
  // it, and only then does Shift+Tab lead out to the title.
  await page.keyboard.press('Tab')
  await expect(text).toBeFocused()
  await page.keyboard.press('Escape')
  await page.keyboard.press('Shift+Tab')
  await expect(page.getByRole('textbox', { name: 'Заголовок страницы' })).toBeFocused()
})

test('keys lead past all buttons into the work, and from card to card', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  await page.evaluate(async () => {
    const [project] = await window.api.invoke('projects:list')
    // Two cards in the first column and one in the last leave the middle one empty, which the walk
    // with the arrows depends on.
    for (const [title, status] of [
      ['Чай', 'todo'],
      ['Мёд', 'todo'],
      ['Хлеб', 'done'],
    ] as const) {
      const task = { type: 'task', title, project_id: project?.id ?? '', status } as const
      await window.api.invoke('items:create', task)
    }
  })
  await page.getByRole('button', { name: 'Доска', exact: true }).first().press('Enter')
  // All the cards must be there before the keys begin, or F6 would find no card to go to.
  await expect(page.locator('.kanban-card')).toHaveCount(3)
  // Looked up anew at every check, so it follows the focus.
  const focused = page.locator(':focus')
  // Going left from 'Хлеб' leads to 'Чай', the top card, although the walk came from 'Мёд'. F6 and
  // Shift+F6 change between the areas, and coming back lands on a card again.
  for (const [key, name] of [
    ['F6', /^Новый проект/],
    ['F6', 'Чай'],
    ['ArrowDown', 'Мёд'],
    // Nothing stands in the middle column.
    ['ArrowRight', 'Хлеб'],
    ['ArrowLeft', 'Чай'],
    ['Shift+F6', /^Новый проект/],
    ['F6', 'Чай'],
  ] as const) {
    await page.keyboard.press(key)
    await expect(focused, key).toHaveAccessibleName(name)
  }
})

// A refusal costs the start a second reading of the whole program, even when it is caught.
test('the program never tries what the content policy refuses', async ({ app }) => {
  const { page } = app
  // An init script runs before the page's own scripts, but only from the next load on, hence the
  // reload. It writes a refusal into the title, so a failing check names the directive and the
  // address.
  await page.addInitScript(() => {
    document.addEventListener('securitypolicyviolation', ({ violatedDirective, blockedURI }) => {
      document.title = `${violatedDirective}: ${blockedURI}`
    })
  })
  await reload(page)
  // Waits until the start is through; the title read earlier would say nothing about what is tried
  // later.
  await expect(page.getByText('Новый проект').first()).toBeVisible()
  await expect(page).toHaveTitle('Zelkora')
})

test('beside the open tree, a small window shows all that stands above board and calendar', async ({
  app,
}) => {
  const { page } = app
  await leaveWelcome(page)
  // At 600 by 400 the open tree takes much of the width. A ratio of 1 asks for the whole element
  // to be in view, so one cut off at the edge fails.
  await page.setViewportSize({ width: 600, height: 400 })
  await page.getByRole('button', { name: 'Развернуть сайдбар' }).click()
  const button = (name: string) => page.getByRole('button', { name, exact: true }).first()
  await button('Доска').click()
  await expect(button('Колонки')).toBeInViewport({ ratio: 1 })
  await button('Календарь').click()
  await expect(button('Месяц')).toBeInViewport({ ratio: 1 })
  await expect(page.locator('header [aria-live]')).toBeInViewport({ ratio: 1 })
})
