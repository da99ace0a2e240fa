/*
 * Checks which labels the board filter and a project's palette offer, how they are spelt and in
 * what order. The cases mix upper and lower case and repeat names, because the first spelling met
 * has to win with its colour.
 */
import { expect, it } from 'vitest'
import type { Item, Label, Project } from '../../../shared/records'
import { buildEffectiveLabelPalette, collectTaskLabelFilters } from './palettes'

const label = (name: string, color = '#111111'): Label => ({ name, color })
const item = (project_id: string, type: string, ...labels: Label[]) =>
  ({ project_id, type, labels }) as Item

it('offers the labels of tasks, and of pages on the board, as the palettes spell them, then the others by name', () => {
  const projects = [
    { id: 'p', label_palette: [label('Дом', '#222222'), label('Работа'), label('Пусто')] },
    { id: 'q', label_palette: [label('ДОМ', '#333333')] },
    { id: 'without tasks', label_palette: [label('Ёлка', '#444444')] },
  ] as Project[]
  // 'Пусто' is used only by a note off the board, so it is not offered. 'Ёлка' keeps the task's
  // colour, since the project whose palette has it owns none of these items.
  const items = [
    item('p', 'task', label('ягода'), label('Ёлка'), label('РАБОТА')),
    item('q', 'task', label('дом'), label('Дерево')),
    item('p', 'note', label('Пусто')),
    { ...item('q', 'note', label('На доске')), on_board: true },
  ]
  expect(collectTaskLabelFilters(items, projects)).toEqual([
    label('Дом', '#222222'),
    label('Работа'),
    label('Дерево'),
    label('Ёлка'),
    label('На доске'),
    label('ягода'),
  ])
})

it("adds to a palette what the project's own items use besides", () => {
  // 'Лес' belongs to an item of 'q' and must not show up for 'p'.
  const items = [item('p', 'note', label('дом'), label('Сад')), item('q', 'task', label('Лес'))]
  expect(buildEffectiveLabelPalette([label('Дом')], 'p', items)).toEqual([
    label('Дом'),
    label('Сад'),
  ])
})
