import { type RefObject, useEffect, useRef } from 'react'
import type { VirtuosoHandle } from 'react-virtuoso'
import type { ActiveRow } from '../active-row'

// The list moves only for the keys, never under the pointer.
export function useVisibleRow({
  index,
  isByKeyboard,
}: ActiveRow): RefObject<VirtuosoHandle | null> {
  const list = useRef<VirtuosoHandle>(null)
  useEffect(() => {
    if (isByKeyboard) list.current?.scrollToIndex({ index, align: 'center' })
  }, [index, isByKeyboard])
  return list
}
