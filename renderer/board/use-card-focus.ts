import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import { BOARD_ITEM_ID_ATTR, resolveBoardItemIdAtTarget } from '../items'
import { rememberHeir } from '../ui'

// Whoever works by keys stays at his card when it moves to another column or group, and comes to
// its neighbour when it goes.
export function useCardFocus(board: RefObject<HTMLElement | null>): void {
  // The card that has the focus, and those that would take it over.
  const wanted = useRef<readonly string[]>([])
  useEffect(() => {
    const root = board.current
    if (!root) return
    const come = ({ target }: FocusEvent) => {
      const id = resolveBoardItemIdAtTarget(target)
      const ids = id === null ? [] : withNeighbours(shownIds(root), id)
      wanted.current = ids
      // A question about the card may end with the card.
      if (target instanceof Element) rememberHeir(target, () => cardOf(root, ids))
    }
    // Also told while the card is being taken away.
    const leave = ({ target }: FocusEvent) => {
      const left = wanted.current
      queueMicrotask(() => {
        const isStillThere = target instanceof Element && target.isConnected
        if (isStillThere && wanted.current === left) wanted.current = []
      })
    }
    root.addEventListener('focusin', come)
    root.addEventListener('focusout', leave)
    return () => {
      root.removeEventListener('focusin', come)
      root.removeEventListener('focusout', leave)
    }
  }, [board])
  useLayoutEffect(() => {
    const root = board.current
    if (!root || wanted.current.length === 0 || document.activeElement !== document.body) return
    cardOf(root, wanted.current)?.focus()
  })
}

// The first of them that is shown.
function cardOf(root: HTMLElement, ids: readonly string[]): HTMLElement | null {
  const shown = shownIds(root)
  const id = ids.find(each => shown.includes(each))
  const card = id && root.querySelector(`[${BOARD_ITEM_ID_ATTR}="${CSS.escape(id)}"]`)
  const target = card && (card.querySelector('.card-open') ?? card)
  return target instanceof HTMLElement ? target : null
}

function shownIds(root: HTMLElement): string[] {
  const cards = root.querySelectorAll(`[${BOARD_ITEM_ID_ATTR}]`)
  return [...cards].map(card => card.getAttribute(BOARD_ITEM_ID_ATTR) ?? '')
}

function withNeighbours(ids: readonly string[], id: string): string[] {
  const place = ids.indexOf(id)
  return [id, ids[place + 1], ids[place - 1]].filter(each => each !== undefined)
}
