import type { AppSettings } from './record'

// By these names a page keeps in the browser's storage what its first frame depends on: the
// program's other window hears there of a change.
export const THEME_KEY = 'zelkora:resolved-theme'
export const CODE_FONT_KEY = 'zelkora:code-font'
export const LOCALE_KEY = 'zelkora:locale'

// That storage is empty at each start of the program.
export function firstFrameOf({
  editor: { codeFontFamily },
  theme,
  uiLocale,
}: Pick<AppSettings, 'editor' | 'theme' | 'uiLocale'>): Record<string, string> {
  return {
    [LOCALE_KEY]: uiLocale,
    // The page knows what the system prefers.
    ...(theme !== 'system' && { [THEME_KEY]: theme }),
    ...(codeFontFamily && { [CODE_FONT_KEY]: codeFontFamily.trim() }),
  }
}
