/*
 * Clears all data on request, but refuses before touching anything while sync is on.
 */
import type { dataChannels } from '../../shared/channels/data'
import { Refusal } from '../backup/refusal'
import type { HandlersOf } from '../basis'
import type { Sync } from '../sync/service/sync'
import { type ClearNeeds, clearAll } from './clear-all'

export const dataHandlers: HandlersOf<typeof dataChannels, ClearNeeds & { sync: Sync }> = {
  // The other devices would bring everything back.
  'data:clear-all': async (_payload, context) => {
    if (context.sync.isOn) throw new Refusal('settings.syncEnabledTip')
    // The path is null when all attachments that had to go were removed, otherwise it is their
    // folder.
    return { residualPath: await context.backups.alone(() => clearAll(context)) }
  },
}
