import { REFUSAL } from '../../../shared/wire/refusal'
import { translateCached as t, withDashes } from './translate'

// An error that tells the user what is wrong, in his language.
export function userError(text: string): Error {
  return Object.assign(new Error(text), { name: REFUSAL })
}

// The backend may have got the request or not. Once the connection is back, the bridge sends
// `items:changed` without a project.
export function isDisconnected(error: unknown): boolean {
  const texts = [t('bridge.dropped'), t('bridge.unreachable'), t('bridge.ended')]
  return error instanceof Error && texts.includes(error.message)
}

// What the backend says is meant for the user, in his language or in Russian. The words of the
// transport and the system are not: the caller's text takes their place.
export function localizeIpcError(error: unknown, fallback: string): string {
  if (!(error instanceof Error)) return fallback
  const message = withDashes(error.message)
  // Whoever reads it has unlocked the store.
  if (message === t('storage.locked')) return t('storage.cutOff')
  // Only a code: it was deleted meanwhile, or its page was.
  if (message === 'Version not found') return fallback
  const isForUser = error.name === REFUSAL || /[а-яё]/i.test(message)
  return (isForUser && message) || fallback
}
