/*
 * Holds the actions that move the sync wizard's store from step to step. A chosen storage goes to
 * runCheck, which probes it and then either advances by itself or waits for proceedFromCheck. The
 * founder and the two join actions differ in request, messages and reading of failure, and share
 * enable for the rest. checkSequence ties an answer to the check that asked for it, so late
 * answers are dropped. Status events reach the store between openWizard and the call of the
 * function it returns.
 */
import { createStore } from 'zustand'
import type { StorageChoice, SyncStatus } from '../../../shared/channels/sync'
import type { MessageKey } from '../../../shared/messages'
import { asOwner, type SyncWizardRole } from '../../shell'
import { invoke, localizeIpcError, on, translateCached as t, useToastStore } from '../../ui'
import { followEnrolment, withdrawRequest } from './enrolment'
import { waitFirstSync } from './first-sync'
import { NO_FORM, withoutSecrets } from './network-storage'
import { evalProbe, isCleanCheck } from './storage-verdict'
import {
  backendArgs,
  isFirstSyncDone,
  isRunning,
  newWizard,
  type SyncWizardSelection,
  stepAfterCheck,
  type Wizard,
} from './wizard-state'

// What the user does in the wizard, except for asking to be let in.

// Typed by hand from somewhere else: the next opening has it again.
let lastForm = NO_FORM

/**
 * The remembered form replaces the one from newWizard, so it has to come after the spread.
 */
export function createWizard(role: SyncWizardRole): Wizard {
  return createStore(() => ({ ...newWizard(role), networkForm: lastForm }))
}

// Answers how to end it.
export function openWizard(wizard: Wizard): () => void {
  wizard.setState({ isOpen: true })
  // A failed detection gives an empty list, so clouds is set in either case.
  invoke('sync:detect-clouds').then(
    clouds => wizard.setState({ clouds }),
    () => wizard.setState({ clouds: [] }),
  )
  // Both listeners live until the returned function runs; dropping that function would leave them
  // subscribed.
  const stops = [followEnrolment(wizard), on('sync:status', status => follow(wizard, status))]
  return () => {
    wizard.setState({ isOpen: false })
    const { networkForm, step } = wizard.getState()
    // A wizard closed at done forgets the form; closed at another step, it keeps what
    // withoutSecrets leaves of it.
    lastForm = step === 'done' ? NO_FORM : withoutSecrets(networkForm)
    for (const stop of stops) stop()
  }
}

// False: what runs now has to come to its end first.
export function leaveWizard(wizard: Wizard): boolean {
  const state = wizard.getState()
  // These two steps are asked about before isRunning, because a pending request can be withdrawn
  // and need not hold the wizard open.
  if (state.step === 'sas' || state.step === 'connecting') withdrawRequest()
  else if (isRunning(state)) return false
  return true
}

export async function pickFolder(wizard: Wizard): Promise<void> {
  // Remembered before the dialog opens, to be compared with the number after it closes.
  const { checkSequence } = wizard.getState()
  const { folderPath } = await invoke('sync:pick-folder').catch(error => {
    // The system may have no dialog for it: without a word the button would seem dead.
    useToastStore.getState().push(localizeIpcError(error, t('import.readFolderFailed')), 'error')
    // An undefined path lets a failed dialog end at the same check below as one without a choice.
    return { folderPath: undefined }
  })
  const now = wizard.getState()
  // Another storage was chosen while the dialog was open, or the wizard is gone.
  if (!folderPath || !now.isOpen || now.checkSequence !== checkSequence) return
  await runCheck(wizard, {
    kind: 'folder',
    folderPath,
    label: t('syncWizard.pickedFolderLabel'),
  })
}

export async function runCheck(wizard: Wizard, selection: SyncWizardSelection): Promise<void> {
  const { role, checkSequence } = wizard.getState()
  // With checkSequence 4 this check becomes 5. If another starts meanwhile the store holds 6, and
  // the answer to 5 no longer counts.
  const sequence = checkSequence + 1
  const isCurrent = () => wizard.getState().checkSequence === sequence
  wizard.setState({
    step: 'check',
    selection,
    checkSequence: sequence,
    probe: null,
    error: null,
    busy: true,
    autoAdvanced: false,
  })
  try {
    const probe =
      selection.kind === 'folder'
        ? await invoke('sync:probe-folder', { folderPath: selection.folderPath })
        : await invoke('sync:test-connection', { descriptor: selection.descriptor })
    // An outdated answer leaves busy alone too, since by now it belongs to a newer check or was
    // cleared by backToPick.
    if (!isCurrent()) return
    wizard.setState({ probe, busy: false })
    // Anything less than a clean check stays on this step with its probe, until proceedFromCheck
    // is called.
    if (isCleanCheck(selection, probe, evalProbe(probe, role, t))) {
      wizard.setState({ autoAdvanced: true, step: stepAfterCheck({ role, probe }) })
    }
  } catch (error) {
    if (!isCurrent()) return
    const message = localizeIpcError(error, t('syncWizard.errProbeFailed'))
    wizard.setState({ error: message, busy: false })
  }
}

