/*
 * Answers the history channel: the item is looked up first, then its versions are returned with
 * the id of the active one.
 */
import type { historyChannels } from '../../shared/channels/history'
import type { HandlersOf } from '../basis'
import { requireItem } from '../items/rows'
import { listHistory } from '../versions/read'

export const historyHandlers: HandlersOf<typeof historyChannels> = {
  'history:load': ({ itemId }, context) => {
    const item = requireItem(context.store, itemId)
    return { versions: listHistory(context, item), activeVersionId: item.active_version_id }
  },
}
