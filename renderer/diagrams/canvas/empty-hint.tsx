/*
 * Shows two lines of help over the canvas, the first with the palette's hotkey, and lets the
 * pointer through to what lies beneath.
 */
import { formatHotkey, uiPlatform, useT } from '../../ui'
import { SHAPE_PALETTE_HOTKEY } from '../shapes/palette-sidebar'

export function EmptyHint() {
  const t = useT()
  const hotkey = formatHotkey(SHAPE_PALETTE_HOTKEY, uiPlatform())
  return (
    <div className="pointer-events-none absolute inset-x-4 top-6 z-10 text-center text-chrome-sm text-subtle">
      <p>{t('excalidrawCanvas.emptyHintShapes', { hotkey })}</p>
      <p>{t('excalidrawCanvas.emptyHintText')}</p>
    </div>
  )
}
