import { useDeferredValue, useEffect, useMemo, useState } from 'react'
import { collectItemLinkRefs, itemLinkKeys } from '../../shared/items/links'
import type { Item } from '../../shared/records'
import { useItemsStore, whatDiffers } from '../items'
import { invoke } from '../ui'

// How many items a page refers to, as it is being edited, and how many refer to it. Null: not
// known yet.
export function useItemRefLinks(
  item: Item | undefined,
  // Null while the text is still on its way.
  bodyOverride?: string | null,
): { outboundCount: number | null; backlinkCount: number | null } {
  const type = item?.type
  const format = item?.body_format
  // Typing in a long text doesn't wait for the count.
  const body = useDeferredValue(bodyOverride === undefined ? item?.body : bodyOverride)
  const count = useMemo(
    () => (type ? itemLinkKeys(collectItemLinkRefs(type, format, body)).length : 0),
    [type, format, body],
  )
  const outboundCount = type && bodyOverride === null ? null : count
  return { outboundCount, backlinkCount: useBacklinkCount(item?.id) }
}

function useBacklinkCount(id: string | undefined): number | null {
  const [answer, setAnswer] = useState<{ id: string; count: number } | null>(null)
  const change = useItemsStore(useMemo(() => changesOfOthers(id), [id]))
  // biome-ignore lint/correctness/useExhaustiveDependencies: another page may refer to it by now
  useEffect(() => {
    if (!id) return
    let isCurrent = true
    invoke('items:backlinks', { id }).then(
      rows => isCurrent && setAnswer({ id, count: rows.length }),
      // Without a number the button still opens the connections.
      () => {},
    )
    return () => {
      isCurrent = false
    }
  }, [id, change])
  return answer && answer.id === id ? answer.count : null
}

// Counts how often another item was written, came or went; never the typing in this one.
function changesOfOthers(id: string | undefined) {
  let seen: readonly Item[] | undefined
  let count = 0
  return ({ items }: { items: readonly Item[] }) => {
    if (id && seen && whatDiffers(seen, items).some(item => item.id !== id)) count += 1
    seen = items
    return count
  }
}
