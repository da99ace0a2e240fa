import { lazy, Suspense, useDeferredValue } from 'react'
import { useAppStore } from '../shell'

export const loadSettings = () => import('./settings-dialog')
const SettingsDialog = lazy(async () => ({ default: (await loadSettings()).SettingsDialog }))

export function SettingsOverlay() {
  const isOpen = useAppStore(state => state.settingsOpen)
  // React holds back by 300 ms what has once shown as loading. A deferred value waits without
  // showing that.
  const mayShow = useDeferredValue(isOpen)
  return <Suspense>{isOpen && mayShow && <SettingsDialog />}</Suspense>
}
