/*
 * Checks a typed name and answers either the trimmed value or an error key, which the second
 * function turns into translated text.
 */
import type { Translate } from '../../shared/translate'

export const RENAME_MAX_LENGTH = 120

export type RenameResult =
  | { ok: true; value: string }
  | { ok: false; errorKey: 'rename.empty' }
  | { ok: false; errorKey: 'rename.tooLong'; max: number }

// An own limit only counts below the common one.
export function validateRename(raw: string, maxLength = RENAME_MAX_LENGTH): RenameResult {
  const value = raw.trim()
  if (value === '') return { ok: false, errorKey: 'rename.empty' }
  // A length equal to the limit passes: 120 characters do, 121 do not. With a maxLength of 200,
  // 150 characters still fail at 120.
  const broken = [RENAME_MAX_LENGTH, maxLength].find(max => value.length > max)
  return broken === undefined
    ? { ok: true, value }
    : { ok: false, errorKey: 'rename.tooLong', max: broken }
}

export function renameErrorText(
  result: Extract<RenameResult, { ok: false }>,
  t: Translate,
): string {
  return result.errorKey === 'rename.tooLong'
    ? t(result.errorKey, { max: result.max })
    : t(result.errorKey)
}
