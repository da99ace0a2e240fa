/*
 * Shows the zoom as a percentage and asks for a factor of 1 when clicked. It keeps no state: the
 * pill goes once `useUiZoom` reports 1.
 */
import { Scaling } from 'lucide-react'
import { Button, cn, ICON_SM, NO_DRAG_CLASS, Tip, useT } from '../ui'
import { useUiZoom } from './use-ui-zoom'

// Shows that the window is zoomed; a click ends it.
export function UiZoomPill() {
  const t = useT()
  const { factor, save, hotkeyMod } = useUiZoom()
  // Compares the factor before rounding, so only exactly 1 hides the pill.
  if (factor === 1) return null
  const params = { percent: Math.round(factor * 100), mod: hotkeyMod }
  return (
    <Tip content={t('topbar.uiZoomTip', params)}>
      <Button
        size="sm"
        aria-label={t('topbar.uiZoomAria', params)}
        data-testid="ui-zoom-pill"
        data-factor={factor}
        className={cn('gap-1 font-text text-chrome-xs', NO_DRAG_CLASS)}
        onClick={() => void save(1)}
      >
        <Scaling aria-hidden size={ICON_SM} />
        <span className="min-w-10 text-center tabular-nums">{t('topbar.uiZoom', params)}</span>
      </Button>
    </Tip>
  )
}
