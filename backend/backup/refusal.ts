import type { MessageKey, MessageParams } from '../../shared/translate'
import { UserError } from '../errors'
import type { Sync } from '../sync/service/sync'

// Why an archive can't be used.
export class Refusal extends UserError {
  constructor(key: MessageKey, params: MessageParams = {}, cause?: unknown) {
    super(key, params, { cause })
  }
}

// The other devices would take for deleted what a restored store does not have.
export function refuseWhileSyncing({ sync }: { sync: Sync }): void {
  if (sync.isOn) throw new Refusal('backupRestore.syncOn')
}
