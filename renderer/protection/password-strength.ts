/*
 * Rates a password from 0 to 4 by its length and the kinds of characters in it, and gives the
 * message key that names the rating.
 */
import { MIN_STORAGE_PASSWORD_LENGTH } from '../../shared/limits'
import type { MessageKey } from '../../shared/messages'

export interface PasswordStrength {
  // From 0, which no new password may have, to 4.
  score: number
  labelKey: MessageKey
  labelParams?: { min: number }
}

// Advice only: nothing but its length keeps a password from being used.
export function passwordStrength(password: string): PasswordStrength {
  if (password.length < MIN_STORAGE_PASSWORD_LENGTH) {
    const labelParams = { min: MIN_STORAGE_PASSWORD_LENGTH }
    return { score: 0, labelKey: 'passwordStrength.tooShort', labelParams }
  }
  const kinds = CHARACTER_KINDS.filter(kind => kind.test(password)).length
  const lengths = LONG_LENGTHS.filter(length => password.length >= length).length
  // 'Ёжики идут 5' has 4 kinds and reaches 12 characters: 4 + 1 - 1 = 4. With 20 characters it
  // would be 5, which is cut to 4.
  const score = Math.min(4, Math.max(1, kinds + lengths - 1))
  return { score, labelKey: LABELS[score]! }
}

/**
 * The letter ё lies outside the range а-я and has to be named.
 */
const CHARACTER_KINDS = [/[a-zа-яё]/, /[A-ZА-ЯЁ]/, /[0-9]/, /[^a-zа-яёA-ZА-ЯЁ0-9]/]
const LONG_LENGTHS = [12, 20]
/**
 * The index is the score.
 */
const LABELS = [
  'passwordStrength.tooShort',
  'passwordStrength.weak',
  'passwordStrength.medium',
  'passwordStrength.good',
  'passwordStrength.excellent',
] as const satisfies readonly MessageKey[]
