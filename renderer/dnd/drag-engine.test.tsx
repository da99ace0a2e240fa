// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Item, Project } from '../../shared/records'
import { useItemsStore } from '../items'
import { useProjectsStore } from '../projects'
import { useDraggable } from './drag-hooks'
import { DragOverlay } from './drag-overlay'
import * as registry from './drag-registry'
import { registerReturnToTreeExecutor } from './drag-support'
import { registerNoteEditorEmbedTarget, registerNoteEditorSurface } from './note-editor-drop'
import type { DragSource } from './zone-ids'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

function Row(source: DragSource) {
  const { draggableProps, dragHandleProps } = useDraggable({ ...source, label: 'План' })
  return (
    <div id="row" {...draggableProps} {...dragHandleProps}>
      <input />
    </div>
  )
}

const take = (by: string) => async (base: registry.DragCommitBase) => {
  taken.push(`${by}: ${base.source.id} on ${base.hoveredZoneId}`)
}
let taken: string[]
let root: ReturnType<typeof createRoot>

beforeEach(() => {
  taken = []
  document.body.innerHTML = '<div id="root"></div><div id="zone"></div><div id="page"></div>'
  root = createRoot(document.querySelector('#root')!)
  useItemsStore.setState({ items: [{ id: 't_1', project_id: 'alpha', on_board: true } as Item] })
  useProjectsStore.setState({ projects: [{ id: 'alpha', status: 'active' } as Project] })
  registry.registerSidebarDragCommit(take('tree'))
  registry.registerBoardDragCommit(take('board'))
  registerReturnToTreeExecutor(({ itemId }) => taken.push(`back: ${itemId}`))
  registerNoteEditorSurface('n_open', () => [document.querySelector('#page')])
  registerNoteEditorEmbedTarget('n_open', ({ diagramId }) => void taken.push(`page: ${diagramId}`))
})
afterEach(() => act(() => root.unmount()))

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
  document.elementFromPoint = () => target
  const send = (type: string, clientX: number) => {
    const init = { clientX, pointerId: 1, buttons: 1, bubbles: true }
    act(() => void document.querySelector(pressed)?.dispatchEvent(new PointerEvent(type, init)))
  }
  send('pointerdown', 0)
  send('pointermove', 50)
  const { cursor } = document.body.style
  send('pointerup', 50)
  expect(document.body.style.cursor).toBe('')
  return cursor
}

const page: DragSource = { kind: 'note', id: 'n_1', zoneId: 'entries:alpha:__none__', index: 0 }
const diagram: DragSource = { ...page, kind: 'diagram-root', id: 'd_1' }
const card: DragSource = { kind: 'kanban-card', id: 't_1', zoneId: 'todo', index: 0 }

it.each<[string, DragSource, string | null, string[], string]>([
  ['a page in the tree', page, 'project-row:b', ['tree: n_1 on project-row:b'], 'grabbing'],
  ['a diagram on an open page', diagram, null, ['page: d_1'], 'grabbing'],
  ['a card in the tree', card, 'project-row:alpha', ['back: t_1'], 'grabbing'],
  ['no card to a project that is gone', card, 'project-row:b', [], 'not-allowed'],
])('hands over %s', (_name, source, zoneId, expected, cursor) => {
  expect(drag(source, zoneId)).toBe(cursor)
  expect(taken).toEqual(expected)
})

it('leaves the mouse to a field in the row', () => {
  expect(drag(page, 'project-row:b', '#row input')).toBe('')
  expect(taken).toEqual([])
})
