/*
 * Puts the window's confirmation questions on screen and carries out what the user agrees to. What
 * is being asked lives in stores or comes in as a prop, and a question is open while its entry is
 * not null. Deletions go through a guard that lets one run per key at a time and turns an error
 * into a toast. Deleting an item saves its tab first, then deletes, then closes what showed it;
 * the request is compared by its id after the waits, because the question can change meanwhile.
 */
import { LoaderCircle } from 'lucide-react'
import { useId } from 'react'
import {
  type DeleteConfirmTarget,
  type DeleteTarget,
  deleteConfirmText,
  deleteTargetKind,
  itemOperations,
  usePageActionsStore,
} from '../items'
import { remapConfirmPresentation, type useRemapConfirm } from '../projects'
import {
  createSingleFlight,
  useAppStore,
  useConfirmStore,
  useConvertBusyStore,
  workspacePorts,
} from '../shell'
import {
  ConfirmDialog,
  ICON_LG,
  localizeIpcError,
  ModalShell,
  translateCached,
  useT,
  useToastStore,
} from '../ui'
import { tabOf, useEditorStore } from '../workspace'
import type { RootHandlers } from './root-handlers'
import { useShellStore } from './shell-store'
import { refreshSoon } from './workspace-refresh'

// The dialogs that any part of the window can ask for without holding one itself.

export function GlobalConfirmDialog() {
  const request = useConfirmStore(state => state.request)
  // Confirming gives true, cancelling false and dismissing null, so whoever asked can tell a no
  // from no answer.
  const resolve = useConfirmStore(state => state.resolve)
  return (
    <ConfirmDialog
      open={request !== null}
      title={request?.title ?? ''}
      message={request?.message ?? ''}
      confirmLabel={request?.confirmLabel}
      cancelLabel={request?.cancelLabel}
      destructive={request?.destructive}
      onConfirm={() => resolve(true)}
      onCancel={() => resolve(false)}
      onDismiss={() => resolve(null)}
    />
  )
}

/**
 * The key for running once holds the request's id, so a new question can be confirmed while an
 * earlier deletion is still at work.
 */
export function DeleteConfirmHost() {
  const t = useT()
  const target = usePageActionsStore(state => state.deleteTarget)
  const clear = usePageActionsStore(state => state.clearDelete)
  const { title, message } = deleteConfirmText(target && namedTarget(target), t)
  return (
    <ConfirmDialog
      open={target !== null}
      title={title}
      message={message}
      confirmLabel={t('workspace.deleteConfirm')}
      destructive
      onConfirm={() => runOnce(`item ${target?.requestId}`, confirmDelete)}
      onCancel={clear}
    />
  )
}

/**
 * The dialog's text and the deletion both take their values from here, so they agree: a target
 * without type, title and board flag counts as a note with an empty title that is not on the
 * board.
 */
export function namedTarget({ type, title, on_board }: DeleteTarget): DeleteConfirmTarget {
  return { type: type ?? 'note', title: title ?? '', on_board: on_board ?? false }
}

// Nothing that was typed goes to the trash unsaved. The save may take long: by its end the
// user can have cancelled, or asked for another item.
export async function confirmDelete(): Promise<void> {
  const { deleteTarget: target, clearDelete } = usePageActionsStore.getState()
  if (!target) return
  const named = namedTarget(target)
  const kind = deleteTargetKind(named)
  // A save that rejects counts as not saved: the item stays and the user is told why.
  const isSaved = await workspacePorts.saveTab(target.id).catch(() => false)
  // Ends without clearing, since the question now open, if there is one, belongs to another
  // request.
  if (usePageActionsStore.getState().deleteTarget?.requestId !== target.requestId) return

  const fail = (message: string) => useToastStore.getState().push(message, 'error')
  if (isSaved) {
    try {
      await itemOperations.deleteItem(target.id, named)
      cleanupAfterEditorItemDelete(target.id)
    } catch (error) {
      // Caught here, so that the question is still cleared below after a failure.
      fail(localizeIpcError(error, translateCached(`item.deleteFailed${kind}`)))
    }
  } else fail(translateCached(`item.deleteBlockedUnsaved${kind}`))
  // Meanwhile the dialog may ask about another item.
  if (usePageActionsStore.getState().deleteTarget?.requestId === target.requestId) clearDelete()
}

