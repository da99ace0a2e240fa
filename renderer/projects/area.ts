import { registerArea, useScopeStore } from '../shell'
import { ProjectQuestions } from './dialogs/project-questions'
import { ProjectPickerHost } from './picker/project-picker'
import { rememberActiveProject } from './projects-store'
import { readToday } from './tree/today-store'
import { projectOperations } from './use-projects'

registerArea({
  id: 'projects',
  readings: [{ read: projectOperations.fetchProjects }, { read: readToday }],
  overlays: [ProjectPickerHost, ProjectQuestions],
  listen: () =>
    useScopeStore.subscribe(({ scope }) => {
      if (scope.kind === 'project') rememberActiveProject(scope.projectId)
    }),
})
