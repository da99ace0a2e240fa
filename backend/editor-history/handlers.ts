/*
 * Stores and returns the editing history of a page in the `editor_history` table, by item id. The
 * state is kept as JSON text, so it must survive being turned into JSON and back.
 */
import type { editorHistoryChannels } from '../../shared/channels/editor-history'
import type { HandlersOf } from '../basis'
import { findItem } from '../items/rows'

export const editorHistoryHandlers: HandlersOf<typeof editorHistoryChannels> = {
  'editorHistory:get': ({ itemId }, { store }) => {
    const row = store.get<{ kind: 'note' | 'code'; state: string }>(
      'SELECT kind, state FROM editor_history WHERE item_id = ?',
      itemId,
    )
    // No saved row is an ordinary case and gives null.
    return row ? { kind: row.kind, state: JSON.parse(row.state) } : null
  },

  // Sent without waiting, also for pages that are gone or locked by now.
  'editorHistory:set': ({ itemId, kind, state }, { store }) => {
    store.write(() => {
      const item = findItem(store, itemId)
      // A plain return, not an error, since nobody waits for the answer.
      if (!item || item.locked) return
      store.run(
        'INSERT OR REPLACE INTO editor_history (item_id, kind, state) VALUES (?, ?, ?)',
        itemId,
        kind,
        JSON.stringify(state),
      )
    })
  },

  'editorHistory:clear': ({ itemId }, { store }) => {
    store.write(() => store.run('DELETE FROM editor_history WHERE item_id = ?', itemId))
  },
}
