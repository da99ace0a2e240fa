import type { EditorView } from 'prosemirror-view'
import { useEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import { useShallow } from 'zustand/react/shallow'
import { DiagramPreview } from '../../../diagrams'
import { ensureItemBody, peekItemBody, subscribeItemBodyCache } from '../../../items'
import { useAppStore } from '../../../shell'
import { useEmbedMounts } from './embed-mounts'

// The diagrams that stand in a page.
export function DiagramEmbeds({ view }: { view: EditorView }) {
  const mounts = useEmbedMounts(
    useShallow(state => state.mounts.filter(mount => mount.view === view)),
  )
  return mounts.map(({ place, diagramId }) =>
    createPortal(<DiagramEmbed key={diagramId} diagramId={diagramId} />, place),
  )
}

function DiagramEmbed({ diagramId }: { diagramId: string }) {
  const body = useItemBody(diagramId)
  const { openItem } = useAppStore.getState()
  if (body === undefined) return null
  return <DiagramPreview body={body} onOpen={() => openItem(diagramId)} />
}

// Follows the item. Undefined until it is loaded the first time.
function useItemBody(id: string): string | null | undefined {
  const [body, setBody] = useState<string | null>()
  useEffect(() => {
    const read = () => {
      const item = peekItemBody(id)
      // What is shown stays until the new one is here.
      if (item === undefined) ensureItemBody(id)
      else setBody(item?.type === 'diagram' ? (item.body ?? null) : null)
    }
    read()
    return subscribeItemBodyCache(read)
  }, [id])
  return body
}
