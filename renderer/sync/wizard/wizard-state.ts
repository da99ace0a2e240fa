import type { StoreApi } from 'zustand'
import type {
  DetectedCloud,
  FolderProbe,
  NetworkProbe,
  StorageChoice,
  SyncBackendDescriptor,
  SyncStatus,
} from '../../../shared/channels/sync'
import { phraseWords } from '../../../shared/text/phrase-words'
import type { SyncWizardRole } from '../../shell'
import { type NetworkFormState, NO_FORM } from './network-storage'

export type WizardStep =
  | 'pick'
  | 'check'
  | 'founderMode'
  | 'connect'
  | 'restore'
  | 'phrase'
  | 'sas'
  | 'connecting'
  | 'enabling'
  | 'done'

export type SyncWizardSelection =
  | { kind: 'folder'; folderPath: string; label: string; warning?: string }
  | { kind: 'network'; descriptor: SyncBackendDescriptor; label: string }

export interface WizardCheck {
  label: string
  state: 'ok' | 'run' | 'fail'
  detail?: string
}

export interface WizardState {
  isOpen: boolean
  role: SyncWizardRole
  step: WizardStep
  // The clouds found on this machine; null as long as they are looked for.
  clouds: readonly DetectedCloud[] | null
  selection: SyncWizardSelection | null
  // What was typed there stays, whatever the check finds.
  networkForm: NetworkFormState
  // Grows with each check: what an older one answers no longer counts.
  checkSequence: number
  // What the chosen storage answered.
  probe: FolderProbe | NetworkProbe | null
  // Of the step that shows.
  error: string | null
  busy: boolean
  // The storage was in order, and the wizard went on by itself.
  autoAdvanced: boolean
  // The founder keeps the fleet's key in the storage, which makes that a backup.
  cloudKey: boolean
  joinPhrase: string
  // The code to compare.
  sas: string | null
  sasSlow: boolean
  joinApplied: boolean
  checks: readonly WizardCheck[]
  // How the first exchange is doing; null until it was heard of.
  firstSync: SyncStatus | null
}

// Each opening has a wizard of its own: what an earlier one still waited for changes nothing in it.
export type Wizard = StoreApi<WizardState>

export function newWizard(role: SyncWizardRole): WizardState {
  return {
    isOpen: true,
    role,
    step: 'pick',
    clouds: null,
    selection: null,
    networkForm: NO_FORM,
    checkSequence: 0,
    probe: null,
    error: null,
    busy: false,
    autoAdvanced: false,
    cloudKey: true,
    joinPhrase: '',
    sas: null,
    sasSlow: false,
    joinApplied: false,
    checks: [],
    firstSync: null,
  }
}

// What runs now has to come to its end.
export function isRunning({ step, busy }: WizardState): boolean {
  if (step === 'enabling' || step === 'connecting') return true
  return busy && (step === 'founderMode' || step === 'restore' || step === 'phrase')
}

// Where the way goes on from a storage that is in order.
export function stepAfterCheck({ role, probe }: Pick<WizardState, 'role' | 'probe'>): WizardStep {
  if (role === 'founder') return 'founderMode'
  return probe?.hasOpenKey || probe?.isMember ? 'restore' : 'connect'
}

export function backendArgs(selection: SyncWizardSelection): StorageChoice {
  if (selection.kind === 'folder') {
    return { backendType: 'folder', folderPath: selection.folderPath }
  }
  const { descriptor } = selection
  return { backendType: descriptor.type, folderPath: '', descriptor }
}

export const PHRASE_WORDS = 8

// Older fleets have phrases of six words.
export function phraseWordsOk(phrase: string): boolean {
  const count = phraseWords(phrase).length
  return count === PHRASE_WORDS || count === 6
}

// Everything written here is in the storage, or was when the first cycle ended.
export function isFirstSyncDone(status: SyncStatus | null): boolean {
  return status !== null && status.lastCycleAt !== null && status.outboxCount === 0
}
