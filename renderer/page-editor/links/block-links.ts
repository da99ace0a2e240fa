/*
 * Copies a link to the block with the caret or to a heading chosen in the outline. Both ways first
 * find the block in the present document and then share one path, which makes sure of an id on the
 * block and copies the item's link with it. Making an id changes the document, so copying a link
 * can dispatch a transaction.
 */
import { findAnchorPos } from '../../../shared/editor/anchors'
import { newAnchorId } from '../../../shared/items/uri'
import { copyItemLink, itemById, useItemsStore } from '../../items'
import { findProject } from '../../projects'
import { ANCHOR_ASSIGN_TR, SCROLL_SUPPRESS_TR } from '../core/transaction-metas'
import type { EditorSession } from '../editor/editor-session'
import { type AnchorTarget, anchorTargetFromSelection } from '../navigation/anchor-reveal'
import { matchDocOutlineEntry, type NoteOutlineEntry } from '../navigation/doc-outline'

// A link that leads to one block of a page. The block gets its id when it is first linked.

async function copyBlockLink(session: EditorSession, target: AnchorTarget | null): Promise<void> {
  const item = itemById(useItemsStore.getState().items, session.itemId)
  if (!item || !target) return copyItemLink(null, null)
  // As an argument, ensureAnchorId runs before the copying starts, so the id is dispatched by
  // then.
  await copyItemLink(item, findProject(item.project_id), ensureAnchorId(session, target))
}

export function copyActiveBlockLink(session: EditorSession): Promise<void> {
  return copyBlockLink(session, anchorTargetFromSelection(session.view.state))
}

export function copyHeadingLink(session: EditorSession, entry: NoteOutlineEntry): void {
  const { doc } = session.view.state
  // An outline entry may be older than the document, so the position comes from the match and not
  // from the entry.
  const found = matchDocOutlineEntry(doc, entry)
  const node = found && doc.nodeAt(found.pos)
  void copyBlockLink(session, found && node ? { pos: found.pos, node } : null)
}

// A copied block brings its id along: only one of them can keep it.
function ensureAnchorId({ view }: EditorSession, { pos, node }: AnchorTarget): string {
  const { anchorId } = node.attrs
  // The id is this block's own if the search for it ends here. A block at 40 whose id is found at
  // 12 gets a fresh one, and the block at 12 keeps its links.
  if (typeof anchorId === 'string' && findAnchorPos(view.state.doc, anchorId) === pos) {
    return anchorId
  }
  const fresh = newAnchorId()
  const tr = view.state.tr.setNodeAttribute(pos, 'anchorId', fresh)
  view.dispatch(tr.setMeta(ANCHOR_ASSIGN_TR, true).setMeta(SCROLL_SUPPRESS_TR, true))
  return fresh
}
