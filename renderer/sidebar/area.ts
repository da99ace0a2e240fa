import { matchesSidebarHotkey, registerArea, useAppStore } from '../shell'
import { ProjectDialogs } from './project-dialogs'
import { Sidebar } from './sidebar'

registerArea({
  id: 'sidebar',
  view: Sidebar,
  overlays: [ProjectDialogs],
  hotkeys: [
    {
      action: 'hotkeys.global.sidebar',
      matches: matchesSidebarHotkey,
      run: () => useAppStore.getState().toggleSidebar(),
    },
  ],
})
