// @vitest-environment jsdom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { PageBridge } from '../../../bridge/page-bridge'
import { LocaleProvider, readCachedLocale, subscribeLocale, useLocale } from './locale'
import { applyBootTheme, ThemeProvider, useTheme } from './theme'
import { translateCached, useT } from './translate'
import { useIPC } from './use-ipc'

// React expects this flag where updates are wrapped in act, and warns without it.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

const page = document.documentElement
let root: Root
/**
 * Delivers the settings of the current test. Until it is called they are still on their way.
 */
let answer: (settings: unknown) => void
let system: { matches: boolean; change(): void }
let theme: ReturnType<typeof useTheme>
let locale: ReturnType<typeof useLocale>

/**
 * Hands out what both hooks returned at the latest render, so that tests can read the values and
 * call the setters.
 */
function Probe() {
  theme = useTheme()
  locale = useLocale()
  return useT()('theme.dark')
}

beforeEach(async () => {
  localStorage.clear()
  const listeners = new Set<() => void>()
  system = { matches: true, change: () => listeners.forEach(listener => void listener()) }
  window.matchMedia = () =>
    ({
      // A getter, so that a test can change system.matches after the query object was made.
      get matches() {
        return system.matches
      },
      addEventListener: (_type: string, listener: () => void) => listeners.add(listener),
      removeEventListener: (_type: string, listener: () => void) => listeners.delete(listener),
    }) as unknown as MediaQueryList
  const settings = new Promise(resolve => {
    answer = resolve
  })
  // Each channel gets the same promise, so a save stays pending until answer is called, too.
  window.api = { invoke: () => settings, on: () => () => {} } as unknown as PageBridge
  // The storage is empty and the system dark, so this shows and stores 'dark' before the providers
  // start.
  applyBootTheme()
  root = createRoot(document.createElement('div'))
  await act(async () =>
    root.render(
      <ThemeProvider>
        <LocaleProvider>
          <Probe />
        </LocaleProvider>
      </ThemeProvider>,
    ),
  )
})
// Unmounting takes the storage and system listeners off before the next test sets up its own page.
afterEach(() => act(async () => root.unmount()))

describe('the theme', () => {
  it('is the system’s at first and the saved one from then on, also at the next start', async () => {
    expect(page.dataset.theme).toBe('dark')
    await act(async () => answer({ theme: 'light', uiLocale: 'ru' }))
    expect(page.dataset.theme).toBe('light')
    // Wiped, so that only applyBootTheme can bring it back. The system is still dark, so 'light'
    // must come from storage.
    page.dataset.theme = ''
    applyBootTheme()
    expect(page.dataset.theme).toBe('light')
  })

  it('follows the system only while it is told to', async () => {
    await act(async () => answer({ theme: 'system', uiLocale: 'ru' }))
    system.matches = false
    await act(async () => system.change())
    expect(theme.resolved).toBe('light')
    await act(async () => theme.setThemeId('dark'))
    // The system is light by now: a listener left over from 'system' would turn the page light.
    await act(async () => system.change())
    expect(page.dataset.theme).toBe('dark')
  })

  it('takes the code font of the settings and gives it up with them', async () => {
    const font = () => page.style.getPropertyValue('--code-font-family')
    await act(async () => answer({ editor: { codeFontFamily: ' Iosevka ' } }))
    // Taken off the page, so that the font can only come back from storage, where it was kept
    // without the blanks around it.
    page.style.removeProperty('--code-font-family')
    applyBootTheme()
    expect(font()).toBe('Iosevka')
  })
})

it('a language chosen before the settings arrive stays, for components and plain code', async () => {
  const relabel = vi.fn()
  const unsubscribe = subscribeLocale(relabel)
  await act(async () => locale.setLocale('en'))
  await act(async () => answer({ theme: 'dark', uiLocale: 'ru' }))
  expect(locale.locale).toBe('en')
  expect(page.lang).toBe('en')
  expect(readCachedLocale()).toBe('en')
  expect(translateCached('theme.dark')).toBe('Dark')
  // Once for the choice itself. A second call would mean that the late 'ru' had been taken over.
  expect(relabel).toHaveBeenCalledOnce()
  unsubscribe()
})

it('a page without the bridge gets a refusal, not a crash', async () => {
  // Removed only after the providers have rendered. useIPC uses no React hook, so it can be called
  // here outside a component.
  window.api = undefined
  await expect(useIPC().invoke('settings:get')).rejects.toThrow('bridge script')
})
