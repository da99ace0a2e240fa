import { type FormEvent, useState } from 'react'
import {
  Button,
  DIALOG_BUTTON_CLASS,
  Input,
  invoke,
  localizeIpcError,
  ModalShell,
  useT,
  useToastStore,
} from '../ui'
import { saveTab } from '../workspace'
import { bumpVersionEpoch } from './version-checkout'

export interface VersionCreateDialogProps {
  itemId: string
  onClose(): void
}

// Keeps the present state of the item as a version, with a name or without.
export function VersionCreateDialog({ itemId, onClose }: VersionCreateDialogProps) {
  const t = useT()
  const [name, setName] = useState('')
  const [isSaving, setSaving] = useState(false)

  async function save(event: FormEvent) {
    event.preventDefault()
    if (isSaving) return
    const toast = useToastStore.getState().push
    const label = name.trim()
    setSaving(true)
    try {
      // A version keeps what is stored. First, that has to be what stands on the screen.
      if (!(await saveTab(itemId))) throw new Error('The page could not be saved')
      await invoke('versions:create', { itemId, ...(label && { label }) })
    } catch (error) {
      toast(localizeIpcError(error, t('history.createFailed')), 'error')
      setSaving(false)
      return
    }
    toast(t(label ? 'history.versionSaved' : 'history.checkpointCreated'), 'info')
    bumpVersionEpoch()
    onClose()
  }

  return (
    <ModalShell open title={t('history.saveVersionTitle')} onClose={onClose}>
      <form onSubmit={save}>
        <Input
          autoFocus
          className="mt-2"
          value={name}
          placeholder={t('history.namePlaceholder')}
          aria-label={t('history.namePlaceholder')}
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
            disabled={isSaving}
          >
            {t(isSaving ? 'history.saving' : 'history.save')}
          </Button>
        </div>
      </form>
    </ModalShell>
  )
}
