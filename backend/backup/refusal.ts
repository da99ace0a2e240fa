import type { MessageKey, MessageParams } from '../../shared/translate'
import { UserError } from '../errors'
import type { Sync } from '../sync/service/sync'

// Why an archive can't be used.
export class Refusal extends UserError {
  constructor(key: MessageKey, params: MessageParams = {}, cause?: unknown) {
    super(key, params, { cause })
  }
}

// What is wrong lies in the backup itself, not in the disk or in what was cut off.
export function isDamaged(error: unknown): boolean {
  if (!(error instanceof Refusal) || error.key !== 'backupRestore.damaged') return false
  const { cause } = error
  const code = cause instanceof Error && 'code' in cause ? cause.code : undefined
  return code === undefined || String(code).startsWith('Z_')
}

// The other devices would take for deleted what a restored store does not have.
export function refuseWhileSyncing({ sync }: { sync: Sync }): void {
  if (sync.isOn) throw new Refusal('backupRestore.syncOn')
}
