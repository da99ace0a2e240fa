import { invoke, localizeIpcError, translateCached as t, useToastStore } from '../ui'
import { storeOpenTabs } from './stored-items'

const tell = useToastStore.getState().push

// The whole store as one archive, which a restore reads again.
export async function exportAll(): Promise<void> {
  try {
    await storeOpenTabs()
    if (await resolveExportPlaintextWarning()) tell(t('settings.exportPlaintextWarning'), 'warn')
    const { filePath } = await invoke('export:all', {})
    tell(t('palette.exported', { path: filePath }), 'info')
  } catch (error) {
    console.error('[export]', error)
    tell(localizeIpcError(error, t('palette.exportFailed')), 'error')
  }
}

// Who protects the store has to know that an archive isn't protected. In doubt he is told.
async function resolveExportPlaintextWarning(): Promise<boolean> {
  const status = await invoke('storage:status').catch(() => null)
  return status?.protection !== 'unprotected'
}
