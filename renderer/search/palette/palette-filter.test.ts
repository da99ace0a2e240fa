/*
 * Pins how the palette finds, orders and labels commands, and which row it takes as meant. The
 * first table tries the letter matching alone; the middle block runs a small list through
 * filtering and row building in the order the palette needs them, and the last table tries the
 * choice among rows that have already been found.
 */
import { describe, expect, it } from 'vitest'
import type { PaletteContext, PaletteGroup } from '../../shell'
import type { PaletteCommand } from './palette-commands'
import { buildPaletteRows, commandMatches, filterCommands, likelyRow } from './palette-filter'

const NOWHERE: PaletteContext = {
  activeTabType: null,
  activeTabLanguage: null,
  hasEditorTabs: false,
  currentProjectId: null,
}

// Letters must follow one another in the title, and blanks in the query are skipped. "новв" fails
// because no second "в" comes after the first, and "стр нов" because no "о" follows the "н" of
// "страница".
it.each([
  ['Новая страница', '', true],
  ['Новая страница', 'нов стр', true],
  ['Новая страница', 'НС', true],
  ['Новая страница', 'стр нов', false],
  ['Новая страница', 'новв', false],
  ['JSON → YAML', 'json yaml', true],
])('%s is found by "%s": %s', (title, query, isFound) => {
  expect(commandMatches(title, query)).toBe(isFound)
})

describe('the list', () => {
  const command = (
    title: string,
    group: PaletteGroup,
    more: Partial<PaletteCommand> = {},
  ): PaletteCommand => ({ id: title, title, group, run() {}, ...more })
  // Listed out of group order on purpose of the checks below: export stands before page and view
  // here, but after them in the result.
  const commands = [
    command('Новая страница', 'create'),
    command('Новая схема', 'create', { keywords: ['скетч', 'sketch'] }),
    command('Из файла…', 'export', { keywords: ['открыть файл', 'импорт'] }),
    command('Закрыть вкладку', 'page', { isApplicable: context => context.hasEditorTabs }),
    command('Импортировать папку…', 'export'),
    command('Поиск', 'view'),
  ]
  const find = (query: string, context = NOWHERE) =>
    filterCommands(commands, query, context).map(({ title }) => title)

  // "импорт" stands in the name of one export command and only in a keyword of the other, so the
  // named one comes first although it is listed later.
  it.each([
    ['нов', ['Новая страница', 'Новая схема']],
    ['sketch', ['Новая схема']],
    ['импорт', ['Импортировать папку…', 'Из файла…']],
    ['открыть файл', ['Из файла…']],
    // Found by a keyword alone, and still above the later groups.
    ['ск', ['Новая схема', 'Поиск']],
    ['zzz', []],
  ])('"%s" finds %j', (query, titles) => {
    expect(find(query)).toEqual(titles)
  })

  it('leaves out what does not apply, and names each group once', () => {
    expect(find('закрыть')).toEqual([])
    const context = { ...NOWHERE, hasEditorTabs: true }
    const rows = buildPaletteRows(filterCommands(commands, '', context))
    // A label is given only where the group differs from that of the row before, so the rows must
    // come in already grouped.
    expect(rows.map(row => [row.groupLabel, row.command.title])).toEqual([
      ['commandPalette.groupCreate', 'Новая страница'],
      [null, 'Новая схема'],
      ['commandPalette.groupPage', 'Закрыть вкладку'],
      ['commandPalette.groupView', 'Поиск'],
      ['commandPalette.groupExport', 'Из файла…'],
      [null, 'Импортировать папку…'],
    ])
  })
})

// Letters that lie apart are found in both.
it.each([
  ['', 'Новая страница'],
  ['нов стр', 'Новая страница'],
  ['настр', 'Открыть настройки'],
  ['нтр', 'Новая страница'],
])('"%s" means "%s"', (query, meant) => {
  const titles = ['Новая страница', 'Открыть настройки']
  const rows = titles.map(title => ({
    command: { id: title, title, group: 'view' as const, run() {} },
    groupLabel: null,
  }))
  // "настр" can be picked letter by letter out of both titles, but stands whole only in the
  // second. "нтр" stands whole in neither, so the first row is taken.
  expect(rows[likelyRow(rows, query)]?.command.title).toBe(meant)
})
