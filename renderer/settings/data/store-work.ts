import { create } from 'zustand'
import { flushPendingEditorSaves } from '../../shell'
import { invoke, localizeIpcError, on, translateCached as t, useToastStore } from '../../ui'

// What goes on when the dialog is closed, or shows another tab.
export const useStoreWork = create<{
  isExporting: boolean
  // Null: nothing was told yet.
  exportedItems: number | null
  isClearing: boolean
}>(() => ({ isExporting: false, exportedItems: null, isClearing: false }))

const toast = useToastStore.getState().push

export async function exportAll(): Promise<void> {
  useStoreWork.setState({ isExporting: true })
  const stopListening = on('export:progress', ({ done }) =>
    useStoreWork.setState({ exportedItems: done }),
  )
  try {
    // What isn't stored would be missing in the archive.
    if (await flushPendingEditorSaves()) {
      const { filePath } = await invoke('export:all', {})
      toast(t('palette.exported', { path: filePath }))
    } else toast(t('editorOpen.unsavedFlushWarn'), 'warn')
  } catch (error) {
    toast(localizeIpcError(error, t('settings.exportError')), 'error')
  }
  stopListening()
  useStoreWork.setState({ isExporting: false, exportedItems: null })
}

export async function clearAllData(): Promise<void> {
  useStoreWork.setState({ isClearing: true })
  try {
    const { residualPath } = await invoke('data:clear-all')
    toast(t('settings.dataCleared'))
    if (residualPath) toast(t('settings.dataClearedResidual', { path: residualPath }), 'error')
  } catch (error) {
    toast(localizeIpcError(error, t('settings.clearError')), 'error')
  }
  useStoreWork.setState({ isClearing: false })
}
