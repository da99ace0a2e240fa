/*
 * Draws a link as a quadratic curve between the rectangles of its two cards, not between their
 * handles. Both rectangles are read from the canvas store, so the line follows a card that moves.
 */
import { BaseEdge, type EdgeProps, useInternalNode } from '@xyflow/react'
import { floatingEdgeEndpoints, type Rect } from './bows'
import type { LinkCard, LinkLine } from './elements'
import { CONNECTIONS_NODE_H, CONNECTIONS_NODE_W } from './layout'

export function LinkGraphFloatingEdge({ source, target, data, markerEnd }: EdgeProps<LinkLine>) {
  const from = useNodeRect(source)
  const to = useNodeRect(target)
  // Comes after both hooks, whose order must not change between renders.
  if (!from || !to) return null
  const { start, end, control } = floatingEdgeEndpoints(from, to, data?.bow)
  const path = `M ${start.x} ${start.y} Q ${control.x} ${control.y} ${end.x} ${end.y}`
  return <BaseEdge path={path} interactionWidth={0} {...(markerEnd && { markerEnd })} />
}

/**
 * Until the canvas has measured a card, the size that the layout assumes stands in.
 */
function useNodeRect(id: string): Rect | null {
  const node = useInternalNode<LinkCard>(id)
  if (!node) return null
  return {
    ...node.internals.positionAbsolute,
    width: node.measured.width ?? CONNECTIONS_NODE_W,
    height: node.measured.height ?? CONNECTIONS_NODE_H,
  }
}
