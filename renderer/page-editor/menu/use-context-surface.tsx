/*
 * Connects an open page to the shared context menu. A capture, made by keyboard or handed over by
 * the session, becomes a snapshot for the menu, and its link position is kept for the command that
 * may follow. The chosen id then comes back with a point, and a table of actions maps it to an
 * editor command, a link action or a copy of cells. Copying cells checks that page and selection
 * are still those the menu was opened on, since both can change while it is open or while the
 * clipboard is being written.
 */
import { useEffect, useRef } from 'react'
import { copyLinkAddress, itemById, useItemsStore } from '../../items'
import { openFileHref, openWebLink } from '../../shell'
import {
  armContextSnapshot,
  type ContextMenuPoint,
  type ContextMenuSnapshot,
  type ContextMenuSurface,
  pointAnchorRect,
  registerContextMenuSurface,
  translateCached,
  useToastStore,
} from '../../ui'
import {
  execBlockquote,
  execHeading,
  execParagraph,
  insertChecklist,
  selectAll,
  toggleBulletList,
  toggleOrderedList,
} from '../commands'
import type { EditorSession } from '../editor/editor-session'
import { addPictures } from '../images/copied-pictures'
import type { LinkPopoverState } from '../links/link-overlays'
import { linkTargetAtPos, removeLinkAtPos } from '../links/link-ranges'
import { openInnerLink, openZelkoraLink } from '../links/open-item-link'
import { extractSelectionToPage } from '../page/extract-to-page'
import { emptyCells } from '../tables/commands/cell-keys-plugin'
import { NoteTableMenuItems } from '../tables/menus/cell-menu'
import { applyTextCase, clearInlineFormatting } from '../toolbar/formatting'
import {
  buildRichKeyboardCapture,
  type RichContextCapture,
  richLiveState,
} from './context-snapshot'
import { copySelectionAsMarkdown } from './copy-markdown'

// Makes the page a place for which the context menu opens, and does what is chosen in it.
export function useContextSurface(
  session: EditorSession,
  onLink: (state: LinkPopoverState) => void,
): void {
  // The effect depends on the session alone. Through this ref it reaches the newest callback, so a
  // caller that passes a new function on each render doesn't cause the surface to be registered
  // again.
  const openLink = useRef(onLink)
  openLink.current = onLink
  useEffect(() => {
    const { view } = session
    // Shared by both ways to open the menu and by execute: each new capture replaces the last, so
    // a link position from an earlier menu isn't used.
    let last: RichContextCapture | null = null
    const surface: ContextMenuSurface = {
      buildKeyboardSnapshot() {
        last = buildRichKeyboardCapture(view)
        // Without a capture the answer is null, and the old link position is gone as well.
        return last && { ...last.snapshot, locked: lockOf(session) }
      },
      live: () => richLiveState(view.state),
      surfaceEl: () => view.dom,
      paste: { kind: 'dom-event', target: () => view.dom },
      renderSlot: (_slot, { target }, close) =>
        target.kind === 'table-cell' && (
          <NoteTableMenuItems {...target} session={session} onClose={close} />
        ),
      // Position and callback are read when the command runs, not when the surface is built.
      execute: (id, point) =>
        runMenuItem(session, id, point, last?.linkPos ?? null, openLink.current),
    }
    session.onContextSnapshot = capture => {
      last = capture
      const snapshot = { ...capture.snapshot, locked: lockOf(session) }
      armContextSnapshot({ snapshot, surface, client: capture.client })
    }
    // What registering returns is the cleanup of the effect, run when the session changes or the
    // component goes away.
    return registerContextMenuSurface(surface)
  }, [session])
}

/**
 * A locked item is told as 'session-unlocked', and one that isn't in the store as 'no'.
 */
function lockOf({ itemId }: EditorSession): ContextMenuSnapshot['locked'] {
  const { items } = useItemsStore.getState()
  return itemById(items, itemId ?? '')?.locked ? 'session-unlocked' : 'no'
}

