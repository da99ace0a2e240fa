/*
 * Answers requests about the folders in a project's tree: listing, creating, renaming, ordering,
 * moving, counting and deleting. Each change runs inside one store.write, and items:changed is
 * emitted only after that has returned, so a refusal thrown inside sends no event. Reordering,
 * moving and deleting first work out the order of the sibling ids and hand it to number, which
 * stores the places. Moving and counting gather a folder with all below it through branchOf.
 */
import type { itemFolderChannels } from '../../shared/channels/item-folders'
import { orderNumbers } from '../../shared/lists/order-numbers'
import { orderAfterDrag } from '../../shared/merging/merge-changes'
import type { ProjectItemFolder } from '../../shared/records'
import type { Basis, HandlersOf } from '../basis'
import { UserError } from '../errors'
import { changeItem } from '../items/write'
import { boardsOf } from '../kanban/boards'
import { requireName, requireProject } from '../projects/store'
import type { Store } from '../store/store'
import { createItemFolder, listItemFolders, requireItemFolder } from './store'

export const itemFolderHandlers: HandlersOf<typeof itemFolderChannels> = {
  'item-folders:list': ({ project_id }, { store }) => listItemFolders(store, project_id),

  'item-folders:create': ({ project_id, name, parent_id }, context) => {
    const { store } = context
    // A missing parent_id becomes null, which stands for the root of the tree.
    const folder = store.write(() => createItemFolder(store, project_id, name, parent_id ?? null))
    context.emit('items:changed', { projectId: project_id })
    return folder
  },

  'item-folders:update': ({ project_id, id, name }, context) => {
    const { store } = context
    const folder = store.write(() => {
      requireItemFolder(store, project_id, id)
      // Without a name nothing is written, but the folder must still exist and the event is still
      // sent.
      if (name !== undefined) {
        store.run('UPDATE item_folders SET name = ? WHERE id = ?', requireName(name), id)
      }
      // Read again after the update, so the answer carries the new name.
      return requireItemFolder(store, project_id, id)
    })
    context.emit('items:changed', { projectId: project_id })
    return folder
  },

  'item-folders:reorder': ({ project_id, folder_ids, dragged }, context) => {
    const { store } = context
    store.write(() => {
      const folders = listItemFolders(store, project_id)
      const parentId = folders.find(({ id }) => id === dragged)?.parent_id
      // A root folder's parent counts as null whether it is null or undefined, so root folders
      // match each other here.
      const beside = folders.filter(folder => (folder.parent_id ?? null) === (parentId ?? null))
      const stored = new Map(beside.map(({ id, sort_order }) => [id, sort_order]))
      number(store, project_id, orderAfterDrag(stored, folder_ids, dragged), dragged)
    })
    context.emit('items:changed', { projectId: project_id })
  },

  'item-folders:move': (payload, context) => {
    const { store } = context
    const from = payload.project_id
    const to = payload.target_project_id ?? from
    store.write(() => {
      requireItemFolder(store, from, payload.id)
      requireProject(store, to)
      // Gathered from the old project before anything moves: the check below and moveBranch both
      // need the branch as it stood.
      const branch = branchOf(listItemFolders(store, from), payload.id)
      if (payload.parent_id !== null) {
        // With A holding B and B holding C, the branch is A, B, C. Putting A under C, or under A
        // itself, would close a ring that no longer hangs from the root.
        if (branch.includes(payload.parent_id)) {
          throw new UserError('refusal.folderIntoItself')
        }
        // The new parent is looked up in the target project, so a folder of the source project is
        // refused when the two differ.
        requireItemFolder(store, to, payload.parent_id)
      }
      if (to !== from) moveBranch(context, branch, to)
      store.run('UPDATE item_folders SET parent_id = ? WHERE id = ?', payload.parent_id, payload.id)
      // The parent is already stored, so the moved folder is among these siblings and has to be
      // taken out before the index is applied. With a, b, c and a moved to index 1, the others are
      // b, c and the result is b, a, c. Without an index it goes last.
      const order = siblings(store, to, payload.parent_id).filter(id => id !== payload.id)
      order.splice(payload.index ?? order.length, 0, payload.id)
      number(store, to, order, payload.id)
    })
    // A move between projects touches both, so the event then names neither.
    context.emit('items:changed', to === from ? { projectId: from } : {})
  },

  'item-folders:count-items': ({ project_id, id }, { store }) => {
    requireItemFolder(store, project_id, id)
    // The branch starts with the folder itself, which is dropped here to leave only the folders
    // below it.
    const [, ...inner] = branchOf(listItemFolders(store, project_id), id)
    // The ids travel as one JSON parameter, so the list can have any length, and an empty one
    // counts 0. The condition goes into the SQL as it is, so it must stay a literal written here.
    const countIn = (folders: readonly string[], condition = 'TRUE') =>
      store.get<{ count: number }>(
        `SELECT COUNT(*) AS count FROM items WHERE on_board = 0 AND deleted_at IS NULL
         AND sidebar_folder_id IN (SELECT value FROM json_each(?)) AND ${condition}`,
        JSON.stringify(folders),
      )?.count ?? 0
    // A folder with 2 notes, 1 diagram and one inner folder of 3 notes gives notes 2, diagrams 1,
    // folders 1, pages 3.
    return {
      notes: countIn([id], "type <> 'diagram'"),
      diagrams: countIn([id], "type = 'diagram'"),
      folders: inner.length,
      pages: countIn(inner),
    }
  },

  'item-folders:delete': ({ project_id, id }, context) => {
    const { store } = context
    store.write(() => {
      requireItemFolder(store, project_id, id)
      const items = store.all<{ id: string }>(
        'SELECT id FROM items WHERE sidebar_folder_id = ? AND deleted_at IS NULL ORDER BY sidebar_rank, id',
        id,
      )
      // Each goes behind the one before it.
      for (const item of items) changeItem(context, item.id, { sidebar_folder_id: null })
      // The folders in it go behind the others too.
      const inner = siblings(store, project_id, id)
      // Both lists are read before the parents change. Afterwards the inner folders would already
      // be among the root ones, mixed in by their old numbers.
      const order = [...siblings(store, project_id, null), ...inner]
      store.run('UPDATE item_folders SET parent_id = NULL WHERE parent_id = ?', id)
      store.run('DELETE FROM item_folders WHERE id = ?', id)
      number(store, project_id, order)
    })
    context.emit('items:changed', { projectId: project_id })
  },
}

