// @vitest-environment jsdom
import { expect, it } from 'vitest'
import type { Project, ProjectItemFolder } from '../../../shared/records'
import { type Translate, t } from '../../../shared/translate'
import type { DragSource } from '../../dnd'
import { useProjectsStore } from '../../projects'
import type { SidebarDragAction } from '../sidebar-types'
import { buildSidebarDropCaption } from './drop-captions'
import type { SidebarDragSnapshot } from './drop-rules'
import { sidebarSurface } from './sidebar-surface'

// Only what the captions read.
const project = (id: string, name: string) => ({ id, name, status: 'active' }) as Project
/**
 * No workspace folders at all, and docs only under alpha: the cases with an unknown id rely on
 * that.
 */
const tree = {
  folders: [],
  itemFoldersByProject: { alpha: [{ id: 'docs', name: 'Черновики' } as ProjectItemFolder] },
} as Partial<SidebarDragSnapshot> as SidebarDragSnapshot
const inRussian: Translate = (key, params) => t('ru', key, params)

// The tree holds no project names. The captions get them through findProject, so the store has to
// be filled before the cases run.
useProjectsStore.setState({ projects: [project('alpha', 'Запуск'), project('beta', 'Дом')] })

const card: DragSource = { kind: 'kanban-card', id: 't_1', zoneId: 'todo', index: 0 }

// The last case has a project but no such folder: the missing name is dropped before joining, so
// no slash is left behind.
it.each([
  [card, 'project-row:alpha', 'Вернуть в дерево → Запуск'],
  [card, 'item-folder-target:alpha:docs', 'Вернуть в дерево → Запуск / Черновики'],
  [card, 'item-folder-target:alpha:unknown', 'Вернуть в дерево → Запуск'],
])('a $kind over %s', (source, hoveredZoneId, text) => {
  const place = { hoveredZoneId, insertIndex: 0, band: null, pointer: { x: 0, y: 0 } }
  const item = { project_id: 'alpha', on_board: true }
  const offer = sidebarSurface(tree).take?.({ source, ...place }, item)
  // Without an offer or a caption this compares undefined with the text and fails. That also
  // covers the next check, which undefined alone would pass.
  expect(offer?.caption?.(inRussian, 'ru')).toBe(text)
  expect(offer?.commit).not.toBeNull()
})

/**
 * There is no itemId, so the action moves a folder. Here f is the folder being moved, and the
 * caption has to name parentId instead.
 */
const toFolder = { projectId: 'alpha', index: 0, folderId: 'f' }

// A null parent takes the name of the project, while an unknown workspace folder gives no caption
// rather than one with a gap in it.
it.each<[SidebarDragAction, string | null]>([
  [{ kind: 'reorder-workspace', folder_ids: [] }, 'Изменить порядок'],
  [{ kind: 'move-item', ...toFolder, parentId: null }, 'Переместить в «Запуск»'],
  [{ kind: 'move-item', ...toFolder, parentId: 'docs' }, 'Переместить в «Черновики»'],
  [{ kind: 'move-project', projectId: 'alpha', folderId: null }, 'Переместить на верхний уровень'],
  [{ kind: 'move-project', projectId: 'alpha', folderId: 'unknown' }, null],
  [{ kind: 'noop' }, null],
])('in the tree: %o', (action, text) => {
  expect(buildSidebarDropCaption(action, tree, inRussian)).toBe(text)
})
