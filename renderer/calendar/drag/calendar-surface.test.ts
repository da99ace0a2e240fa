// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { type Translate, t } from '../../../shared/translate'
import type { DragSource } from '../../dnd'
import { calendarSurface } from './calendar-surface'

/**
 * The captions are checked with the real Russian texts, not with message keys.
 */
const inRussian: Translate = (key, params) => t('ru', key, params)
const point = { x: 10, y: 10 }
/**
 * The day and the hour in this id must turn up again in the intent below.
 */
const slot = 'calendar-slot:2026-03-05T10:00'
const scheduled: unknown[] = []
/**
 * This adapter finds the same slot at every point, so whatever hitTest refuses is refused by the
 * surface itself.
 */
const { hitTest, take } = calendarSurface(
  {
    hitTest: () => slot,
    slotBox: () => null,
    updateAutoScroll: () => {},
    stopAutoScroll: () => {},
    dispose: () => {},
  },
  intent => scheduled.push(intent),
)

it('takes a page of the tree to its date, and nothing else', () => {
  const source: DragSource = { kind: 'note', id: 'n_1', zoneId: 'entries:a:__none__', index: 0 }
  const place = hitTest?.(source, point)
  const item = { project_id: 'a', on_board: false, recurrence: null }
  const offer = place && take?.({ source, pointer: point, ...place }, item)
  expect(offer?.caption?.(inRussian, 'ru')).toBe(
    'Назначить срок · 5 марта, 10:00 — Останется в дереве',
  )
  // The offer alone schedules nothing: only its commit hands the intent on.
  offer?.commit?.()
  expect(scheduled).toEqual([
    { kind: 'schedule', itemId: 'n_1', dateKey: '2026-03-05', time: '10:00' },
  ])
  expect(hitTest?.({ ...source, kind: 'diagram-root' }, point)).toBeNull()
})