function siblings(store: Store, projectId: string, parentId: string | null): string[] {
  return listItemFolders(store, projectId)
    .filter(folder => (folder.parent_id ?? null) === parentId)
    .map(folder => folder.id)
}

/**
 * Needs a write around it. It stores the pairs that orderNumbers answers for the wanted order and
 * the present numbers, and the project in the WHERE keeps folders of other projects untouched.
 */
function number(store: Store, projectId: string, ids: readonly string[], dragged?: string): void {
  const folders = listItemFolders(store, projectId)
  const numbers = new Map(folders.map(({ id, sort_order }) => [id, sort_order]))
  for (const [id, place] of orderNumbers(ids, numbers, dragged)) {
    store.run(
      'UPDATE item_folders SET sort_order = ? WHERE id = ? AND project_id = ?',
      ...[place, id, projectId],
    )
  }
}

// The folder and all below it.
function branchOf(folders: readonly ProjectItemFolder[], id: string): string[] {
  const children = new Map<string, string[]>()
  for (const folder of folders) {
    if (!folder.parent_id) continue
    const known = children.get(folder.parent_id)
    if (known) known.push(folder.id)
    else children.set(folder.parent_id, [folder.id])
  }
  // Walks level by level: with A holding B and C, and B holding D, it grows from A to A, B, C and
  // then D. It ends only because folders form no ring, which the move handler sees to.
  const branch = [id]
  // The list grows while it is walked.
  for (const folder of branch) branch.push(...(children.get(folder) ?? []))
  return branch
}

/**
 * Runs inside the write of the move and expects the moved folder first in the branch. The folders
 * below keep their parent_id, as their parents move along.
 */
function moveBranch(context: Basis, branch: readonly string[], projectId: string): void {
  const { store } = context
  const boards = boardsOf(context)
  // The folder leaves its old parent first: no parent is ever in another project.
  store.run('UPDATE item_folders SET parent_id = NULL WHERE id = ?', branch[0])
  for (const folderId of branch) {
    // The folder's row changes project before its items do, so the folder an item is given already
    // belongs to the item's new project.
    store.run('UPDATE item_folders SET project_id = ? WHERE id = ?', projectId, folderId)
    const items = store.all<{ id: string; on_board: number; sidebar_rank: string }>(
      `SELECT id, on_board, sidebar_rank FROM items
       WHERE sidebar_folder_id = ? AND deleted_at IS NULL ORDER BY sidebar_rank, id`,
      folderId,
    )
    for (const item of items) {
      // Cards stay on the board of their project and forget the folder.
      const change = item.on_board
        ? { sidebar_folder_id: null }
        : {
            project_id: projectId,
            sidebar_folder_id: folderId,
            sidebar_rank: item.sidebar_rank,
          }
      changeItem(context, item.id, change, { boards })
    }
  }
}
