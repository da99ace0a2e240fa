import type { NavigateEvents } from '../../shared/channels/navigate'
import { takeMirrorRemovalNotice } from '../assistant'
import { cancelDeferredItemsRefresh, emitItemFilesChanged, refreshItemsOrDefer } from '../items'
import { claimStartupLanding, useAppStore, useBuildInfoStore, workspacePorts } from '../shell'
import {
  invoke,
  localizeIpcError,
  on,
  pageBridge,
  translateCached as t,
  useToastStore,
} from '../ui'
import {
  navigateToProjectHome,
  runExitFlush,
  runWithoutCapture,
  useEditorStore,
  useItemLockStore,
} from '../workspace'
import { areas } from './areas'
import { all, subscribeChatRevocation, subscribePendingRevealRevocation } from './chat-revocation'
import { onComing } from './coming-events'
import { useShellStore } from './shell-store'
import { refreshSoon } from './workspace-refresh'

// What the backend tells the main window by itself. Each listener only starts its work:
// events are handled in the order in which they were sent.
export function subscribeBackendEvents(): () => void {
  if (!pageBridge()) return () => {}
  const stop = all(
    on('items:changed', () => refreshItemsOrDefer(refreshSoon)),
    onComing('files:changed', ({ itemId }) => emitItemFilesChanged(itemId)),
    on('app:toast', ({ message, level }) => toast(message, level)),
    on('app:update-status', status => useBuildInfoStore.getState().setUpdateStatus(status)),
    on('sync:conflicts', ({ conflicts }) => tellOfConflicts(conflicts)),
    on('navigate:item', openFromOutside),
    on('navigate:project', ({ projectId }) => {
      claimStartupLanding()
      navigateToProjectHome(projectId).catch(error =>
        toast(localizeIpcError(error, t('search.loadFailed')), 'error'),
      )
    }),
    on('navigate:settings', ({ tab }) => areas.settings?.openFromOutside(tab)),
    onComing('data:cleared', leaveOldData),
    onComing('data:restored', () => {
      leaveOldData()
      void takeMirrorRemovalNotice(invoke)
    }),
    on('storage:locked', () => {
      useItemLockStore.getState().resetAll()
      useShellStore.setState({ storageLocked: true })
    }),
    // The window closes only after this answer, or after a long wait for it.
    on('app:flush-saves', ({ id }) => {
      void runExitFlush(ok => {
        invoke('app:flush-complete', { id, ok }).catch(error =>
          console.error('app:flush-complete failed:', error),
        )
      })
    }),
    subscribeChatRevocation(),
    subscribePendingRevealRevocation(),
    ...(areas.listeners ?? []).map(listen => listen()),
  )
  // By this request the backend knows that the page listens: what was asked for from
  // outside before that waits for it.
  invoke('app:update-state').then(
    status => status && useBuildInfoStore.getState().setUpdateStatus(status),
    error => console.error('app:update-state failed:', error),
  )
  return () => {
    stop()
    cancelDeferredItemsRefresh()
  }
}

const toast = useToastStore.getState().push

function openFromOutside({ id, projectId, type, anchor }: NavigateEvents['navigate:item']): void {
  claimStartupLanding()
  const { openItem, setCurrentProjectId } = useAppStore.getState()
  runWithoutCapture(() => setCurrentProjectId(projectId))
  if (type === 'diagram') void workspacePorts.openDiagramEditor(id)
  else openItem(id, anchor ? { revealAnchor: anchor } : {})
}

// Nothing that is open belongs to the store any more.
function leaveOldData(): void {
  const { closeItem, setCurrentProjectId } = useAppStore.getState()
  setCurrentProjectId(null)
  closeItem()
  useEditorStore.getState().closeAllTabs()
  refreshSoon()
}

function tellOfConflicts(conflicts: readonly { title: string }[]): void {
  const [first] = conflicts
  if (!first) return
  const message =
    conflicts.length === 1
      ? t('app.syncConflictResolved', { title: first.title })
      : t('app.syncConflictsAutoResolved', { count: conflicts.length })
  const showHistory = () => useAppStore.getState().openSyncConflicts()
  toast(
    message,
    'info',
    areas.settings ? { actions: [{ label: t('app.conflictHistory'), onClick: showHistory }] } : {},
  )
}
