import { type RefObject, useEffect } from 'react'
import { BOARD_ITEM_ID_ATTR } from '../items'
import { isInsideFloatingPopover } from '../ui'
import { requestCloseSidePage } from '../workspace'

// Their click opens another item in this one's place, and a drag may end in its text.
const ITEMS = `[data-open-item], [${BOARD_ITEM_ID_ATTR}]`

// A press beside the panel closes it.
export function useOutsidePress(panel: RefObject<HTMLElement | null>, isActive: boolean): void {
  useEffect(() => {
    if (!isActive) return
    const onPress = ({ target }: PointerEvent) => {
      if (!(target instanceof Element) || !panel.current) return
      // Menus, dialogs and messages lie over the window, outside of what it is drawn in.
      const isBeside = panel.current.closest('body > *')?.contains(target)
      if (!isBeside || panel.current.contains(target)) return
      if (isInsideFloatingPopover(target) || target.closest(ITEMS)) return
      void requestCloseSidePage()
    }
    document.addEventListener('pointerdown', onPress, true)
    return () => document.removeEventListener('pointerdown', onPress, true)
  }, [panel, isActive])
}
