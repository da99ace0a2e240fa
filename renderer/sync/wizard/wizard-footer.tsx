/*
 * Draws the buttons for the wizard's current step and decides when they can be pressed. They
 * either set the next step in the store themselves or hand the store to a function that does the
 * work and moves the wizard on. `startJoin` serves three places: the first request, a new one when
 * the codes differ, and another try after an error. `busy` locks most of what would get in the way
 * of work under way, and the store's next state redraws the row.
 */
import { ArrowRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button, type ButtonProps, DIALOG_BUTTON_CLASS, ICON_MD, useT } from '../../ui'
import { startJoin } from './enrolment'
import type { StepProps } from './steps/parts'
import { evalProbe } from './storage-verdict'
import { backToPick, founderEnable, joinViaPhrase, proceedFromCheck } from './wizard'
import { phraseWordsOk, type WizardStep } from './wizard-state'

// The buttons of the step that shows. Two steps have none.
export function WizardFooter({ wizard, state, close }: StepProps & { close(): void }) {
  const t = useT()
  const { step, role, busy, probe, error, sas, joinPhrase, joinApplied } = state
  const join = () => void startJoin(wizard)
  // Gives back a handler, so `back('check')` changes nothing until the click. The error belongs to
  // the step being left and is cleared; the probe stays, so from the check the user can go on
  // again without a new one.
  const back = (to: WizardStep) => () => wizard.setState({ step: to, error: null })

  switch (step) {
    case 'pick':
    case 'enabling':
      return null
    case 'check': {
      // Judged anew from the probe and the present role, so that the button agrees with the rows
      // even after the role has changed. While a check runs, `busy` keeps it locked.
      const canProceed = !busy && probe !== null && evalProbe(probe, role, t).canProceed
      return (
        <Row>
          <Quiet onClick={() => backToPick(wizard)}>{t('syncWizard.back')}</Quiet>
          <Primary disabled={!canProceed} onClick={() => proceedFromCheck(wizard)}>
            {t('syncWizard.next')}
            <ArrowRight aria-hidden size={ICON_MD} />
          </Primary>
        </Row>
      )
    }
    case 'founderMode':
      return (
        <Row>
          <Quiet disabled={busy} onClick={back('check')}>
            {t('syncWizard.back')}
          </Quiet>
          <Primary disabled={busy} onClick={() => void founderEnable(wizard)}>
            {t('syncWizard.enableSync')}
          </Primary>
        </Row>
      )
    case 'connect':
      return (
        <Row>
          <Quiet onClick={back('check')}>{t('syncWizard.back')}</Quiet>
          <Primary disabled={busy} onClick={join}>
            {t('syncWizard.requestConnect')}
            <ArrowRight aria-hidden size={ICON_MD} />
          </Primary>
        </Row>
      )
    case 'restore':
      return (
        <Row>
          <Quiet disabled={busy} onClick={back('check')}>
            {t('syncWizard.back')}
          </Quiet>
        </Row>
      )
    // The way back is 'connect', also for a user who came from the code: `leaveForPhrase` has
    // withdrawn that request, so there is no code to return to.
    case 'phrase':
      return (
        <Row>
          <Quiet disabled={busy} onClick={back('connect')}>
            {t('syncWizard.back')}
          </Quiet>
          <Primary
            disabled={busy || !phraseWordsOk(joinPhrase)}
            onClick={() => void joinViaPhrase(wizard)}
          >
            {t('syncWizard.connect')}
          </Primary>
        </Row>
      )
    // Codes that differ are never carried on with: the same `startJoin` files a new request. When
    // they match, setting the step is enough, since the open wizard starts asking whether it was
    // let in as soon as it is at 'connecting'. Without a code there is nothing to confirm.
    case 'sas':
      return (
        <Row>
          <Quiet disabled={busy} onClick={join}>
            {t('syncWizard.codesDiffer')}
          </Quiet>
          <Primary
            disabled={sas === null}
            onClick={() => wizard.setState({ step: 'connecting', error: null })}
          >
            {t('syncWizard.codesMatch')}
          </Primary>
        </Row>
      )
    case 'connecting':
      if (error === null) {
        return (
          <Row>
            {/* Once it was let in, there is nothing left to cancel. */}
            <Quiet onClick={close}>
              {t(joinApplied ? 'common.close' : 'syncWizard.cancelConnect')}
            </Quiet>
          </Row>
        )
      }
      // The error has ended the waiting, so there is nothing to cancel, only to close or to begin
      // again with a new request.
      return (
        <Row>
          <Quiet onClick={close}>{t('common.close')}</Quiet>
          <Primary onClick={join}>{t('syncWizard.tryAgain')}</Primary>
        </Row>
      )
    case 'done':
      return (
        <Row>
          <Primary onClick={close}>{t('syncWizard.done')}</Primary>
        </Row>
      )
    default:
      // Compiles only as long as each step has its case above.
      return step satisfies never
  }
}

function Row({ children }: { children: ReactNode }) {
  return (
    <div className="flex shrink-0 flex-wrap justify-end gap-2 border-surface-border border-t px-5 py-3">
      {children}
    </div>
  )
}

function Quiet(props: ButtonProps) {
  // `className` stands before the spread, so one that is passed in replaces the default instead of
  // adding to it.
  return <Button className={DIALOG_BUTTON_CLASS} {...props} />
}

function Primary(props: ButtonProps) {
  return <Button variant="primary" className={DIALOG_BUTTON_CLASS} {...props} />
}
