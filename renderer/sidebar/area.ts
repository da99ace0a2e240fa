/*
 * Registers the sidebar with the shell when imported: its view, the project dialogs laid over it,
 * and a palette command that toggles it by hotkey.
 */
import { useProjectDialogs } from '../projects'
import { matchesSidebarHotkey, registerArea, useAppStore } from '../shell'
import { ProjectDialogs } from './project-dialogs'
import { Sidebar } from './sidebar'

registerArea({
  id: 'sidebar',
  view: Sidebar,
  overlays: [ProjectDialogs],
  // Resets creating and editing together, whichever is open.
  closeOverlays: () => useProjectDialogs.setState({ isCreating: false, edited: null }),
  palette: [
    {
      id: 'view-toggle-sidebar',
      group: 'view',
      title: 'palette.toggleSidebar',
      hotkey: { action: 'hotkeys.global.sidebar', matches: matchesSidebarHotkey },
      run: () => useAppStore.getState().toggleSidebar(),
    },
  ],
})
