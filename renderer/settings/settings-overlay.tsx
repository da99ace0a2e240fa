import { type ComponentType, lazy, Suspense, useDeferredValue } from 'react'
import { useAppStore } from '../shell'

let LoadedDialog: ComponentType | null = null

export async function loadSettings(): Promise<ComponentType> {
  LoadedDialog ??= (await import('./settings-dialog')).SettingsDialog
  return LoadedDialog
}

const DialogToLoad = lazy(async () => ({ default: await loadSettings() }))

export function SettingsOverlay() {
  const isOpen = useAppStore(state => state.settingsOpen)
  // React holds back by 300 ms what has once shown as loading. A deferred value waits without
  // showing that.
  const mayLoad = useDeferredValue(isOpen)
  // What is there already must not wait: each key that is typed puts a deferred value off, and
  // writes into the page behind.
  const SettingsDialog = LoadedDialog ?? (mayLoad && DialogToLoad)
  return <Suspense>{isOpen && SettingsDialog && <SettingsDialog />}</Suspense>
}
