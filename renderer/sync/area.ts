import type { SyncEvents } from '../../shared/channels/sync'
import { registerArea, useAppStore } from '../shell'
import { invoke, on, translateCached as t, useToastStore } from '../ui'
import { SyncApprovalBanner } from './approval/approval-banner'
import { showArrivedPicture } from './arrived-pictures'
import { SyncConflictOverlay } from './conflicts/conflict-overlay'
import { useSyncConflictStore } from './conflicts/conflict-store'
import { SyncStatusPill } from './sync-pill'
import { SyncWizard } from './wizard/sync-wizard'

const { load, openResolver, setOpen } = useSyncConflictStore.getState()

registerArea({
  id: 'sync',
  topbarButton: SyncStatusPill,
  overlays: [SyncWizard, SyncApprovalBanner, SyncConflictOverlay],
  closeOverlays() {
    useAppStore.getState().setSyncWizardRole(null)
    setOpen(false)
  },
  palette: [
    {
      id: 'resolve-sync-conflicts',
      group: 'settings',
      title: 'palette.resolveSyncConflicts',
      isApplicable: () => useSyncConflictStore.getState().conflicts.length > 0,
      run: openResolver,
    },
  ],
  whenOpen: () => void load(),
  listen() {
    const ends = [
      on('sync:conflicts', ({ conflicts }) => {
        void load()
        tellOfConflicts(conflicts)
      }),
      on('attachments:arrived', showArrivedPicture),
    ]
    window.addEventListener('online', syncAgain)
    return () => {
      window.removeEventListener('online', syncAgain)
      for (const end of ends) end()
    }
  },
})

// After failures the backend tries ever more rarely, and doesn't know that the network is back.
function syncAgain(): void {
  // Sync may be switched off. What else goes wrong stands in its status.
  invoke('sync:run').catch(() => {})
}

// The user sits at the other computer: it has to be there when he comes back.
const UNTIL_READ_MS = 24 * 60 * 60 * 1000

function tellOfConflicts(conflicts: SyncEvents['sync:conflicts']['conflicts']): void {
  const [first] = conflicts
  if (!first) return
  const message =
    conflicts.length === 1
      ? t(first.isRestored ? 'app.syncConflictRestored' : 'app.syncConflictResolved', {
          title: first.title,
        })
      : t('app.syncConflictsAutoResolved', { count: conflicts.length })
  const showHistory = () => useAppStore.getState().openSyncConflicts()
  useToastStore.getState().push(message, 'info', {
    durationMs: UNTIL_READ_MS,
    actions: [{ label: t('app.conflictHistory'), onClick: showHistory }],
  })
}
