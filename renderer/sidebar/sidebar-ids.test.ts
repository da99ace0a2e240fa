/*
 * Checks how the names of drop zones are read back into ids, with a table of reader, name and
 * expected meaning that one test body runs through.
 */
import { expect, it } from 'vitest'
import {
  isFolderDroppableId,
  itemFolderDroppableId,
  parseFolderDroppableId,
  parseItemFolderDroppableId,
  parseItemFolderRowTargetDroppableId,
  parseWorkspaceFolderSiblingDroppableId,
} from './sidebar-ids'

// Only the first colon after the project id divides, so "p:a:b" gives project "p" and folder
// "a:b". For sibling lists, null means the top level and undefined a name without a folder.
it.each([
  [parseItemFolderDroppableId, itemFolderDroppableId('p'), { projectId: 'p', parentId: null }],
  [parseItemFolderDroppableId, 'item-folders:p', { projectId: 'p', parentId: null }],
  [parseItemFolderDroppableId, 'item-folders:p:a:b', { projectId: 'p', parentId: 'a:b' }],
  [parseItemFolderDroppableId, 'folder:p:a', null],
  [
    parseItemFolderRowTargetDroppableId,
    'item-folder-target:p:a:b',
    { projectId: 'p', folderId: 'a:b' },
  ],
  [parseItemFolderRowTargetDroppableId, 'item-folder-target:p', null],
  [parseWorkspaceFolderSiblingDroppableId, 'workspace-folder-siblings:root', null],
  [parseWorkspaceFolderSiblingDroppableId, 'workspace-folder-siblings:f', 'f'],
  [parseWorkspaceFolderSiblingDroppableId, 'workspace-folder-siblings:', undefined],
  [parseFolderDroppableId, 'folder:__none__', null],
  [parseFolderDroppableId, 'folder:f', 'f'],
  // A row that takes projects is no list of them.
  [isFolderDroppableId, 'folder-target:f', false],
])('%o reads "%s"', (parse, id, meaning) => {
  // toEqual compares objects by content, yet still tells null from undefined.
  expect(parse(id)).toEqual(meaning)
})