function runMenuItem(
  session: EditorSession,
  id: string,
  point: ContextMenuPoint,
  linkPos: number | null,
  openLink: (state: LinkPopoverState) => void,
): void {
  const { view } = session
  const { target, anchor } = point
  const place = pointAnchorRect(anchor.x, anchor.y)
  // Narrows the target: only a chip has the item id that openItem needs, while copyAddress takes
  // web links as well.
  const isItemLink = target.kind === 'zelkora-chip'
  const openItem = (beside: boolean) => {
    if (!isItemLink) return
    void openZelkoraLink(target.href, target.itemId || null, session.resolveRef, beside)
  }
  const copyAddress = () => {
    if (!isItemLink && target.kind !== 'web-link') return
    void copyLinkAddress(target.href)
  }
  // Compared with null because 0 would be a position, too, and a plain truth test would skip it.
  const removeLink = () => linkPos !== null && removeLinkAtPos(view, linkPos)
  const actions: Record<string, () => unknown> = {
    'edit.selectAll': () => selectAll(view),
    'blockStyle.paragraph': () => execParagraph(view),
    'blockStyle.h1': () => execHeading(view, 1),
    'blockStyle.h2': () => execHeading(view, 2),
    'blockStyle.h3': () => execHeading(view, 3),
    'blockStyle.quote': () => execBlockquote(view),
    'list.bullet': () => toggleBulletList(view),
    'list.numbered': () => toggleOrderedList(view),
    'list.checklist': () => insertChecklist(view),
    'case.sentence': () => applyTextCase(view, 'sentence'),
    'case.lower': () => applyTextCase(view, 'lower'),
    'case.upper': () => applyTextCase(view, 'upper'),
    'case.title': () => applyTextCase(view, 'title'),
    'format.clear': () => clearInlineFormatting(view),
    'link.create': () => openLink({ anchor: place, target: null }),
    'selection.extractToPage': () => extractSelectionToPage(session),
    'clipboard.copyMarkdown': () => copySelectionAsMarkdown(view.state),
    'clipboard.cut': () => copyCells(session, point, true),
    'clipboard.copy': () => copyCells(session, point, false),
    'chip.open': () => openItem(false),
    'chip.openBeside': () => openItem(true),
    'chip.copyLink': copyAddress,
    'webLink.copyAddress': copyAddress,
    'chip.toText': removeLink,
    'webLink.remove': removeLink,
    'webLink.open'() {
      if (target.kind !== 'web-link') return
      // Files go first. Any other address is offered to openInnerLink, and only when that declines
      // does it open as a web link.
      if (target.isFile) void openFileHref(target.href)
      else if (!openInnerLink(target.href, session.itemId)) openWebLink(target.href)
    },
    'webLink.edit'() {
      // The link is looked up anew in the present state, so the popover gets its present range; if
      // none is found there, nothing opens.
      const link = linkPos === null ? null : linkTargetAtPos(view.state, linkPos)
      if (link) openLink({ anchor: place, target: link })
    },
    'chip.replacePage'() {
      const link = linkPos === null ? null : linkTargetAtPos(view.state, linkPos)
      if (link) openLink({ anchor: place, target: link, replacesPage: true })
    },
  }
  // An unknown id does nothing. Results and promises are dropped, which is why the copying
  // functions report their own failures by toast.
  actions[id]?.()
}

const tell = (key: Parameters<typeof translateCached>[0], level: 'info' | 'warn' | 'error') =>
  useToastStore.getState().push(translateCached(key), level)

// Selected cells are drawn by the editor: the browser knows nothing of them.
async function copyCells({ view }: EditorSession, { live }: ContextMenuPoint, isCut: boolean) {
  // Both versions must match: an edit changes what the cells hold, and a moved selection points to
  // other cells.
  const isSame = () => {
    const now = richLiveState(view.state)
    return (
      !view.isDestroyed &&
      now.docVersion === live.docVersion &&
      now.selectionVersion === live.selectionVersion
    )
  }
  if (!isSame()) return tell('editorMenu.cellClipboardStale', 'warn')
  // Serialized before the first wait, so what is written is what was just checked.
  const { dom, text } = view.serializeForClipboard(view.state.selection.content())
  try {
    const blob = (type: string, data: string) => new Blob([data], { type })
    const types = {
      'text/html': blob('text/html', dom.innerHTML),
      'text/plain': blob('text/plain', text),
    }
    // One item with both types lets the place of pasting choose between the table and plain text.
    await navigator.clipboard.write([new ClipboardItem(types)])
    addPictures(dom.innerHTML, text)
  } catch {
    return tell('editorMenu.cellClipboardFailed', 'error')
  }
  if (!isCut) return
  // The page may have changed during the write. If the document version was 7 at opening and is 8
  // now, the copy stays on the clipboard and no cell is emptied.
  if (!isSame()) return tell('editorMenu.cellCutCopiedOnly', 'warn')
  emptyCells(view)
}