// Closes what still shows the item.
export function cleanupAfterEditorItemDelete(itemId: string): void {
  // Read before the tab is closed, so that closing it can't change the answer.
  const isSelected = useAppStore.getState().selectedItemId === itemId
  const editor = useEditorStore.getState()
  if (tabOf(editor, itemId)) editor.closeTab(itemId)
  if (!isSelected) return
  // Read anew, as the tabs are others after closing; `editor` still holds the state from before.
  // With tabs A and B, deleting the selected A selects the tab that is active now. If A was the
  // last tab, or had none, the selection is closed.
  const { activeTabId, tabs } = useEditorStore.getState()
  const hadTab = tabOf(editor, itemId) !== undefined
  if (hadTab && tabs.length > 0) useAppStore.getState().selectItem(activeTabId)
  else useAppStore.getState().closeItem()
}

export function ConvertBusyOverlay() {
  const t = useT()
  const labelId = useId()
  // Counts instead of switching: with two conversions running, the overlay stays until both have
  // ended. The user can't close it.
  const isBusy = useConvertBusyStore(state => state.count > 0)
  return (
    <ModalShell open={isBusy} onClose={() => {}} closeDisabled labelledBy={labelId}>
      <p id={labelId} className="flex items-center justify-center gap-3">
        <LoaderCircle aria-hidden size={ICON_LG} className="animate-spin text-muted" />
        {t('convertBusy.label')}
      </p>
    </ModalShell>
  )
}

// The questions that the root itself asks.
export function RootConfirmDialogs(props: {
  handlers: RootHandlers
  remap: ReturnType<typeof useRemapConfirm>
}) {
  const { handlers, remap } = props
  const t = useT()
  // Cancelling sets the field to null; confirming only calls the handler, which gets no arguments.
  const folder = useShellStore(state => state.folderToDelete)
  const itemFolder = useShellStore(state => state.itemFolderToDelete)
  const project = useShellStore(state => state.projectToDelete)
  const remapText = remap.pending && remapConfirmPresentation(t, remap.pending)
  return (
    <>
      <ConfirmDialog
        open={folder !== null}
        title={t('app.deleteFolderTitle')}
        message={t('app.deleteFolderMessage')}
        confirmLabel={t('app.delete')}
        destructive
        onConfirm={() => runOnce('folder', handlers.deleteFolder)}
        onCancel={() => useShellStore.setState({ folderToDelete: null })}
      />
      <ConfirmDialog
        open={itemFolder !== null}
        title={t('app.deleteItemFolderTitle')}
        message={
          itemFolder && itemFolder.notes + itemFolder.diagrams > 0
            ? t('app.deleteItemFolderMessage', {
                notes: itemFolder.notes,
                diagrams: itemFolder.diagrams,
              })
            : t('app.itemFolderEmpty')
        }
        confirmLabel={t('app.delete')}
        destructive
        onConfirm={() => runOnce('item-folder', handlers.deleteItemFolder)}
        onCancel={() => useShellStore.setState({ itemFolderToDelete: null })}
      />
      <ConfirmDialog
        open={project !== null}
        title={t('app.deleteProjectTitle')}
        message={
          project && project.items > 0
            ? t('app.deleteProjectMessage', { name: project.name, items: project.items })
            : t('app.deleteProjectEmptyMessage', { name: project?.name ?? '' })
        }
        confirmLabel={t('app.delete')}
        destructive
        onConfirm={() => runOnce('project', handlers.deleteProject)}
        onCancel={() => useShellStore.setState({ projectToDelete: null })}
      />
      <ConfirmDialog
        open={remap.pending !== null}
        title={remapText?.title ?? ''}
        message={remapText?.message ?? ''}
        confirmLabel={remapText?.confirmLabel}
        onConfirm={remap.confirm}
        onCancel={() => {
          remap.cancel()
          // Views that show the change already go back to what is stored.
          refreshSoon()
        }}
      />
    </>
  )
}

/**
 * Shared by all dialogs here, so each kind of work needs a key of its own.
 */
const running = createSingleFlight()

// A second click on the same button does nothing while the first one's work runs.
async function runOnce(key: string, work: () => Promise<void>): Promise<void> {
  // Stays outside the `try`: otherwise a refused second click would reach `finally` and free the
  // key that the first still holds.
  if (!running.begin(key)) return
  try {
    await work()
  } catch (error) {
    const message = localizeIpcError(error, translateCached('calendar.deleteItemFailed'))
    useToastStore.getState().push(message, 'error')
  } finally {
    // Freed after a failure too, so that the user can try again.
    running.end(key)
  }
}
