/*
 * Draws one page in the graph of links as a card: a button with the title, a tooltip with the
 * details, and a second button that opens the page. The page itself arrives as node data from the
 * canvas, while the open handler and the id of the tab stop come through a context shared by the
 * cards. The title button has no click handler of its own, so its clicks bubble to whatever
 * surrounds the card. How much is drawn depends on the zoom in the canvas store.
 */
import { Handle, type NodeProps, Position, useViewportStore } from '@xyflow/react'
import { ArrowUpRight, Lock } from 'lucide-react'
import { createContext, type MouseEvent, useContext } from 'react'
import type { LinkGraphNode } from '../../../shared/items/lists'
import { formatRelativeToNow } from '../../../shared/schedule/days'
import { cn, ICON_SM, Tip, useLocaleTag, useT } from '../../ui'
import { linkNodeIcon, linkNodeLabel } from '../link-nodes'
import type { LinkCard } from './elements'

export interface CardActions {
  onOpen(node: LinkGraphNode): void
  // The card that the Tab key leads to. Arrows lead on to the others.
  tabStopId: string
}

// Below it a card shows its title alone.
const SMALL_BELOW_ZOOM = 0.66

/**
 * The default lets a card render without a provider; opening then does nothing.
 */
export const CardContext = createContext<CardActions>({ onOpen() {}, tabStopId: '' })

export function LinkGraphNodeView({ data: { node, focus } }: NodeProps<LinkCard>) {
  const t = useT()
  const { onOpen, tabStopId } = useContext(CardContext)
  // The transform is x, y and zoom. Selecting the comparison, not the zoom, makes a card render
  // again when the limit is crossed and not on each step of a pan or zoom. At 0.65 a card is
  // small, at 0.66 it is full.
  const isSmall = useViewportStore(state => state.transform[2] < SMALL_BELOW_ZOOM)
  const Icon = linkNodeIcon(node)
  // Both buttons of the card share this, so Tab goes from the title to the open button of the same
  // card and skips the other cards.
  const tabIndex = node.id === tabStopId ? 0 : -1
  // The card around it takes clicks, too.
  const ownClick = (run?: () => void) => (event: MouseEvent) => {
    // Without this a click on the open button would also count as a click on the card. With no
    // action given, as for the double click, the event is just swallowed.
    event.stopPropagation()
    run?.()
  }
  return (
    <>
      <Tip side="top" content={<NodeTooltip node={node} />}>
        <button
          type="button"
          className={cn('ilg-card', isSmall && 'is-small')}
          tabIndex={tabIndex}
          aria-current={focus || undefined}
        >
          {!isSmall && (
            <span className="ilg-chip">
              <Icon aria-hidden size={ICON_SM} />
            </span>
          )}
          <span className="ilg-title">{node.title.trim() || t('linkGraph.untitled')}</span>
          {node.locked && <Lock aria-hidden size={12} className="shrink-0 text-subtle" />}
        </button>
      </Tip>
      {!isSmall && (
        <Tip content={t('linkGraph.openDocument')}>
          <button
            type="button"
            className="ilg-open"
            tabIndex={tabIndex}
            aria-label={t('linkGraph.openDocument')}
            onClick={ownClick(() => onOpen(node))}
            onDoubleClick={ownClick()}
          >
            <ArrowUpRight aria-hidden size={ICON_SM} />
          </button>
        </Tip>
      )}
      {/* Without them the library draws no lines. */}
      <Handle type="target" position={Position.Left} isConnectable={false} className="invisible" />
      <Handle type="source" position={Position.Right} isConnectable={false} className="invisible" />
    </>
  )
}

/**
 * For a locked page a note about the lock takes the place of the snippet.
 */
function NodeTooltip({ node }: { node: LinkGraphNode }) {
  const t = useT()
  // May come out empty; the last line then shows the link counts alone, without the dot.
  const when = formatRelativeToNow(node.updated_at, useLocaleTag())
  const Icon = linkNodeIcon(node)
  const counts = t('linkGraph.linkCounts', { out: node.out_count, in: node.in_count })
  return (
    <span className="flex max-w-[260px] flex-col gap-0.5">
      <span className="flex items-center gap-1 text-subtle">
        <Icon aria-hidden size={12} className="shrink-0" />
        {linkNodeLabel(node, t)} · {node.project_name || t('linkGraph.noProject')}
      </span>
      <span className="font-current">{node.title.trim() || t('linkGraph.untitled')}</span>
      {node.locked ? (
        <span className="flex items-center gap-1 text-muted">
          <Lock aria-hidden size={12} />
          {t('linkGraph.locked')}
        </span>
      ) : (
        node.snippet && <span className="line-clamp-3 text-muted">{node.snippet}</span>
      )}
      <span className="text-subtle tabular-nums">{when ? `${counts} · ${when}` : counts}</span>
      {node.has_more && <span className="text-subtle">{t('linkGraph.hasMore')}</span>}
    </span>
  )
}
