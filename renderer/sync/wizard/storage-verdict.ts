/*
 * Turns what a folder or a server answered to a probe into rows for the user and a yes or no for
 * going on. Both kinds of storage are judged on access first and then share `evalContents`, which
 * holds the format and the manifest against the role. `checkRows` builds the list from that
 * verdict and puts a stored error at its end, while `isCleanCheck` asks for more than `canProceed`
 * does. Everything is worked out from the arguments, so the same probe can be judged again for
 * another role.
 */
import type { FolderProbe, NetworkProbe } from '../../../shared/channels/sync'
import type { Translate } from '../../../shared/translate'
import type { SyncWizardRole } from '../../shell'
import type { SyncWizardSelection, WizardCheck, WizardState } from './wizard-state'

export interface ProbeVerdict {
  /**
   * A failed row in `rows` goes with a false `canProceed`. The row that `checkRows` adds for an
   * error comes later and doesn't touch the verdict.
   */
  rows: readonly WizardCheck[]
  canProceed: boolean
}

// Whether a storage serves this role, and what the user reads about it.
export function evalProbe(
  probe: FolderProbe | NetworkProbe,
  role: SyncWizardRole,
  t: Translate,
): ProbeVerdict {
  // The presence of `ok` counts, not its value: a server that refused has `ok: false` and still
  // has to go the network way.
  return 'ok' in probe ? evalNetworkProbe(probe, role, t) : evalFolderProbe(probe, role, t)
}

// In order without reservations: nobody has to read about it.
export function isCleanCheck(
  selection: SyncWizardSelection,
  probe: FolderProbe | NetworkProbe,
  { canProceed }: ProbeVerdict,
): boolean {
  if (!canProceed) return false
  if (selection.kind === 'folder') return selection.warning === undefined
  // The verdict has no row about conditional writes, so a server without them can be used but
  // isn't clean.
  return 'ok' in probe && probe.conditionalWrites
}

// What was found out, and what went wrong: the check itself, or the request that came after it.
export function checkRows(
  { role, probe, error }: Pick<WizardState, 'role' | 'probe' | 'error'>,
  t: Translate,
): readonly WizardCheck[] {
  const rows = probe ? evalProbe(probe, role, t).rows : []
  if (!error) return rows
  const label = t(probe ? 'syncWizard.errEnrollStartFailed' : 'syncWizard.errProbeFailed')
  // When the error is the very text of the label, the detail is left out, or the same sentence
  // would stand there twice.
  return [...rows, { label, state: 'fail', ...(error !== label && { detail: error }) }]
}

function evalFolderProbe(probe: FolderProbe, role: SyncWizardRole, t: Translate): ProbeVerdict {
  const contents = evalContents(probe, role, FOLDER_TEXTS, t)
  if (probe.writable) {
    return withRow({ label: t('syncWizard.probeFolderWritable'), state: 'ok' }, contents)
  }
  const label = t('syncWizard.probeFolderNotWritable')
  const detail = t('syncWizard.probeFolderWritableDetail')
  // `canProceed` comes after the spread to overrule the contents: the fleet's folder, if only
  // readable, gives 'fail ok' and still stops. A joining device with an empty folder that is only
  // readable reads about both troubles at once.
  return { ...withRow({ label, state: 'fail', detail }, contents), canProceed: false }
}

function evalNetworkProbe(probe: NetworkProbe, role: SyncWizardRole, t: Translate): ProbeVerdict {
  if (probe.ok) {
    const label = t('syncWizard.probeNetOk')
    return withRow({ label, state: 'ok' }, evalContents(probe, role, NETWORK_TEXTS, t))
  }
  const label = t('syncWizard.probeNetFailed')
  // With `||` an empty error text also gives way to the general detail.
  const detail = probe.error || t('syncWizard.probeNetFailDetail')
  return { rows: [{ label, state: 'fail', detail }], canProceed: false }
}

function withRow(row: WizardCheck, { rows, canProceed }: ProbeVerdict): ProbeVerdict {
  return { rows: [row, ...rows], canProceed }
}

const FOLDER_TEXTS = {
  occupied: 'syncWizard.probeFolderFounderOccupied',
  free: 'syncWizard.probeFolderFounderEmpty',
  missing: 'syncWizard.probeFolderJoinEmpty',
  missingDetail: 'syncWizard.probeFolderJoinEmptyDetail',
  found: 'syncWizard.probeFolderJoinOk',
} as const
const NETWORK_TEXTS = {
  occupied: 'syncWizard.probeNetFounderOccupied',
  free: 'syncWizard.probeNetFounderEmpty',
  missing: 'syncWizard.probeNetJoinEmpty',
  missingDetail: 'syncWizard.probeNetJoinEmptyDetail',
  found: 'syncWizard.probeNetJoinOk',
} as const

// The first device needs an empty storage, every other one the storage of its fleet.
function evalContents(
  { formatTooNew, manifestVersion, manifestExists }: FolderProbe | NetworkProbe,
  role: SyncWizardRole,
  texts: typeof FOLDER_TEXTS | typeof NETWORK_TEXTS,
  t: Translate,
): ProbeVerdict {
  const fail = (label: string, detail?: string): ProbeVerdict => ({
    rows: [{ label, state: 'fail', ...(detail && { detail }) }],
    canProceed: false,
  })
  // Comes before the role is looked at: a format that is too new stops founders and joining
  // devices alike, whatever the manifest says.
  if (formatTooNew) {
    return fail(t('syncWizard.probeFormatTooNew', { version: manifestVersion ?? '' }))
  }
  if (role === 'founder' && manifestExists) {
    return fail(t(texts.occupied), t('syncWizard.probeFounderOccupiedDetail'))
  }
  if (role === 'join' && !manifestExists) return fail(t(texts.missing), t(texts.missingDetail))
  // Only two cases get here: a founder whose storage has no manifest, and a joining device whose
  // storage has one.
  const label = t(role === 'founder' ? texts.free : texts.found)
  return { rows: [{ label, state: 'ok' }], canProceed: true }
}
