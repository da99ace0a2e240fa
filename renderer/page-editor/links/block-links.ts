import { findAnchorPos } from '../../../shared/editor/anchors'
import { buildZelkoraItemUri, itemTypeToUriSegment, newAnchorId } from '../../../shared/items/uri'
import { itemById, useItemsStore } from '../../items'
import { translateCached, useToastStore } from '../../ui'
import type { EditorSession } from '../core/editor-session'
import { ANCHOR_ASSIGN_TR, SCROLL_SUPPRESS_TR } from '../core/transaction-metas'
import type { AnchorTarget } from '../navigation/anchor-reveal'
import { matchDocOutlineEntry, type NoteOutlineEntry } from '../navigation/doc-outline'

// A link that leads to one block of a page. The block gets its id when it is first linked.

async function copyBlockLink(
  session: EditorSession,
  target: AnchorTarget | null,
): Promise<boolean> {
  const item = itemById(useItemsStore.getState().items, session.itemId ?? '')
  if (!item || !target) return copyLinkAddress(null)
  const uri = buildZelkoraItemUri({
    projectSlug: item.project_id,
    typeSegment: itemTypeToUriSegment(item.type),
    itemSlug: item.slug,
    anchor: ensureAnchorId(session, target),
  })
  return copyLinkAddress(uri)
}

// Null: there is nothing to copy, which the user is told too.
export async function copyLinkAddress(href: string | null): Promise<boolean> {
  const toast = useToastStore.getState().push
  try {
    if (href === null) throw new Error('Nothing to link to')
    await navigator.clipboard.writeText(href)
    toast(translateCached('linkCaretBar.copied'), 'info', { variant: 'subtle' })
    return true
  } catch {
    const text = translateCached('errorBoundary.copyFailed')
    toast(text, 'warn', { variant: 'subtle', durationMs: 2200 })
    return false
  }
}

export function copyHeadingLink(session: EditorSession, entry: NoteOutlineEntry): void {
  const { doc } = session.view.state
  const found = matchDocOutlineEntry(doc, entry)
  const node = found && doc.nodeAt(found.pos)
  void copyBlockLink(session, found && node ? { pos: found.pos, node } : null)
}

// A copied block brings its id along: only one of them can keep it.
function ensureAnchorId({ view }: EditorSession, { pos, node }: AnchorTarget): string {
  const { anchorId } = node.attrs
  if (typeof anchorId === 'string' && findAnchorPos(view.state.doc, anchorId) === pos) {
    return anchorId
  }
  const fresh = newAnchorId()
  const tr = view.state.tr.setNodeAttribute(pos, 'anchorId', fresh)
  view.dispatch(tr.setMeta(ANCHOR_ASSIGN_TR, true).setMeta(SCROLL_SUPPRESS_TR, true))
  return fresh
}
