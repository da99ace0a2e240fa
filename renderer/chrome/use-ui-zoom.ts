import { useCallback, useEffect, useState } from 'react'
import { sanitizeUiZoom, UI_ZOOM_DEFAULT } from '../../shared/settings/ui-zoom'
import { invoke, modLabel, on, uiPlatform, useT, useToastStore } from '../ui'

// The zoom of the whole window, as the backend has applied it.
export function useUiZoomFactor(initialFactor: number = UI_ZOOM_DEFAULT, enabled = true): number {
  const [factor, setFactor] = useState(() => sanitizeUiZoom(initialFactor))

  useEffect(() => {
    if (!enabled) return
    // What the backend pushes is newer than the settings that were asked for before.
    let isSettled = false
    const stopListening = on('ui:zoom-changed', pushed => {
      isSettled = true
      setFactor(pushed.factor)
    })
    invoke('settings:get').then(
      ({ uiZoom }) => {
        if (!isSettled) setFactor(sanitizeUiZoom(uiZoom ?? UI_ZOOM_DEFAULT))
      },
      () => {},
    )
    return () => {
      isSettled = true
      stopListening()
    }
  }, [enabled])

  return factor
}

export function useUiZoom(initialFactor?: number) {
  const t = useT()
  const factor = useUiZoomFactor(initialFactor)

  // The new factor shows when the backend tells that it is in force.
  const save = useCallback(
    async (next: number) => {
      if (next === factor) return
      try {
        await invoke('settings:save', { uiZoom: next })
      } catch {
        useToastStore.getState().push(t('settings.uiZoomSaveFailed'), 'error')
      }
    },
    [factor, t],
  )
  return { factor, save, hotkeyMod: modLabel(uiPlatform()) }
}
