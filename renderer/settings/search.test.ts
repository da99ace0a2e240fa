/*
 * Checks the settings search against the real tab table, comparing the joined labels of its
 * matches with one string.
 */
import { expect, it } from 'vitest'
import type { Locale } from '../../shared/settings/record'
import { t } from '../../shared/translate'
import { findSettingsMatches, settingsMatchLabel } from './search'
import { SETTINGS_TABS } from './tab-table'

// An empty last column means no match. 'appear' shows the language rule: the English label is
// found in 'en' but not in 'ru', while 'root folder' is found in Russian through a keyword.
it.each<[string, Locale, string]>([
  ['  ', 'ru', ''],
  ['ТЕМА', 'ru', 'Оформление'],
  ['темная', 'ru', ''],
  ['выходные', 'ru', 'Календарь → Режим выходных, Календарь → Какие дни считать выходными'],
  ['кал', 'ru', 'Оформление → Язык интерфейса, Календарь'],
  ['code', 'en', 'Editor → Code font, External access'],
  ['appear', 'ru', ''],
  ['appear', 'en', 'Appearance'],
  ['remind', 'ru', 'Календарь → Уведомлять о наступлении даты события'],
  ['root folder', 'ru', 'Спейсы'],
  ['api', 'ru', 'Подключение, Доступ извне'],
  ['restore', 'ru', 'Данные, Корзина'],
])('finds for %j in %s: %s', (query, locale, found) => {
  const translate = t.bind(null, locale)
  const matches = findSettingsMatches(query, translate, SETTINGS_TABS)
  expect(matches.map(match => settingsMatchLabel(match, translate)).join(', ')).toBe(found)
})
