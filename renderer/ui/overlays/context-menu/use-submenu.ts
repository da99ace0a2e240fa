import { useEffect, useRef, useState } from 'react'

const SUBMENU_CLOSE_DELAY_MS = 300

// Which submenu is open. The way from its parent row to its panel leads across
// other rows, so leaving it closes it only after a while.
export function useSubmenu() {
  const [openId, setOpenId] = useState<string | null>(null)
  const pendingClose = useRef<ReturnType<typeof setTimeout> | null>(null)

  function cancelClose() {
    if (pendingClose.current !== null) clearTimeout(pendingClose.current)
    pendingClose.current = null
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: a pending close belongs to one submenu
  useEffect(() => cancelClose, [openId])

  // Called with each element that the pointer comes over.
  function watch(target: Element, beforeClose: (submenuPanel: Element | null) => void) {
    if (openId === null) return
    const entry = target.closest<HTMLElement>('[data-submenu-entry]')
    if (entry?.dataset.submenuEntry === openId) {
      cancelClose()
      return
    }
    pendingClose.current ??= setTimeout(() => {
      pendingClose.current = null
      beforeClose(document.querySelector(`[data-submenu-panel="${CSS.escape(openId)}"]`))
      setOpenId(null)
    }, SUBMENU_CLOSE_DELAY_MS)
  }

  return { openId, open: setOpenId, watch }
}
