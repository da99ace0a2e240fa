import { attachmentFilenameFor } from '../../../shared/attachments/names'
import type { Locale } from '../../../shared/settings/record'
import { t } from '../../../shared/translate'

const OTHER_ENDINGS: Partial<Record<string, string>> = {
  'text/calendar': '.ics',
  'message/rfc822': '.eml',
}

// Of a file that came without a name. By its ending alone other programs know what is theirs.
export function nameOfUnnamed(mime: string, locale: Locale): string {
  const ending = OTHER_ENDINGS[mime] ?? attachmentFilenameFor('', mime).replace('.bin', '')
  return t(locale, 'import.mailFile') + ending
}
