/*
 * A modal that asks for a template's name and hands it on. The outer component passes the open
 * state to the shell, while the typed text lives in the state of the inner form. Neither closes
 * the dialog after saving: whoever sets open does that.
 */
import { useState } from 'react'
import {
  Button,
  DIALOG_BUTTON_CLASS,
  Input,
  isFocusReturning,
  Labelled,
  ModalShell,
  useT,
} from '../../../ui'

export interface SaveTemplateDialogProps {
  open: boolean
  defaultName: string
  onSave(name: string): void
  onCancel(): void
}

export function SaveTemplateDialog({ open, onCancel, ...form }: SaveTemplateDialogProps) {
  const t = useT()
  return (
    <ModalShell open={open} onClose={onCancel} title={t('saveTemplate.title')} closeOnBackdrop>
      <NameForm onCancel={onCancel} {...form} />
    </ModalShell>
  )
}

function NameForm({ defaultName, onSave, onCancel }: Omit<SaveTemplateDialogProps, 'open'>) {
  const t = useT()
  // The default is read at mounting alone: a new defaultName leaves the field of a mounted form as
  // it is.
  const [name, setName] = useState(defaultName)
  const trimmed = name.trim()
  return (
    <form
      onSubmit={event => {
        // Without this the browser would submit the form itself and load a page.
        event.preventDefault()
        // Spaces alone trim to nothing and are not saved; "  Plan " is saved as "Plan".
        if (trimmed) onSave(trimmed)
      }}
    >
      <p className="mb-3 text-muted">{t('saveTemplate.description')}</p>
      <Labelled label={t('saveTemplate.nameLabel')}>
        <Input
          autoFocus
          spellCheck={false}
          value={name}
          onFocus={event => isFocusReturning || event.target.select()}
          onChange={event => setName(event.target.value)}
        />
      </Labelled>
      <div className="mt-4 flex justify-end gap-2">
        <Button className={DIALOG_BUTTON_CLASS} onClick={onCancel}>
          {t('confirm.cancel')}
        </Button>
        <Button type="submit" variant="primary" className={DIALOG_BUTTON_CLASS} disabled={!trimmed}>
          {t('saveTemplate.save')}
        </Button>
      </div>
    </form>
  )
}
