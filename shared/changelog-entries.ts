/*
 * Holds the release notes as plain data, each text in Russian and English.
 */
import type { ChangelogEntry } from './changelog'

/**
 * Only the type checker keeps this read-only; the array isn't frozen here.
 */
export const CHANGELOG: readonly ChangelogEntry[] = [
  {
    kind: 'release',
    version: '0.1.0',
    date: '2026-12-23',
    items: [
      {
        ru: 'Первая версия: хранилище на вашем компьютере, которое не теряет сохранённого.',
        en: 'The first version: a store on your own computer that never loses what it saved.',
      },
    ],
  },
]
