import { CHAT_MESSAGE_MAX_CHARS } from '../../shared/limits'
import { translateCached, useToastStore } from '../ui'

// True: the text is too long for a conversation, and the user was told.
export function warnIfOverCap(
  text: string,
  warning: 'chat.messageTooLong' | 'chat.answerTooLong' = 'chat.messageTooLong',
): boolean {
  const isOver = text.length > CHAT_MESSAGE_MAX_CHARS
  const limit = CHAT_MESSAGE_MAX_CHARS / 1_000_000
  if (isOver) useToastStore.getState().push(translateCached(warning, { limit }), 'warn')
  return isOver
}
