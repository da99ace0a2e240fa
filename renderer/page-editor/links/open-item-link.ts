/*
 * Decides what a click on a link in a note does: web and file links go to the shell, item
 * addresses open an item, and a bare fragment becomes a pending reveal in the page itself. An item
 * is sought in the items store first and through the resolver only if it isn't there. The opening
 * runs on its own without being awaited, so the click handler can answer at once whether it took
 * the click.
 */
import { decodePercent } from '../../../shared/editor/markdown/link-targets'
import { parseZelkoraItemUri } from '../../../shared/items/uri'
import { isFileHref } from '../../../shared/pages/web-links'
import { itemById, useItemsStore, usePendingRevealStore } from '../../items'
import { isWebLinkAnchor, openFileHref, openWebLink, useAppStore } from '../../shell'
import { invoke, translateCached, useToastStore } from '../../ui'
import { runWithoutCapture } from '../../workspace'
import type { ResolveRef } from './linkify'

// Opens the item that a link leads to, or tells that it is gone.
export async function openZelkoraLink(
  ref: string,
  itemId: string | null,
  resolveRef: ResolveRef,
  beside = false,
): Promise<void> {
  const known = itemId ? itemById(useItemsStore.getState().items, itemId) : undefined
  // Undefined means that nobody had to be asked, or that asking failed; null means that the
  // resolver knows no such item. Only null leads to the search and the warning below, so a failed
  // lookup ends without a word.
  const hit = known ? undefined : await resolveRef(ref).catch(() => undefined)
  const revealAnchor = parseZelkoraItemUri(ref)?.anchor
  if (hit === null) {
    // The text may have gone to another page before.
    const asked = itemId && revealAnchor && { itemId, anchorId: revealAnchor }
    const moved = asked && (await invoke('search:anchor', asked).catch(() => null))
    if (moved) useAppStore.getState().openItem(moved, { beside, revealAnchor })
    else useToastStore.getState().push(translateCached('workspace.pageIsDeleted'), 'warn')
  }
  // A null hit comes through here too. Nothing was known then, so both ids are undefined and the
  // return below ends the call.
  const id = known?.id ?? hit?.item.id
  const projectId = known?.project_id ?? hit?.project.id
  if (!id || !projectId) return
  const { openItem, setCurrentProjectId } = useAppStore.getState()
  // Going back leads to the page, not to its project.
  runWithoutCapture(() => setCurrentProjectId(projectId))
  openItem(id, { beside, ...(revealAnchor && { revealAnchor }) })
}

// True: the address names a place in the page itself.
export function openInnerLink(href: string, pageId: string | null): boolean {
  if (!href.startsWith('#') || !pageId) return false
  const anchorId = decodePercent(href.slice(1))
  usePendingRevealStore.getState().request(pageId, { kind: 'anchor', anchorId })
  return true
}

// True: the click was for a link.
export function handleNoteEditorLinkClick(
  event: MouseEvent,
  pageId: string | null,
  resolveRef: ResolveRef,
): boolean {
  const anchor = event.target instanceof Element ? event.target.closest('a[href]') : null
  if (!(anchor instanceof HTMLAnchorElement)) return false
  // The attribute as written, since the property resolves '#part' against the document's address
  // and it would no longer begin with '#'.
  const href = anchor.getAttribute('href') ?? ''
  if (isWebLinkAnchor(anchor)) openWebLink(anchor.href)
  else if (isFileHref(href)) void openFileHref(href)
  else if (href.startsWith('zelkora://')) {
    const itemId = anchor.getAttribute('data-zelkora-item-id')
    void openZelkoraLink(href, itemId, resolveRef, event.ctrlKey || event.metaKey)
  } else if (!openInnerLink(href, pageId)) return false
  // Reached only when one of the branches took the link; for other addresses the browser's own
  // handling stays.
  event.preventDefault()
  return true
}
