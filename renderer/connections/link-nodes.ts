/*
 * Works out the kind, icon and label of a linked page, and counts links, for the graph and the
 * lists alike. Icon and label both rest on the kind, so they can't disagree.
 */
import type { LucideIcon } from 'lucide-react'
import type { LinkGraph, LinkGraphNode } from '../../shared/items/lists'
import { type ItemType, isTextPage } from '../../shared/records'
import type { Translate } from '../../shared/translate'
import { PAGE_FORMAT_SIGN, TYPE_ICONS } from '../items'

// What the graph of links says, apart from how it is drawn.

type LinkNodeKind = ItemType | 'code'

/**
 * A text page counts as code whatever its type, so this test comes before the type.
 */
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

/**
 * Only code names its language, as "label (python)"; an absent or plain one is left out.
 */
export function linkNodeLabel(node: LinkGraphNode, t: Translate): string {
  const kind = linkNodeKind(node)
  if (kind === 'diagram') return t('linkGraph.kindDiagram')
  if (kind === 'task') return t('linkGraph.kindTask')
  if (kind === 'note') return t('linkGraph.kindNote')
  const label = t('linkGraph.kindCode')
  return node.language && node.language !== 'plain' ? `${label} (${node.language})` : label
}

export type LinkSections = Pick<LinkGraph, 'outbound' | 'backlinks'>

/**
 * A page linked both ways counts twice.
 */
export function countLinks({ outbound, backlinks }: LinkSections): number {
  return outbound.length + backlinks.length
}
