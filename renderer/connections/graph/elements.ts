/*
 * Turns a link graph into the cards and lines that React Flow draws. The layout places the card
 * centres first, and the bows are worked out from those centres, both for the same fixed card
 * size. Kind, depth and direction go into class names. Hover marks are put on copies of the
 * finished elements, so that moving the pointer needs no new layout.
 */
import { type Edge, MarkerType, type Node, Position } from '@xyflow/react'
import type { LinkGraph, LinkGraphNode } from '../../../shared/items/lists'
import { linkNodeKind } from '../link-nodes'
import { computeEdgeBows, edgeId } from './bows'
import { CONNECTIONS_NODE_H, CONNECTIONS_NODE_W, layoutRadialPositions } from './layout'

// The cards and lines as the graph view takes them.

export type LinkCard = Node<{ node: LinkGraphNode; focus: boolean; depth: number }, 'link'>
export type LinkLine = Edge<{ bow: number }, 'floating'>

export interface LinkElements {
  nodes: LinkCard[]
  edges: LinkLine[]
}

const BOX = { width: CONNECTIONS_NODE_W, height: CONNECTIONS_NODE_H }

// The size is known: nothing waits until the cards were measured.
const SIZE = {
  ...BOX,
  measured: BOX,
  handles: [
    { type: 'target', position: Position.Left, x: 0, y: BOX.height / 2 },
    { type: 'source', position: Position.Right, x: BOX.width, y: BOX.height / 2 },
  ],
} satisfies Partial<LinkCard>

export function buildGraphElements({ center, nodes, edges }: LinkGraph): LinkElements {
  const centers = layoutRadialPositions(nodes, edges, center)
  const bows = computeEdgeBows(centers, edges, BOX)
  const depths = new Map(nodes.map(node => [node.id, node.depth]))
  const isFar = (id: string) => (depths.get(id) ?? 0) >= 2
  return {
    nodes: nodes.map(node => {
      // The layout gives centres, React Flow wants the top left corner: the focus at (0, 0) goes
      // to (-100, -18). A node of depth 0 that isn't the centre gets no place and falls back to
      // the middle.
      const place = centers.get(node.id) ?? { x: 0, y: 0 }
      const focus = node.id === center
      return {
        ...SIZE,
        id: node.id,
        type: 'link',
        position: { x: place.x - BOX.width / 2, y: place.y - BOX.height / 2 },
        draggable: false,
        data: { node, focus, depth: node.depth },
        className: `ilg-node ilg-node--${linkNodeKind(node)} ilg-d${node.depth}${focus ? ' is-focus' : ''}`,
        domAttributes: { 'aria-roledescription': undefined },
      }
    }),
    edges: edges.map(edge => {
      // Lines that don't touch the centre are flat, whichever way they point.
      const dir = edge.source === center ? 'out' : edge.target === center ? 'in' : 'flat'
      const far = isFar(edge.source) || isFar(edge.target) ? ' ilg-edge--far' : ''
      return {
        ...edge,
        id: edgeId(edge),
        type: 'floating',
        data: { bow: bows.get(edgeId(edge)) ?? 0 },
        className: `ilg-edge ilg-edge--${dir}${far}`,
        // In the colour of its line.
        markerEnd: {
          type: MarkerType.ArrowClosed,
          width: 13,
          height: 13,
          color: 'context-stroke',
        },
        // The list says the same in words.
        domAttributes: { 'aria-hidden': true },
      }
    }),
  }
}

// Keeps in sight what is linked with the card under the pointer.
export function applyHover({ nodes, edges }: LinkElements, hoveredId: string | null): LinkElements {
  // The hovered card may be gone after a new layout. Then the same arrays come back and nothing
  // fades.
  if (!nodes.some(node => node.id === hoveredId)) return { nodes, edges }
  const joined = new Set([hoveredId])
  const marked = edges.map(edge => {
    const isActive = edge.source === hoveredId || edge.target === hoveredId
    if (isActive) joined.add(edge.source).add(edge.target)
    return withMark(edge, isActive ? 'is-active' : 'is-faded')
  })
  // Has to follow the pass over the edges, which fills `joined`.
  return {
    nodes: nodes.map(node => (joined.has(node.id) ? node : withMark(node, 'is-faded'))),
    edges: marked,
  }
}

/**
 * Copies, because the laid out elements serve the next hover too: marks set on them directly would
 * pile up.
 */
function withMark<Element extends LinkCard | LinkLine>(element: Element, mark: string): Element {
  return { ...element, className: `${element.className} ${mark}` }
}
