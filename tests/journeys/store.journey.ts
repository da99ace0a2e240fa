/*
 * Checks that the window shows what the store holds. The first test creates a page through the
 * program's own interface and expects it at once and after a restart. The second opens two windows
 * on one program, clears everything in the first, and looks in both for what must be gone and what
 * must stay.
 */
import { expect, leaveWelcome, test } from './app'
import { openSecondWindow } from './second-window'

declare const window: { api: import('../../bridge/page-bridge').PageBridge }

test('what the store holds is shown, also after it was made elsewhere, and after a new start', async ({
  app,
}) => {
  // Reads `app.page` at each call, so it also works after the restart. The same text can stand in
  // several places; the first visible one counts.
  const shown = (text: string) => app.page.getByText(text).filter({ visible: true }).first()
  await expect(shown('Новый проект')).toBeVisible()
  await app.page.getByRole('button', { name: 'Развернуть проект' }).click()
  await app.page.evaluate(async () => {
    const [project] = await window.api.invoke('projects:list')
    await window.api.invoke('items:create', {
      type: 'note',
      title: 'Первая страница',
      project_id: project?.id ?? '',
      body: '<p>Слово</p>',
    })
  })
  await expect(shown('Первая страница')).toBeVisible()
  await app.restart()
  await expect(shown('Первая страница')).toBeVisible()
})

test('whoever clears everything finds nothing of it in any window, and all that is no part of it', async ({
  app,
}) => {
  const { page } = app
  const question = page.getByPlaceholder(/^Спросить/)
  const settings = page.getByRole('dialog', { name: 'Настройки' })
  const report = settings.getByRole('textbox', { name: 'Сообщить о проблеме' })
  // The ">" makes the palette look for commands.
  const openReport = async () => {
    await page.keyboard.press('Control+KeyK')
    await page.keyboard.type('>сообщить о проблеме')
    await page.keyboard.press('Enter')
  }
  await leaveWelcome(page)
  await page.keyboard.type('Ключи у соседа')
  await page.keyboard.press('Control+KeyJ')
  await question.fill('Что было вчера?')
  await openReport()
  await report.fill('Страница не открывается')

  const second = await openSecondWindow(app.home)
  const other = second.page
  await other.getByRole('button', { name: 'Развернуть проект' }).click()
  await other.getByRole('treeitem', { name: 'Новая страница' }).click()
  // The second window must really show the page before the clearing, or its absence afterwards
  // would prove nothing.
  await expect(other.locator('.ProseMirror')).toHaveText('Ключи у соседа')
  const openPersona = async () => {
    await other.keyboard.press('Control+Comma')
    await other.getByRole('dialog').getByRole('button', { name: 'Ассистент' }).click()
  }
  await openPersona()
  const persona = other.getByRole('textbox', { name: 'Персона' })
  await expect(persona).toBeVisible()

  await settings.getByRole('button', { name: 'Данные' }).click()
  await settings.getByRole('button', { name: 'Очистить БД' }).click()
  // The deletion asks for this word to be typed first.
  await page.getByTestId('confirm-word-input').fill('УДАЛИТЬ')
  // It isn't stored yet when all else goes.
  await persona.fill('Отвечай коротко')
  await page.getByRole('button', { name: 'Удалить всё', exact: true }).click()

  await expect(page.getByText('Данные приложения удалены')).toBeVisible()
  await expect(settings).toBeHidden()
  // Both windows must be as after a first start: a new project, no tab and no editor, also in the
  // one where nobody pressed anything.
  for (const window of [page, other]) {
    await expect(window.getByText('Новый проект').first()).toBeVisible()
    await expect(window.getByRole('tab')).toHaveCount(0)
    await expect(window.locator('.ProseMirror')).toHaveCount(0)
  }
  // The keys are pressed only if the question isn't already in sight, since they may close it
  // again.
  if (!(await question.isVisible())) await page.keyboard.press('Control+KeyJ')
  await expect(question).toHaveValue('')
  await openReport()
  await expect(report).toHaveValue('Страница не открывается')
  await openPersona()
  // Filled in right before the deletion in the other window, and still kept: it is a setting, as
  // the report is a draft, and neither is part of the cleared data.
  await expect(persona).toHaveValue('Отвечай коротко')
  await second.browser.close()
})
