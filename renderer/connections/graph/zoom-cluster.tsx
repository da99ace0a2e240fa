/*
 * Shows three buttons in the bottom right corner of the nearest positioned ancestor, for zooming
 * out, zooming in and fitting the view. It holds no state and doesn't touch the canvas: each press
 * goes to a callback of the parent.
 */
import type { LucideIcon } from 'lucide-react'
import { Minus, Plus, Scan } from 'lucide-react'
import type { MessageKey } from '../../../shared/messages'
import { Button, ICON_MD, Tip, useT } from '../../ui'

export interface ZoomClusterProps {
  onZoomOut(): void
  onZoomIn(): void
  onFit(): void
}

export function ZoomCluster({ onZoomOut, onZoomIn, onFit }: ZoomClusterProps) {
  return (
    <div className="absolute right-3 bottom-3 z-10 flex rounded-md bg-raised shadow-float">
      <ZoomButton label="linksGraph.zoomOut" icon={Minus} onClick={onZoomOut} />
      <ZoomButton label="linksGraph.zoomIn" icon={Plus} onClick={onZoomIn} />
      <ZoomButton label="linksGraph.fit" icon={Scan} onClick={onFit} />
    </div>
  )
}

/**
 * The icon is hidden from screen readers, so the label serves as accessible name as well as
 * tooltip.
 */
function ZoomButton(props: { label: MessageKey; icon: LucideIcon; onClick(): void }) {
  const { label, icon: Icon, onClick } = props
  const t = useT()
  return (
    <Tip content={t(label)}>
      <Button size="sm" aria-label={t(label)} onClick={onClick}>
        <Icon aria-hidden size={ICON_MD} />
      </Button>
    </Tip>
  )
}
