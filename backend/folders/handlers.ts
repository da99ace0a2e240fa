/*
 * Answers the folder channels: it lists, creates, renames, orders, moves and deletes folders. Each
 * change runs its SQL inside one write and emits 'items:changed' after that write has returned, so
 * a refusal thrown inside tells the listeners nothing. Creating and reordering use a plain
 * store.write, while updating, moving and deleting go through writeWithRemap. Both ordering
 * handlers end in numberFolders, which stores the new sort_order values.
 */
import type { folderChannels } from '../../shared/channels/folders'
import { orderNumbers } from '../../shared/lists/order-numbers'
import { orderAfterDrag } from '../../shared/merging/merge-changes'
import type { HandlersOf } from '../basis'
import { writeWithRemap } from '../items/remap-cards'
import { newFolderId, nextProjectOrder, requireName } from '../projects/store'
import {
  dissolveSpace,
  isSpace,
  listFolders,
  nextFolderOrder,
  removeFolder,
  requireFolder,
} from './store'

export const folderHandlers: HandlersOf<typeof folderChannels> = {
  'folders:list': (_payload, { store }) => listFolders(store),

  'folders:create': ({ name }, context) => {
    const { store } = context
    const folder = store.write(() => {
      const id = newFolderId(store)
      store.run(
        'INSERT INTO folders (id, name, sort_order) VALUES (?, ?, ?)',
        id,
        requireName(name),
        nextFolderOrder(store),
      )
      return requireFolder(store, id)
    })
    context.emit('items:changed', {})
    return folder
  },

  'folders:update': ({ id, name, parent_id }, context) => {
    const { store } = context
    const folder = writeWithRemap(context, 'space', () => {
      requireFolder(store, id)
      if (name !== undefined) {
        store.run('UPDATE folders SET name = ? WHERE id = ?', requireName(name), id)
      }
      // Only null has an effect here: it takes the folder out of its parent. An omitted parent_id
      // leaves the place as it is.
      if (parent_id === null) store.run('UPDATE folders SET parent_id = NULL WHERE id = ?', id)
      return requireFolder(store, id)
    })
    context.emit('items:changed', {})
    return folder
  },

  'folders:reorder': ({ folder_ids, dragged }, context) => {
    const { store } = context
    store.write(() => {
      const spaces = listFolders(store).filter(folder => !folder.parent_id)
      const stored = new Map(spaces.map(({ id, sort_order }) => [id, sort_order]))
      numberFolders(store, orderAfterDrag(stored, folder_ids, dragged), dragged)
    })
    context.emit('items:changed', {})
  },

  'folders:move': ({ id, index }, context) => {
    const { store } = context
    writeWithRemap(context, 'space', () => {
      requireFolder(store, id)
      store.run('UPDATE folders SET parent_id = NULL WHERE id = ?', id)
      const others = listFolders(store)
        .filter(folder => !folder.parent_id && folder.id !== id)
        .map(folder => folder.id)
      // The folder itself was filtered out above, so index counts places among the others: with a,
      // b, c and index 1 it lands between a and b. Without an index it goes last.
      others.splice(index ?? others.length, 0, id)
      numberFolders(store, others, id)
    })
    context.emit('items:changed', {})
  },

  'folders:delete': ({ id }, context) => {
    const { store } = context
    writeWithRemap(context, 'space', () => {
      const folder = requireFolder(store, id)
      if (isSpace(store, id)) {
        // The null target leaves the projects in no folder. The return ends only the write; the
        // event below is still emitted.
        dissolveSpace(context, id, null)
        return
      }
      const parentId = folder.parent_id ?? null
      // Projects move up behind one another in their old order: if the first number is 4, three of
      // them get 4, 5 and 6.
      let order = nextProjectOrder(store, parentId)
      for (const project of store.all<{ id: string }>(
        'SELECT id FROM projects WHERE folder_id = ? ORDER BY sort_order, name, id',
        id,
      )) {
        store.run(
          'UPDATE projects SET folder_id = ?, sort_order = ? WHERE id = ?',
          parentId,
          order,
          project.id,
        )
        order += 1
      }
      // Inner folders move up before the row goes, so none keeps a parent that is gone.
      store.run('UPDATE folders SET parent_id = ? WHERE parent_id = ?', parentId, id)
      removeFolder(context, id)
    })
    context.emit('items:changed', {})
  },
}

function numberFolders(
  store: Parameters<typeof listFolders>[0],
  ids: readonly string[],
  dragged?: string,
): void {
  const numbers = new Map(listFolders(store).map(({ id, sort_order }) => [id, sort_order]))
  for (const [id, number] of orderNumbers(ids, numbers, dragged)) {
    store.run('UPDATE folders SET sort_order = ? WHERE id = ?', number, id)
  }
}
