export type { MessageKey } from '../../../shared/messages'
export { DEFAULT_LOCALE, type Locale, type ThemeId } from '../../../shared/settings/record'
export { countNoun, type MessageParams, type Translate, t } from '../../../shared/translate'
export { invoke, on, pageBridge } from './invoke'
export {
  cacheLocale,
  LOCALE_OPTIONS,
  LocaleContext,
  LocaleProvider,
  readCachedLocale,
  subscribeLocale,
  useLocale,
  useLocaleTag,
} from './locale'
export { localizeIpcError } from './localize-error'
export {
  applyBootTheme,
  applyCodeFont,
  applyResolvedTheme,
  excalidrawThemeFromResolved,
  isLightResolvedTheme,
  type ResolvedTheme,
  readCachedResolvedTheme,
  resolveTheme,
  systemPrefersDark,
  THEME_OPTIONS,
  ThemeProvider,
  useTheme,
} from './theme'
export { translateCached, useT } from './translate'
export { useIPC } from './use-ipc'
