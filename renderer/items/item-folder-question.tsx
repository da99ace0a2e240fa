import { runOnce } from '../shell'
import { ConfirmDialog, useT } from '../ui'
import { itemFolderActions, useItemFolderToDelete } from './actions/item-folder-actions'

export function ItemFolderQuestion() {
  const t = useT()
  const folder = useItemFolderToDelete(state => state.folder)
  const { notes = 0, diagrams = 0 } = folder ?? {}
  return (
    <ConfirmDialog
      open={folder !== null}
      title={t('app.deleteItemFolderTitle')}
      message={
        notes + diagrams > 0
          ? t('app.deleteItemFolderMessage', { notes, diagrams })
          : t('app.itemFolderEmpty')
      }
      confirmLabel={t('app.delete')}
      destructive
      onConfirm={() => runOnce('item-folder', itemFolderActions.deleteItemFolder)}
      onCancel={() => useItemFolderToDelete.setState({ folder: null })}
    />
  )
}