export function proceedFromCheck(wizard: Wizard): void {
  wizard.setState({ error: null, step: stepAfterCheck(wizard.getState()) })
}

// The storage holds the user's own data already: here he only joins.
export async function joinInstead(wizard: Wizard): Promise<void> {
  const { selection } = wizard.getState()
  // Has to precede runCheck, which reads the role at its start and judges the probe by it.
  wizard.setState({ role: 'join' })
  if (selection) await runCheck(wizard, selection)
}

export function backToPick(wizard: Wizard): void {
  const { checkSequence } = wizard.getState()
  // The raised number makes a probe still under way outdated. It will then not clear busy itself,
  // so that is done here.
  wizard.setState({ step: 'pick', checkSequence: checkSequence + 1, busy: false, error: null })
}

export function founderEnable(wizard: Wizard): Promise<void> {
  const { cloudKey } = wizard.getState()
  return enable(wizard, {
    request: storage => invoke('sync:founder', { ...storage, cloudKey }),
    // A founder fails on any lastError, even with sync enabled; the joins go by enabled instead.
    failureOf: status => status.lastError,
    fallback: 'syncWizard.errEnableFailed',
    done: cloudKey ? 'syncWizard.founderSetupCloudKey' : 'syncWizard.founderSetupDeviceKey',
    running: 'syncWizard.founderUploading',
  })
}

export function joinViaOpenKey(wizard: Wizard): Promise<void> {
  const { probe } = wizard.getState()
  return enable(wizard, {
    request: storage => invoke('sync:join-open', storage),
    failureOf: status => refusalOf(status, 'syncWizard.errRestoreFailedDot'),
    fallback: 'syncWizard.errRestoreFailed',
    done: probe?.isMember ? 'syncWizard.memberOk' : 'syncWizard.joinOpenKeyOk',
    running: 'syncWizard.joinDownloadingData',
  })
}

export function joinViaPhrase(wizard: Wizard): Promise<void> {
  const { joinPhrase: phrase } = wizard.getState()
  return enable(wizard, {
    request: storage => invoke('sync:join-phrase', { ...storage, phrase }),
    failureOf: status => refusalOf(status, 'syncWizard.errPhraseWrong'),
    fallback: 'syncWizard.errPhraseJoinFailed',
    done: 'syncWizard.joinPhraseOk',
    running: 'syncWizard.joinDownloadingChanges',
  })
}

function refusalOf({ enabled, lastError }: SyncStatus, fallback: MessageKey): string | null {
  // An empty lastError falls back to the given message as well, so a refusal never yields an empty
  // text that enable would take for success.
  return enabled ? null : lastError || t(fallback)
}

interface Enabling {
  request(storage: StorageChoice): Promise<SyncStatus>
  // Empty: sync is set up.
  failureOf(status: SyncStatus): string | null
  fallback: MessageKey
  // What the user reads while the first exchange runs: what was done, and what is being done.
  done: MessageKey
  running: MessageKey
}

async function enable(
  wizard: Wizard,
  { request, failureOf, fallback, done, running }: Enabling,
): Promise<void> {
  const { selection, busy } = wizard.getState()
  // busy also stops a second click from sending the request twice.
  if (!selection || busy) return
  wizard.setState({ error: null, busy: true })
  try {
    // A refusal comes back as a status and is read by failureOf; a rejected call lands in the
    // catch and is told with the fallback.
    const error = failureOf(await asOwner(() => request(backendArgs(selection))))
    if (error) {
      wizard.setState({ error })
      return
    }
    const checks = [
      { label: t(done), state: 'ok' },
      { label: t(running), state: 'run' },
    ] as const
    wizard.setState({ step: 'enabling', checks })
    const firstSync = await waitFirstSync()
    // Without a status from the wait the step is still done, with no error; follow fills in what
    // comes later.
    wizard.setState({ step: 'done', firstSync, error: firstSync?.lastError || null })
  } catch (error) {
    wizard.setState({ error: localizeIpcError(error, t(fallback)) })
  } finally {
    // Runs after the early return for a refusal too, so the user can try again.
    wizard.setState({ busy: false })
  }
}

// The last step tells how the first exchange goes on, until it has ended.
function follow(wizard: Wizard, status: SyncStatus): void {
  const { step, firstSync, error } = wizard.getState()
  // Before done, enable sets the outcome itself. Once the first sync has ended, later statuses
  // must not overwrite its result.
  if (step !== 'done' || isFirstSyncDone(firstSync)) return
  // A new error replaces the old one. Without one, the old error stays while the exchange runs and
  // is cleared when it is done.
  wizard.setState({
    firstSync: status,
    error: status.lastError || (isFirstSyncDone(status) ? null : error),
  })
}
