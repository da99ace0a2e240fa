import { Calendar } from 'lucide-react'
import { lazy } from 'react'
import { registerArea, useAppStore } from '../shell'
import { useSidebarSurfaceMode } from '../workspace'

registerArea({
  id: 'calendar',
  view: lazy(async () => ({ default: (await import('./calendar-screen')).CalendarScreen })),
  rail: {
    label: 'viewRail.calendar',
    tip: 'viewRail.calendar',
    icon: Calendar,
    useIsActive() {
      const isCovered = useSidebarSurfaceMode() === 'documents'
      return useAppStore(state => state.currentView) === 'calendar' && !isCovered
    },
    open: () => useAppStore.getState().setCurrentView('calendar'),
  },
  keyGroup: 'calendar',
})
