/*
 * Answers the pages' requests about the versions of an item. A handler first looks up the item or
 * version by id, then leaves the work to the functions that list, keep or activate versions, or
 * runs a small write itself. Reading goes through `toVersion`, which leaves out content while the
 * item is gated. Creating a version also emits `items:changed` for the item's project.
 */
import type { versionChannels } from '../../shared/channels/versions'
import type { HandlersOf } from '../basis'
import { copiedText } from '../files/duplicate-item'
import { isGated, requireItem } from '../items/rows'
import { requireName } from '../projects/store'
import { activateVersion, restoreAsCopy } from './checkout'
import { addVersion, newestVersion } from './keep'
import { listVersions, requireVersion, toVersion } from './read'
import { dropText } from './texts'

export const versionHandlers: HandlersOf<typeof versionChannels> = {
  'versions:list': ({ itemId }, context) =>
    listVersions(context, requireItem(context.store, itemId)),

  'versions:get': ({ id }, context) => {
    // The body is split off because `toVersion` passes on the fields of the row it gets; it is put
    // back only for an item that is not gated.
    const { body, ...row } = requireVersion(context.store, id)
    const item = requireItem(context.store, row.item_id)
    const gated = isGated(context, item)
    return { ...toVersion(row, item, gated), body: gated ? null : body }
  },

  // Named also without a label: the short list else hides what the user saved.
  'versions:create': ({ itemId, label }, context) => {
    const { store } = context
    const item = requireItem(store, itemId)
    store.write(() => addVersion(context, item, 'named', label?.trim() || null))
    context.emit('items:changed', { projectId: item.project_id })
  },

  'versions:activate': ({ id, only_text: onlyText = false, gone_on_from }, context, sender) =>
    activateVersion(context, id, { onlyText, goneOnFrom: gone_on_from, pageId: sender.id }),

  'versions:checkout-state': ({ itemId }, { store }) => {
    const { active_version_id } = requireItem(store, itemId)
    const head = newestVersion(store, itemId)
    const active = store.get<{ id: string; created_at: string; label: string | null }>(
      'SELECT id, created_at, label FROM item_versions WHERE id = ?',
      active_version_id,
    )
    // Null: the item stands on its newest version, or one of the two is absent, as after the
    // active version was deleted.
    if (!head || !active || head.id === active.id) return null
    return {
      activeVersionId: active.id,
      activeCreatedAt: active.created_at,
      activeLabel: active.label,
      headVersionId: head.id,
    }
  },

  'versions:rename': ({ id, label }, { store }) => {
    requireVersion(store, id)
    requireName(label)
    // A renamed 'auto' version becomes 'named', so `mayMerge` no longer lets later changes go into
    // it; a 'restore_point' keeps its kind.
    store.write(() =>
      store.run(
        `UPDATE item_versions SET label = ?, kind = CASE kind WHEN 'auto' THEN 'named' ELSE kind END
         WHERE id = ?`,
        label,
        id,
      ),
    )
  },

  'versions:delete': ({ id }, { store }) => {
    requireVersion(store, id)
    store.write(() => {
      // The item's own body stays in `item_bodies`. Without an active version, its next change
      // begins a new one.
      store.run('UPDATE items SET active_version_id = NULL WHERE active_version_id = ?', id)
      dropText(store, id)
      store.run('DELETE FROM item_versions WHERE id = ?', id)
    })
  },

  'versions:restore-as-copy': ({ id }, context) => restoreAsCopy(context, id, copiedText),
}
