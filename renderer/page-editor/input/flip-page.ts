import { invoke, type MessageKey, translateCached, useToastStore } from '../../ui'
import { enqueueTabWrite, flushAllPanes, tabOf, useEditorStore } from '../../workspace'

const REFUSALS: Record<string, MessageKey> = {
  'stale-body': 'pageFlip.staleBody',
  'not-html': 'pageFlip.notHtml',
  'not-blank': 'pageFlip.notBlank',
}

// Makes a page one of plain text, with what was pasted into it. `text` null: with all that
// stands in the page.
export async function flipPageToText(itemId: string, text: string | null): Promise<void> {
  const refuse = (key: MessageKey) => useToastStore.getState().push(translateCached(key), 'warn')
  try {
    const answer = await enqueueTabWrite(itemId, () => {
      flushAllPanes()
      const tab = tabOf(useEditorStore.getState(), itemId)
      if (!tab || tab.loading) throw new Error('The page is not open')
      const source =
        text === null
          ? ({ kind: 'document', html: tab.body } as const)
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
