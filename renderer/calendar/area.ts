/*
 * Registers the calendar with the shell: a screen loaded on demand, its rail button and its key
 * group.
 */
import { Calendar } from 'lucide-react'
import { lazy } from 'react'
import { registerArea, useAppStore } from '../shell'
import { useSidebarSurfaceMode } from '../workspace'

const loadScreen = () => import('./calendar-screen')

registerArea({
  id: 'calendar',
  view: lazy(async () => ({ default: (await loadScreen()).CalendarScreen })),
  loadAhead: loadScreen,
  rail: {
    label: 'viewRail.calendar',
    tip: 'viewRail.calendar',
    icon: Calendar,
    useIsActive() {
      // The current view can still be 'calendar' while documents cover it, so the button asks for
      // both.
      const isCovered = useSidebarSurfaceMode() === 'documents'
      return useAppStore(state => state.currentView) === 'calendar' && !isCovered
    },
    open: () => useAppStore.getState().setCurrentView('calendar'),
  },
  keyGroup: 'calendar',
})
