/*
 * Lists linked pages as rows, each with a button that goes to the page and, where more links lead
 * on from it, a second one that shows those. Both only report to the parent, the first with the
 * whole row and the second with its id. Long lists are drawn in portions, and a last row asks for
 * the next one.
 */
import { Waypoints } from 'lucide-react'
import type { LinkListRow } from '../../shared/items/lists'
import { Button, LIST_RENDER_CAP, ShowMoreRow, Tip, useListRenderCap, useT } from '../ui'
import { linkNodeIcon } from './link-nodes'

export interface ItemLinkListProps {
  rows: readonly LinkListRow[]
  onNavigate(row: LinkListRow): void
  // Shows the connections of the row's own item.
  onDrill(id: string): void
}

export function ItemLinkList({ rows, onNavigate, onDrill }: ItemLinkListProps) {
  const t = useT()
  // Only the visible rows are drawn. The next chunk is the number of rows that the last row offers
  // to add; at zero that row is gone.
  const { visible, nextChunk, showMore } = useListRenderCap(rows, LIST_RENDER_CAP, '')
  return (
    <ul className="flex flex-col gap-1">
      {visible.map(row => {
        // The two buttons of a row are siblings, since a button may not contain another.
        const Icon = linkNodeIcon(row)
        return (
          <li key={row.id} className="flex items-center gap-1 rounded-sm hover:bg-hover">
            <button
              type="button"
              className="flex h-control-lg min-w-0 flex-1 items-center gap-2 rounded-sm px-2 text-left text-chrome-md"
              onClick={() => onNavigate(row)}
            >
              <Icon aria-hidden size={13} className="shrink-0 text-muted opacity-70" />
              <span className="truncate">{row.title}</span>
              {row.project_name && (
                <span className="max-w-2/5 shrink-0 truncate text-chrome-xs text-subtle">
                  ({row.project_name})
                </span>
              )}
            </button>
            {row.beyond > 0 && (
              <Tip content={t('itemLinks.drill')}>
                <Button
                  size="xs"
                  className="mr-1 gap-1 px-1.5 text-chrome-xs tabular-nums"
                  aria-label={t('itemLinks.drillAria', { title: row.title, count: row.beyond })}
                  onClick={() => onDrill(row.id)}
                >
                  <Waypoints aria-hidden size={12} />
                  {row.beyond}
                </Button>
              </Tip>
            )}
          </li>
        )
      })}
      {nextChunk > 0 && (
        <li>
          <ShowMoreRow className="px-2" count={nextChunk} onClick={showMore} />
        </li>
      )}
    </ul>
  )
}
