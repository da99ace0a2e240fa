import { useShell } from '../app'
import { MoveToTreeDialogHost } from '../items'
import { ProjectPickerHost, useProjectsStore } from '../projects'
import { useAppStore } from '../shell'

// The questions that any part of the window may ask, also while the sidebar is closed.
export function SidebarOverlays() {
  const { handlers, space, today } = useShell()
  const projects = useProjectsStore(state => state.projects)
  const defaultSpaceName = useAppStore(state => state.defaultSpaceName)
  const folders = space.workspaceFolders
  return (
    <>
      <ProjectPickerHost folders={folders} onAddProject={handlers.openCreateProject} />
      <MoveToTreeDialogHost
        projects={projects}
        folders={folders}
        itemFoldersByProject={today?.itemFoldersByProject ?? {}}
        defaultSpaceName={defaultSpaceName}
      />
    </>
  )
}
