import { expect, test } from './app'

declare const window: { api: import('../../bridge/page-bridge').PageBridge }

test('a very long text becomes a document while the program answers', async ({ app }) => {
  const { lines, answers, html } = await app.page.evaluate(async () => {
    const { api } = window
    const [project] = await api.invoke('projects:list')
    const lines = 20_000
    const { id } = await api.invoke('items:create', {
      type: 'note',
      title: 'Опись.md',
      project_id: project?.id ?? '',
      body: Array.from({ length: lines }, (_, index) => `- **Коробка** ${index}: книги\n`).join(''),
      body_format: 'text',
    })
    let answers = 0
    let isDone = false
    const conversion = api.invoke('items:convert-format', { id, to: 'html' }).finally(() => {
      isDone = true
    })
    while (!isDone) {
      await api.invoke('projects:list')
      answers += 1
    }
    return { lines, answers, html: (await conversion).item.body ?? '' }
  })
  expect(html.split('<li><p><strong>Коробка</strong>')).toHaveLength(lines + 1)
  // One or two, if the conversion held up everything else.
  expect(answers).toBeGreaterThan(5)
})
