import { REFUSAL } from '../../../shared/wire/refusal'
import { translateCached as t } from './translate'

// An error that tells the user what is wrong, in his language.
export function userError(text: string): Error {
  return Object.assign(new Error(text), { name: REFUSAL })
}

// What the backend says is meant for the user, in his language or in Russian. The words of the
// transport and the system are not: the caller's text takes their place.
export function localizeIpcError(error: unknown, fallback: string): string {
  if (!(error instanceof Error)) return fallback
  // Whoever reads it has unlocked the store.
  if (error.message === t('storage.locked')) return t('storage.cutOff')
  const isForUser = error.name === REFUSAL || /[а-яё]/i.test(error.message)
  return (isForUser && error.message) || fallback
}
