import { type RefObject, useEffect } from 'react'
import { NAV_HISTORY_ATTR } from '../chrome'
import { BOARD_ITEM_ID_ATTR } from '../items'
import { isInsideFloatingPopover } from '../ui'
import { leaveSidePage } from '../workspace'

// The click on an item opens it in this one's place, and a drag may end in its text. The way back
// leads on from here, and whoever turns to the assistant asks about what he sees.
const LEADS_ON = `[data-open-item], [${BOARD_ITEM_ID_ATTR}], [${NAV_HISTORY_ATTR}], [data-chat-panel]`

// The buttons of a mouse that lead back and forward.
const isSideButton = (button: number) => button > 2

// A press beside the panel closes it.
export function useOutsidePress(panel: RefObject<HTMLElement | null>, isActive: boolean): void {
  useEffect(() => {
    if (!isActive) return
    const onPress = ({ button, target }: PointerEvent) => {
      if (!(target instanceof Element) || !panel.current || isSideButton(button)) return
      // Menus, dialogs and messages lie over the window, outside of what it is drawn in.
      const isBeside = panel.current.closest('body > *')?.contains(target)
      if (!isBeside || panel.current.contains(target)) return
      if (isInsideFloatingPopover(target) || target.closest(LEADS_ON)) return
      void leaveSidePage()
    }
    document.addEventListener('pointerdown', onPress, true)
    return () => document.removeEventListener('pointerdown', onPress, true)
  }, [panel, isActive])
}
