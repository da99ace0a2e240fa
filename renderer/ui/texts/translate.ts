import { useMemo } from 'react'
import { DEFAULT_LOCALE } from '../../../shared/settings/record'
import { type Translate, t } from '../../../shared/translate'
import { hotkeyLabelParams, uiPlatform } from '../hotkey-labels'
import { readCachedLocale, useLocaleTag } from './locale'

// Every text may name keys ({mod}, {alt}): their labels stand under the
// caller's own parameters. The function changes only with the language.
export function useT(): Translate {
  const locale = useLocaleTag()
  return useMemo(() => {
    const labels = hotkeyLabelParams(uiPlatform())
    return (key, params) => withDashes(t(locale, key, { ...labels, ...params }))
  }, [locale])
}

// For code outside components: editor plugins, stores, key handlers.
export const translateCached: Translate = (key, params) => {
  const labels = hotkeyLabelParams(uiPlatform())
  return withDashes(t(readCachedLocale() ?? DEFAULT_LOCALE, key, { ...labels, ...params }))
}

// No line begins with one.
export function withDashes(text: string): string {
  return text.replaceAll(' —', '\u00a0—')
}
