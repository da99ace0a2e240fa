/*
 * Prints one stored page at a time and turns whatever goes wrong into a result with a reason. The
 * `isBusy` flag in the shared context is held from the preparing of the page until the print
 * dialog has closed.
 */
import type { ParsedPayloadOf } from '../../shared/channels/channel'
import type { PrintPageResult, printChannels } from '../../shared/channels/print'
import type { Basis, HandlersOf } from '../basis'
import { findItem, isGated } from '../items/rows'
import { paperPage, readablePage } from './readable-page'

export const printHandlers: HandlersOf<
  typeof printChannels,
  Basis & { printing: { isBusy: boolean } }
> = {
  async 'print:page'(request, context) {
    const { log, printing } = context
    if (printing.isBusy) return { ok: false, reason: 'busy' }
    // No await stands between the check and this line, so two requests can't both get past it.
    printing.isBusy = true
    try {
      // Awaited here, or `finally` would clear the flag while the dialog is still open and `catch`
      // would miss a rejection.
      return await printPage(request, context)
    } catch (error) {
      log.error('print', error)
      return { ok: false, reason: 'failed' }
    } finally {
      printing.isBusy = false
    }
  },
}

async function printPage(
  { itemId, drawings }: ParsedPayloadOf<(typeof printChannels)['print:page']>,
  context: Basis,
): Promise<PrintPageResult> {
  const { emit, host, store } = context
  const item = findItem(store, itemId)
  if (!item || item.type === 'diagram') return { ok: false, reason: 'failed' }
  if (isGated(context, item)) return { ok: false, reason: 'locked' }
  const page = await readablePage(context, item, { drawings, isPaper: true })
  // Sent before printing, which resolves only after the dialog has closed.
  emit('print:prepared', {
    dropped: page.hasDiagrams ? ['diagram'] : [],
    droppedAttachments: page.fileCount,
  })
  await host.paper.print(paperPage(page))
  return { ok: true }
}
