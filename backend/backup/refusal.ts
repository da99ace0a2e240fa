import { type MessageKey, type MessageParams, t } from '../../shared/translate'
import type { Context } from '../context'
import { UserError } from '../errors'

// Why an archive can't be used, as long as nobody knows the user's language.
export class Refusal extends Error {
  constructor(
    readonly key: MessageKey,
    readonly params: MessageParams = {},
    cause?: unknown,
  ) {
    super(key, { cause })
  }
}

// Runs `work`, whose refusals the user then reads.
export async function inWords<T>(
  { settings }: Pick<Context, 'settings'>,
  work: () => Promise<T>,
): Promise<T> {
  try {
    return await work()
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
    throw new UserError(t(settings.onDevice().uiLocale, error.key, error.params), { cause: error })
  }
}

// The other devices would take for deleted what a restored store does not have.
export function refuseWhileSyncing({ sync }: Pick<Context, 'sync'>): void {
  if (sync.isOn) throw new Refusal('backupRestore.syncOn')
}
