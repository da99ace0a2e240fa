/*
 * Checks the item menus as the user reads them, in Russian, and the label helpers. Each menu row
 * overlays a few facts on those of one plain task, builds the menu for a surface and flattens it
 * to one string, so labels, order and group borders are compared together.
 */
import { expect, it } from 'vitest'
import type { Label } from '../../shared/records'
import { t } from '../../shared/translate'
import {
  addLabelToItem,
  buildItemActionMenu,
  type ItemActionFacts,
  type ItemActionSurface,
  removeLabelFromItem,
} from './item-actions'

/**
 * An undone, undated, single task on the board; the cases change only what they are about.
 */
const task: ItemActionFacts = {
  selectionCount: 1,
  onBoard: true,
  done: false,
  recurring: false,
  hasSchedule: false,
  canOpenFullscreen: false,
  canDuplicate: true,
  canMoveToTree: true,
  canMoveToBoard: false,
  canArchive: true,
  moveToBoardClearsDate: false,
}
const series = { recurring: true, hasSchedule: true }
/**
 * Done is set here to show that a selection is offered completion regardless of it.
 */
const selection = { selectionCount: 3, canDuplicate: false, canMoveToTree: false, done: true }

it.each<[string, ItemActionSurface, Partial<ItemActionFacts>, string]>([
  [
    'a card',
    'boardMenu',
    {},
    'Открыть, Отметить выполненной | Сегодня, Завтра, Следующая неделя | ' +
      'Дублировать, Переместить в дерево…, Копировать ссылку, Архивировать | Удалить…',
  ],
  ['selected cards', 'boardMenu', selection, 'Отметить выполненными | Архивировать | Удалить…'],
  [
    'a repeating card, whose dates the board leaves alone',
    'boardMenu',
    series,
    'Открыть, Отметить всю серию выполненной | Дублировать, Переместить в дерево…, ' +
      'Копировать ссылку, Архивировать всю серию | Удалить всю серию…',
  ],
  [
    'a repeating event, which has no copy',
    'calendarMenu',
    { ...series, done: true },
    'Открыть | Убрать всю серию из календаря | Переместить в дерево…, Копировать ссылку, ' +
      'Архивировать всю серию | Удалить всю серию…',
  ],
  [
    'an event that can go to the board',
    'calendarMenu',
    { onBoard: false, canMoveToBoard: true, moveToBoardClearsDate: true, hasSchedule: true },
    'Открыть, Переместить на доску (дата снимется) | ' +
      'Сегодня, Завтра, Следующая неделя, Снять дату | ' +
      'Дублировать, Переместить в дерево…, Копировать ссылку, Архивировать | Удалить…',
  ],
  [
    'an open page of the board',
    'docActions',
    { hasSchedule: true },
    'Отметить выполненной, Вернуть в дерево | Дублировать, Архивировать | Удалить…',
  ],
])('the menu of %s', (_name, surface, facts, menu) => {
  // The real Russian messages are used, so rewording one of them breaks these expectations.
  const rows = buildItemActionMenu(surface, { ...task, ...facts }, (key, params) =>
    t('ru', key, params),
  )
  // Separators become bars among the labels; the next line turns ", |, " into " | ".
  const groups = rows.map(row => (row.separator ? '|' : row.label)).join(', ')
  expect(groups.replaceAll(', |, ', ' | ')).toBe(menu)
})

it('tells labels apart by name alone', () => {
  const label = (name: string) => ({ name, color: '#ef4444' }) as Label
  // Two of these already differ only by case. Adding a third spelling changes nothing and leaves
  // both in place, while removing takes out both.
  const own = [label('Срочно'), label('срочно'), label('Дом')]
  expect(addLabelToItem(own, label('СРОЧНО'))).toEqual(own)
  // Without labels a new list is started, and the name comes out trimmed.
  expect(addLabelToItem(undefined, label(' Сад '))).toEqual([label('Сад')])
  expect(removeLabelFromItem(own, 'СРОЧНО')).toEqual([label('Дом')])
})
