import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, it } from 'vitest'
import { messageOf } from './messages'
import { countNoun, type MessageKey, t } from './translate'

describe('t', () => {
  it.each([
    ['fills a placeholder', t('ru', 'listCap.showMore', { count: 3 }), 'Показать ещё 3'],
    ['leaves it without parameters', t('ru', 'listCap.showMore'), 'Показать ещё {count}'],
    [
      'leaves what is not given, also when an object has such a member',
      t('ru', 'scope.createInProject', { item: '{name}', toString: 'x' }),
      'Создать {name} — «{name}»',
    ],
    [
      'gives quotes inside of quotes the other form',
      t('ru', 'spaces.deleteTitle', { name: 'Сайт «Лукошка»' }),
      'Удалить спейс «Сайт „Лукошка“»?',
    ],
    [
      'puts words into the form that fits their number',
      [1, 22, 11].map(count => t('ru', 'import.countPages', { count })).join(),
      '1 страница,22 страницы,11 страниц',
    ],
    ['shows an unknown key', t('en', 'no.such' as MessageKey), 'no.such'],
  ])('%s', (_name, text, expected) => expect(text).toBe(expected))
})

it.each([
  ['ru', 1, 'день|дня|дней', '1 день'],
  ['ru', 22, 'день|дня|дней', '22 дня'],
  ['ru', 12, 'день|дня|дней', '12 дней'],
  ['ru', 111, 'день|дня|дней', '111 дней'],
  ['ru', 0, 'день|дня|дней', '0 дней'],
  ['en', 1, 'day|days', '1 day'],
  ['en', 0, 'day|days', '0 days'],
  ['en', 21, 'day|days', '21 days'],
] as const)('countNoun(%s, %i, %s)', (locale, n, forms, expected) => {
  expect(countNoun(locale, n, forms)).toBe(expected)
})

describe('the catalogue', () => {
  const folder = join(import.meta.dirname, 'messages')
  const files = readdirSync(folder).filter(name => name.endsWith('.json'))

  const keys: string[] = []

  it('holds the texts of every file in the folder, each key once and in its area', async () => {
    for (const file of files) {
      const { default: texts } = await import(join(folder, file))
      for (const key of Object.keys(texts)) {
        expect(`${key.split('.')[0]}.json`).toBe(file)
        keys.push(key)
      }
    }
    expect(new Set(keys).size).toBe(keys.length)
    expect(keys.filter(key => !messageOf('ru', key))).toEqual([])
  })

  it('has the same placeholders in both languages', () => {
    const names = (text: string) => [...new Set(text.match(/\{\w+\}/g))].sort()
    const differing = keys.filter(key => {
      const english = messageOf('en', key)
      return english !== undefined && `${names(english)}` !== `${names(messageOf('ru', key) ?? '')}`
    })
    expect(differing).toEqual([])
  })
})
