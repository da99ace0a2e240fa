/*
 * Fills a running program through its own requests: first ten projects, then the given number of
 * items, spread over those projects in turn, every third a task and the others notes.
 */
import type { Program } from '../program'

// A store as it looks after years: pages with texts, tasks with labels and dates.
export async function fillStore({ invoke }: Program, items: number): Promise<void> {
  const projects = await Promise.all(
    Array.from({ length: 10 }, (_, number) =>
      invoke('projects:create', { name: `Проект ${number}` }),
    ),
  )
  const text = '<p>Обычный абзац заметки с несколькими словами о том, что было сегодня.</p>'
  // One batch is awaited before the next starts, so no more than 500 requests are pending; 1,200
  // items go as 500, 500 and 200.
  for (let start = 0; start < items; start += 500) {
    const bunch = Array.from({ length: Math.min(500, items - start) }, (_, offset) => {
      const number = start + offset
      const isTask = number % 3 === 0
      return invoke('items:create', {
        type: isTask ? 'task' : 'note',
        title: `Запись ${number} о делах`,
        project_id: projects[number % projects.length]?.id ?? '',
        body: text.repeat(1 + (number % 10)),
        prepend_note_date: false,
        ...(isTask && { labels: [{ name: 'Срочно', color: '#ef4444' }], due_date: '2026-12-24' }),
      })
    })
    await Promise.all(bunch)
  }
}
