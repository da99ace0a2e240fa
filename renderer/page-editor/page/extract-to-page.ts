import { canonicalizeNoteDocForPersist } from '../../../shared/editor/canonical'
import { zelkoraSchema } from '../../../shared/editor/schema/schema'
import type { MessageKey } from '../../../shared/messages'
import { itemById, useItemsStore } from '../../items'
import { invoke, localizeIpcError, translateCached, useToastStore } from '../../ui'
import type { EditorSession } from '../core/editor-session'

const TITLE_MAX_CHARS = 60

// The selected blocks become a page of their own, which stands in their place.
export async function extractSelectionToPage({ view, itemId }: EditorSession): Promise<void> {
  const toast = useToastStore.getState().push
  const warn = (key: MessageKey) => void toast(translateCached(key), 'warn')
  const { doc, selection } = view.state
  const { $from, $to, empty } = selection
  if (empty || $from.depth === 0 || $to.depth === 0) return warn('richEditor.selectTextToExtract')
  const [from, to] = [$from.before(1), $to.after(1)]
  const blocks = doc.slice(from, to).content
  const page = zelkoraSchema.node('doc', null, blocks)
  const body = canonicalizeNoteDocForPersist(page)
  const isOnlyEmbed = blocks.childCount === 1 && blocks.firstChild?.type.name === 'page_embed'
  if (body === '' || isOnlyEmbed) return warn('richEditor.selectTextToExtract')
  const projectId = itemById(useItemsStore.getState().items, itemId ?? '')?.project_id
  if (!projectId) return warn('richEditor.savePageBeforeExtractSelection')

  const lines = page.textBetween(0, page.content.size, '\n').split('\n')
  const first = lines.map(line => line.trim()).find(Boolean)
  const isLong = (first?.length ?? 0) > TITLE_MAX_CHARS
  const title = first
    ? // Half of an emoji is no letter.
      first.slice(0, TITLE_MAX_CHARS).replace(/[\ud800-\udbff]$/, '') + (isLong ? '…' : '')
    : translateCached('pageExtract.defaultTitle')
  try {
    const created = await invoke('items:create', {
      type: 'note',
      title,
      project_id: projectId,
      prepend_note_date: false,
      body,
      ...(itemId && { source_item_id: itemId }),
    })
    useItemsStore.getState().updateLocal(created)
    const isInPlace =
      !view.isDestroyed &&
      to <= view.state.doc.content.size &&
      view.state.doc.slice(from, to).content.eq(blocks)
    if (!isInPlace) return warn('richEditor.selectionReplaceFailed')
    const embed = zelkoraSchema.node('page_embed', { pageId: created.id })
    view.dispatch(view.state.tr.replaceWith(from, to, embed).scrollIntoView())
    view.focus()
    toast(translateCached('richEditor.selectionExtracted', { title: created.title }), 'info')
  } catch (error) {
    toast(localizeIpcError(error, translateCached('richEditor.pageCreateFailed')), 'error')
  }
}
