/*
 * Registers projects with the shell: what to read, what to draw over the window, how to close it
 * and what to follow. The readings end by moving on from a current project that has vanished.
 */
import { registerArea, useScopeStore } from '../shell'
import { useFolderToDelete } from './actions/folder-actions'
import { moveOn, useProjectDialogs } from './actions/project-actions'
import { ProjectQuestions } from './dialogs/project-questions'
import { usePickerStore } from './picker/picker-store'
import { ProjectPickerHost } from './picker/project-picker'
import { findProject, rememberActiveProject, useProjectsStore } from './projects-store'
import { followClock, readTree } from './tree/tree-store'
import { projectOperations } from './use-projects'

registerArea({
  id: 'projects',
  readings: [{ read: readProjects }, { read: readTree }],
  overlays: [ProjectPickerHost, ProjectQuestions],
  closeOverlays() {
    usePickerStore.getState().closePicker()
    useFolderToDelete.setState({ id: null })
    // The state is merged, so the dialogs for creating and editing stay as they are.
    useProjectDialogs.setState({ toDelete: null })
  },
  listen() {
    const stops = [
      useScopeStore.subscribe(({ scope }) => {
        if (scope.kind === 'project') rememberActiveProject(scope.projectId)
      }),
      followClock(),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  },
})

async function readProjects(): Promise<void> {
  // Taken before the fetch, to compare with what is there after it: with a and b before and only b
  // after, a counts as gone.
  const { projects } = useProjectsStore.getState()
  await projectOperations.fetchProjects()
  // Another device can have deleted the one that is open.
  moveOn(projects.flatMap(({ id }) => (findProject(id) ? [] : [id])))
}
