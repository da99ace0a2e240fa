import type { dataChannels } from '../../shared/channels/data'
import type { ExitFlush } from '../app/exit-flush'
import type { Backups } from '../backup/backups'
import { Refusal } from '../backup/refusal'
import type { Basis, HandlersOf } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import type { Search } from '../search/search'
import type { Followers } from '../store/followers'
import type { Sync } from '../sync/service/sync'
import { clearAll } from './clear-all'

type Needs = Basis & {
  backups: Backups
  blobs: BlobFiles
  exitFlush: ExitFlush
  followers: Followers
  search: Search
  sync: Sync
}

export const dataHandlers: HandlersOf<typeof dataChannels, Needs> = {
  // The other devices would bring everything back.
  'data:clear-all': async (_payload, context) => {
    if (context.sync.isOn) throw new Refusal('settings.syncEnabledTip')
    return { residualPath: await context.backups.alone(() => clearAll(context)) }
  },
}
