/*
 * Moves the selected blocks into a new page and leaves an embed of it in their place. The page is
 * created first, which takes a call to the backend, and the document is changed afterwards in a
 * single transaction, if the blocks still stand where they were. The page is also remembered, so
 * that it can follow later steps of undo and redo. Creation stands apart in createPageOf, which
 * tells the user about its own failures and answers null.
 */
import type { ResolvedPos } from 'prosemirror-model'
import { canonicalizeNoteDocForPersist } from '../../../shared/editor/canonical'
import { zelkoraSchema } from '../../../shared/editor/schema/schema'
import type { MessageKey } from '../../../shared/messages'
import type { Item } from '../../../shared/records'
import { itemById, useItemsStore } from '../../items'
import { invoke, localizeIpcError, translateCached, useToastStore } from '../../ui'
import { forLines } from '../core/whole-lines'
import type { EditorSession } from '../editor/editor-session'
import { goOnBehind } from '../put-lines'
import { rememberExtracted } from './extracted-pages'

const TITLE_MAX_CHARS = 60

// The selected blocks become a page of their own, which stands in their place.
export async function extractSelectionToPage(session: EditorSession): Promise<void> {
  const { view } = session
  const toast = useToastStore.getState().push
  const warn = (key: MessageKey) => void toast(translateCached(key), 'warn')
  const { doc, selection } = forLines(view.state)
  const { $from, $to, empty } = selection
  // A selection that begins between top-level blocks, as when one of them is selected as a node,
  // has depth 0 and is turned down too.
  if (empty || $from.depth === 0) return warn('richEditor.selectTextToExtract')
  // Whole top-level blocks are taken, so one point of a list brings its entire list. With "раз"
  // and "два" as paragraphs and 6 to 9 selected, this gives 5 to 10.
  const [from, to] = [startOfBlocks($from), $to.depth > 0 ? $to.after(1) : $to.pos]
  if (from >= to) return warn('richEditor.selectTextToExtract')
  const blocks = doc.slice(from, to).content
  const page = zelkoraSchema.node('doc', null, blocks)
  const body = canonicalizeNoteDocForPersist(page)
  // An embed alone would make a page that holds nothing but another page.
  const isOnlyEmbed = blocks.childCount === 1 && blocks.firstChild?.type.name === 'page_embed'
  if (body === '' || isOnlyEmbed) return warn('richEditor.selectTextToExtract')

  const lines = page.textBetween(0, page.content.size, '\n').split('\n')
  const first = lines.map(line => line.trim()).find(Boolean)
  const created = await createPageOf(session, {
    title: first ? cutTitle(first) : translateCached('pageExtract.defaultTitle'),
    body,
    withoutProject: 'richEditor.savePageBeforeExtractSelection',
  })
  if (!created) return
  // During the await the user may have typed or closed the page. The positions are not mapped
  // through such changes, so the same blocks must still stand there, or the replacement would hit
  // other text.
  const isInPlace =
    !view.isDestroyed &&
    to <= view.state.doc.content.size &&
    view.state.doc.slice(from, to).content.eq(blocks)
  if (!isInPlace) return warn('richEditor.selectionReplaceFailed')
  const embed = zelkoraSchema.node('page_embed', { pageId: created.id })
  rememberExtracted(created, blocks.content)
  const tr = view.state.tr.replaceWith(from, to, embed)
  view.dispatch(goOnBehind(tr, from + embed.nodeSize))
  view.focus()
  toast(translateCached('richEditor.selectionExtracted', { title: created.title }), 'info')
}

// Nor is a block meant that the selection only touches with its beginning.
function startOfBlocks($from: ResolvedPos): number {
  // At the very end of a block, as many closing positions follow as the depth says. With the caret
  // at 4 in "раз", depth 1 and after 5, 4 equals 5 - 1, and the blocks begin at 5. An empty line
  // ends where it begins, so it is kept.
  const after = $from.after(1)
  return $from.pos === after - $from.depth && $from.parent.content.size > 0
    ? after
    : $from.before(1)
}

export function cutTitle(words: string): string {
  // Counted in UTF-16 units. Of 70 units 60 stay, or 59 if the cut would part a surrogate pair,
  // and the ellipsis is added.
  if (words.length <= TITLE_MAX_CHARS) return words
  // Half of an emoji is no letter.
  return `${words.slice(0, TITLE_MAX_CHARS).replace(/[\ud800-\udbff]$/, '')}…`
}

interface NewPage {
  title: string
  body: string
  // Told when the page has no project to put the new one into.
  withoutProject: MessageKey
}

// A page made of what stood in another. Null: the user has been told why there is none.
export async function createPageOf(
  { itemId }: EditorSession,
  { title, body, withoutProject }: NewPage,
): Promise<Item | null> {
  const toast = useToastStore.getState().push
  const projectId = itemById(useItemsStore.getState().items, itemId ?? '')?.project_id
  if (!projectId) {
    toast(translateCached(withoutProject), 'warn')
    return null
  }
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
    return created
  } catch (error) {
    // The error ends here, so callers need to check for null and nothing else.
    toast(localizeIpcError(error, translateCached('richEditor.pageCreateFailed')), 'error')
    return null
  }
}
