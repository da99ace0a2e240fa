/*
 * Asks for a version's name in a modal form and hands what was typed to the caller. Only the text
 * of the field is kept here: saving, closing and the saving flag belong to the caller, so the
 * dialog stays up until the caller takes it away.
 */
import { type FormEvent, useState } from 'react'
import { Button, DIALOG_BUTTON_CLASS, Input, ModalShell, useT } from '../ui'

interface VersionNameFormProps {
  title: string
  name?: string
  placeholder: string
  label: string
  isSaving?: boolean
  needsName?: boolean
  onSave(name: string): void
  onClose(): void
}

export function VersionNameForm(props: VersionNameFormProps) {
  const { title, placeholder, label, isSaving = false, needsName = false, onSave, onClose } = props
  const t = useT()
  // Read on mount only: a later change of the name prop doesn't reach the field.
  const [name, setName] = useState(props.name ?? '')
  // With needsName a name of nothing but blanks blocks saving; without it even an empty one may go
  // out.
  const canSave = !isSaving && !(needsName && name.trim() === '')

  function submit(event: FormEvent) {
    event.preventDefault()
    // The name goes out as typed: blanks around it are the caller's to trim.
    if (canSave) onSave(name)
  }

  return (
    <ModalShell open title={title} onClose={onClose}>
      <form onSubmit={submit}>
        <Input
          autoFocus
          className="mt-2"
          value={name}
          placeholder={placeholder}
          aria-label={label}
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
            disabled={!canSave}
          >
            {t(isSaving ? 'history.saving' : 'history.save')}
          </Button>
        </div>
      </form>
    </ModalShell>
  )
}
