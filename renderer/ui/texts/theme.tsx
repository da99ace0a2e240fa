/*
 * Decides whether the page is light or dark and shows it on the root element, where style sheets
 * can pick it up. applyBootTheme does so from localStorage before React renders; ThemeProvider
 * starts from the same value and then takes theme and code font from the settings. What is stored
 * for the next load is the resolved theme, not the id, so the saved id is known only once the
 * settings have come.
 */
import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import type { MessageKey } from '../../../shared/messages'
import { CODE_FONT_KEY, THEME_KEY } from '../../../shared/settings/first-frame'
import type { ThemeId } from '../../../shared/settings/record'
import { invoke } from './invoke'

export type ResolvedTheme = 'light' | 'dark'

export const THEME_OPTIONS: readonly { id: ThemeId; labelKey: MessageKey }[] = [
  { id: 'system', labelKey: 'theme.system' },
  { id: 'dark', labelKey: 'theme.dark' },
  { id: 'light', labelKey: 'theme.light' },
]

export interface ThemeContextValue {
  themeId: ThemeId
  resolved: ResolvedTheme
  setThemeId(id: ThemeId): void
}

const ThemeContext = createContext<ThemeContextValue | null>(null)

export function ThemeProvider({ children }: { children: ReactNode }) {
  const [themeId, setShownId] = useState<ThemeId>('system')
  // The id is a mere assumption until the settings arrive, but the theme is not: bootTheme gives
  // what applyBootTheme has already put on the page.
  const [resolved, setResolved] = useState(bootTheme)
  const isChosen = useRef(false)

  const apply = useCallback((id: ThemeId) => {
    // Asks the system anew at each call, so 'system' yields what holds at that moment.
    const next = resolveTheme(id, systemPrefersDark())
    setResolved(next)
    applyResolvedTheme(next)
  }, [])

  useEffect(() => {
    let isAlive = true
    invoke('settings:get').then(
      settings => {
        if (!isAlive) return
        applyCodeFont(settings.editor?.codeFontFamily)
        // A choice made while the settings were on their way is the newer one.
        if (isChosen.current) return
        setShownId(settings.theme ?? 'system')
        apply(settings.theme ?? 'system')
      },
      () => {
        // Without settings the cached theme gives way to the system's, unless the user has already
        // chosen.
        if (isAlive && !isChosen.current) apply('system')
      },
    )
    return () => {
      isAlive = false
    }
  }, [apply])

  useEffect(() => {
    // Only 'system' listens. Once another id is picked, the cleanup takes the listener off, so a
    // change of the system can't override the choice.
    if (themeId !== 'system') return
    const query = window.matchMedia(DARK_SCHEME)
    const follow = () => apply('system')
    query.addEventListener('change', follow)
    return () => query.removeEventListener('change', follow)
  }, [themeId, apply])

  // The program's other window has changed it.
  useEffect(() => {
    const follow = ({ key }: StorageEvent) => {
      // Read from storage rather than from the event: the reader lets only 'light' and 'dark'
      // through, so a removed or unknown value changes nothing.
      const next = key === THEME_KEY && readCachedResolvedTheme()
      if (!next) return
      setResolved(next)
      // Shown without being stored, since the value has just come from storage.
      showResolvedTheme(next)
    }
    window.addEventListener('storage', follow)
    return () => window.removeEventListener('storage', follow)
  }, [])

  const setThemeId = useCallback(
    (id: ThemeId) => {
      // Set before the save is sent: from here on, settings that arrive late bring only the code
      // font.
      isChosen.current = true
      setShownId(id)
      apply(id)
      invoke('settings:save', { theme: id }).catch(error =>
        console.error('Failed to save theme', error),
      )
    },
    [apply],
  )

  const value = useMemo(() => ({ themeId, resolved, setThemeId }), [themeId, resolved, setThemeId])
  return <ThemeContext value={value}>{children}</ThemeContext>
}

export function useTheme(): ThemeContextValue {
  const context = useContext(ThemeContext)
  if (!context) throw new Error('useTheme must be used within ThemeProvider')
  return context
}

function systemPrefersDark(): boolean {
  return typeof window !== 'undefined' && window.matchMedia(DARK_SCHEME).matches
}

function resolveTheme(id: ThemeId, prefersDark: boolean): ResolvedTheme {
  if (id !== 'system') return id
  return prefersDark ? 'dark' : 'light'
}

function applyResolvedTheme(resolved: ResolvedTheme): void {
  showResolvedTheme(resolved)
  store(THEME_KEY, resolved)
}

function showResolvedTheme(resolved: ResolvedTheme): void {
  const root = document.documentElement
  root.dataset.theme = resolved
  // Makes the browser draw its own parts, such as scroll bars and form controls, to match.
  root.style.colorScheme = resolved
}

function readCachedResolvedTheme(): ResolvedTheme | null {
  const stored = readStored(THEME_KEY)
  return stored === 'light' || stored === 'dark' ? stored : null
}

// Runs before the first render, so that a reload never flashes the other theme.
export function applyBootTheme(): void {
  // This also stores the result: a first load that went by the system leaves its theme there for
  // the provider and for the next start.
  applyResolvedTheme(bootTheme())
  const font = readStored(CODE_FONT_KEY)
  if (font) document.documentElement.style.setProperty(CODE_FONT_VARIABLE, font)
}

// Without a family the style sheet's own code font holds.
export function applyCodeFont(family: string | null | undefined): void {
  const font = family?.trim()
  const { style } = document.documentElement
  if (font) style.setProperty(CODE_FONT_VARIABLE, font)
  else style.removeProperty(CODE_FONT_VARIABLE)
  // A missing family and one of blanks alone both become null here, which removes the entry, so
  // the next start sets no font either.
  store(CODE_FONT_KEY, font || null)
}

const DARK_SCHEME = '(prefers-color-scheme: dark)'
const CODE_FONT_VARIABLE = '--code-font-family'

function bootTheme(): ResolvedTheme {
  // The cached theme comes before the system's, because the user may have picked one that differs
  // from it.
  return readCachedResolvedTheme() ?? resolveTheme('system', systemPrefersDark())
}

function readStored(key: string): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}

function store(key: string, value: string | null): void {
  try {
    if (value === null) localStorage.removeItem(key)
    else localStorage.setItem(key, value)
  } catch {
    // Only the first frame of the next load depends on it.
  }
}
