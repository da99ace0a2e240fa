/*
 * Keeps three confirmation dialogs mounted, each opened by a store that holds something other than
 * null. Confirming a deletion runs its action through `runOnce` under a key of its own, and
 * cancelling sets the store back to null. The third question, about cards changing their column,
 * takes both its answers from the remap store.
 */
import { refreshSoon, runOnce } from '../../shell'
import { ConfirmDialog, useT } from '../../ui'
import { folderActions, useFolderToDelete } from '../actions/folder-actions'
import { projectActions, useProjectDialogs } from '../actions/project-actions'
import { remapConfirmPresentation, useRemapConfirm } from '../remap-confirm'
import { useProjectNames } from '../spaces/project-names'

// What is asked before a project or a folder of projects goes, or before cards change their
// column with it.
export function ProjectQuestions() {
  const t = useT()
  const folderId = useFolderToDelete(state => state.id)
  const project = useProjectDialogs(state => state.toDelete)
  const nameOf = useProjectNames()
  // The dialog stays mounted while nothing is to be deleted, so there has to be a name even then.
  const name = project ? nameOf(project) : ''
  return (
    <>
      <ConfirmDialog
        open={folderId !== null}
        title={t('app.deleteFolderTitle')}
        message={t('app.deleteFolderMessage')}
        confirmLabel={t('app.delete')}
        destructive
        onConfirm={() => runOnce('folder', folderActions.deleteFolder)}
        onCancel={() => useFolderToDelete.setState({ id: null })}
      />
      <ConfirmDialog
        open={project !== null}
        title={t('app.deleteProjectTitle')}
        message={
          project && project.items > 0
            ? t('app.deleteProjectMessage', { name, items: project.items })
            : t('app.deleteProjectEmptyMessage', { name })
        }
        confirmLabel={t('app.delete')}
        destructive
        onConfirm={() => runOnce('project', projectActions.deleteProject)}
        onCancel={() => useProjectDialogs.setState({ toDelete: null })}
      />
      <RemapQuestion />
    </>
  )
}

/**
 * A component of its own, so that a change of the pending remap renders this question and not the
 * two others.
 */
function RemapQuestion() {
  const t = useT()
  const { pending, confirm, cancel } = useRemapConfirm()
  // Null when nothing is pending. The closed dialog then gets empty texts.
  const text = pending && remapConfirmPresentation(t, pending)
  return (
    <ConfirmDialog
      open={pending !== null}
      title={text?.title ?? ''}
      message={text?.message ?? ''}
      confirmLabel={text?.confirmLabel}
      onConfirm={confirm}
      onCancel={() => {
        cancel()
        // Views that show the change already go back to what is stored.
        refreshSoon()
      }}
    />
  )
}
