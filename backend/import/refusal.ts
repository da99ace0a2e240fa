import type { MessageKey, MessageParams } from '../../shared/translate'

// Why a source can't be read, for its user. It crosses from a worker by key and parameters.
export class ImportRefusal extends Error {
  constructor(
    readonly key: MessageKey,
    readonly params: MessageParams = {},
  ) {
    super(key)
  }
}
