import { type MessageKey, type MessageParams, t } from '../../shared/translate'
import type { Context } from '../context'
import { UserError } from '../errors'

export function refusal(
  { settings }: Pick<Context, 'settings'>,
  key: MessageKey,
  params?: MessageParams,
): UserError {
  return new UserError(t(settings.onDevice().uiLocale, key, params))
}
