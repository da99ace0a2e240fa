// @vitest-environment jsdom
import { expect, it } from 'vitest'
import type { Item, Project } from '../../shared/records'
import { t } from '../../shared/translate'
import { useItemsStore } from '../items'
import { useProjectsStore } from '../projects'
import { useAppStore } from '../shell'
import type { SidebarDragAction } from '../sidebar'
import { registerSidebarFolderInfoLookup } from './drag-registry'
import { buildDropCaption } from './drop-captions'
import type { DragSource } from './zone-ids'

// Only what the captions read.
const item = (id: string, on_board: boolean) => ({ id, project_id: 'alpha', on_board }) as Item
const project = (id: string, name: string) => ({ id, name, status: 'active' }) as Project

// The stores and the folder lookup are module state, filled once and shared by all cases below. A
// case that changes them has to put them back.
useProjectsStore.setState({ projects: [project('alpha', 'Запуск'), project('beta', 'Дом')] })
useItemsStore.setState({ items: [item('n_1', false), item('t_1', true)] })
registerSidebarFolderInfoLookup((_projectId, id) => (id === 'docs' ? { name: 'Черновики' } : null))

const page: DragSource = { kind: 'note', id: 'n_1', zoneId: 'entries:alpha:__none__', index: 0 }
const card: DragSource = { kind: 'kanban-card', id: 't_1', zoneId: 'todo', index: 0 }

function captionOf(source: DragSource, zoneId: string, action: SidebarDragAction | null = null) {
  // Without an action there is no resolution, so the text can come from the cross-surface verdict
  // alone. The feedback is there for the type; captions don't read it.
  const resolution = action && { action, feedback: { kind: 'none' as const } }
  return buildDropCaption(source, zoneId, resolution, (key, params) => t('ru', key, params), 'ru')
}

// The expected texts are the real Russian messages, so rewording one of them breaks these rows. In
// the last row the lookup answers null for the folder, and the caption falls back to the project's
// name without a dangling slash.
it.each([
  [page, 'in_progress', 'Переместить на доску · В работе — Исчезнет из дерева'],
  [page, 'calendar-slot:2026-03-05T10:00', 'Назначить срок · 5 марта, 10:00 — Останется в дереве'],
  [card, 'project-row:alpha', 'Вернуть в дерево → Запуск'],
  [card, 'item-folder-target:alpha:docs', 'Вернуть в дерево → Запуск / Черновики'],
  [card, 'item-folder-target:alpha:unknown', 'Вернуть в дерево → Запуск'],
])('a $kind over %s', (source, zoneId, text) => {
  expect(captionOf(source, zoneId)).toEqual({ text, forbidden: false })
})

// The page belongs to alpha while the board shows beta. The project is reset before the
// expectations, so that a failing one doesn't leave beta set for the cases that follow.
it('says which project the board shows when it refuses a page of another one', () => {
  useAppStore.setState({ currentProjectId: 'beta' })
  const caption = captionOf(page, 'todo')
  useAppStore.setState({ currentProjectId: null })
  expect(caption?.forbidden).toBe(true)
  expect(caption?.text).toContain('«Дом»')
})

/**
 * Without an `itemId` the target is read from `parentId`. The folder 'f' is unknown to the lookup,
 * so reading `folderId` by mistake would lose the caption and fail the rows below.
 */
const toFolder = { projectId: 'alpha', index: 0, folderId: 'f' }

// No lookup for workspace folders is registered here, so a project moved into one has no name to
// show and gets no caption at all, just as a noop does.
it.each<[SidebarDragAction, string | undefined]>([
  [{ kind: 'reorder-workspace', folder_ids: [] }, 'Изменить порядок'],
  [{ kind: 'move-item', ...toFolder, parentId: null }, 'Переместить в «Запуск»'],
  [{ kind: 'move-item', ...toFolder, parentId: 'docs' }, 'Переместить в «Черновики»'],
  [{ kind: 'move-project', projectId: 'alpha', folderId: null }, 'Переместить на верхний уровень'],
  [{ kind: 'move-project', projectId: 'alpha', folderId: 'unknown' }, undefined],
  [{ kind: 'noop' }, undefined],
])('in the tree: %o', (action, text) => {
  expect(captionOf(page, 'project-row:alpha', action)?.text).toBe(text)
})
