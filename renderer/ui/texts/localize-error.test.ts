/*
 * Checks two messages that localizeIpcError replaces although they would otherwise count as meant
 * for the user.
 */
import { expect, it } from 'vitest'
import { t } from '../../../shared/translate'
import { localizeIpcError, userError } from './localize-error'

it('says of what a lock has cut off that it was, and not that the store is locked', () => {
  const refusal = new Error(t('ru', 'storage.locked'))
  expect(localizeIpcError(refusal, '')).toBe(t('ru', 'storage.cutOff'))
})

it('says nothing in the words of a program', () => {
  // userError marks the text as fit to show, so only the special case for this message brings the
  // fallback.
  expect(localizeIpcError(userError('Version not found'), 'Не удалось')).toBe('Не удалось')
})
