import { lazy, Suspense, useDeferredValue, useState } from 'react'
import { useSyncConflictStore } from './conflict-store'

const SyncConflictModal = lazy(async () => ({
  default: (await import('./conflict-dialog')).SyncConflictModal,
}))

// The overlay's code comes with the first conflict that the user wants to see.
export function SyncConflictOverlay() {
  const isWanted = useSyncConflictStore(({ open, conflicts }) => open && conflicts.length > 0)
  const [wasWanted, setWasWanted] = useState(isWanted)
  if (isWanted && !wasWanted) setWasWanted(true)
  // A deferred value waits without showing that something loads.
  const mayShow = useDeferredValue(wasWanted)
  return <Suspense>{mayShow && <SyncConflictModal />}</Suspense>
}
