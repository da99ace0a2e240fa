import type { MessageKey } from '../../../shared/translate'
import { isDiskFull, UserError } from '../../errors'
import { connectionTrouble, isDistrusted } from '../../net/connection-trouble'

// Why a storage can't be used, in words for the user. It never holds a password, a key, or what was
// sent.
export class StorageFailure extends UserError {
  get isAboutAccess(): boolean {
    return ACCESS_KEYS.has(this.key)
  }
}

const ACCESS_KEYS: ReadonlySet<MessageKey> = new Set([
  'syncStorage.wrongLogin',
  'syncStorage.noLogin',
  'syncStorage.wrongKey',
  'syncStorage.bucketDenied',
])

export function unreachable(error: unknown, { host }: URL): StorageFailure {
  if (error instanceof StorageFailure) return error
  // Only certificates that nobody vouches for are accepted by that switch.
  const isSelfSigned = isDistrusted(error) && /SELF_SIGNED|VERIFY|ISSUER/.test(codeOf(error))
  const key = isSelfSigned ? 'syncStorage.selfSigned' : connectionTrouble(error)
  return new StorageFailure(key, { host })
}

export function silence({ host }: URL, patienceMs: number): StorageFailure {
  const seconds = Math.max(1, Math.round(patienceMs / 1000))
  return new StorageFailure('syncStorage.silent', { host, seconds })
}

// What an answer says no with, whatever kind of storage it comes from.
export function refused({ host }: URL, status: number): StorageFailure {
  return new StorageFailure(refusalKey(status), { host, status })
}

function refusalKey(status: number): MessageKey {
  if (status === 507) return 'syncStorage.full'
  if (status === 413) return 'syncStorage.tooLarge'
  if (status === 429) return 'syncStorage.tooMany'
  return status >= 500 ? 'syncStorage.down' : 'syncStorage.refused'
}

export function folderFailure(error: unknown, folder: string): StorageFailure {
  const key = isDiskFull(error)
    ? 'syncStorage.folderFull'
    : /^(EACCES|EPERM|EROFS)$/.test(codeOf(error))
      ? 'syncStorage.folderDenied'
      : 'syncStorage.folderUnreadable'
  return new StorageFailure(key, { folder }, { cause: error })
}

export function codeOf(error: unknown): string {
  return error instanceof Error && 'code' in error ? String(error.code) : ''
}
