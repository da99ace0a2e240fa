/*
 * Starts the page for a quick note: the theme and the undo of fields are set up before React draws
 * `CaptureApp` inside its providers.
 */
import '../../shared/no-eval'
import '../ui/styles/index.css'
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import {
  applyBootTheme,
  LocaleProvider,
  pageBridge,
  ThemeProvider,
  TooltipProvider,
  undoFieldsByWords,
} from '../ui'
import { CaptureApp } from './capture-app'

applyBootTheme()
undoFieldsByWords()
// Only logged: the page is drawn all the same.
if (!pageBridge()) console.error('window.api is missing: the bridge script did not load')

createRoot(document.getElementById('root') as HTMLElement).render(
  <StrictMode>
    <ThemeProvider>
      <LocaleProvider>
        <TooltipProvider>
          <CaptureApp />
        </TooltipProvider>
      </LocaleProvider>
    </ThemeProvider>
  </StrictMode>,
)
