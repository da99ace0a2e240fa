/*
 * Wraps a message key and its optional parameters in a `UserError`, which the caller has to throw.
 */
import type { MessageKey, MessageParams } from '../../shared/translate'
import type { Context } from '../context'
import { UserError } from '../errors'

export function refusal(
  _context: Pick<Context, 'settings'>,
  key: MessageKey,
  params?: MessageParams,
): UserError {
  return new UserError(key, params)
}
