import type { Item } from '../../shared/records'
import { DEFAULT_LOCALE } from '../../shared/settings/record'
import { countNoun } from '../../shared/translate'
import { itemHasAnyLabel } from '../projects'
import { readCachedLocale } from '../ui'

const TASKS = {
  ru: {
    nominative: 'задача|задачи|задач',
    genitive: 'задачи|задач|задач',
    accusative: 'задачу|задачи|задач',
  },
  en: { nominative: 'task|tasks', genitive: 'task|tasks', accusative: 'task|tasks' },
}

// "3 задачи", and after a preposition "у 3 задач".
export function taskCount(n: number, form: keyof typeof TASKS.ru = 'nominative'): string {
  const locale = readCachedLocale() ?? DEFAULT_LOCALE
  return countNoun(locale, n, TASKS[locale][form])
}

export type BulkLabelState = 'none' | 'some' | 'all'

export function getBulkLabelState(items: readonly Item[], labelName: string): BulkLabelState {
  const count = items.filter(item => itemHasAnyLabel(item, [labelName])).length
  if (count === 0) return 'none'
  return count === items.length ? 'all' : 'some'
}
