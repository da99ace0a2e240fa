import { Waypoints } from 'lucide-react'
import { memo } from 'react'
import { itemRefLinkTotalCount } from '../../shared/items/links'
import { itemById, useItemsStore } from '../items'
import { useAppStore } from '../shell'
import { Button, ICON_MD, Tip, useT } from '../ui'
import { tabOf, useEditorStore } from '../workspace'
import { loadGraphView } from './graph-view'
import { useItemRefLinks } from './use-item-ref-links'

// Tells how many connections the open page has, and shows them.
export function ConnectionsButton({ itemId }: { itemId: string }) {
  const item = useItemsStore(state => itemById(state.items, itemId))
  const body = useEditorStore(state => {
    const tab = tabOf(state, itemId)
    return tab?.loading ? null : tab?.body
  })
  const { outboundCount, backlinkCount } = useItemRefLinks(item, body)
  const total = itemRefLinkTotalCount(outboundCount, backlinkCount)
  return item && <CountButton itemId={itemId} total={total} />
}

// The text changes with every letter, the number hardly ever.
const CountButton = memo(({ itemId, total }: { itemId: string; total: number | null }) => {
  const t = useT()
  const isEmpty = total === 0
  return (
    <Tip content={t(isEmpty ? 'itemLinks.emptyHint' : 'connections.tooltip')}>
      {/* Not natively disabled: its tip tells how connections arise. */}
      <Button
        size="sm"
        aria-label={
          total === null ? t('connections.tooltip') : t('connections.buttonAria', { count: total })
        }
        aria-disabled={isEmpty || undefined}
        onPointerEnter={() => void loadGraphView()}
        onClick={() => isEmpty || useAppStore.getState().openConnections(itemId)}
      >
        <Waypoints aria-hidden size={ICON_MD} />
        {/* Keeps its place while the number is on its way. */}
        <span className="min-w-[1ch] text-chrome-xs tabular-nums">{total}</span>
      </Button>
    </Tip>
  )
})
