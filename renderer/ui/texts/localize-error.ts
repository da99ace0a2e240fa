import { REFUSAL } from '../../../shared/wire/refusal'

// An error that tells the user what is wrong, in his language.
export function userError(text: string): Error {
  return Object.assign(new Error(text), { name: REFUSAL })
}

// What the backend says is meant for the user, in his language or in Russian. The words of the
// transport and the system are not: the caller's text takes their place.
export function localizeIpcError(error: unknown, fallback: string): string {
  if (!(error instanceof Error)) return fallback
  const isForUser = error.name === REFUSAL || /[а-яё]/i.test(error.message)
  return (isForUser && error.message) || fallback
}
