import type { SyncEvents } from '../../shared/channels/sync'
import { registerArea, useAppStore } from '../shell'
import { on, translateCached as t, useToastStore } from '../ui'
import { SyncApprovalBanner } from './approval/approval-banner'
import { SyncStatusPill } from './sync-pill'
import { SyncWizard } from './wizard/sync-wizard'

registerArea({
  id: 'sync',
  topbarButton: SyncStatusPill,
  overlays: [SyncWizard, SyncApprovalBanner],
  closeOverlays: () => useAppStore.getState().setSyncWizardRole(null),
  listen: () => on('sync:conflicts', ({ conflicts }) => tellOfConflicts(conflicts)),
})

function tellOfConflicts(conflicts: SyncEvents['sync:conflicts']['conflicts']): void {
  const [first] = conflicts
  if (!first) return
  const message =
    conflicts.length === 1
      ? t('app.syncConflictResolved', { title: first.title })
      : t('app.syncConflictsAutoResolved', { count: conflicts.length })
  const showHistory = () => useAppStore.getState().openSyncConflicts()
  useToastStore
    .getState()
    .push(message, 'info', { actions: [{ label: t('app.conflictHistory'), onClick: showHistory }] })
}
