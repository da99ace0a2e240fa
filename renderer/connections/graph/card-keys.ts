import type { ReactFlowInstance } from '@xyflow/react'
import { type RefObject, useEffect, useEffectEvent } from 'react'
import type { LinkCard, LinkLine } from './elements'
import { CONNECTIONS_NODE_W, type Point } from './layout'

// How the arrow keys lead from card to card.

const DIRECTIONS: Readonly<Record<string, Point>> = {
  ArrowRight: { x: 1, y: 0 },
  ArrowLeft: { x: -1, y: 0 },
  ArrowDown: { x: 0, y: 1 },
  ArrowUp: { x: 0, y: -1 },
}

// The nearest card that lies that way. One that is off to the side counts as further.
export function cardToward(
  cards: readonly Pick<LinkCard, 'id' | 'position'>[],
  fromId: string,
  key: string,
): string | null {
  const from = cards.find(card => card.id === fromId)?.position
  const direction = DIRECTIONS[key]
  if (!from || !direction) return null
  // The cards of an arc don't lie quite below each other: they are no step aside.
  const step = direction.x === 0 ? 1 : CONNECTIONS_NODE_W / 2
  let nearest: string | null = null
  let least = Number.POSITIVE_INFINITY
  for (const { id, position } of cards) {
    const dx = position.x - from.x
    const dy = position.y - from.y
    const ahead = dx * direction.x + dy * direction.y
    if (ahead < step) continue
    const aside = Math.abs(dx * direction.y) + Math.abs(dy * direction.x)
    // Up and down stay in the column.
    const cost = ahead + aside * 2
    if (cost >= least) continue
    nearest = id
    least = cost
  }
  return nearest
}

export function useCardKeys(
  graph: RefObject<HTMLElement | null>,
  flow: ReactFlowInstance<LinkCard, LinkLine> | null,
  cards: readonly LinkCard[],
  tabStopId: string,
): void {
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    const isPlain = !event.ctrlKey && !event.altKey && !event.metaKey && !event.shiftKey
    if (!DIRECTIONS[event.key] || !isPlain || !(event.target instanceof Element)) return
    const card = event.target.closest('.ilg-node')
    // The dialog itself has the focus once another item has come into the middle.
    if (!card && event.target !== event.currentTarget) return
    event.preventDefault()
    const next = card ? cardToward(cards, tabStopId, event.key) : tabStopId
    if (next) focusCard(next)
  })

  function focusCard(id: string) {
    const element = graph.current?.querySelector(`.react-flow__node[data-id="${id}"]`)
    element?.querySelector<HTMLElement>('.ilg-card')?.focus({ preventScroll: true })
    const card = cards.find(each => each.id === id)
    if (!element || !card || !flow || !graph.current) return
    const own = element.getBoundingClientRect()
    const view = graph.current.getBoundingClientRect()
    const isInSight =
      own.left >= view.left &&
      own.right <= view.right &&
      own.top >= view.top &&
      own.bottom <= view.bottom
    const { x, y } = card.position
    if (!isInSight) void flow.setCenter(x, y, { zoom: flow.getZoom(), duration: 150 })
  }

  useEffect(() => {
    const dialog = graph.current?.closest<HTMLElement>('[role="dialog"]')
    if (!dialog) return
    const listen = (event: KeyboardEvent) => onKey(event)
    dialog.addEventListener('keydown', listen)
    return () => dialog.removeEventListener('keydown', listen)
  }, [graph])
}
