import { useMemo } from 'react'
import type { Project, ProjectFolder, ProjectItemFolder } from '../../../shared/records'
import { localizedDefaultSpaceName } from '../../projects'
import { useT } from '../../ui'
import { type MoveDialogRequest, useMoveDialogStore } from './move-dialog-store'
import { MoveTargetDialog } from './move-target-dialog'
import { buildCalendarTreeMoveTargets } from './move-targets'
import { useMoveToTree } from './move-to-tree'

export interface MoveToTreeDialogHostProps {
  projects: readonly Project[]
  folders: readonly ProjectFolder[]
  itemFoldersByProject: Readonly<Record<string, readonly ProjectItemFolder[]>>
  // As it was saved.
  defaultSpaceName?: string | null
}

// Takes items of board and calendar to a place in the tree, when one of them asks for it.
export function MoveToTreeDialogHost(props: MoveToTreeDialogHostProps) {
  const request = useMoveDialogStore(state => state.request)
  return request && <RequestDialog key={request.itemId} request={request} {...props} />
}

function RequestDialog({
  request,
  projects,
  folders,
  itemFoldersByProject,
  defaultSpaceName,
}: MoveToTreeDialogHostProps & { request: MoveDialogRequest }) {
  const t = useT()
  const { moveToTree } = useMoveToTree()
  const { close } = useMoveDialogStore.getState()
  const { hasSchedule, onBoard, recurring } = request
  const spaceName = localizedDefaultSpaceName(defaultSpaceName, t)
  const options = useMemo(
    () =>
      buildCalendarTreeMoveTargets({
        projects,
        folders,
        itemFoldersByProject,
        defaultSpaceName: spaceName,
        currentProjectId: request.projectId,
        currentFolderId: request.folderId,
        onBoard: request.onBoard,
      }),
    [projects, folders, itemFoldersByProject, spaceName, request],
  )
  const effects = [
    onBoard && t('moveToTree.willLeaveBoard'),
    hasSchedule && t('moveToTree.willClearDate'),
    recurring && t('moveToTree.willClearRecurrence'),
  ]

  return (
    <MoveTargetDialog
      open
      title={t('moveToTree.title')}
      currentTip={t('moveDialog.currentItem')}
      notice={effects.filter(Boolean).join(' · ')}
      options={options}
      onClose={close}
      onConfirm={({ projectId = request.projectId, folderId }) => {
        close()
        void moveToTree({
          itemId: request.itemId,
          projectId,
          folderId,
          clearSchedule: hasSchedule || recurring,
        })
      }}
    />
  )
}
