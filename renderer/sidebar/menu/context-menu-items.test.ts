/*
 * Checks the rows that a context menu ends up with, as the user would read them, and where a
 * folder may be moved. Each menu case goes through both steps, building all rows and then
 * filtering them by the surroundings, and is compared as one line of text. That way a wrong label,
 * order or separator fails the same assertion.
 */
import { describe, expect, it } from 'vitest'
import type { ProjectItemFolder } from '../../../shared/records'
import { t } from '../../../shared/translate'
import type { SidebarContextTarget } from '../sidebar-types'
import {
  buildContextMenuItems,
  type MenuSurroundings,
  resolveSidebarFolderMoveAction,
  visibleMenuItems,
} from './context-menu-items'

/**
 * Uses the real Russian messages, so rewording one of them means changing the expected rows too.
 */
const russian = (key: Parameters<typeof t>[1]) => t('ru', key)

/**
 * Lies at the project's root unless a parent is given. The id doubles as the name.
 */
function folder(id: string, parent_id: string | null = null): ProjectItemFolder {
  return { id, project_id: 'p', name: id, sort_order: 0, parent_id }
}

/**
 * By default there is one active project and no open tab, so a row that depends on other projects
 * appears only when a case raises the counts.
 */
function menu(target: SidebarContextTarget, surroundings: Partial<MenuSurroundings> = {}) {
  const items = visibleMenuItems(buildContextMenuItems(target, russian), target, {
    currentFolderId: null,
    activeProjectCount: 1,
    spaceProjectCount: 1,
    entryHasTab: false,
    // All commands are offered here; the case about a window that lacks some replaces this.
    isOffered: () => true,
    ...surroundings,
  })
  // Separators become dashes, which makes doubled, leading or trailing ones visible in the text.
  return items.map(item => (item.separator ? '—' : item.label)).join(', ')
}

/**
 * A page with no folders to go to. `satisfies` keeps the literal types, so that cases can spread
 * it and change single fields.
 */
const entry = {
  kind: 'note',
  entryType: 'note',
  itemFolders: [],
  currentItemFolderId: null,
  locked: false,
} satisfies SidebarContextTarget

describe('the menu of a row', () => {
  // Two cases are easy to misread. The diagram has no row for the board and loses the move row, so
  // its middle group is empty and one dash must remain. The lonely folder has two active projects
  // but only one in its space, and a folder counts those of the space, so it gets no row for
  // another project.
  it.each<[string, SidebarContextTarget, Partial<MenuSurroundings>, string]>([
    [
      'an open page that can go nowhere',
      entry,
      { entryHasTab: true },
      'Открыть в редакторе, Переименовать, Дублировать, —, Переместить на доску, —, ' +
        'Заблокировать страницу, —, Удалить',
    ],
    [
      'a diagram without a place to move to: one line before the last row',
      { ...entry, entryType: 'diagram' },
      {},
      'Открыть схему, Открыть в фоновой вкладке, Переименовать, Дублировать, —, Удалить',
    ],
    [
      'a locked page',
      { ...entry, locked: true },
      { activeProjectCount: 2 },
      'Открыть в редакторе, Открыть в фоновой вкладке, Переименовать, —, Переместить на доску, ' +
        'Переместить…, —, Снять замок…, —, Удалить',
    ],
    [
      'a locked page that was opened',
      { ...entry, locked: true, isUnlocked: true },
      {},
      'Открыть в редакторе, Открыть в фоновой вкладке, Переименовать, —, Переместить на доску, —, ' +
        'Заблокировать страницу, Снять замок…, —, Удалить',
    ],
    [
      'a page where the window lacks commands',
      entry,
      { isOffered: id => !['duplicate', 'move-to-board', 'lock-item'].includes(id) },
      'Открыть в редакторе, Открыть в фоновой вкладке, Переименовать, —, Удалить',
    ],
    [
      'a project without other folders',
      { kind: 'project', archived: false, folders: [] },
      {},
      'Новая папка заметок, Переименовать, Свойства…, В архив, —, Удалить…',
    ],
    [
      'an archived project',
      { kind: 'project', archived: true, folders: [] },
      {},
      'Переименовать, Свойства…, Восстановить, —, Удалить…',
    ],
    [
      'a lonely folder in the only project of its space',
      {
        kind: 'project-item-folder',
        projectId: 'p',
        itemFolders: [folder('f')],
        folderId: 'f',
        expanded: false,
      },
      { activeProjectCount: 2 },
      'Новая подпапка заметок, Переименовать, Удалить',
    ],
    [
      'an unfolded folder with others inside it and beside it',
      {
        kind: 'project-item-folder',
        projectId: 'p',
        itemFolders: [folder('f'), folder('inner', 'f'), folder('other')],
        folderId: 'f',
        expanded: true,
      },
      { spaceProjectCount: 2 },
      'Новая подпапка заметок, Переместить…, Переместить в другой проект…, Свернуть ветку, ' +
        'Переименовать, Удалить',
    ],
  ])('%s', (_name, target, surroundings, rows) => {
    expect(menu(target, surroundings)).toBe(rows)
  })
})

it('a folder is never moved into itself', () => {
  const target: SidebarContextTarget = {
    kind: 'project-item-folder',
    projectId: 'p',
    itemFolders: [folder('f'), folder('inner', 'f'), folder('other')],
    folderId: 'f',
    expanded: false,
  }
  // Keeps two results apart: null is a move to the root, undefined means that the move was refused
  // and no action came back.
  const parentOf = (parentId?: string) =>
    resolveSidebarFolderMoveAction('move-folder', target, 'f', parentId)?.parentId
  expect(parentOf('other')).toBe('other')
  // Without a destination the default applies, which is the root.
  expect(parentOf()).toBe(null)
  // `inner` lies inside `f`, so the move would put `f` below itself.
  expect(parentOf('inner')).toBe(undefined)
})
