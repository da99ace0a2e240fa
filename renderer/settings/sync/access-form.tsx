/*
 * Lets the user replace the login and password for the sync storage. The present type and login
 * are fetched at mount, while the password field starts empty and has to be typed anew. Each edit
 * tells the parent whether something unsaved is left, and a renewal that succeeds withdraws that.
 */
import { type FormEvent, useEffect, useState } from 'react'
import type { SyncAccess } from '../../../shared/channels/sync'
import { Button, Input, invoke, Labelled, useT } from '../../ui'
import { Hint } from '../widgets'
import type { FleetActions } from './use-fleet'

interface AccessFormProps {
  fleet: FleetActions
  // False: nothing of it is left to store.
  onTyping(isTyping: boolean): void
}

// The password was changed at the provider: the new one is all that is needed.
export function AccessForm({ fleet, onTyping }: AccessFormProps) {
  const t = useT()
  const [access, setAccess] = useState<SyncAccess | null>(null)
  const [secret, setSecret] = useState('')
  useEffect(() => {
    // On failure access stays null and the form is not drawn at all, as there would be no login to
    // start from.
    invoke('sync:access').then(setAccess, () => {})
  }, [])
  if (!access) return null
  const { type, login } = access
  // Every type other than 's3' gets the WebDAV wording. The two S3 terms are fixed and not
  // translated.
  const labels =
    type === 's3'
      ? { login: 'Access Key ID', secret: 'Secret Access Key' }
      : {
          login: t('syncWizard.webdavUserPlaceholder'),
          secret: t('syncWizard.webdavPasswordPlaceholder'),
        }

  async function submit(event: FormEvent) {
    // Otherwise the browser would submit the form itself and load the page anew.
    event.preventDefault()
    // The same condition disables the button below; keep the two alike.
    if (secret === '' || fleet.isBusy) return
    // After a failed renewal the typed text stays and still counts as unsaved.
    if (await fleet.renewAccess({ login, secret })) onTyping(false)
  }

  return (
    <form className="flex flex-col gap-2" onSubmit={submit}>
      <Hint>{t('syncSettings.accessHint')}</Hint>
      <div className="flex flex-wrap items-end gap-2">
        <Labelled label={labels.login} className="w-48 flex-1">
          <Input
            inputSize="sm"
            spellCheck={false}
            value={login}
            onChange={event => {
              setAccess({ type, login: event.target.value })
              onTyping(true)
            }}
          />
        </Labelled>
        <Labelled label={labels.secret} className="w-48 flex-1">
          <Input
            inputSize="sm"
            type="password"
            autoComplete="new-password"
            value={secret}
            onChange={event => {
              setSecret(event.target.value)
              onTyping(event.target.value !== '')
            }}
          />
        </Labelled>
        <Button
          type="submit"
          variant="primary"
          size="sm"
          className="px-3 text-chrome-sm"
          disabled={secret === '' || fleet.isBusy}
        >
          {t('syncSettings.accessSave')}
        </Button>
      </div>
    </form>
  )
}
