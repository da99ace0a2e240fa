/*
 * Measures the toolbar against four widths and turns the answers into a fold level from 0 to 3.
 * The caller must put `ref` on the measured element.
 */
import { isInTable } from 'prosemirror-tables'
import { useCallback, useSyncExternalStore } from 'react'
import { useCompactMode } from '../../workspace'
import type { EditorSession } from '../editor/editor-session'

const COMPACT_BELOW_PX = 922
const COMPACT2_BELOW_PX = 766
const COMPACT3_BELOW_PX = 640
const TABLE_MENU_PX = 68

export type ToolbarLevel = 0 | 1 | 2 | 3

// How far the toolbar must fold.
export function useToolbarLevel({ subscribe, view }: EditorSession) {
  const isInside = useSyncExternalStore(subscribe, () => isInTable(view.state))
  // The table's menu needs room, so inside a table each fold comes 68 pixels sooner: the second at
  // 834, not 766.
  const more = isInside ? TABLE_MENU_PX : 0
  const first = useCompactMode(COMPACT_BELOW_PX + more)
  const second = useCompactMode(COMPACT2_BELOW_PX + more)
  const third = useCompactMode(COMPACT3_BELOW_PX + more)
  // Counts the table's menu even outside a table, so the word doesn't come and go with the caret.
  const label = useCompactMode(COMPACT_BELOW_PX + TABLE_MENU_PX)
  const ref = useCallback(
    (element: HTMLElement | null) => {
      const stops = [first.ref, second.ref, third.ref, label.ref].map(follow => follow(element))
      return () => {
        for (const stop of stops) stop?.()
      }
    },
    [first.ref, second.ref, third.ref, label.ref],
  )
  // Narrowest first, as a width below the lowest bound is below the others too.
  const level: ToolbarLevel = third.compact ? 3 : second.compact ? 2 : first.compact ? 1 : 0
  return { ref, level, hasTableLabel: !label.compact, isInTable: isInside }
}
