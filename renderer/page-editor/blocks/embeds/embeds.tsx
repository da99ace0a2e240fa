/*
 * Draws the pages and diagrams embedded in one editor through React portals, each into the place
 * that the mounts store holds for it. An embed reads its item by id from the item body cache and
 * reads again when the cache reports a change. Undefined stands for not loaded yet, null for
 * deleted, and an item goes on to its preview. A locked page is not loaded at all and is shown by
 * its lock alone.
 */
import type { EditorView } from 'prosemirror-view'
import { useCallback, useEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import { useShallow } from 'zustand/react/shallow'
import type { MessageKey } from '../../../../shared/messages'
import { type Item, isPage } from '../../../../shared/records'
import { DiagramPreview } from '../../../diagrams'
import { PageEmbedPreview } from '../../../document'
import {
  ensureItemBody,
  itemById,
  peekItemBody,
  subscribeItemBodyCache,
  useItemsStore,
} from '../../../items'
import { useAppStore } from '../../../shell'
import { useT } from '../../../ui'
import { useEmbedMounts } from './embed-mounts'

// The diagrams and pages that stand in a page.
export function Embeds({ view }: { view: EditorView }) {
  // The filter makes a new array at every run. The shallow comparison keeps that from counting as
  // a change while the same mounts are in it.
  const mounts = useEmbedMounts(
    useShallow(state => state.mounts.filter(mount => mount.view === view)),
  )
  return mounts.map(({ place, kind, itemId }) => {
    const Embed = kind === 'page' ? PageEmbed : DiagramEmbed
    // The key starts the embed anew when its place gets another item; else the former item would
    // be shown there until the new one is loaded.
    return createPortal(<Embed key={itemId} itemId={itemId} />, place)
  })
}

function DiagramEmbed({ itemId }: { itemId: string }) {
  const item = useItemWithBody(itemId)
  const { openItem } = useAppStore.getState()
  if (item === undefined) return null
  if (item === null) return <Deleted text="diagramEmbed.deleted" />
  const body = item.type === 'diagram' ? (item.body ?? null) : null
  return <DiagramPreview body={body} onOpen={() => openItem(itemId)} />
}

function PageEmbed({ itemId }: { itemId: string }) {
  // The lock is read from the list of items, so it is known before a body is asked for.
  const isLocked = useItemsStore(state => itemById(state.items, itemId)?.locked === true)
  const item = useItemWithBody(itemId, !isLocked)
  const { openItem } = useAppStore.getState()
  const resolveTitle = useCallback(
    (id: string) => itemById(useItemsStore.getState().items, id)?.title ?? null,
    [],
  )
  // A locked page stays undefined, since its body is not wanted, and still has to reach the
  // preview.
  if (item === undefined && !isLocked) return null
  if (item === null) return <Deleted text="workspace.pageIsDeleted" />
  return (
    <PageEmbedPreview
      body={item && isPage(item) ? (item.body ?? null) : null}
      bodyFormat={item?.body_format ?? null}
      locked={isLocked || item?.locked === true}
      resolveEmbedTitle={resolveTitle}
      onOpenEmbed={openItem}
    />
  )
}

// It can still lie in the trash.
function Deleted({ text }: { text: MessageKey }) {
  return <p className="note-page-embed-empty">{useT()(text)}</p>
}

// Follows the item. Undefined until it is loaded the first time.
function useItemWithBody(id: string, isWanted = true): Item | null | undefined {
  const [item, setItem] = useState<Item | null>()
  useEffect(() => {
    // A page that gets locked while it is shown loses the body that was loaded before.
    if (!isWanted) return setItem(undefined)
    const read = () => {
      const loaded = peekItemBody(id)
      // What is shown stays until the new one is here.
      if (loaded === undefined) ensureItemBody(id)
      else setItem(loaded)
    }
    // What the cache already holds is shown at once, without waiting for a change.
    read()
    return subscribeItemBodyCache(read)
  }, [id, isWanted])
  return item
}
