import { sanitizeUiZoom } from '../../shared/settings/ui-zoom'
import type { Basis } from '../basis'

type ZoomContext = Pick<Basis, 'settings' | 'host' | 'emit' | 'log'>

// A zoom gesture in the main window: keeps the new factor and shows it.
export function setZoom(context: ZoomContext, factor: number): void {
  context.settings.save({ uiZoom: sanitizeUiZoom(factor) })
  showZoom(context)
}

// Applies the stored zoom. Pages hear of it afterwards, also when it did not
// change: they wait for it.
export async function showZoom({ settings, host, emit, log }: ZoomContext): Promise<void> {
  const storedZoom = () => sanitizeUiZoom(settings.onDevice().uiZoom)
  try {
    await host.window.setZoom(storedZoom())
  } catch (error) {
    log.error('ui zoom', error)
  }
  emit('ui:zoom-changed', { factor: storedZoom() })
}
