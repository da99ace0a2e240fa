/*
 * Builds and mounts the page that lays out all the samples: overlays in a side column, language
 * and theme switches in a bar, and the remaining sections on a scrolling canvas. Locale and theme
 * live in KitPage; the locale reaches the components through two contexts, the theme through an
 * attribute of the html element. Before the first render the module installs the DOM tips and the
 * forced states, once per load.
 */
import '../ui/styles/index.css'
import { StrictMode, useLayoutEffect, useState } from 'react'
import { createRoot } from 'react-dom/client'
import type { Locale } from '../../shared/settings/record'
import {
  installDomTips,
  LOCALE_OPTIONS,
  LocaleContext,
  SegmentedControl,
  ToastHost,
  TooltipProvider,
} from '../ui'
import { Buttons, Fields, Switches } from './controls'
import { Floating, Menus, SelectSamples } from './floating'
import { installForcedStates } from './forced-states'
import { Overlays } from './overlays'
import { SamplesInEnglish } from './samples'

// For developers: every control of the kit in every state, without a backend.
function KitPage() {
  // One value feeds both LocaleContext and SamplesInEnglish, so catalogue texts and sample texts
  // change language in the same render.
  const [locale, setLocale] = useState<Locale>('ru')
  const [theme, setTheme] = useState<'light' | 'dark'>('light')

  // A layout effect runs before the browser paints, so no frame appears with the new controls and
  // the old theme.
  useLayoutEffect(() => {
    document.documentElement.dataset.theme = theme
    document.documentElement.lang = locale
  }, [theme, locale])

  // The canvas has a fixed size of 1150 by 860 px and its sections have absolute positions. A
  // narrow window scrolls it rather than rearranging it, and a section that grows does not push
  // its neighbours but covers them.
  return (
    <LocaleContext value={{ locale, setLocale }}>
      <SamplesInEnglish value={locale === 'en'}>
        <TooltipProvider>
          <div className="flex h-screen overflow-hidden">
            <aside className="relative flex w-[280px] flex-none flex-col gap-1 border-surface-border border-r p-2">
              <Overlays />
            </aside>
            <main className="flex min-w-0 flex-1 flex-col">
              <div className="flex h-bar flex-none items-center gap-2 border-surface-border border-b px-7">
                <SegmentedControl
                  ariaLabel="Language"
                  value={locale}
                  onChange={setLocale}
                  items={LOCALE_OPTIONS}
                />
                <SegmentedControl
                  ariaLabel="Theme"
                  value={theme}
                  onChange={setTheme}
                  items={[
                    { id: 'light', label: 'Light' },
                    { id: 'dark', label: 'Dark' },
                  ]}
                />
              </div>
              <div className="relative flex-1 overflow-auto bg-editor-bg">
                <div className="relative h-[860px] w-[1150px]">
                  <Buttons className="absolute top-5 left-7" />
                  <Fields className="absolute top-5 left-[576px]" />
                  <Switches className="absolute top-[234px] left-[576px]" />
                  <SelectSamples className="absolute top-[296px] left-7" />
                  <Menus className="absolute top-[296px] left-[256px]" />
                  <Floating className="absolute top-[296px] left-[808px]" />
                </div>
              </div>
            </main>
          </div>
          <ToastHost />
        </TooltipProvider>
      </SamplesInEnglish>
    </LocaleContext>
  )
}

installDomTips()
// Needs the stylesheet imported at the top to be in the document already: it walks the sheets
// present at this moment, and rules added later are not extended. A selector such as .a:hover
// becomes .a:is(:hover, [data-force="hover"]).
installForcedStates()
const root = document.getElementById('root')
if (root) {
  createRoot(root).render(
    <StrictMode>
      <KitPage />
    </StrictMode>,
  )
}
