/*
 * Checks that nothing typed is lost or lands in the wrong place, whether a window closes, the
 * program restarts, the connection breaks or the focus moves between two panes. The tests type
 * into the rich editor or the plain text one, disturb the work, and compare the text shown or
 * stored afterwards. Most run in the program's own window through `app`; the last few start a
 * program without one and open it in a plain browser. Since keys go to whatever has the focus, the
 * helpers wait for the editor to have it before a test types.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Browser, chromium, type Page } from '@playwright/test'
import { type Program, startProgram } from '../program'
import { remove } from '../window'
import { expect, leaveWelcome, pressSideButton, standsStill, test } from './app'
import { makeCuttable } from './connection'
import { makeTrouble, takeConnection } from './troubled-connection'

declare const window: Window &
  typeof globalThis & {
    api: import('../../bridge/page-bridge').PageBridge
    // Set by `makeCuttable`.
    connection: { cut(): void; mend(): void }
  }

const code = (page: Page) => page.locator('.cm-content')
const rich = (page: Page) => page.locator('.ProseMirror')

async function newTextPage(page: Page): Promise<void> {
  await page.keyboard.press('Control+Alt+KeyN')
  // The new page may take the focus a little later than the keys are pressed, and words typed
  // before that would go to the old page.
  await expect(code(page)).toBeFocused()
}

async function begin(page: Page): Promise<void> {
  await leaveWelcome(page)
  // A new store opens with a page to write on.
  await expect(rich(page)).toBeFocused()
}

test('what can’t be saved is told, never closed away, and saved as soon as it can be', async ({
  app,
}) => {
  const { page } = app
  await expect(page.getByTestId('onboarding-welcome')).toBeVisible()
  await makeCuttable(page)
  await begin(page)
  await newTextPage(page)
  await page.keyboard.type('раз')
  // «раз» has to be stored before the connection is cut, so that « два» alone is at stake.
  await expect(page.getByText(/^Сохранено/)).toBeVisible()
  // Whoever listens to his screen hears it after trouble, not at each pause.
  const told = page.getByRole('status').getByText('Сохранено')
  await expect(told).toHaveCount(0)

  await page.evaluate(() => window.connection.cut())
  await page.keyboard.type(' два')
  await expect(page.getByText('Zelkora не отвечает')).toBeVisible()
  // The shell may say so too, of its own lists.
  await page.getByRole('button', { name: 'Повторить', exact: true }).first().click()
  await page.keyboard.press('Control+KeyW')
  const question = page.getByRole('dialog', { name: 'Закрыть вкладку?' })
  await expect(question).toContainText('Закрыть без сохранения?')
  await question.getByRole('button', { name: 'Отмена' }).click()
  // Cancelling leaves both the tab and the unsaved words where they were.
  await expect(code(page)).toHaveText('раз два')

  await page.evaluate(() => window.connection.mend())
  // Nothing is pressed after the connection is back, so the save must come by itself. The start
  // that follows proves that it did.
  await expect(told).toBeVisible()
  await app.kill()
  await app.start()
  await expect(code(app.page)).toHaveText('раз два')
})

test('whoever typed to the last moment goes on there after the next start', async ({ app }) => {
  const { keyboard } = app.page
  await begin(app.page)
  await keyboard.type('one')
  await keyboard.press('Enter')
  await keyboard.type('end')
  // From the end of «end» the caret goes up to the end of «one», since both words have three
  // letters. What follows is therefore typed in the first line, not at the end of the page.
  await keyboard.press('ArrowUp')
  // Longer than any pause that saves.
  await keyboard.type(' two three four', { delay: 60 })
  await app.restart()
  await expect(rich(app.page)).toBeFocused()
  // There is no click before this. The word lands behind «four» only if the caret came back too,
  // and not just the text.
  await app.page.keyboard.type(' five')
  await expect(rich(app.page).locator('> p').first()).toHaveText('one two three four five')
})

test('a key that leads to another page ends the name that is typed in the tree, and the next words are for that page', async ({
  app: { page },
}) => {
  const { keyboard } = page
  await begin(page)
  await page.getByRole('textbox', { name: 'Заголовок страницы' }).fill('Garden')
  await newTextPage(page)
  let words = ''
  // With two tabs open, the first three keys lead from the text page to the rich one by different
  // ways. Control+KeyW has to be last, because it closes the text page, which the other rounds
  // begin from.
  for (const key of ['Control+Tab', 'Control+Digit1', 'Alt+ArrowLeft', 'Control+KeyW']) {
    await page.locator('[data-workspace-tab]').last().click()
    await expect(code(page)).toBeFocused()
    // Starts the renaming of the page that is open, so the key is pressed while the name is still
    // in its field.
    await page.locator('[role=treeitem][aria-current]').dblclick()
    await keyboard.type(`Before ${key}`)
    await keyboard.press(key)
    await expect(rich(page)).toBeFocused()
    await keyboard.type(key)
    // The page gathers the names of the keys: «Control+Tab», then «Control+TabControl+Digit1», and
    // so on. Comparing the whole text finds letters that went into the tree as well as those that
    // were lost.
    words += key
    await expect(rich(page)).toHaveText(words)
    await expect(page.getByRole('treeitem', { name: `Before ${key}` })).toBeVisible()
  }
})

test('a title is kept while it is still being typed', async ({ app }) => {
  // Looked up anew at each call, because after a restart the title has to be sought in the page
  // that `app` has then.
  const title = () => app.page.getByRole('textbox', { name: 'Заголовок страницы' })
  await begin(app.page)
  await title().fill('Поездка')
  // The field still has the focus and no Enter was pressed, so closing the tab has to keep the
  // name by itself.
  await app.page.keyboard.press('Control+KeyW')
  await expect(title()).toBeHidden()
  await app.page.keyboard.press('Control+Shift+KeyT')
  await expect(title()).toHaveValue('Поездка')

  await title().fill('Поездка на север')
  await app.restart()
  await expect(title()).toHaveValue('Поездка на север')
  await title().fill('Не туда')
  // Escape gives up what was typed since the last kept name, and «Поездка на север» is back.
  await app.page.keyboard.press('Escape')
  await expect(title()).toHaveValue('Поездка на север')

  // However long it is.
  const { keyboard } = app.page
  // Seven letters fifty times make a title of 350.
  const long = 'Поездка'.repeat(50)
  await title().selectText()
  await keyboard.insertText(long)
  await keyboard.press('Enter')
  await expect(title()).toHaveValue(long)

  // In the tab itself, too.
  await app.page.locator('[data-tab-active]').dblclick()
  // This time the name is typed over the one in the tab and the tab is closed in the middle of it.
  // The reopened page must have it.
  await keyboard.type('Поездка на юг')
  await keyboard.press('Control+KeyW')
  await expect(title()).toBeHidden()
  await keyboard.press('Control+Shift+KeyT')
  await expect(title()).toHaveValue('Поездка на юг')
  await newTextPage(app.page)
  await app.page.locator('[data-tab-active]').dblclick()
  await keyboard.type('Список')
  await keyboard.press('Control+Tab')
  // The key moved on to the first page while the name was being typed. The focus has to be there,
  // and the name still has to be kept.
  await expect(rich(app.page)).toBeFocused()
  await expect(app.page.locator('[data-workspace-tab]').last()).toHaveText('Список')

  // Whoever opens it by two presses, and writes, has its name back.
  await app.page.locator('[data-workspace-tab]').last().dblclick()
  await keyboard.type('Мука')
  await keyboard.press('Enter')
  await app.page.getByRole('button', { name: 'Отменить', exact: true }).click()
  await expect(app.page.locator('[data-workspace-tab]').last()).toHaveText('Список')
  // 158 characters, which look like text meant for the page and not like a name. Typed over the
  // name in the tab, they don't replace it; they are shown in a message with a button to copy
  // them.
  const sentence = 'When I was little, we lived in a village by the sea. '.repeat(3).trim()
  // The list of pages can still show it, too.
  const told = app.page.getByText(`«${sentence}»`)
  // Either key leads to the same end: the old name stays and the sentence is offered. With Escape,
  // too, it isn't simply dropped.
  for (const key of ['Enter', 'Escape']) {
    await app.page.locator('[data-workspace-tab]').last().dblclick()
    await keyboard.type(sentence)
    await keyboard.press(key)
    await expect(app.page.locator('[data-workspace-tab]').last()).toHaveText('Список')
    await expect(told).toBeVisible()
    await app.page.getByRole('button', { name: 'Копировать', exact: true }).click()
    await expect(told).toBeHidden()
    // The sentence must be nowhere on the screen once it has been copied, or the next round would
    // find the old one.
    await expect(app.page.getByText(sentence)).toBeHidden()
  }
})

test('both panes of a split keep what was typed last', async ({ app }) => {
  const { page } = app
  await begin(page)
  await page.keyboard.type('слева')
  await newTextPage(page)
  await page.keyboard.press('Control+Backslash')
  await expect(page.locator('[data-workspace-pane]')).toHaveCount(2)
  await rich(page).click()
  // Typed into one pane just before the work goes on in the other, so both have fresh changes when
  // the restart comes.
  await page.keyboard.type('!')
  await code(page).click()
  await page.keyboard.type('справа')

  await app.restart()
  await expect(app.page.locator('[data-workspace-pane]')).toHaveCount(2)
  await expect(rich(app.page)).toContainText('слева!')
  await expect(code(app.page)).toHaveText('справа')
  // The undo history comes back as well.
  await code(app.page).click()
  // Typed slowly, it is undone in several steps.
  await expect(async () => {
    // Each round undoes one step and waits up to half a second for an empty page, then the next
    // one follows. Reaching the empty page shows that the history goes back to before the restart.
    await app.page.keyboard.press('Control+KeyZ')
    await expect(code(app.page)).toHaveText('', { timeout: 500 })
  }).toPass()
})

test('one goes on in the pane that text was dragged into', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  const texts = page.getByRole('textbox', { name: 'Текст заметки' })
  await page.keyboard.type('яблоки')
  await page.keyboard.press('Control+KeyN')
  await expect(texts).toHaveText('')
  await page.keyboard.type('груши')
  await page.keyboard.press('Control+Backslash')
  await expect(texts).toHaveText(['яблоки', 'груши'])
  // Puts the caret into the left pane, so that the drop has to bring the focus over to the right
  // one.
  await texts.first().click()
  const { x = 0, y = 0 } = (await texts.last().getByText('груши').boundingBox()) ?? {}
  // The drag is sent through the DevTools protocol, as if the text came from elsewhere. No mouse
  // button is held and nothing is taken out of the left page.
  const browser = await page.context().newCDPSession(page)
  const items = [{ mimeType: 'text/plain', data: 'яблоки' }]
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    const data = { items, dragOperationsMask: 1 }
    await browser.send('Input.dispatchDragEvent', { type, x: x + 60, y: y + 10, data })
  }
  await expect(texts.last()).toContainText('яблоки')
  // Closes the tab of the pane that is active. That «яблоки» is what remains shows that it was the
  // right one.
  await page.keyboard.press('Control+KeyW')
  await expect(texts).toHaveText(['яблоки'])
})

test('beside the active tab of a pane another one can be dragged over', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  for (const count of [2, 3, 4]) {
    await page.keyboard.press('Control+KeyN')
    await expect(page.locator('[data-workspace-tab]')).toHaveCount(count)
  }
  await page.keyboard.press('Control+Backslash')
  const panes = page.locator('[data-workspace-pane]')
  const tabs = panes.first().locator('[data-workspace-tab]')
  // Of the four tabs, the split moves the active one to the right pane and leaves three here. The
  // last of these is active, and this is its neighbour.
  await expect(tabs.nth(1)).toBeInViewport({ ratio: 0.5 })
  // Of one that is cut off, what is left shows its page, and doesn't close it.
  await page.setViewportSize({ width: 1200, height: 800 })
  await expect(tabs.nth(1)).not.toBeInViewport({ ratio: 0.6 })
  const beside = await tabs.last().boundingBox()
  // Twenty pixels left of the last tab lies the visible end of its neighbour. The press has to
  // make that one active, so the last one loses its mark.
  await page.mouse.click((beside?.x ?? 0) - 20, (beside?.y ?? 0) + 15)
  await expect(tabs.last()).not.toHaveAttribute('data-tab-active')
  // The others come into sight by the wheel, and stay there.
  await tabs.last().hover()
  // Five small turns with a rest after each. A strip that slid back to the active tab in a rest
  // would never bring the first one into full view.
  for (let turn = 0; turn < 5; turn++) {
    await page.mouse.wheel(-25, 0)
    await standsStill(page)
  }
  await expect(tabs.first()).toBeInViewport({ ratio: 1 })
  await tabs.first().dragTo(panes.last())
  await expect(panes.last().locator('[data-workspace-tab]')).toHaveCount(2)
})

test('whoever follows a link into the other pane types on there', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  const texts = page.getByRole('textbox', { name: 'Текст заметки' })
  await page.keyboard.type('cellar')
  const id = await page.locator('[data-tab-active]').getAttribute('data-tab-id')
  await page.evaluate(async id => {
    const item = await window.api.invoke('items:get', { id: id ?? '' })
    // The link is put together from the stored page, since its address needs the project and the
    // slug and not just the id.
    const link = `zelkora://${item?.project_id}/note/${item?.slug}`
    const door = `<p><a href="${link}" data-zelkora-item-id="${id}">door</a></p>`
    const hall = { type: 'note', title: 'Hall', project_id: item?.project_id ?? '' } as const
    // No date is put before the text, so the page reads exactly «door», as the checks below
    // expect.
    await window.api.invoke('items:create', { ...hall, body: door, prepend_note_date: false })
  }, id)
  await page.keyboard.press('Control+KeyK')
  await page.keyboard.type('Hall')
  await page.keyboard.press('Enter')
  await expect(texts).toHaveText('door')
  await page.keyboard.press('Control+Backslash')
  await expect(texts).toHaveText(['cellar', 'door'])
  await texts.last().getByRole('link').click()
  // The page the link leads to is already shown on the left. The focus moves there, and the right
  // pane keeps its own page.
  await expect(texts.first()).toBeFocused()
  await page.keyboard.type(' below')
  // « below» stands behind «cellar», so the caret was where the user had left it in that page.
  await expect(texts).toHaveText(['cellar below', 'door'])
})

test('whoever opens a menu of the other pane goes on in its page', async ({ app }) => {
  const { page } = app
  await leaveWelcome(page)
  const texts = page.getByRole('textbox', { name: 'Текст заметки' })
  await page.keyboard.type('apples')
  await page.keyboard.press('Control+KeyN')
  await expect(texts).toHaveText('')
  await page.keyboard.type('pears')
  await page.keyboard.press('Control+Backslash')
  await expect(texts).toHaveText(['apples', 'pears'])
  // The left pane is the active one before the menu on the right is opened. Otherwise the focus
  // would have no way to go.
  await texts.first().click()
  // Where its tabs leave room for that button.
  await page.setViewportSize({ width: 1600, height: 800 })
  await page.getByRole('button', { name: 'Версии' }).last().click()
  await page.getByRole('button', { name: 'Все версии…' }).click()
  await expect(page.getByRole('dialog')).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(page.getByRole('dialog')).toBeHidden()
  // After the dialog is closed, the key has to reach the right page, at the end of its text,
  // without a click.
  await page.keyboard.type('!')
  await expect(texts).toHaveText(['apples', 'pears!'])
})

test('whoever goes forward by a button of the mouse writes on in his line, whatever it lies on', async ({
  app: { page },
}) => {
  await leaveWelcome(page)
  const lines = page.locator('.ProseMirror > p')
  await page.keyboard.type('apples')
  await page.keyboard.press('Control+KeyN')
  await expect(lines).toHaveText('')
  await page.keyboard.type('pears')
  await page.keyboard.press('Enter')
  await page.keyboard.type('plums')
  await page.keyboard.press('Control+Backslash')
  // The lines of both panes are counted together: one on the left, two on the right. The caret is
  // behind «plums».
  await expect(lines).toHaveText(['apples', 'pears', 'plums'])
  // Three places to press on: the page of the other pane, another line of the same page, and the
  // title. If a press moved the caret, its mark would turn up there instead of behind «plums».
  for (const line of [lines.first(), lines.nth(1), page.locator('[data-title-field]').last()]) {
    const { x, y, height } = (await line.boundingBox()) ?? { x: 0, y: 0, height: 0 }
    await pressSideButton(page, 'forward', { x: x + 9, y: y + height / 2 })
    await page.keyboard.type('!')
  }
  await expect(lines).toHaveText(['apples', 'pears', 'plums!!!'])
})

test('a narrow pane shows the properties of a task when they are asked for, and all of a search', async ({
  app,
}) => {
  const { page } = app
  await begin(page)
  await page.keyboard.type('Позвонить')
  await newTextPage(page)
  await page.keyboard.press('Control+Backslash')
  await page.setViewportSize({ width: 700, height: 600 })
  const pane = page.locator('[data-workspace-pane]').first()
  await pane.getByRole('button', { name: 'Действия' }).click()
  // Makes the page a task. Its properties are looked for after this.
  await page.getByRole('button', { name: 'Переместить на доску' }).click()
  const properties = pane.getByTestId('task-properties-rail')
  // Used twice, once while the pane is narrow beside another and once when it stands alone, as the
  // button is in a different place then.
  const openAndClose = async () => {
    await pane.getByRole('button', { name: 'Свойства' }).click()
    await expect(properties).toBeVisible()
    await pane.getByRole('button', { name: 'Скрыть свойства' }).click()
    await expect(properties).toBeHidden()
  }
  await openAndClose()

  await code(page).click()
  await page.keyboard.press('Control+KeyF')
  const next = page.getByRole('button', { name: /^Следующее/ })
  // The button has to lie in view with its whole area, so a search bar that is cut off by the
  // narrow pane fails here.
  await expect(next).toBeInViewport({ ratio: 1 })

  // Alone, it has the button in the page's own toolbar.
  await pane.getByRole('textbox', { name: 'Текст заметки' }).click()
  await page.keyboard.press('Control+Backslash')
  await openAndClose()
})

test('a text page has the menu that documents have', async ({ app }) => {
  const { page } = app
  await begin(page)
  await newTextPage(page)
  await page.keyboard.type('раз два')
  const choose = async (name: string) => {
    // The locator has to fit a single line, or Playwright refuses the click. That holds here: the
    // text has one line, and after the cut an empty one is left.
    await page.locator('.cm-line').click({ button: 'right', position: { x: 30, y: 8 } })
    await page.getByRole('menuitem', { name, exact: true }).click()
  }
  await choose('Выделить всё')
  await choose('Вырезать')
  // The page has to be empty in between, or the last check would pass without anything being
  // pasted.
  await expect(code(page)).toHaveText('')
  await choose('Вставить')
  await expect(code(page)).toHaveText('раз два')
})

test('a version is saved by its name, and stays listed after later edits', async ({ app }) => {
  const { page } = app
  await begin(page)
  await newTextPage(page)
  await takeConnection(page)
  // From here on saves are refused, for much longer than the test needs, so the words typed next
  // stay unsaved. The call with 0 further down ends it.
  await makeTrouble(page, 'refuse', 60_000)
  await page.keyboard.type('черновик')
  await page.getByRole('button', { name: 'Версии' }).click()
  await page.getByText('Сохранить версию…').click()
  await page.keyboard.type('до правок')
  await page.keyboard.press('Enter')
  // It would lack what was just written.
  await expect(page.getByText('Не удалось создать версию')).toBeVisible()
  await makeTrouble(page, 'refuse', 0)
  // The dialog has stayed open after the failure, so the version can be saved again without
  // starting anew.
  await page.getByRole('dialog').getByRole('button', { name: 'Сохранить' }).click()
  await expect(page.getByText('Версия сохранена')).toBeVisible()

  await code(page).click()
  await page.keyboard.type(' и ещё')
  // The message of the earlier save has to go first. Without this wait the next line could be
  // content with the old one, before the new words are stored.
  await expect(page.getByText(/^Сохранено/)).toBeHidden()
  await expect(page.getByText(/^Сохранено/)).toBeVisible()
  await page.getByRole('button', { name: 'Версии' }).click()
  await expect(page.getByText('Последние правки')).toBeVisible()
  await expect(page.getByText('до правок')).toBeVisible()
})

// The program without a window, shown by a browser of the user's own.
async function inPlainBrowser(use: (program: Program, browser: Browser) => Promise<void>) {
  // A new folder for each run, so no test sees the pages of another.
  const home = mkdtempSync(join(tmpdir(), 'zelkora-journey-'))
  const program = await startProgram(home)
  const browser = await chromium.launch({ executablePath: process.env.ZELKORA_BROWSER })
  try {
    await use(program, browser)
  } finally {
    // The order matters: the browser goes first, then the program, and the folder last, when
    // nothing works in it any longer. As it is in `finally`, it is also done when the test fails.
    await browser.close()
    await program.kill()
    await remove(home)
  }
}

async function openTab(program: Program, browser: Browser): Promise<Page> {
  const page = await browser.newPage()
  await program.show(page)
  // The bridge may come later than the page itself, and the tests call it from inside the page.
  await page.waitForFunction(() => 'api' in window)
  return page
}

test('in a plain browser, what was pasted last is stored when the tab closes', () =>
  inPlainBrowser(async (program, browser) => {
    const page = await openTab(program, browser)
    await begin(page)
    await rich(page).evaluate(text => {
      // The event is made by hand with its own data, so the clipboard of the machine is neither
      // read nor changed.
      const clipboardData = new DataTransfer()
      clipboardData.setData('text/plain', 'из письма')
      text.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }))
    })
    // With this option the page's own handlers run, as when a user closes the tab. Playwright then
    // doesn't wait for the tab to be gone, which is why the result is polled for.
    await page.close({ runBeforeUnload: true })
    // The program is asked directly, since there is no tab left to look at.
    const [item] = await program.invoke('items:list')
    const body = async () => (await program.invoke('items:get', { id: item?.id ?? '' }))?.body
    await expect.poll(body).toBe('<p>из письма</p>')
  }))

test('in a plain browser, a name half typed waits for whoever looks at another tab', () =>
  inPlainBrowser(async (program, browser) => {
    const page = await openTab(program, browser)
    await begin(page)
    await page.getByRole('treeitem', { name: 'Новый проект' }).press('F2')
    await page.keyboard.type('Дом')
    await page.evaluate(() => {
      // Set on the document itself, this hides the browser's own value. With the event after it,
      // the page believes that another tab is being looked at.
      Object.defineProperty(document, 'hidden', { value: true })
      document.dispatchEvent(new Event('visibilitychange'))
    })
    const answered = () => page.evaluate(() => window.api?.invoke('projects:list'))
    // Three questions answered by the program leave the page time to do whatever it does when
    // hidden. The name must still be open for typing after that.
    for (let times = 0; times < 3; times++) await answered()
    await page.keyboard.type(' и сад')
    await page.close({ runBeforeUnload: true })
    const names = async () => (await program.invoke('projects:list')).map(({ name }) => name)
    // « и сад» went into the same field and was stored when the tab closed, without Enter. Had the
    // name been ended at «Дом», the rest would be missing.
    await expect.poll(names).toEqual(['Дом и сад'])
  }))

test('two tabs write into one page at once, and say when their program has ended', () =>
  inPlainBrowser(async (program, browser) => {
    const one = await openTab(program, browser)
    await begin(one)
    await one.keyboard.type('первая')
    await one.keyboard.press('Enter')
    await one.keyboard.type('вторая')
    await expect(one.getByText(/^Сохранено/)).toBeVisible()
    const other = await openTab(program, browser)
    const lines = (page: Page) => rich(page).locator('p')
    await expect(lines(other)).toHaveText(['первая', 'вторая'])
    // One tab writes at the end of the first line, the other at the end of the second, so it is
    // known beforehand which words belong where.
    await lines(one).first().click()
    await one.keyboard.press('End')
    await lines(other).last().click()
    await other.keyboard.press('End')

    // Gives « раз0 раз1 … раз24», 140 characters. The numbers show at once which word is missing,
    // doubled or out of order.
    const words = (name: string) => Array.from({ length: 25 }, (_, at) => ` ${name}${at}`).join('')
    // Both type at the same time with different pauses, for about 2.8 and 3.5 seconds, so their
    // changes keep crossing.
    await Promise.all([
      one.keyboard.type(words('раз'), { delay: 20 }),
      other.keyboard.type(words('два'), { delay: 25 }),
    ])
    const both = [`первая${words('раз')}`, `вторая${words('два')}`]
    // Both tabs must end with the same two lines, whole and unmixed.
    for (const page of [one, other]) await expect(lines(page)).toHaveText(both)

    // Also where one sees it as code.
    await one.getByRole('button', { name: 'Действия' }).click()
    await one.getByRole('button', { name: 'Просмотреть как код' }).click()
    await expect(one.locator('.cm-content')).toContainText('два24')
    await other.keyboard.type(' три')
    // The code view has to follow what the other tab writes while it is open, not just show the
    // text it was opened with.
    await expect(one.locator('.cm-content')).toContainText('два24 три')

    await program.kill()
    // A key pressed after the end gives the tab something to save, and the message about the lost
    // program has to be there.
    await other.keyboard.type('!')
    await expect(other.getByText(/больше не связана с Zelkora/)).toBeVisible()
  }))
