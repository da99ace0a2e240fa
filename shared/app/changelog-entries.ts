import type { ChangelogEntry } from './changelog'

export const CHANGELOG: readonly ChangelogEntry[] = [
  {
    kind: 'release',
    version: '0.1.0',
    date: '2026-12-23',
    items: [
      {
        ru: 'Всё хранится на вашем компьютере, и сохранённое переживает сбой программы.',
        en: 'Everything is kept on your own computer, and what is saved survives a crash.',
      },
      {
        ru: 'Страницы, схемы и задачи лежат в проектах, проекты — в спейсах.',
        en: 'Pages, diagrams and tasks live in projects, projects live in spaces.',
      },
      {
        ru: 'Интерфейс на русском и английском.',
        en: 'The interface speaks Russian and English.',
      },
    ],
  },
]
