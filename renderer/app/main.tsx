import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import '../ui/styles/index.css'
import { applyBootTheme, LocaleProvider, ThemeProvider, ToastHost, TooltipProvider } from '../ui'
import { StoreOverview } from './store-overview'

applyBootTheme()

createRoot(document.getElementById('root') as HTMLElement).render(
  <StrictMode>
    <ThemeProvider>
      <LocaleProvider>
        <TooltipProvider>
          <StoreOverview />
          <ToastHost />
        </TooltipProvider>
      </LocaleProvider>
    </ThemeProvider>
  </StrictMode>,
)
