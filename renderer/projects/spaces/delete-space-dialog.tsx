/*
 * Asks for confirmation before a space is deleted and lets the user choose where its contents go.
 * Each choice of target asks the backend for a preview of what happens to the cards, and the
 * deletion can be confirmed only once that preview has arrived. Confirming deletes the space with
 * the chosen target and then closes the dialog.
 */
import { useEffect, useState } from 'react'
import type { RemapPreview } from '../../../shared/channels/kanban'
import {
  DEFAULT_SPACE_ID,
  filterFoldersBySpace,
  type WorkspaceSpace,
} from '../../../shared/projects/spaces'
import { useAppStore } from '../../shell'
import { ConfirmDialog, invoke, Select, useT } from '../../ui'
import { folderOperations } from '../use-folders'
import { localizedDefaultSpaceName } from './default-space'
import { useSpaces } from './use-spaces'

export interface DeleteSpaceDialogProps {
  // Null: the dialog is closed.
  space: WorkspaceSpace | null
  spaces: readonly WorkspaceSpace[]
  onClose(): void
}

// Deletes a space. What it held moves to another one, which the user chooses here.
export function DeleteSpaceDialog({ space, ...props }: DeleteSpaceDialogProps) {
  // The key gives each space a fresh dialog, so a target chosen for one space isn't carried over
  // to the next.
  return space && <OpenDialog key={space.id} space={space} {...props} />
}

function OpenDialog({
  space,
  spaces,
  onClose,
}: DeleteSpaceDialogProps & { space: WorkspaceSpace }) {
  const t = useT()
  const { deleteSpace } = useSpaces()
  const [targetId, setTargetId] = useState(DEFAULT_SPACE_ID)
  const [isDeleting, setIsDeleting] = useState(false)
  const hasFolders = useHasFolders(space.id)
  const preview = useRemapPreview(space.id, targetId)
  const savedName = useAppStore(state => state.defaultSpaceName)
  const defaultName = localizedDefaultSpaceName(savedName, t)
  // The default space comes first under its localized name and is filtered from the rest, so it
  // isn't listed twice. The space being deleted can't be its own target.
  const targets = [
    { value: DEFAULT_SPACE_ID, label: defaultName },
    ...spaces
      .filter(({ id }) => id !== DEFAULT_SPACE_ID && id !== space.id)
      .map(({ id, name }) => ({ value: id, label: name })),
  ]
  // Shown only when both hold: the target is the default space and there are folders below the
  // deleted one.
  const warning =
    targetId === DEFAULT_SPACE_ID && hasFolders
      ? t('spaces.deleteFlatWarning', { name: defaultName })
      : ''

  return (
    <ConfirmDialog
      open
      destructive
      title={t('spaces.deleteTitle', { name: space.name })}
      message={t('spaces.deleteMessage') + warning}
      confirmLabel={t('spaces.deleteConfirm')}
      confirmDisabled={isDeleting || preview.kind !== 'ready'}
      onCancel={onClose}
      onConfirm={async () => {
        // Locks the confirm button and the choice of target while the deletion runs.
        setIsDeleting(true)
        await deleteSpace(space.id, targetId)
        setIsDeleting(false)
        onClose()
      }}
    >
      <p className="mt-4 mb-1.5 text-chrome-xs text-subtle">{t('spaces.transferLabel')}</p>
      <Select
        ariaLabel={t('spaces.transferAria')}
        value={targetId}
        options={targets}
        disabled={isDeleting}
        onChange={setTargetId}
      />
      {preview.kind === 'ready' && preview.count > 0 && (
        <p className="mt-3 text-chrome-sm text-muted">
          {t('spaces.deleteRemapNote', { count: preview.count, label: preview.targetColumnLabel })}
        </p>
      )}
      {preview.kind === 'failed' && (
        <p role="alert" className="mt-3 text-chrome-sm text-danger">
          {preview.message || t('spaces.deleteFailed')}
        </p>
      )}
    </ConfirmDialog>
  )
}

// Folders below the space's own one, from times when folders could be nested.
function useHasFolders(spaceId: string): boolean {
  const [hasFolders, setHasFolders] = useState(false)
  useEffect(() => {
    // Keeps an answer for an earlier space, or one that comes after closing, from being stored.
    let isAlive = true
    folderOperations.listFolders().then(
      folders => isAlive && setHasFolders(filterFoldersBySpace(folders, spaceId).length > 0),
      () => {},
    )
    return () => {
      isAlive = false
    }
  }, [spaceId])
  return hasFolders
}

/**
 * The count and the column's name exist only in the "ready" state, so they can't be read before
 * the answer is there.
 */
type PreviewState =
  { kind: 'loading' } | ({ kind: 'ready' } & RemapPreview) | { kind: 'failed'; message: string }

// What happens to the cards when the target's board lacks their column.
function useRemapPreview(spaceId: string, targetId: string): PreviewState {
  const [preview, setPreview] = useState<PreviewState>({ kind: 'loading' })
  useEffect(() => {
    let isAlive = true
    // Each run of the effect has its own flag. If the user picks A and then B, a late answer for A
    // finds its flag false and is dropped.
    const show = (next: PreviewState) => isAlive && setPreview(next)
    // Goes back to loading for each new target. Otherwise the previous target's count would stay
    // on screen and the deletion could be confirmed on it.
    show({ kind: 'loading' })
    // The default space is sent as null, not by its id. An error without a message of its own ends
    // as an empty text, for which the dialog shows its general one.
    invoke('kanban:remap-preflight', {
      kind: 'delete-space',
      folderId: spaceId,
      targetFolderId: targetId === DEFAULT_SPACE_ID ? null : targetId,
    }).then(
      answer => show({ kind: 'ready', ...answer }),
      error => show({ kind: 'failed', message: error instanceof Error ? error.message : '' }),
    )
    return () => {
      isAlive = false
    }
  }, [spaceId, targetId])
  return preview
}
