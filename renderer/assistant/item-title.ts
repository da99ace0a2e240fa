import { useEffect, useState } from 'react'
import { itemById, useItemsStore } from '../items'
import { invoke } from '../ui'

// What the user knows an item by. Those of other projects aren't in the window's list. Undefined: it
// is gone, or not yet known.
export function useItemTitle(id: string | null): string | undefined {
  const known = useItemsStore(({ items }) => itemById(items, id)?.title)
  const [found, setFound] = useState<{ id: string; title: string } | null>(null)
  const isUnknown = known === undefined
  useEffect(() => {
    if (!id || !isUnknown) return
    let isGone = false
    invoke('items:resolve-ref', { ref: `#${id}` }).then(
      answer => !isGone && setFound(answer && { id, title: answer.item.title }),
      () => {},
    )
    return () => {
      isGone = true
    }
  }, [id, isUnknown])
  return known ?? (found?.id === id ? found?.title : undefined)
}
