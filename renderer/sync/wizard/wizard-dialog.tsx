/*
 * Shows the open wizard as one modal dialog with a title, the body of the current step and its
 * footer. The dialog makes the wizard's store once, keeps it open as long as it is mounted, and
 * draws itself anew whenever the state changes. Body and footer get the store along with the
 * state, so that they can read the one and act on the other. Closing has to pass `leaveWizard`
 * first; only then is the role in the app's store cleared, which takes the dialog away.
 */
import { Check, Link2, RefreshCw } from 'lucide-react'
import { type ComponentType, useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { type SyncWizardRole, useAppStore } from '../../shell'
import { ICON_MD, ICON_SM, ModalShell, useT } from '../../ui'
import { CheckStep } from './steps/check-step'
import { CloudPickStep } from './steps/cloud-pick-step'
import { FounderModeStep } from './steps/founder-mode-step'
import { ConnectStep, JoinPhraseStep, RestoreStep } from './steps/join-steps'
import type { StepProps } from './steps/parts'
import { DoneStep, LiveRunStep } from './steps/run-steps'
import { SasCompareStep } from './steps/sas-compare-step'
import { createWizard, leaveWizard, openWizard } from './wizard'
import { WizardFooter } from './wizard-footer'
import { isRunning, type WizardStep } from './wizard-state'

/**
 * Typed by `WizardStep`, so that a step without a component doesn't compile.
 */
const STEPS: Record<WizardStep, ComponentType<StepProps>> = {
  pick: CloudPickStep,
  check: CheckStep,
  founderMode: FounderModeStep,
  connect: ConnectStep,
  restore: RestoreStep,
  phrase: JoinPhraseStep,
  sas: SasCompareStep,
  connecting: LiveRunStep,
  enabling: LiveRunStep,
  done: DoneStep,
}

// Lives as long as the wizard is open.
export function WizardDialog(opened: { role: SyncWizardRole }) {
  const t = useT()
  // Made in the initializer, so later renders keep the same store. `opened.role` is only the role
  // to begin with: the wizard can change from founder to join, so below the role is read from the
  // state.
  const [wizard] = useState(() => createWizard(opened.role))
  useEffect(() => openWizard(wizard), [wizard])
  const state = useStore(wizard)
  const { role, step } = state
  const close = () => {
    // False means that something has to come to its end first, and the dialog stays. At
    // 'connecting' leaving is possible and withdraws the request, which is why that step is left
    // out of `closeDisabled`.
    if (leaveWizard(wizard)) useAppStore.getState().setSyncWizardRole(null)
  }
  const TitleIcon = role === 'founder' ? RefreshCw : Link2
  return (
    <ModalShell
      open
      titleBar
      title={t(role === 'founder' ? 'syncWizard.titleFounder' : 'syncWizard.titleJoin')}
      titleIcon={<TitleIcon aria-hidden size={ICON_MD} className="text-subtle" />}
      closeDisabled={isRunning(state) && step !== 'connecting'}
      testId="sync-wizard"
      // High enough for most steps, so that their buttons stay in one place. What opens in one
      // opens downwards.
      backdropClassName="items-start pt-[12vh]"
      className="flex max-h-[82vh] min-h-[min(26rem,82vh)] max-w-[34rem] flex-col overflow-hidden"
      onClose={close}
    >
      <StepBody key={step} wizard={wizard} state={state} />
      <WizardFooter key={`${step} footer`} wizard={wizard} state={state} close={close} />
    </ModalShell>
  )
}

/**
 * Keyed by step where it is used, so each step begins with fresh component state and scrolled to
 * the top.
 */
function StepBody(props: StepProps) {
  const t = useT()
  const { step, autoAdvanced } = props.state
  const Step = STEPS[step]
  // These are the three steps `stepAfterCheck` can lead to. `autoAdvanced` alone would not do, as
  // it could still be set on a later step.
  const hasPassed =
    autoAdvanced && (step === 'founderMode' || step === 'connect' || step === 'restore')
  return (
    <div
      // The bar that scrolls it has its place beforehand: nothing moves when it is needed.
      className="flex min-h-0 flex-1 flex-col gap-4 overflow-y-auto p-5 pr-2.5 [scrollbar-gutter:stable]"
    >
      {hasPassed && (
        <p className="flex items-center gap-1.5 text-chrome-xs text-success">
          <Check aria-hidden size={ICON_SM} />
          {t('syncWizard.checkPassed')}
        </p>
      )}
      <Step {...props} />
    </div>
  )
}
