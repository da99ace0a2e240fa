/*
 * Draws the wizard while it is at work and once it has finished. LiveRunStep shows the checks
 * while sync is set up, or the wait of a device that joins; DoneStep tells the outcome by error
 * and role. For a founder, FounderOutcome follows the first upload through firstSync. A device
 * that joined may be offered to protect its storage, and for this PasswordOffer asks for the
 * status itself, while the rest is drawn from the wizard's state.
 */
import { CircleAlert, ShieldCheck, TriangleAlert } from 'lucide-react'
import { useEffect, useState } from 'react'
import { localeTag } from '../../../../shared/translate'
import { useAppStore } from '../../../shell'
import { ICON_LG, invoke, useLocaleTag, useT } from '../../../ui'
import { isFirstSyncDone, type WizardState } from '../wizard-state'
import {
  CheckList,
  Framed,
  LinkButton,
  Spinner,
  type StepProps,
  StepText,
  WarningNote,
} from './parts'

// Sync is being set up, or somebody has to let this device in.
export function LiveRunStep({ state: { step, checks, error, joinApplied } }: StepProps) {
  const t = useT()
  // Comes before the test of error: in this step a failure has its place in the list, as a row
  // with the state 'fail' and its detail.
  if (step === 'enabling') return <CheckList checks={checks} />
  // An error takes the place of the spinner, so a join that has failed doesn't look as if it were
  // still going on.
  if (error) {
    return (
      <p role="alert" className="my-auto flex items-start gap-2.5 text-pretty text-danger">
        <CircleAlert aria-hidden size={ICON_LG} />
        <span className="wrap-anywhere min-w-0">{error}</span>
      </p>
    )
  }
  // joinApplied divides the wait in two. Before it, the line about connecting has an explanation
  // beneath; after it, there is just the line about downloading changes.
  return (
    <div role="status" className="my-auto text-center">
      <p className="flex items-center justify-center gap-2.5 font-current">
        <Spinner size={ICON_LG} />
        {t(joinApplied ? 'syncWizard.joinDownloadingChanges' : 'syncWizard.connecting')}
      </p>
      {!joinApplied && <StepText className="mt-2">{t('syncWizard.connectingBody')}</StepText>}
    </div>
  )
}

export function DoneStep({ state }: StepProps) {
  const t = useT()
  const { role, error } = state
  // Comes first for both roles, so neither the title of success nor the offer of a password is
  // shown when sync hasn't started.
  if (error) {
    return (
      <>
        <h3 className="flex items-center gap-2.5 font-strong text-chrome-lg">
          <TriangleAlert aria-hidden size={ICON_LG} className="text-warning" />
          {t('syncWizard.doneNotStartedTitle')}
        </h3>
        <WarningNote hasSign={false}>
          <p>{error}</p>
          <p className="mt-1 text-muted">{t('syncWizard.doneRetryHint')}</p>
        </WarningNote>
      </>
    )
  }
  // FounderOutcome gets the whole state spread as props, so its text moves on from uploading to
  // finished when firstSync in the state does, with no request of its own.
  return (
    <>
      <h3 className="flex items-center gap-2.5 font-strong text-chrome-lg">
        <ShieldCheck aria-hidden size={ICON_LG} className="text-success" />
        {t(role === 'founder' ? 'syncWizard.doneFounderTitle' : 'syncWizard.doneJoinTitle')}
      </h3>
      {role === 'founder' ? (
        <Framed className="text-pretty text-muted">
          <FounderOutcome {...state} />
        </Framed>
      ) : (
        <>
          <StepText>{t('syncWizard.doneJoinBody')}</StepText>
          <PasswordOffer />
        </>
      )}
    </>
  )
}

// The storage is no backup before everything is there.
function FounderOutcome({ cloudKey, firstSync }: WizardState) {
  const t = useT()
  // For the digits of the number that is left: 12345 reads 12,345 in English and is grouped
  // otherwise elsewhere.
  const locale = localeTag(useLocaleTag())
  const strong = (text: string) => <strong className="font-strong text-fg">{text}</strong>
  const left = firstSync?.outboxCount
  // During the upload a founder with the cloud key is told that the backup comes later. With the
  // key on the device, the text about that key is shown now and stays the same afterwards, as it
  // doesn't depend on the upload.
  if (!isFirstSyncDone(firstSync)) {
    return (
      <>
        <p>
          {strong(t('syncWizard.doneUploadingStrong'))}{' '}
          {left && t('syncWizard.doneUploadingLeft', { count: left.toLocaleString(locale) })}{' '}
          {t('syncWizard.doneUploadingBody')} {cloudKey && t('syncWizard.doneBackupLater')}
        </p>
        {!cloudKey && <p className="mt-2">{t('syncWizard.doneDeviceKeyBody')}</p>}
      </>
    )
  }
  if (!cloudKey) return <p>{t('syncWizard.doneDeviceKeyBody')}</p>
  return (
    <p>
      {strong(t('syncWizard.doneCloudKeyStrong'))} {t('syncWizard.doneCloudKeyBody')}
    </p>
  )
}

// The password of a store doesn't travel with it.
function PasswordOffer() {
  const t = useT()
  // Closed until the answer is there, so the offer doesn't flash up on a storage that is protected
  // already.
  const [isOpen, setOpen] = useState(false)
  // Asked once, when the offer is mounted. If the call fails, the empty handler keeps the
  // rejection from going unhandled and the offer stays hidden; the step is complete without it.
  useEffect(() => {
    invoke('storage:status').then(
      ({ protection }) => setOpen(protection === 'unprotected'),
      () => {},
    )
  }, [])
  if (!isOpen) return null
  return (
    <WarningNote>
      <p>{t('syncWizard.doneNoPassword')}</p>
      <LinkButton
        onClick={() => {
          // getState reads the store at the moment of the click, so this component doesn't
          // subscribe to it and isn't drawn again when it changes. The wizard's role is set to
          // null before the settings open at 'protection'.
          useAppStore.getState().setSyncWizardRole(null)
          useAppStore.getState().openSettings('protection')
        }}
      >
        {t('settings.protectStorage')}
      </LinkButton>
    </WarningNote>
  )
}
