import { docToHtml } from '../../../shared/editor/canonical'
import { zelkoraSchema } from '../../../shared/editor/schema/schema'
import type { MessageKey } from '../../../shared/messages'
import { requestEditorFocus } from '../../items'
import { invoke, translateCached, useToastStore } from '../../ui'
import { flushAllPanes, replacePage, tabOf, useEditorStore } from '../../workspace'

const REFUSALS: Record<string, MessageKey> = {
  'stale-body': 'pageFlip.staleBody',
  'not-html': 'pageFlip.notHtml',
  'not-blank': 'pageFlip.notBlank',
}

// Makes a page one of plain text, with what is pasted into it. `isInPage`: it stands there
// already, as paragraphs and lists that have lost its marks and indentation.
export async function flipPageToText(
  itemId: string,
  text: string,
  isInPage: boolean,
): Promise<void> {
  const refuse = (key: MessageKey, level: 'warn' | 'error') => {
    const reason = translateCached(key)
    const message = isInPage ? reason : `${reason} ${translateCached('pageFlip.pasteNotApplied')}`
    useToastStore.getState().push(message, level)
  }
  try {
    flushAllPanes()
    const pastedBody = tabOf(useEditorStore.getState(), itemId)?.body
    await replacePage(itemId, text.length, async () => {
      flushAllPanes()
      const tab = tabOf(useEditorStore.getState(), itemId)
      if (!tab || tab.loading) throw new Error('The page is not open')
      const { title, savedBody: expectedBody } = tab
      const source = isInPage
        ? ({ kind: 'document', html: codePage(text) } as const)
        : ({ kind: 'plain', text } as const)
      const answer =
        // What was typed since would be lost.
        tab.body === pastedBody
          ? await invoke('items:flip-page-to-text', { id: itemId, title, expectedBody, source })
          : ({ flipped: false, reason: 'stale-body' } as const)
      if (answer.flipped) {
        // One goes on behind the text.
        requestEditorFocus(itemId)
        return answer.item
      }
      refuse(REFUSALS[answer.reason] ?? 'pageFlip.failed', 'warn')
      return null
    })
  } catch (error) {
    console.error('A page could not become a plain text:', error)
    refuse('pageFlip.failed', 'error')
  }
}

// The one document that becomes a text letter by letter.
function codePage(text: string): string {
  const block = zelkoraSchema.node('code_block', { source: text.replace(/\r\n?/g, '\n') })
  return docToHtml(zelkoraSchema.node('doc', null, [block]))
}
