import type { dataChannels } from '../../shared/channels/data'
import { Refusal } from '../backup/refusal'
import type { HandlersOf } from '../context'
import { clearAll } from './clear-all'

export const dataHandlers: HandlersOf<typeof dataChannels> = {
  // The other devices would bring everything back.
  'data:clear-all': async (_payload, context) => {
    if (context.sync.isOn) throw new Refusal('settings.syncEnabledTip')
    return { residualPath: await context.backups.alone(() => clearAll(context)) }
  },
}
