import { Settings } from 'lucide-react'
import { registerArea, useAppStore } from '../shell'
import { SettingsOverlay } from './settings-overlay'

registerArea({
  id: 'settings',
  overlays: [SettingsOverlay],
  rail: {
    label: 'viewRail.settings',
    tip: 'viewRail.settings',
    icon: Settings,
    open: () => useAppStore.getState().openSettings(),
  },
})
