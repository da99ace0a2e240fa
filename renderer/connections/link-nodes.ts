import type { LucideIcon } from 'lucide-react'
import type { LinkGraph, LinkGraphNode } from '../../shared/items/lists'
import { type ItemType, isTextPage } from '../../shared/records'
import type { Translate } from '../../shared/translate'
import { PAGE_FORMAT_SIGN, TYPE_ICONS } from '../items'

// What the graph of links says, apart from how it is drawn.

type LinkNodeKind = ItemType | 'code'

export function linkNodeKind(node: Pick<LinkGraphNode, 'type' | 'body_format'>): LinkNodeKind {
  return isTextPage(node) ? 'code' : node.type
}

const ICON_OF_KIND: Record<LinkNodeKind, LucideIcon> = {
  ...TYPE_ICONS,
  code: PAGE_FORMAT_SIGN.text.icon,
}

export function linkNodeIcon(node: Pick<LinkGraphNode, 'type' | 'body_format'>): LucideIcon {
  return ICON_OF_KIND[linkNodeKind(node)]
}

export function linkNodeLabel(node: LinkGraphNode, t: Translate): string {
  const kind = linkNodeKind(node)
  if (kind === 'diagram') return t('linkGraph.kindDiagram')
  if (kind === 'task') return t('linkGraph.kindTask')
  if (kind === 'note') return t('linkGraph.kindNote')
  const label = t('linkGraph.kindCode')
  return node.language && node.language !== 'plain' ? `${label} (${node.language})` : label
}

// A row of the list. `beyond`: its links to others than the focus.
export interface LinkListRow extends LinkGraphNode {
  beyond: number
}

export interface LinkSections {
  outbound: LinkListRow[]
  backlinks: LinkListRow[]
}

// Who refers to each other stands in both.
export function deriveListSections({ center, nodes, edges }: LinkGraph): LinkSections {
  const linked = new Set(edges.filter(edge => edge.source === center).map(edge => edge.target))
  const linking = new Set(edges.filter(edge => edge.target === center).map(edge => edge.source))
  const rows = nodes
    .filter(node => node.depth === 1)
    .map(node => {
      const own = Number(linked.has(node.id)) + Number(linking.has(node.id))
      return { ...node, beyond: node.in_count + node.out_count - own }
    })
  return {
    outbound: rows.filter(row => linked.has(row.id)),
    backlinks: rows.filter(row => linking.has(row.id)),
  }
}

export function countLinks({ outbound, backlinks }: LinkSections): number {
  return outbound.length + backlinks.length
}
