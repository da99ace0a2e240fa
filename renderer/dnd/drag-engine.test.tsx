// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import {
  pageSurface,
  registerNoteEditorEmbedTarget,
  registerNoteEditorSurface,
} from '../page-editor/drag/note-editor-drop'
import { useDraggable } from './drag-hooks'
import { DragOverlay } from './drag-overlay'
import { type DragSurface, registerDragSurface } from './drag-surface'
import { markedPlaceAt } from './hit-test'
import type { DragSource } from './zone-ids'

// Tells React that updates are wrapped in act here; without it, React warns about an environment
// that isn't set up for that.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

function Row(source: DragSource) {
  const { draggableProps, dragHandleProps } = useDraggable({ ...source, label: 'План' })
  return (
    <div id="row" {...draggableProps} {...dragHandleProps}>
      <input />
    </div>
  )
}

let taken: string[]
let root: ReturnType<typeof createRoot>

/**
 * Each commit adds an entry to taken, so a case sees which surface handled the drop and by which
 * way: move for its own kinds, take for what another surface gives.
 */
const tree: DragSurface = {
  kinds: ['note', 'diagram-root'],
  hitTest: (_source, point) => markedPlaceAt(point),
  move: ({ source, hoveredZoneId }) => ({
    commit: () => taken.push(`tree: ${source.id} on ${hoveredZoneId}`),
  }),
  take({ source, hoveredZoneId }, item) {
    // The item is what the cards give, with project alpha. So 'project-row:alpha' gets a commit,
    // while 'project-row:b' gets null and is shown as refused.
    const isThere = hoveredZoneId === `project-row:${item?.project_id}`
    return { commit: isThere ? () => taken.push(`back: ${source.id}`) : null }
  },
  give: () => null,
}
const cards: DragSurface = {
  kinds: ['kanban-card'],
  give: () => ({ project_id: 'alpha', on_board: true }),
}
/**
 * Gives nothing away, so a column over the tree has no effect there, and the cursor stays
 * 'grabbing'.
 */
const columns: DragSurface = { kinds: ['board-column'] }
// The page editor's own surface joins them, so the diagram case runs through its real code.
for (const surface of [tree, cards, columns, pageSurface]) registerDragSurface(surface)

beforeEach(() => {
  taken = []
  // Built anew for each case, which also removes the data-drop-zone that drag() has set.
  document.body.innerHTML = '<div id="root"></div><div id="zone"></div><div id="page"></div>'
  root = createRoot(document.querySelector('#root')!)
  registerNoteEditorSurface('n_open', () => [document.querySelector('#page')])
  registerNoteEditorEmbedTarget('n_open', ({ diagramId }) => void taken.push(`page: ${diagramId}`))
})
// Within act, so that the effects are cleaned up before the next case replaces the body.
afterEach(() => act(() => root.unmount()))

/**
 * Plays a whole drag from the pressed element and answers with the cursor shown during it. A
 * zoneId of null aims at the open page instead of a drop zone.
 */
function drag(source: DragSource, zoneId: string | null, pressed = '#row') {
  act(() =>
    root.render(
      <>
        <Row {...source} />
        <DragOverlay />
      </>,
    ),
  )
  const target = document.querySelector(zoneId === null ? '#page' : '#zone')
  if (zoneId) target?.setAttribute('data-drop-zone', zoneId)
  // jsdom has no layout, so what lies under the pointer must be given by hand.
  document.elementFromPoint = () => target
  const send = (type: string, clientX: number) => {
    const init = { clientX, pointerId: 1, buttons: 1, bubbles: true }
    act(() => void document.querySelector(pressed)?.dispatchEvent(new PointerEvent(type, init)))
  }
  send('pointerdown', 0)
  // 50 px in one move are past the threshold, so this both starts the drag and finds the place
  // under it.
  send('pointermove', 50)
  // Read before the release, which sets the cursor back to an empty string.
  const { cursor } = document.body.style
  send('pointerup', 50)
  expect(document.body.style.cursor).toBe('')
  return cursor
}

const page: DragSource = { kind: 'note', id: 'n_1', zoneId: 'entries:alpha:__none__', index: 0 }
const diagram: DragSource = { ...page, kind: 'diagram-root', id: 'd_1' }
const card: DragSource = { kind: 'kanban-card', id: 't_1', zoneId: 'todo', index: 0 }
const column: DragSource = { ...card, kind: 'board-column', id: 'todo' }

it.each<[string, DragSource, string | null, string[], string]>([
  ['a page in the tree', page, 'project-row:b', ['tree: n_1 on project-row:b'], 'grabbing'],
  ['a diagram on an open page', diagram, null, ['page: d_1'], 'grabbing'],
  ['a card in the tree', card, 'project-row:alpha', ['back: t_1'], 'grabbing'],
  ['no card to a project that is gone', card, 'project-row:b', [], 'not-allowed'],
  ['nothing that stays on its surface', column, 'project-row:alpha', [], 'grabbing'],
])('hands over %s', (_name, source, zoneId, expected, cursor) => {
  expect(drag(source, zoneId)).toBe(cursor)
  expect(taken).toEqual(expected)
})

it('leaves the mouse to a field in the row', () => {
  // beginDrag returns early for a press on an input, so no drag is pending when the move comes and
  // the cursor is never set.
  expect(drag(page, 'project-row:b', '#row input')).toBe('')
  expect(taken).toEqual([])
})
