/*
 * Asks in which format an item should be exported and starts the export on a click. The store
 * holds the id of the wanted item; the hook here turns that id into the item as stored, and until
 * it has one the dialog renders nothing. Picking a format closes the dialog and hands the loaded
 * item to the export code, which is imported at that moment.
 */
import { useEffect, useState } from 'react'
import type { Item } from '../../shared/records'
import { flushPendingEditorSaves } from '../shell'
import { Button, DIALOG_BUTTON_CLASS, invoke, ModalShell, useT } from '../ui'
import { type ExportFormat, exportFormatsFor } from './export-formats'
import { usePageExportStore } from './page-export-store'

export function PageExportModal() {
  const t = useT()
  const { itemId, close } = usePageExportStore()
  const item = useStoredItem(itemId)
  if (!item) return null
  return (
    <ModalShell open onClose={close} title={t('pageExport.title')} closeOnBackdrop>
      <p className="mb-3 text-muted">{t('pageExport.note')}</p>
      <div className="-mx-2 flex flex-col">
        {exportFormatsFor(item).map(format => (
          <button
            key={format}
            type="button"
            className="flex flex-col rounded-md px-2 py-1.5 text-left hover:bg-hover"
            onClick={() => {
              close()
              void startExport(item, format)
            }}
          >
            <span className="font-current">{t(`pageExport.${format}`)}</span>
            <span className="text-chrome-xs text-subtle">{t(`pageExport.${format}Hint`)}</span>
          </button>
        ))}
      </div>
      <div className="mt-4 flex justify-end">
        <Button className={DIALOG_BUTTON_CLASS} onClick={close}>
          {t('confirm.cancel')}
        </Button>
      </div>
    </ModalShell>
  )
}

async function startExport(item: Item, format: ExportFormat): Promise<void> {
  const { exportPage } = await import('./page-export')
  await exportPage(item, format)
}

// Null: it is still being read, or there is none.
function useStoredItem(itemId: string | null): Item | null {
  const [item, setItem] = useState<Item | null>(null)
  useEffect(() => {
    if (itemId === null) return setItem(null)
    // Cleared when the id changes or the dialog unmounts, so a late answer for an earlier item
    // neither replaces the newer one nor closes its dialog.
    let isWanted = true
    readStored(itemId).then(
      found => {
        if (!isWanted) return
        setItem(found)
        if (!found) usePageExportStore.getState().close()
      },
      error => {
        console.error('[export]', error)
        if (isWanted) usePageExportStore.getState().close()
      },
    )
    return () => {
      isWanted = false
    }
  }, [itemId])
  // Right after the id changes, the state still holds the former item for a render; comparing ids
  // keeps its formats from being offered.
  return item?.id === itemId ? item : null
}

// With what was typed last: it decides which formats there are.
async function readStored(id: string): Promise<Item | null> {
  // A failed save doesn't stop the dialog: it then goes by what the store has.
  await flushPendingEditorSaves().catch(() => false)
  return invoke('items:get', { id })
}
