/*
 * Mounts the same modal twice, once to make a project and once to edit one, and opens each from
 * the shell store: a flag opens the first, a project put in `editedProject` opens the second.
 * Closing the edit dialog sets that field back to null. What the dialogs send goes to the handlers
 * of `useShell`, and both get the same workspace folders.
 */
import { useShell, useShellStore } from '../../app'
import { areaOf, useAppStore } from '../../shell'
import { ProjectModal } from './project-modal'

// The dialogs that make a project and edit one, opened by the root's store.
export function ProjectDialogs() {
  const { handlers, space } = useShell()
  const isCreating = useShellStore(state => state.isCreatingProject)
  const editedProject = useShellStore(state => state.editedProject)
  const folders = space.workspaceFolders
  return (
    <>
      <ProjectModal
        mode="create"
        open={isCreating}
        folders={folders}
        onClose={handlers.closeCreateProject}
        onCreate={handlers.createProject}
        onImport={areaOf('import') && (() => useAppStore.getState().setImportWizardOpen(true))}
      />
      <ProjectModal
        mode="edit"
        open={editedProject !== null}
        project={editedProject ?? undefined}
        folders={folders}
        onClose={() => useShellStore.setState({ editedProject: null })}
        onUpdate={(id, change) => handlers.updateProject({ id, ...change })}
        onArchive={handlers.archiveProject}
        onUnarchive={handlers.unarchiveProject}
      />
    </>
  )
}
