import { type ComponentType, lazy, Suspense, useDeferredValue, useEffect, useState } from 'react'
import { useAppStore } from '../shell'
import { holdKeysOfDialog } from '../workspace'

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
  // What is typed until it is there is for its search, too.
  const [isThere, setIsThere] = useState(false)
  useEffect(() => {
    if (!isOpen || isThere) return
    const writeHeldKeys = holdKeysOfDialog(undefined, () => false)
    return () => void writeHeldKeys()
  }, [isOpen, isThere])
  return (
    <Suspense>
      {isOpen && SettingsDialog && (
        <>
          <SettingsDialog />
          <Arrival tell={setIsThere} />
        </>
      )}
    </Suspense>
  )
}

// Comes right after the dialog, which has the keyboard by then.
function Arrival({ tell }: { tell(isThere: boolean): void }) {
  useEffect(() => {
    tell(true)
    return () => tell(false)
  }, [tell])
  return null
}
