import { lazy, Suspense, useDeferredValue } from 'react'
import { useAppStore } from '../../shell'

const WizardDialog = lazy(async () => ({
  default: (await import('./wizard-dialog')).WizardDialog,
}))

// Sets sync up, on the first device or on one that joins.
export function SyncWizard() {
  const role = useAppStore(state => state.syncWizardRole)
  // Deferred, it waits for its code without showing that, which would hold it back for longer.
  const mayShow = useDeferredValue(role !== null)
  return <Suspense>{role && mayShow && <WizardDialog key={role} role={role} />}</Suspense>
}
