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
      // A box in a card that was ticked with the mouse leaves its keys to nobody.
      const isMeant = target instanceof Element && target.matches(`${CARD}, :focus-visible`)
      const id = isMeant ? resolveBoardItemIdAtTarget(target) : null
      const ids = id === null ? [] : withNeighbours(shownIds(root), id)
      wanted.current = ids
      // A question about the card may end with the card.
      if (target instanceof Element) rememberHeir(target, () => cardOf(root, ids))
    }
    // The browser tells this also while the card is being taken away.
    const leave = ({ target }: FocusEvent) => {
      const left = wanted.current
      queueMicrotask(() => {
        const isStillThere = target instanceof Element && target.isConnected
        if (isStillThere && wanted.current === left) wanted.current = []
      })
    }
    root.addEventListener('keydown', goToNeighbour)
    root.addEventListener('focusin', come)
    root.addEventListener('focusout', leave)
    return () => {
      root.removeEventListener('keydown', goToNeighbour)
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

// What has the focus of a card, on the board and in the list.
const CARD = `.card-open, [role=row][${BOARD_ITEM_ID_ATTR}]`

// The arrows lead from card to card, and across to the one beside it.
function goToNeighbour(event: KeyboardEvent): void {
  const { target: card, key } = event
  if (!(card instanceof HTMLElement) || !card.matches(CARD)) return
  if (event.shiftKey || event.ctrlKey || event.metaKey || event.altKey) return
  const step = { ArrowUp: -1, ArrowDown: 1, ArrowLeft: -1, ArrowRight: 1 }[key]
  if (!step) return
  const column = card.closest('.kanban-column')
  const isAcross = key === 'ArrowLeft' || key === 'ArrowRight'
  if (isAcross && !column) return
  event.preventDefault()
  const next = isAcross
    ? nearestTo(card, cardsIn(columnBeside(column, step)))
    : neighbourOf(card, cardsIn(column ?? card.closest('[role=grid]')), step)
  next?.focus()
}

function cardsIn(list: Element | null | undefined): HTMLElement[] {
  return [...(list?.querySelectorAll<HTMLElement>(CARD) ?? [])]
}

function neighbourOf<Each>(one: Each, all: readonly Each[], step: number): Each | undefined {
  return all[all.indexOf(one) + step]
}

// Empty and collapsed ones are passed over.
function columnBeside(column: Element | null, step: number): Element | null | undefined {
  const columns = [...document.querySelectorAll('.kanban-column')]
  return neighbourOf(
    column,
    columns.filter(each => each === column || each.querySelector(CARD)),
    step,
  )
}

function nearestTo(card: Element, others: readonly HTMLElement[]): HTMLElement | undefined {
  const distance = (other: Element) =>
    Math.abs(other.getBoundingClientRect().top - card.getBoundingClientRect().top)
  return others.toSorted((a, b) => distance(a) - distance(b))[0]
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
