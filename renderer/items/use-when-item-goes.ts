import { useEffect, useEffectEvent } from 'react'
import { isListed, itemById } from './store/item-list'
import { useItemsStore } from './store/items-store'

// For questions about one item: deleted in another window or on another device, it leaves them
// nothing to ask.
export function useWhenItemGoes(id: string | null | undefined, onGone: () => void): void {
  const tell = useEffectEvent(onGone)
  useEffect(() => {
    const isThere = ({ items }: ReturnType<typeof useItemsStore.getState>) => {
      const item = itemById(items, id)
      return item !== undefined && isListed(item)
    }
    return useItemsStore.subscribe((now, before) => {
      if (now.items !== before.items && isThere(before) && !isThere(now)) tell()
    })
  }, [id])
}
