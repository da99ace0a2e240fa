import { useEffect, useState } from 'react'
import type { Item } from '../../../shared/records'
import { invoke } from '../../ui'

const PREVIEW_BODY_CHARS = 65_536

export interface SearchPreview {
  // Null: there is none, or not yet.
  item: Item | null
  loading: boolean
  // The body goes on.
  truncated: boolean
}

// Items that were looked at once show at once, as long as the preview is open.
export function useSearchPreview(id: string | null): SearchPreview {
  const [known] = useState(() => new Map<string, ReturnType<typeof capPreviewBody>>())
  const [answeredId, setAnsweredId] = useState<string | null>(null)
  useEffect(() => {
    if (id === null || known.has(id)) return
    let isWanted = true
    const settle = (item: Item | null) => {
      if (!isWanted) return
      if (item) known.set(id, capPreviewBody(item))
      setAnsweredId(id)
    }
    invoke('items:get', { id }).then(settle, () => settle(null))
    return () => {
      isWanted = false
      // A result that is chosen once more is asked for again.
      setAnsweredId(null)
    }
  }, [id, known])

  const entry = id === null ? undefined : known.get(id)
  const loading = id !== null && !entry && answeredId !== id
  return { item: entry?.item ?? null, truncated: entry?.truncated ?? false, loading }
}

function capPreviewBody(item: Item): { item: Item; truncated: boolean } {
  const { type, body } = item
  // Half a drawing is none.
  const truncated = type !== 'diagram' && (body?.length ?? 0) > PREVIEW_BODY_CHARS
  if (!truncated) return { item, truncated }
  // Half a table adds up to something else.
  const start = body?.slice(0, PREVIEW_BODY_CHARS).replaceAll(' data-table-summary="true"', '')
  return { item: { ...item, body: start }, truncated }
}
