import type { MessageKey, MessageParams } from '../shared/translate'

// A refusal that the user should read. Who asked gets it in the language of his window.
export class UserError extends Error {
  override readonly name: string = 'UserError'

  // What the log says. The texts are many, and the browser starts before they are loaded
  // (host/main.ts): then they are read in backend/rejection-text.ts.
  static textOf = (key: MessageKey, _params?: MessageParams): string => key

  constructor(
    readonly key: MessageKey,
    readonly params?: MessageParams,
    options?: ErrorOptions,
  ) {
    super(UserError.textOf(key, params), options)
  }
}

// One by a code, for which the page has its words.
export class CodedRefusal extends Error {}

// SQLite names a full disk in three ways, by what it was about to write.
export function isDiskFull(error: unknown): boolean {
  return diskFullCodes.has(codeOf(error))
}

// Of these it says for a used-up quota what it also says for a disk that can only be read any more,
// or is gone.
export function isWriteRefused(error: unknown): boolean {
  return codeOf(error) === 'SQLITE_IOERR_WRITE'
}

function codeOf(error: unknown): string {
  return error instanceof Error && 'code' in error ? String(error.code) : ''
}

const diskFullCodes = new Set([
  'ENOSPC',
  'EDQUOT',
  'SQLITE_FULL',
  'SQLITE_IOERR_WRITE',
  'SQLITE_IOERR_SHMSIZE',
])
