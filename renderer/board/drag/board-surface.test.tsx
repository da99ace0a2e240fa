// @vitest-environment jsdom
import { beforeEach, expect, it } from 'vitest'
import type { Item, Project } from '../../../shared/records'
import { type Translate, t } from '../../../shared/translate'
import type { DragSource } from '../../dnd'
import { useProjectsStore } from '../../projects'
import { useAppStore } from '../../shell'
import { cardSurface } from './board-surface'

/**
 * Binds the language, so that the captions below can be compared with Russian text.
 */
const inRussian: Translate = (key, params) => t('ru', key, params)
const page: DragSource = { kind: 'note', id: 'n_1', zoneId: 'entries:alpha:__none__', index: 0 }
/**
 * `t_1` is among the chosen ids of the stub below, which is what makes its count 2.
 */
const card: DragSource = { kind: 'kanban-card', id: 't_1', zoneId: 'todo', index: 0 }

let moved: unknown[]
/**
 * `getItem` answers for whatever id it is asked, so `give` finds an item here each time. The
 * board's own `hitTest` gives null, so a place that is found for the page can't have come from it.
 */
const { give, hitTest, take } = cardSurface({
  Card: () => null,
  getItem: id => ({ id, project_id: 'alpha', on_board: true }) as Item,
  getProjectColor: () => undefined,
  isLastColumn: () => false,
  selectedIds: () => new Set(['t_1', 't_2']),
  hitTest: () => null,
  reorder: () => {},
  moveToBoard: intent => moved.push(intent),
})
/**
 * The facts of the page are passed in by hand and `getItem` isn't asked. `on_board: false`
 * matters: a page that is on the board already would be refused.
 */
const offerFor = (columnId: string) =>
  take?.(
    { source: page, hoveredZoneId: columnId, insertIndex: 0, band: null, pointer: { x: 0, y: 0 } },
    { project_id: 'alpha', on_board: false },
  )

// The stores outlive a single test. Without the reset, the project `beta` that one test sets would
// stay for those after it.
beforeEach(() => {
  moved = []
  useAppStore.setState({ currentProjectId: null })
  const names = { alpha: 'Запуск', beta: 'Дом' }
  useProjectsStore.setState({
    projects: Object.entries(names).map(([id, name]) => ({ id, name }) as Project),
  })
})

it('a page that is dropped onto a column moves there, as was said before', () => {
  const offer = offerFor('in_progress')
  expect(offer?.caption?.(inRussian, 'ru')).toBe(
    'Переместить на доску · В работе — Исчезнет из дерева',
  )
  offer?.commit?.()
  expect(moved).toEqual([{ kind: 'move-to-board', itemId: 'n_1', columnId: 'in_progress' }])
})

it('says which project the board shows when it refuses a page of another one', () => {
  useAppStore.setState({ currentProjectId: 'beta' })
  const offer = offerFor('todo')
  expect(offer?.commit).toBeNull()
  expect(offer?.caption?.(inRussian, 'ru')).toContain('«Дом»')
})

it('beside the cards a page is over their column, elsewhere over none', () => {
  document.body.innerHTML = `
    <div class="board-columns-row">
      <div class="kanban-column"><h2></h2><div data-drop-zone="todo"></div></div>
    </div>
    <div data-drop-zone="project-row:alpha"></div>`
  const zoneAt = (selector: string) => {
    // jsdom lays nothing out, so no element can be found by its coordinates. The selector names
    // what lies under the pointer instead, and the point itself plays no part.
    document.elementFromPoint = () => document.querySelector(selector)
    return hitTest?.(page, { x: 0, y: 0 })?.hoveredZoneId
  }
  // The heading lies outside the drop zone, so the column is found by way of `columnZoneAround`.
  expect(zoneAt('h2')).toBe('todo')
  expect(zoneAt('[data-drop-zone="todo"]')).toBe('todo')
  // This is a drop zone too, but its id is no column of the board, so `columnAt` gives null.
  expect(zoneAt('[data-drop-zone="project-row:alpha"]')).toBeUndefined()
})

it('a card leaves with all that are chosen along with it', () => {
  expect(give?.(card)).toMatchObject({ project_id: 'alpha', on_board: true, count: 2 })
  // `t_3` isn't among the chosen, so it leaves alone although two others are selected.
  expect(give?.({ ...card, id: 't_3' })).toMatchObject({ count: 1 })
})
