/*
 * Two dialogs that change a version already stored: one names it, the other deletes it after a
 * warning. Both send their request first, and only when it succeeds tell so, raise the version
 * epoch and close.
 */
import type { HistoryVersion } from '../../shared/channels/history'
import { ConfirmDialog, invoke, localizeIpcError, useLocaleTag, useT, useToastStore } from '../ui'
import { bumpVersionEpoch } from './version-checkout'
import { VersionNameForm } from './version-name-form'
import { formatVersionWhen } from './version-rules'

interface VersionDialogProps {
  version: HistoryVersion
  onClose(): void
}

/**
 * Taken from the store without a hook, so toasts that come and go don't draw the dialogs again.
 */
const toast = useToastStore.getState().push

// Gives a version a name, or another one.
export function VersionNameDialog({ version, onClose }: VersionDialogProps) {
  const t = useT()

  async function save(name: string) {
    try {
      await invoke('versions:rename', { id: version.id, label: name })
    } catch (error) {
      toast(localizeIpcError(error, t('history.renameFailed')), 'info')
      // The dialog stays open, so the user can try again or cancel.
      return
    }
    toast(t('history.renamed'), 'info')
    // Makes open banners and lists read the versions again, which would otherwise show the old
    // name.
    bumpVersionEpoch()
    onClose()
  }

  // Only the label of a `named` version is put into the field. Any other version starts empty.
  return (
    <VersionNameForm
      title={t('history.versionNameTitle')}
      name={(version.kind === 'named' && version.label) || ''}
      placeholder={t('history.renamePlaceholder')}
      label={t('history.versionNameTitle')}
      needsName
      onSave={save}
      onClose={onClose}
    />
  )
}

export function VersionDeleteDialog(props: VersionDialogProps & { name: string }) {
  const { version, name, onClose } = props
  const t = useT()
  const when = formatVersionWhen(version.created_at, useLocaleTag())

  async function remove() {
    try {
      await invoke('versions:delete', { id: version.id })
    } catch (error) {
      toast(localizeIpcError(error, t('history.deleteFailed')), 'info')
      // Nothing was deleted, so the epoch stays as it is.
      return
    }
    toast(t('history.deleted'), 'info')
    bumpVersionEpoch()
    onClose()
  }

  return (
    <ConfirmDialog
      open
      destructive
      title={t('history.deleteTitle')}
      message={`${name} · ${when}. ${t('history.deleteWarning')}`}
      confirmLabel={t('history.delete')}
      onConfirm={() => void remove()}
      onCancel={onClose}
    />
  )
}
