import { docToHtml } from '../../../shared/editor/canonical'
import { zelkoraSchema } from '../../../shared/editor/schema/schema'
import type { MessageKey } from '../../../shared/messages'
import { invoke, translateCached, useToastStore } from '../../ui'
import { enqueueTabWrite, flushAllPanes, tabOf, useEditorStore } from '../../workspace'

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
  const refuse = (key: MessageKey) => useToastStore.getState().push(translateCached(key), 'warn')
  flushAllPanes()
  const pastedBody = tabOf(useEditorStore.getState(), itemId)?.body
  try {
    const answer = await enqueueTabWrite(itemId, async () => {
      flushAllPanes()
      const tab = tabOf(useEditorStore.getState(), itemId)
      if (!tab || tab.loading) throw new Error('The page is not open')
      // What was typed since would be lost.
      if (tab.body !== pastedBody) return { flipped: false, reason: 'stale-body' } as const
      const source = isInPage
        ? ({ kind: 'document', html: codePage(text) } as const)
        : ({ kind: 'plain', text } as const)
      const { title, savedBody: expectedBody } = tab
      return invoke('items:flip-page-to-text', { id: itemId, title, expectedBody, source })
    })
    if (answer.flipped) useEditorStore.getState().reloadTabFromItem(answer.item)
    else refuse(REFUSALS[answer.reason] ?? 'pageFlip.failed')
  } catch {
    refuse('pageFlip.failed')
  }
}

// The one document that becomes a text letter by letter.
function codePage(text: string): string {
  const block = zelkoraSchema.node('code_block', { source: text.replace(/\r\n?/g, '\n') })
  return docToHtml(zelkoraSchema.node('doc', null, [block]))
}
