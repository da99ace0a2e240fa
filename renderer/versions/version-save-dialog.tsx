import { useState } from 'react'
import { flushSync } from 'react-dom'
import { invoke, localizeIpcError, useT, useToastStore } from '../ui'
import { holdKeysOfDialog, saveTab } from '../workspace'
import { bumpVersionEpoch } from './version-checkout'
import { VersionNameForm } from './version-name-form'

export interface VersionCreateDialogProps {
  itemId: string
  onClose(): void
}

// Keeps the present state of the item as a version, with a name or without.
export function VersionCreateDialog({ itemId, onClose }: VersionCreateDialogProps) {
  const t = useT()
  const [isSaving, setSaving] = useState(false)

  async function save(name: string) {
    const toast = useToastStore.getState().push
    const label = name.trim()
    setSaving(true)
    const writeHeldKeys = holdKeysOfDialog()
    try {
      // A version keeps what is stored. First, that has to be what stands on the screen.
      if (!(await saveTab(itemId))) throw new Error('The page could not be saved')
      await invoke('versions:create', { itemId, ...(label && { label }) })
    } catch (error) {
      toast(localizeIpcError(error, t('history.createFailed')), 'error')
      setSaving(false)
      writeHeldKeys()
      return
    }
    toast(t(label ? 'history.versionSaved' : 'history.checkpointCreated'), 'info')
    bumpVersionEpoch()
    flushSync(onClose)
    writeHeldKeys()
  }

  return (
    <VersionNameForm
      title={t('history.saveVersionTitle')}
      placeholder={t('history.namePlaceholder')}
      label={t('history.namePlaceholder')}
      isSaving={isSaving}
      onSave={save}
      onClose={onClose}
    />
  )
}
