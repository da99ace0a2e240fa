/*
 * Words the number of tasks or pages in the user's language, and tells how far a selection shares
 * a label. The locale is read at each count, so a text made after a change of language follows it.
 */
import type { Item } from '../../shared/records'
import { DEFAULT_LOCALE } from '../../shared/settings/record'
import { countNoun } from '../../shared/translate'
import { itemHasAnyLabel } from '../projects'
import { readCachedLocale } from '../ui'

/**
 * Bars part the plural forms, three in Russian and two in English: 1 задача, 3 задачи, 5 задач.
 */
const TASKS = {
  ru: {
    nominative: 'задача|задачи|задач',
    genitive: 'задачи|задач|задач',
    accusative: 'задачу|задачи|задач',
  },
  en: { nominative: 'task|tasks', genitive: 'task|tasks', accusative: 'task|tasks' },
}

/**
 * Without an accusative here, itemCount's type doesn't accept that form.
 */
const PAGES = {
  ru: { nominative: 'страница|страницы|страниц', genitive: 'страницы|страниц|страниц' },
  en: { nominative: 'page|pages', genitive: 'page|pages' },
}

// "3 задачи", and after a preposition "у 3 задач".
export function taskCount(n: number, form: keyof typeof TASKS.ru = 'nominative'): string {
  const locale = readCachedLocale() ?? DEFAULT_LOCALE
  return countNoun(locale, n, TASKS[locale][form])
}

// Tasks are pages, too: together with others they are counted as such.
export function itemCount(
  items: readonly Pick<Item, 'type'>[],
  form: keyof typeof PAGES.ru = 'nominative',
): string {
  // An empty list passes this check as well and is counted as 0 tasks.
  if (items.every(({ type }) => type === 'task')) return taskCount(items.length, form)
  const locale = readCachedLocale() ?? DEFAULT_LOCALE
  return countNoun(locale, items.length, PAGES[locale][form])
}

export type BulkLabelState = 'none' | 'some' | 'all'

export function getBulkLabelState(items: readonly Item[], labelName: string): BulkLabelState {
  const count = items.filter(item => itemHasAnyLabel(item, [labelName])).length
  // Comes before the comparison with the length: an empty selection has 0 of 0 and must give
  // 'none', not 'all'.
  if (count === 0) return 'none'
  return count === items.length ? 'all' : 'some'
}
