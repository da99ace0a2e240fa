/*
 * Builds items for board tests, either one at a time from a few fields or whole columns from a
 * short text. A counter shared by the module keeps default ids apart.
 */
import type { Item } from '../../shared/records'

// Cards for tests.

let count = 0

/**
 * `fields` is spread last, so whatever a test gives wins over the defaults.
 */
export function card(fields: Partial<Item> = {}): Item {
  count += 1
  return {
    id: `t_${count}`,
    slug: `card-${count}`,
    type: 'task',
    title: fields.id ?? `Задача ${count}`,
    project_id: 'p',
    status: 'todo',
    priority: 'medium',
    all_day: true,
    on_board: true,
    created_at: '2026-03-01T09:00:00.000Z',
    updated_at: new Date(2026, 2, 5, 9).toISOString(),
    ...fields,
  }
}

// "todo: a b | done: c", in their order.
export function cards(board: string): Item[] {
  return board.split('|').flatMap(column => {
    const [status = '', ids = ''] = column.split(':')
    return ids
      .trim()
      .split(/\s+/)
      .filter(Boolean)
      .map((id, index) => card({ id, status: status.trim(), board_rank: `a${index}` }))
  })
}
