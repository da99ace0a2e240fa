import { expect, test } from './app'

declare const window: { api: import('../../bridge/page-bridge').PageBridge }

test('what the store holds is shown, also after it was made elsewhere, and after a new start', async ({
  app,
}) => {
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
