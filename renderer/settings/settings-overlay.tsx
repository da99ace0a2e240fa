import { lazy, Suspense } from 'react'
import { useAppStore } from '../shell'

const SettingsDialog = lazy(async () => ({
  default: (await import('./settings-dialog')).SettingsDialog,
}))

export function SettingsOverlay() {
  const isOpen = useAppStore(state => state.settingsOpen)
  return (
    isOpen && (
      <Suspense>
        <SettingsDialog />
      </Suspense>
    )
  )
}
