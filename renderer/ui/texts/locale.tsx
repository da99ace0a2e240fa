/*
 * Keeps the language of the page in step between React state for components, a module variable
 * backed by localStorage for plain code, and the saved settings. The provider starts from the
 * cached value and then takes the saved one, unless the user has chosen meanwhile. A choice
 * changes cache and state first and is saved afterwards, so a failed save leaves it standing in
 * this page.
 */
import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { LOCALE_KEY } from '../../../shared/settings/first-frame'
import { DEFAULT_LOCALE, type Locale, localeIn } from '../../../shared/settings/record'
import { invoke } from './invoke'

export const LOCALE_OPTIONS: readonly { id: Locale; label: string }[] = [
  { id: 'ru', label: 'Русский' },
  { id: 'en', label: 'English' },
]

export interface LocaleContextValue {
  locale: Locale
  setLocale(next: Locale): void
}

export const LocaleContext = createContext<LocaleContextValue | null>(null)

// The saved language lives in the settings; the copy in the page's storage lets
// the next load start in it, before the settings arrive.
export function LocaleProvider({ children }: { children: ReactNode }) {
  const [locale, setShown] = useState(() => readCachedLocale() ?? DEFAULT_LOCALE)
  // A ref, not state: the settings callback is made at mount and must still see a choice made
  // later.
  const isChosen = useRef(false)

  // Runs before the browser paints, so the lang attribute and the texts change together.
  useLayoutEffect(() => {
    document.documentElement.lang = locale
  }, [locale])

  useEffect(() => {
    let isAlive = true
    invoke('settings:get').then(
      ({ uiLocale }) => {
        if (!isAlive || isChosen.current) return
        cacheLocale(uiLocale ?? DEFAULT_LOCALE)
        setShown(uiLocale ?? DEFAULT_LOCALE)
      },
      () => {},
    )
    return () => {
      isAlive = false
    }
  }, [])

  // The program's other window has changed it.
  useEffect(() => {
    const follow = ({ key, newValue }: StorageEvent) => {
      const next = key === LOCALE_KEY && localeIn(newValue)
      if (!next) return
      // The state alone isn't enough: readCachedLocale prefers what this page chose before, and
      // plain code would stay in the former language.
      cacheLocale(next)
      setShown(next)
    }
    window.addEventListener('storage', follow)
    return () => window.removeEventListener('storage', follow)
  }, [])

  const setLocale = useCallback((next: Locale) => {
    isChosen.current = true
    cacheLocale(next)
    setShown(next)
    invoke('settings:save', { uiLocale: next }).catch(error =>
      console.error('Failed to save uiLocale', error),
    )
  }, [])

  const value = useMemo(() => ({ locale, setLocale }), [locale, setLocale])
  return <LocaleContext value={value}>{children}</LocaleContext>
}

export function useLocale(): LocaleContextValue {
  const context = useContext(LocaleContext)
  if (!context) throw new Error('useLocale must be used within LocaleProvider')
  return context
}

/**
 * Unlike useLocale it also works outside the provider, in the default language.
 */
export function useLocaleTag(): Locale {
  return useContext(LocaleContext)?.locale ?? DEFAULT_LOCALE
}

const listeners = new Set<() => void>()
// What this load chose: storage may refuse to keep it.
let chosen: Locale | null = null

export function readCachedLocale(): Locale | null {
  if (chosen) return chosen
  try {
    return localeIn(localStorage.getItem(LOCALE_KEY))
  } catch {
    return null
  }
}

function cacheLocale(locale: Locale): void {
  // Must be compared before chosen is set, or no language would ever count as new and the
  // listeners would stay silent.
  const isNew = readCachedLocale() !== locale
  chosen = locale
  try {
    localStorage.setItem(LOCALE_KEY, locale)
  } catch {
    // Without storage the next load starts in the default language.
  }
  // Goes over a copy, because a listener that is added during the round would otherwise be called
  // in it too.
  if (isNew) for (const listener of [...listeners]) listener()
}

// For code outside components that relabels itself.
export function subscribeLocale(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}
