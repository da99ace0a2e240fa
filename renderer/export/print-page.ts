/*
 * Prints one page and keeps the user informed by toasts. The open tabs are stored first, then the
 * page is read back and its Mermaid code is drawn, and the print call gets the id with the
 * drawings. Two variables of the module carry state between calls: the flag that admits one print
 * at a time, and the preparing toast, which is removed when the dialog is prepared or the print
 * ends.
 */
import type { PrintPageResult, PrintPrepared } from '../../shared/channels/print'
import type { MessageKey } from '../../shared/messages'
import { isPage } from '../../shared/records'
import { itemById, useItemsStore } from '../items'
import { invoke, translateCached as t, useToastStore } from '../ui'
import { isLockGated } from '../workspace'
import { drawMermaidOf } from './mermaid-drawings'
import { storeOpenTabs } from './stored-items'

const PREPARING_TOAST_MS = 60_000
const { push, dismiss } = useToastStore.getState()

let preparingToast: string | null = null
let isPrinting = false

export function isPrintablePage(itemId: string | null): boolean {
  const item = itemId ? itemById(useItemsStore.getState().items, itemId) : undefined
  return item !== undefined && isPage(item) && !isLockGated(item.id, item.locked)
}

// One at a time: the dialog of the first one is still open.
export async function runPrintPage(itemId: string): Promise<void> {
  if (isPrinting) return void push(t('print.busy'), 'error')
  // Set before the first await, so a second call can't slip in between the check and the flag; the
  // finally block frees it after a failure as well.
  isPrinting = true
  try {
    await runPrintPageOnce(itemId)
  } finally {
    isPrinting = false
  }
}

async function runPrintPageOnce(itemId: string): Promise<void> {
  try {
    await storeOpenTabs()
  } catch (error) {
    // Paper would show an older text than the editor.
    return void push((error as Error).message, 'error')
  }
  preparingToast = push(t('print.preparing'), 'info', {
    variant: 'subtle',
    group: 'print:preparing',
    durationMs: PREPARING_TOAST_MS,
  })
  const print = async () => {
    const item = await invoke('items:get', { id: itemId })
    return invoke('print:page', { itemId, drawings: item ? await drawMermaidOf(item) : [] })
  }
  // A thrown error becomes an ordinary failed result, so the toast is removed and the message
  // chosen in one place.
  const result = await print().catch((error): PrintPageResult => {
    console.error('[print]', error)
    return { ok: false, reason: 'failed' }
  })
  dismissPrintPreparingToast()
  if (!result.ok) push(t(FAILURES[result.reason]), 'error')
}

const FAILURES: Record<(PrintPageResult & { ok: false })['reason'], MessageKey> = {
  'no-printers': 'print.noPrinters',
  busy: 'print.busy',
  locked: 'print.locked',
  failed: 'print.failed',
}

// The dialog comes next: what it doesn't show is told before.
export function onPrintPrepared({ dropped, droppedAttachments: count }: PrintPrepared): void {
  dismissPrintPreparingToast()
  const missing = [
    dropped.includes('diagram') && t('print.diagramsDropped'),
    count > 0 && t('print.attachmentsDropped', { count }),
  ].filter(Boolean)
  if (missing.length > 0) push(missing.join(' '), 'warn')
}

function dismissPrintPreparingToast(): void {
  // Clearing the id makes a second call do nothing, and there may be two: when the dialog is
  // prepared and when the print ends.
  if (preparingToast) dismiss(preparingToast)
  preparingToast = null
}
