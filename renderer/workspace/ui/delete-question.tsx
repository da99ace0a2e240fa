import { flushSync } from 'react-dom'
import {
  type DeleteConfirmTarget,
  type DeleteTarget,
  deleteConfirmText,
  deleteTargetKind,
  itemOperations,
  usePageActionsStore,
  useWhenItemGoes,
} from '../../items'
import { runOnce, useAppStore, workspacePorts } from '../../shell'
import { ConfirmDialog, localizeIpcError, translateCached, useT, useToastStore } from '../../ui'
import { useEditorStore } from '../editor-store'
import { holdKeysOfDialog } from '../keyboard/dialog-keys'
import { flushPanes } from '../save/pane-registry'
import { tabOf } from '../state'

// The last request that the user has confirmed: its question closes when all is done.
let confirmed: number | undefined

export function DeleteQuestion() {
  const t = useT()
  const target = usePageActionsStore(state => state.deleteTarget)
  const clear = usePageActionsStore(state => state.clearDelete)
  useWhenItemGoes(target?.id, () => {
    if (target?.requestId !== confirmed) clear()
  })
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

function namedTarget({ type, title, on_board }: DeleteTarget): DeleteConfirmTarget {
  return { type: type ?? 'note', title: title ?? '', on_board: on_board ?? false }
}

// Nothing that was typed goes to the trash unsaved. The save may take long: by its end the
// user can have cancelled, or asked for another item.
export async function confirmDelete(): Promise<void> {
  const { deleteTarget: target, clearDelete } = usePageActionsStore.getState()
  if (!target) return
  confirmed = target.requestId
  const writeHeldKeys = holdKeysOfDialog()
  try {
    const named = namedTarget(target)
    const kind = deleteTargetKind(named)
    const isSaved = await workspacePorts.saveTab(target.id).catch(() => false)
    if (usePageActionsStore.getState().deleteTarget?.requestId !== target.requestId) return

    const fail = (message: string) => useToastStore.getState().push(message, 'error')
    if (isSaved) {
      try {
        await itemOperations.deleteItem(target.id, named)
        cleanupAfterEditorItemDelete(target.id)
      } catch (error) {
        fail(localizeIpcError(error, translateCached(`item.deleteFailed${kind}`)))
      }
    } else fail(translateCached(`item.deleteBlockedUnsaved${kind}`))
    // Meanwhile the dialog may ask about another item.
    if (usePageActionsStore.getState().deleteTarget?.requestId === target.requestId) {
      flushSync(clearDelete)
    }
  } finally {
    writeHeldKeys()
  }
}

// Closes what still shows the item.
function cleanupAfterEditorItemDelete(itemId: string): void {
  flushPanes()
  const editor = useEditorStore.getState()
  const { closeItem, selectedItemId } = useAppStore.getState()
  // Whoever left the question before it was done may have written on. The page says that it is deleted.
  if (tabOf(editor, itemId)?.dirty) return
  if (selectedItemId === itemId) closeItem()
  else if (tabOf(editor, itemId)) editor.closeTab(itemId)
}
