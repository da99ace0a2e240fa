/*
 * Switches an open page between document and plain text, and takes it back to an earlier version.
 * Both ways run through one routine that first stores what the tab holds, then asks the backend,
 * and shows the item that comes back. Size limits and the question about losses come before that,
 * so a refusal leaves the format alone. After a conversion to text a toast offers the way back for
 * a while; its id is shared by the module, so that the next replacement can take the offer away.
 */
import { format } from 'date-fns'
import type { PayloadOf } from '../../../shared/channels/channel'
import type { itemConversionChannels } from '../../../shared/channels/item-conversions'
import { MAX_EDIT_TEXT_BYTES, PAGE_DOC_CONVERT_MAX_CHARS } from '../../../shared/limits'
import type { MessageKey } from '../../../shared/messages'
import { richToText, richToTextLosesData } from '../../../shared/pages/rich-to-text'
import type { Item } from '../../../shared/records'
import { utf8ByteLength } from '../../../shared/text/utf8'
import { buildLossConfirmMessage, detectConversionLosses } from '../../document'
import { refuseIfBodyOverCap } from '../../items'
import { confirmAction } from '../../shell'
import { invoke, localizeIpcError, translateCached, useToastStore } from '../../ui'
import { useEditorStore } from '../editor-store'
import { noteConversion } from '../history/undo-cache'
import { flushAllPanes } from '../save/pane-registry'
import { saveTabInTurn } from '../save/tab-save'
import { tabOf } from '../state'
import { replacePage } from './replace-page'

// An open page changes between document and plain text. The backend converts what is stored.

export type PageFormat = PayloadOf<(typeof itemConversionChannels)['items:convert-format']>['to']

const UNDO_TOAST_MS = 10_000

const { push: toast, dismiss } = useToastStore.getState()

export async function switchPageFormat(itemId: string, to: PageFormat): Promise<void> {
  try {
    // The checks below read the tab's body, which lacks the latest typing until the panes have
    // handed it over.
    flushAllPanes()
    const tab = tabOf(useEditorStore.getState(), itemId)
    if (!tab || tab.loading) return
    const isAgreed = to === 'text' ? await acceptsLosses(tab.body) : fitsDocument(tab.body)
    if (!isAgreed) return
    const answer = await replaceSaved(
      itemId,
      'format.convertFailed',
      async () => {
        const answer = await invoke('items:convert-format', { id: itemId, to })
        // Inside the request, so that the undo step is in the cache before the converted page is
        // shown.
        if (answer.changed) noteConversion(answer.item)
        return answer
      },
      ({ item }) => item,
    )
    if (to === 'text' && answer?.changed && answer.anchorVersionId) {
      offerReturn(itemId, answer.anchorVersionId)
    }
  } catch (error) {
    toast(localizeIpcError(error, translateCached('format.convertFailed')), 'error')
  }
}

export async function askToReturn(
  itemId: string,
  version: { id: string; createdAt: string },
): Promise<void> {
  const time = anchorTimeLabel(version.createdAt)
  const isAgreed = await confirmAction({
    title: translateCached('format.restoreTitle'),
    message: translateCached('format.restoreMessage', {
      version: translateCached('format.versionFrom', { time }),
    }),
    confirmLabel: translateCached('format.restoreConfirm'),
  })
  if (isAgreed) await returnToVersion(itemId, version.id)
}

/**
 * Days and years are compared in local time. With now on 5 March 2024, 09:05 of that day gives
 * '09:05', of 1 February '01.02 09:05' and of 31 December 2023 '31.12.2023 09:05'.
 */
export function anchorTimeLabel(createdAt: string, now = new Date()): string {
  const time = new Date(createdAt)
  if (time.toDateString() === now.toDateString()) return format(time, 'HH:mm')
  const isThisYear = time.getFullYear() === now.getFullYear()
  return format(time, isThisYear ? 'dd.MM HH:mm' : 'dd.MM.yyyy HH:mm')
}

let returnToast = ''

function offerReturn(itemId: string, id: string): void {
  // The caret can bring along the blank or the empty line that it stood behind: nobody has written that.
  const textNow = () => tabOf(useEditorStore.getState(), itemId)?.body.replace(/\s+$/gm, '')
  // Taken after the new text is shown. The time is the moment of the offer, not the version's own,
  // and serves only as a label in the question.
  const [converted, createdAt] = [textNow(), new Date().toISOString()]
  returnToast = toast(translateCached('format.converted'), 'info', {
    durationMs: UNDO_TOAST_MS,
    actions: [
      {
        label: translateCached('format.undoConvert'),
        onClick() {
          flushAllPanes()
          // A closed tab gives undefined, which differs from any text, so that case is asked about
          // too.
          const isWrittenOn = textNow() !== converted
          void (isWrittenOn ? askToReturn(itemId, { id, createdAt }) : returnToVersion(itemId, id))
        },
      },
    ],
  })
}

async function returnToVersion(itemId: string, id: string): Promise<void> {
  try {
    await replaceSaved(
      itemId,
      'versionCheckout.blockedUnsaved',
      () => invoke('versions:activate', { id, only_text: true }),
      item => item,
    )
  } catch (error) {
    // A version that is gone is told from other failures by the wording of the message alone.
    const isGone = error instanceof Error && error.message.includes('Version not found')
    const text = isGone
      ? translateCached('format.anchorGone')
      : localizeIpcError(error, translateCached('format.restoreFailed'))
    toast(text, 'error')
  }
}

function fitsDocument(body: string): boolean {
  if (body.length <= PAGE_DOC_CONVERT_MAX_CHARS) return true
  toast(translateCached('format.tooLarge'), 'warn')
  return false
}

async function acceptsLosses(html: string): Promise<boolean> {
  // The text is never longer than its document.
  const mayBeTooLong = utf8ByteLength(html) > MAX_EDIT_TEXT_BYTES
  // A document within the byte limit skips building the text. One above it may still pass, as its
  // tags don't count in the text.
  if (mayBeTooLong && refuseIfBodyOverCap('', richToText(html))) return false
  if (!richToTextLosesData(html)) return true
  const report = detectConversionLosses(html)
  if (!report.hasLoss) return true
  const answer = await confirmAction({
    title: translateCached('format.toPlainTitle'),
    message: buildLossConfirmMessage(report),
    confirmLabel: translateCached('format.toPlainConfirm'),
    destructive: true,
  })
  return answer === true
}

// Asks for another text of the page once all that stands in it is stored. Null: it can't be, and
// the user knows.
export async function replaceSaved<Answer>(
  itemId: string,
  unsaved: MessageKey,
  request: () => Promise<Answer>,
  itemOf: (answer: Answer) => Item | null,
): Promise<Answer | null> {
  // The offer goes even if it was made for another page, as there is one id for all.
  dismiss(returnToast)
  const length = tabOf(useEditorStore.getState(), itemId)?.body.length ?? 0
  let answer: Answer | null = null
  await replacePage(itemId, length, async () => {
    // Runs within the page's turn of writes, so the request works on what this save has stored. If
    // the save fails, the request is never sent, and the null answer leaves the page as it is.
    const { ok } = await saveTabInTurn(itemId)
    if (ok) answer = await request()
    else toast(translateCached(unsaved), 'error')
    return answer && itemOf(answer)
  })
  return answer
}
