import { type FormEvent, useState } from 'react'
import type { HistoryVersion } from '../../shared/channels/history'
import {
  Button,
  ConfirmDialog,
  DIALOG_BUTTON_CLASS,
  Input,
  invoke,
  localizeIpcError,
  ModalShell,
  useLocaleTag,
  useT,
  useToastStore,
} from '../ui'
import { bumpVersionEpoch } from './version-checkout'
import { formatVersionWhen, versionDisplayTitle } from './version-rules'

interface VersionDialogProps {
  version: HistoryVersion
  onClose(): void
}

const toast = useToastStore.getState().push

// Gives a version a name, or another one.
export function VersionNameDialog({ version, onClose }: VersionDialogProps) {
  const t = useT()
  const [name, setName] = useState((version.kind === 'named' && version.label) || '')

  async function save(event: FormEvent) {
    event.preventDefault()
    if (name.trim() === '') return
    try {
      await invoke('versions:rename', { id: version.id, label: name })
    } catch (error) {
      toast(localizeIpcError(error, t('history.renameFailed')), 'info')
      return
    }
    toast(t('history.renamed'), 'info')
    bumpVersionEpoch()
    onClose()
  }

  return (
    <ModalShell open title={t('history.versionNameTitle')} onClose={onClose}>
      <form onSubmit={save}>
        <Input
          autoFocus
          className="mt-2"
          value={name}
          placeholder={t('history.renamePlaceholder')}
          aria-label={t('history.versionNameTitle')}
          onChange={event => setName(event.target.value)}
        />
        <div className="mt-5 flex justify-end gap-2">
          <Button className={DIALOG_BUTTON_CLASS} onClick={onClose}>
            {t('confirm.cancel')}
          </Button>
          <Button
            type="submit"
            variant="primary"
            className={DIALOG_BUTTON_CLASS}
            disabled={name.trim() === ''}
          >
            {t('history.save')}
          </Button>
        </div>
      </form>
    </ModalShell>
  )
}

export function VersionDeleteDialog({ version, onClose }: VersionDialogProps) {
  const t = useT()
  const when = formatVersionWhen(version.created_at, useLocaleTag())

  async function remove() {
    try {
      await invoke('versions:delete', { id: version.id })
    } catch (error) {
      toast(localizeIpcError(error, t('history.deleteFailed')), 'info')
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
      message={`${versionDisplayTitle(version, t)} · ${when}. ${t('history.deleteWarning')}`}
      confirmLabel={t('history.delete')}
      onConfirm={() => void remove()}
      onCancel={onClose}
    />
  )
}
