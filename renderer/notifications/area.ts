import { useEffect } from 'react'
import { registerArea, useAppStore } from '../shell'
import { openInProject } from '../workspace'
import { useEventNotifications } from './event-notifications'

registerArea({ id: 'notifications', overlays: [Reminders] })

const navigation: Parameters<typeof useEventNotifications>[0] = {
  onOpenItem: ({ itemId, ...item }) => openInProject({ id: itemId, ...item }),
  onOpenCalendar() {
    const { leaveScope, setCurrentView } = useAppStore.getState()
    // Several can be of any project, not only of the one that is open.
    leaveScope()
    setCurrentView('calendar')
  },
}

// Shows nothing itself: its reminders are toasts.
function Reminders() {
  const { claim } = useEventNotifications(navigation)
  // What came due before the store was open.
  useEffect(
    () =>
      useAppStore.subscribe((state, before) => {
        if (!before.storageOpen && state.storageOpen) void claim()
      }),
    [claim],
  )
  return null
}
