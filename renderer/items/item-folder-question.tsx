/*
 * Asks before an item folder is deleted. A folder in the store opens the dialog, cancelling sets
 * it back to null, and confirming starts the deletion through runOnce.
 */
import { runOnce } from '../shell'
import { ConfirmDialog, useT } from '../ui'
import { itemFolderActions, useItemFolderToDelete } from './actions/item-folder-actions'

export function ItemFolderQuestion() {
  const t = useT()
  const folder = useItemFolderToDelete(state => state.folder)
  // While no folder is set, the counts fall back to zero, so the closed dialog still renders.
  const { notes = 0, diagrams = 0, folders = 0, pages = 0 } = folder ?? {}
  const sayings = [
    notes + diagrams > 0 && t('app.deleteItemFolderMessage', { notes, diagrams }),
    folders > 0 && t('app.innerItemFoldersStay', { folders, pages }),
  ].filter(Boolean)
  return (
    <ConfirmDialog
      open={folder !== null}
      title={t('app.deleteItemFolderTitle')}
      message={sayings.join(' ') || t('app.itemFolderEmpty')}
      confirmLabel={t('app.delete')}
      destructive
      onConfirm={() => runOnce('item-folder', itemFolderActions.deleteItemFolder)}
      onCancel={() => useItemFolderToDelete.setState({ folder: null })}
    />
  )
}
