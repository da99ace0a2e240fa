/*
 * Shows the zoom factor as a percentage with buttons to step it down, up or back to the default.
 * The factor and the function that saves it come from useUiZoom, and the size of a step from
 * stepUiZoom, so the row itself holds no state.
 */
import { Minus, Plus } from 'lucide-react'
import {
  stepUiZoom,
  UI_ZOOM_DEFAULT,
  UI_ZOOM_MAX,
  UI_ZOOM_MIN,
} from '../../../shared/settings/ui-zoom'
import { useUiZoom } from '../../chrome'
import { Button, ICON_MD, useT } from '../../ui'
import { SettingsRow } from '../widgets'

// Shows the factor that is in force, whoever set it.
export function UiZoomRow({ storedFactor }: { storedFactor: number | undefined }) {
  const t = useT()
  // The stored factor may be undefined, so what is drawn and compared below is the factor the hook
  // returns.
  const { factor, save, hotkeyMod } = useUiZoom(storedFactor)
  // The step buttons stop at the limits and also beyond them, as they compare with <= and >=. The
  // percentage is rounded because 1.1 * 100 gives 110.00000000000001 in floating point. The reset
  // button is there only while the factor differs from the default.
  return (
    <SettingsRow
      anchorId="appearance.uiZoom"
      label={t('settings.uiZoom')}
      hint={t('settings.uiZoomHint', { mod: hotkeyMod })}
    >
      <div className="flex items-center gap-1">
        {factor !== UI_ZOOM_DEFAULT && (
          <Button
            variant="text"
            size="sm"
            className="px-2 text-chrome-xs"
            onClick={() => void save(UI_ZOOM_DEFAULT)}
          >
            {t('settings.uiZoomReset')}
          </Button>
        )}
        <Button
          size="sm"
          aria-label={t('settings.uiZoomOut')}
          disabled={factor <= UI_ZOOM_MIN}
          onClick={() => void save(stepUiZoom(factor, 'out'))}
        >
          <Minus aria-hidden size={ICON_MD} />
        </Button>
        <span className="min-w-12 text-center text-chrome-sm tabular-nums">
          {t('topbar.uiZoom', { percent: Math.round(factor * 100) })}
        </span>
        <Button
          size="sm"
          aria-label={t('settings.uiZoomIn')}
          disabled={factor >= UI_ZOOM_MAX}
          onClick={() => void save(stepUiZoom(factor, 'in'))}
        >
          <Plus aria-hidden size={ICON_MD} />
        </Button>
      </div>
    </SettingsRow>
  )
}
