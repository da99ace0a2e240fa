import { registerArea, useScopeStore } from '../shell'
import { useFolderToDelete } from './actions/folder-actions'
import { useProjectDialogs } from './actions/project-actions'
import { ProjectQuestions } from './dialogs/project-questions'
import { usePickerStore } from './picker/picker-store'
import { ProjectPickerHost } from './picker/project-picker'
import { rememberActiveProject } from './projects-store'
import { readToday } from './tree/today-store'
import { projectOperations } from './use-projects'

registerArea({
  id: 'projects',
  readings: [{ read: projectOperations.fetchProjects }, { read: readToday }],
  overlays: [ProjectPickerHost, ProjectQuestions],
  closeOverlays() {
    usePickerStore.getState().closePicker()
    useFolderToDelete.setState({ id: null })
    useProjectDialogs.setState({ toDelete: null })
  },
  listen: () =>
    useScopeStore.subscribe(({ scope }) => {
      if (scope.kind === 'project') rememberActiveProject(scope.projectId)
    }),
})
