/*
 * Mounts the create and the edit dialog for projects. Both follow the store behind
 * useProjectDialogs: isCreating opens the first, a non-null edited the second, and closing either
 * one writes that state back. A request to edit that arrives through the app store becomes a call
 * of projectActions.editProject as soon as the project is in the list.
 */
import { useEffect } from 'react'
import {
  NO_FOLDERS,
  ProjectModal,
  projectActions,
  useProjectDialogs,
  useProjectsStore,
  useTreeStore,
} from '../projects'
import { commandOf, useAppStore } from '../shell'
import { armStarterPage, closeAndCreateStarterPage } from './starter-page'

// The dialogs that make a project and edit one. Any part of the window can ask for them.
export function ProjectDialogs() {
  const { isCreating, edited } = useProjectDialogs()
  // The project in the list wins over the one kept in edited, so changes made while the dialog is
  // open show in it. If the list lacks it, edited itself is used.
  const project = useProjectsStore(
    state => state.projects.find(({ id }) => id === edited?.id) ?? edited,
  )
  const folders = useTreeStore(state => state.tree?.folders ?? NO_FOLDERS)
  useEditRequests()
  return (
    <>
      <ProjectModal
        mode="create"
        open={isCreating}
        folders={folders}
        onClose={() =>
          closeAndCreateStarterPage(() => useProjectDialogs.setState({ isCreating: false }))
        }
        onCreate={async input => {
          const project = await projectActions.createProject(input)
          armStarterPage(project.id)
          return project
        }}
        onImport={commandOf('importNotes')}
      />
      <ProjectModal
        mode="edit"
        open={edited !== null}
        project={project ?? undefined}
        folders={folders}
        onClose={() => useProjectDialogs.setState({ edited: null })}
        onUpdate={(id, change) => projectActions.updateProject({ id, ...change })}
        onArchive={projectActions.archiveProject}
        onUnarchive={projectActions.unarchiveProject}
      />
    </>
  )
}

// The project may still be on its way.
function useEditRequests(): void {
  const requestedId = useAppStore(state => state.projectEditRequestId)
  const isKnown = useProjectsStore(state => state.projects.some(({ id }) => id === requestedId))
  useEffect(() => {
    // Both values are dependencies, so a request for a project not yet in the list waits in the
    // store, and the effect runs again when the project arrives.
    if (!requestedId || !isKnown) return
    useAppStore.getState().clearProjectEditRequest()
    projectActions.editProject(requestedId)
  }, [requestedId, isKnown])
}
