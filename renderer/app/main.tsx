import './first-libraries'
import '../../shared/no-eval'
import { StrictMode } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import '../ui/styles/index.css'
import './areas'
import { ErrorBoundary, installRendererTelemetry } from '../shell'
import {
  applyBootTheme,
  installDomTips,
  LocaleProvider,
  pageBridge,
  ThemeProvider,
  undoFieldsByWords,
} from '../ui'
import { App } from './app'
import { resolveWebLinkTip } from './web-link-tips'

// First of all: the first frame has the saved theme.
applyBootTheme()
installRendererTelemetry()
installDomTips(document, resolveWebLinkTip)
undoFieldsByWords()
if (!pageBridge()) console.error('window.api is missing: the bridge script did not load')

// The window is drawn while this script still runs: what the browser has compiled by its end it
// keeps for the next start.
const root = createRoot(document.getElementById('root') as HTMLElement)
flushSync(() =>
  root.render(
    <StrictMode>
      <ErrorBoundary>
        <ThemeProvider>
          <LocaleProvider>
            <App />
          </LocaleProvider>
        </ThemeProvider>
      </ErrorBoundary>
    </StrictMode>,
  ),
)
