import { lazy, Suspense } from 'react'
import { useAppStore } from '../../shell'

const WizardDialog = lazy(async () => ({
  default: (await import('./wizard-dialog')).WizardDialog,
}))

// Sets sync up, on the first device or on one that joins.
export function SyncWizard() {
  const role = useAppStore(state => state.syncWizardRole)
  return <Suspense>{role && <WizardDialog key={role} role={role} />}</Suspense>
}
