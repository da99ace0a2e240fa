/*
 * Runs the exports and the clearing of the store outside of the components and keeps their state
 * in a shared zustand store for the sections to read. Both exports pass through exporting, which
 * sets the state, follows the progress, has pending edits saved and catches errors. Clearing hands
 * its work to exchangeStore. The flags are reset at the end, also after an error.
 */
import { create } from 'zustand'
import { type Commands, exchangeStore, flushPendingEditorSaves } from '../../shell'
import { invoke, localizeIpcError, on, translateCached as t, useToastStore } from '../../ui'

interface StoreWork {
  exporting: 'all' | 'site' | null
  // Null: nothing was told yet.
  exportedItems: number | null
  // What the last site lacks.
  siteWarnings: readonly string[]
  isClearing: boolean
}

// What goes on when the dialog is closed, or shows another tab.
export const useStoreWork = create<StoreWork>(() => ({
  exporting: null,
  exportedItems: null,
  siteWarnings: [],
  isClearing: false,
}))

const toast = useToastStore.getState().push

export const exportAll = () =>
  exporting('all', async () => {
    const { filePath } = await invoke('export:all', {})
    toast(t('palette.exported', { path: filePath }))
  })

export const exportSite = (write: Commands['exportSite']) =>
  exporting('site', async () => {
    // The warnings of the former site go first, so they don't linger when this export fails or
    // ends without an outcome.
    useStoreWork.setState({ siteWarnings: [] })
    const outcome = await write()
    if (!outcome) return
    const path = outcome.destPath
    // The same warning can come several times: a, a, b counts as 2. The export section also uses
    // the texts as list keys, which have to be unique.
    const warnings = [...new Set(outcome.warnings)]
    useStoreWork.setState({ siteWarnings: warnings })
    const count = warnings.length
    const suffix = count > 0 ? t('palette.warningsSuffix', { count }) : ''
    toast(t('settings.exportSiteDone', { path, suffix }), count > 0 ? 'warn' : 'info')
  })

async function exporting(kind: 'all' | 'site', write: () => Promise<void>): Promise<void> {
  useStoreWork.setState({ exporting: kind, exportedItems: null })
  // Listens before the writing starts, so that the first progress isn't missed.
  const stopListening = on('export:progress', ({ done }) =>
    useStoreWork.setState({ exportedItems: done }),
  )
  try {
    // What isn't stored would be missing in the copy.
    if (await flushPendingEditorSaves()) await write()
    else toast(t('editorOpen.unsavedFlushWarn'), 'warn')
  } catch (error) {
    toast(localizeIpcError(error, t('settings.exportError')), 'error')
  }
  // Reached after an error too, since the catch above doesn't rethrow. Otherwise listeners would
  // pile up and the export buttons stay disabled.
  stopListening()
  useStoreWork.setState({ exporting: null })
}

export async function clearAllData(): Promise<void> {
  useStoreWork.setState({ isClearing: true })
  try {
    // The callback gives back the notices: one that the data is cleared, and a second at error
    // level if a path was left over.
    await exchangeStore(async () => {
      const { residualPath } = await invoke('data:clear-all')
      const cleared = { message: t('settings.dataCleared') }
      if (!residualPath) return [cleared]
      const message = t('settings.dataClearedResidual', { path: residualPath })
      return [cleared, { message, level: 'error' }]
    })
  } catch (error) {
    toast(localizeIpcError(error, t('settings.clearError')), 'error')
  }
  useStoreWork.setState({ isClearing: false })
}
