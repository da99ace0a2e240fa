import { cn, useT } from '../../ui'
import type { SplitOrientation } from '../panes'
import { DropHint, useTabDropZone } from './drop-zone'
import { TAB_DRAG_MIME, TAB_REORDER_MIME } from './tabs/tab-drag'

export interface EdgeSplitZonesProps {
  onEdgeSplit(itemId: string, orientation: SplitOrientation): void
}

// While a tab is dragged over a single pane: dropped at the right edge or at the lower one,
// it opens in a pane of its own there. Where they meet, the lower one lies on top.
export function WorkspaceEdgeSplitZones({ onEdgeSplit }: EdgeSplitZonesProps) {
  return (
    <>
      <EdgeZone orientation="vertical" className="inset-y-0 right-0 w-[18%]" {...{ onEdgeSplit }} />
      <EdgeZone
        orientation="horizontal"
        className="inset-x-0 bottom-0 h-[18%]"
        {...{ onEdgeSplit }}
      />
    </>
  )
}

function EdgeZone({
  orientation,
  className,
  onEdgeSplit,
}: EdgeSplitZonesProps & { orientation: SplitOrientation; className: string }) {
  const t = useT()
  const { isHovered, zoneProps } = useTabDropZone(TAB_REORDER_MIME, itemId =>
    onEdgeSplit(itemId, orientation),
  )
  return (
    <div
      data-edge-split-zone={orientation}
      className={cn('absolute z-30', className)}
      {...zoneProps}
    >
      {isHovered && <DropHint label={t('workspacePane.splitHere')} />}
    </div>
  )
}

// Covers a pane while a tab of the other one is dragged.
export function PaneDropOverlay({ onDropTab }: { onDropTab(itemId: string): void }) {
  const t = useT()
  const { isHovered, zoneProps } = useTabDropZone(TAB_DRAG_MIME, onDropTab)
  return (
    <div data-pane-drop-overlay className="absolute inset-0 z-40" {...zoneProps}>
      {isHovered && <DropHint label={t('workspacePane.moveHere')} />}
    </div>
  )
}
