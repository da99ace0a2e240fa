import type { SyncEvents } from '../../shared/channels/sync'
import { registerArea, useAppStore } from '../shell'
import { invoke, on, translateCached as t, useToastStore } from '../ui'
import { SyncApprovalBanner } from './approval/approval-banner'
import { showArrivedPicture } from './arrived-pictures'
import { ConflictBanner } from './conflicts/conflict-banner'
import { SyncConflictOverlay } from './conflicts/conflict-overlay'
import { useSyncConflictStore } from './conflicts/conflict-store'
import { SyncSigns } from './sync-signs'
import { SyncWizard } from './wizard/sync-wizard'

const { load, openResolver, setOpen } = useSyncConflictStore.getState()

registerArea({
  id: 'sync',
  topbarButton: SyncSigns,
  pageBanner: ConflictBanner,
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
  whenOpen() {
    void load()
    invoke('sync:conflicts-unread').then(tellOfConflicts, () => {})
  },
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

// The user sits at the other computer: it has to be there when he comes back. No timer lasts longer.
const UNTIL_READ_MS = 2 ** 31 - 1
const GROUP = 'settled-conflicts'

// What is told already goes on being told, with what is new.
function tellOfConflicts(conflicts: SyncEvents['sync:conflicts']['conflicts']): void {
  const { dismiss, push, toasts } = useToastStore.getState()
  const [first] = conflicts
  if (!first) {
    for (const { id, key } of toasts) if (key === GROUP) dismiss(id)
    return
  }
  const message =
    conflicts.length === 1
      ? t(first.isRestored ? 'app.syncConflictRestored' : 'app.syncConflictResolved', {
          title: first.title,
        })
      : t('app.syncConflictsAutoResolved', { count: conflicts.length })
  const versionIds = conflicts.map(({ versionId }) => versionId)
  const showHistory = () => useAppStore.getState().openSyncConflicts()
  push(message, 'info', {
    group: GROUP,
    durationMs: UNTIL_READ_MS,
    actions: [{ label: t('app.conflictHistory'), onClick: showHistory }],
    onDismiss: () => void invoke('sync:conflicts-read', { versionIds }).catch(() => {}),
  })
}
