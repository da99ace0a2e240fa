import { asOwner } from '../../shell'
import { invoke, localizeIpcError, translateCached as t } from '../../ui'
import { startPoll } from '../poll'
import { firstCycle } from './first-sync'
import { backendArgs, type Wizard, type WizardState } from './wizard-state'

// A device of the fleet lets this one in: both show a code, and the user compares them.

// The request that this device filed last; it has one at a time, whichever wizard asked.
let latest: { isFiled: boolean } | null = null

export async function startJoin(wizard: Wizard): Promise<void> {
  const { selection } = wizard.getState()
  if (!selection) return
  const request = { isFiled: false }
  latest = request
  const isLeft = () => latest !== request
  wizard.setState({
    step: 'sas',
    sas: null,
    sasSlow: false,
    joinApplied: false,
    error: null,
    busy: true,
  })
  try {
    await invoke('sync:configure', { ...backendArgs(selection), enabled: false })
    if (isLeft()) return
    await asOwner(() => invoke('sync:enroll-start'))
    // The request was withdrawn before it was there.
    if (latest === null) withdrawRequest()
    if (isLeft()) return
    request.isFiled = true
    wizard.setState({ busy: false })
  } catch (error) {
    if (isLeft()) return
    const message = localizeIpcError(error, t('syncWizard.errEnrollStartFailed'))
    wizard.setState({ step: 'check', error: message, busy: false })
  }
}

export function withdrawRequest(): void {
  latest = null
  invoke('sync:enroll-cancel').catch(() => {})
}

export function leaveForPhrase(wizard: Wizard): void {
  withdrawRequest()
  wizard.setState({ step: 'phrase', busy: false })
}

// Asks for the code while there is none, then for the approval. Answers how to stop.
export function followEnrolment(wizard: Wizard): () => void {
  let current: Wanted | null = null
  let stopPoll = () => {}
  const stopFollowing = wizard.subscribe(state => {
    const next = wanted(state)
    if (next === current) return
    current = next
    stopPoll()
    stopPoll = next ? POLLS[next](wizard) : () => {}
  })
  return () => {
    stopFollowing()
    stopPoll()
  }
}

type Wanted = 'code' | 'approval'

function wanted({ step, sas, error, joinApplied }: WizardState): Wanted | null {
  if (step === 'sas' && sas === null) return 'code'
  if (step === 'connecting' && error === null && !joinApplied) return 'approval'
  return null
}

const POLLS = { code: pollCode, approval: pollApproval }

const FIRST_CODE_MS = 800
const CODE_PAUSE_MS = 2000
const SLOW_AFTER = 12

function pollCode(wizard: Wizard): () => void {
  let emptyAnswers = 0
  return startPoll(FIRST_CODE_MS, async isOver => {
    const request = latest?.isFiled ? latest : null
    const sas = await invoke('sync:enroll-sas').catch(() => '')
    if (isOver()) return null
    // The code of a request that was replaced meanwhile would be compared with the wrong one.
    if (sas && request && request === latest) {
      wizard.setState({ sas })
      return null
    }
    emptyAnswers += 1
    if (emptyAnswers >= SLOW_AFTER) wizard.setState({ sasSlow: true })
    return CODE_PAUSE_MS
  })
}

const FIRST_APPROVAL_MS = 200
const APPROVAL_PAUSE_MS = 3000
const APPROVAL_TRIES = 20

function pollApproval(wizard: Wizard): () => void {
  let tries = 0
  return startPoll(FIRST_APPROVAL_MS, async isOver => {
    const answer = await invoke('sync:enroll-apply').catch(() => null)
    if (isOver()) return null
    if (answer?.applied) {
      void switchOn(wizard)
      return null
    }
    if (answer?.mismatch) {
      wizard.setState({ error: t('syncWizard.errKeyMismatch') })
      return null
    }
    tries += 1
    if (tries < APPROVAL_TRIES) return APPROVAL_PAUSE_MS
    wizard.setState({ error: t('syncWizard.errOwnerNotConfirmed') })
    return null
  })
}

// The device is in the fleet now: it begins to sync even when the wizard is closed meanwhile.
async function switchOn(wizard: Wizard): Promise<void> {
  const { selection } = wizard.getState()
  if (!selection) return
  wizard.setState({ joinApplied: true })
  const outcome: Pick<WizardState, 'firstSync' | 'error'> = { firstSync: null, error: null }
  try {
    await invoke('sync:configure', { ...backendArgs(selection), enabled: true })
    outcome.firstSync = await firstCycle()
    outcome.error = outcome.firstSync?.lastError || null
  } catch (error) {
    outcome.error = localizeIpcError(error, t('syncWizard.errEnableFailed'))
  }
  if (wizard.getState().isOpen) wizard.setState({ step: 'done', ...outcome })
}
