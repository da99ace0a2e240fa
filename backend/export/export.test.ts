import { readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { read, utils } from '@e965/xlsx'
import { expect, it } from 'vitest'
import { startTestBackend } from '../testing'
import { sheetNames } from './sheet-names'

it('writes tables as a workbook: numbers as numbers, texts as texts', async () => {
  const asked: string[] = []
  const app = startTestBackend({
    dialogs: {
      saveFile: async name =>
        asked.push(name) === 1 ? join(dirname(app.home.attachments), 'смета.xlsx') : null,
    },
  })
  const sheet = {
    name: 'Смета',
    rows: [
      ['Кто', '', 'Цена'],
      ['=1+1', 12.5, '007'],
    ],
    merges: [{ s: { r: 0, c: 0 }, e: { r: 0, c: 1 } }],
  }
  const request = { suggestedName: 'смета.xlsx', sheets: [sheet, sheet] }
  const answer = await app.invoke('export:xlsx', request)
  const book = read(readFileSync(answer?.destPath ?? ''))
  expect(book.SheetNames).toEqual(['Смета', 'Смета (2)'])
  const written = book.Sheets.Смета ?? {}
  expect(utils.sheet_to_json(written, { header: 1 })).toEqual([
    ['Кто', undefined, 'Цена'],
    ['=1+1', 12.5, '007'],
  ])
  expect([written.A2?.t, written.A2?.f, written['!merges']]).toEqual(['s', undefined, sheet.merges])
  expect(await app.invoke('export:xlsx', request)).toBeNull()
  expect(asked[0]).toBe('смета.xlsx')
  app.close()
})

it('names sheets as spreadsheets allow', () => {
  const long = 'Очень длинное название таблицы расходов'
  const names = sheetNames(['a/b:c', "'x'", '???', long, `${long}…`, 'X'])
  expect(names).toEqual([
    'a b c',
    'x',
    'Таблица',
    'Очень длинное название таблицы',
    'Очень длинное название табл (2)',
    'X (2)',
  ])
  expect(names.every(({ length }) => length <= 31)).toBe(true)
})
