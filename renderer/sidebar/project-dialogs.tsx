import { useEffect } from 'react'
import { flushSync } from 'react-dom'
import {
  NO_FOLDERS,
  ProjectModal,
  projectActions,
  useProjectDialogs,
  useProjectsStore,
  useTodayStore,
} from '../projects'
import { commandOf, useAppStore } from '../shell'
import { holdKeysOfDialog } from '../workspace'
import { armStarterPage, closeAndCreateStarterPage } from './starter-page'

// The dialogs that make a project and edit one. Any part of the window can ask for them.
export function ProjectDialogs() {
  const { isCreating, edited } = useProjectDialogs()
  const project = useProjectsStore(
    state => state.projects.find(({ id }) => id === edited?.id) ?? edited,
  )
  const folders = useTodayStore(state => state.today?.folders ?? NO_FOLDERS)
  useEditRequests()
  return (
    <>
      <ProjectModal
        mode="create"
        open={isCreating}
        folders={folders}
        onClose={() =>
          leave(() =>
            closeAndCreateStarterPage(() => useProjectDialogs.setState({ isCreating: false })),
          )
        }
        onCreate={input =>
          holdKeysWhile(async () => {
            const project = await projectActions.createProject(input)
            armStarterPage(project.id)
          })
        }
        onImport={commandOf('importNotes')}
      />
      <ProjectModal
        mode="edit"
        open={edited !== null}
        project={project ?? undefined}
        folders={folders}
        onClose={() => leave(() => flushSync(() => useProjectDialogs.setState({ edited: null })))}
        onUpdate={(id, change) =>
          holdKeysWhile(() => projectActions.updateProject({ id, ...change }))
        }
        onArchive={projectActions.archiveProject}
        onUnarchive={projectActions.unarchiveProject}
      />
    </>
  )
}

// What is typed while a dialog saves is for the page that comes behind it.
let writeHeldKeys: (() => void) | null = null

async function holdKeysWhile(save: () => Promise<unknown>): Promise<void> {
  const write = holdKeysOfDialog()
  try {
    await save()
    writeHeldKeys = write
  } catch (error) {
    write()
    throw error
  }
}

function leave(close: () => void): void {
  close()
  writeHeldKeys?.()
  writeHeldKeys = null
}

// The project may still be on its way.
function useEditRequests(): void {
  const requestedId = useAppStore(state => state.projectEditRequestId)
  const isKnown = useProjectsStore(state => state.projects.some(({ id }) => id === requestedId))
  useEffect(() => {
    if (!requestedId || !isKnown) return
    useAppStore.getState().clearProjectEditRequest()
    projectActions.editProject(requestedId)
  }, [requestedId, isKnown])
}
