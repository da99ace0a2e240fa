/*
 * Turns the capture channel's status, its log entries and its failures into texts or message keys.
 * The status is first reduced to one kind, which picks both the text here and the tone in the
 * card. The tables are complete records over their code types, so a code added to a type doesn't
 * compile until it has a message. Codes that arrive at run time and aren't in the types are met by
 * fallbacks instead. Nothing here keeps state.
 */
import {
  type CaptureAuditEntry,
  type CaptureAuditOutcome,
  type CaptureChannelStatus,
  type CaptureDenialCode,
  INGRESS_CONTROL_ERROR_PREFIX,
  type IngressControlCode,
  IngressControlCodeSchema,
} from '../../../../shared/channels/ingress'
import type { MessageKey } from '../../../../shared/messages'
import type { Project } from '../../../../shared/records'
import type { Translate } from '../../../../shared/translate'

// What the capture channel says about itself.

export type CaptureChannelStatusKind =
  'locked' | 'disabled' | 'port_busy' | 'failed' | 'starting' | 'running'

/**
 * The order decides, as several conditions can hold at once: a disabled channel with an old
 * listenError is disabled, not failed. Enabled, without an error and not yet running means
 * starting, which is also the state configure shows ahead of the answer.
 */
export function captureChannelStatusKind(status: CaptureChannelStatus): CaptureChannelStatusKind {
  if (status.storageLocked) return 'locked'
  if (!status.enabled) return 'disabled'
  if (status.listenError) return status.listenError === 'port_busy' ? 'port_busy' : 'failed'
  return status.running ? 'running' : 'starting'
}

const STATES: Record<CaptureChannelStatusKind, MessageKey> = {
  locked: 'captureChannel.stateLocked',
  disabled: 'captureChannel.stateDisabled',
  port_busy: 'captureChannel.statePortBusy',
  failed: 'captureChannel.stateFailed',
  starting: 'captureChannel.stateStarting',
  running: 'captureChannel.stateRunning',
}

export function statusText(
  kind: CaptureChannelStatusKind,
  { listenErrorMessage, port }: CaptureChannelStatus,
  t: Translate,
): string {
  // Each state gets both values, whether or not its message uses them.
  return t(STATES[kind], { port, message: listenErrorMessage ?? '' })
}

export function captureChannelHasNowhereToWrite(status: CaptureChannelStatus): boolean {
  // Warns just where requests could come in: a locked or disabled channel has no need of a project
  // yet.
  return !status.storageLocked && status.enabled && !status.hasWritableProject
}

const OUTCOMES: Record<CaptureAuditOutcome, MessageKey> = {
  success: 'captureChannel.outcomeSuccess',
  replayed: 'captureChannel.outcomeReplayed',
  error: 'captureChannel.outcomeError',
  denied: 'captureChannel.outcomeDenied',
}

export function outcomeText({ denialCode, outcome }: CaptureAuditEntry, t: Translate): string {
  const text = t(OUTCOMES[outcome])
  // The reason is added to denials alone: the outcome, a colon, then the text of the denial code.
  return outcome === 'denied' ? `${text}: ${denialText(denialCode, t)}` : text
}

const DENIALS: Record<CaptureDenialCode, MessageKey> = {
  forbidden_project: 'captureChannel.denyForbiddenProject',
  project_required: 'captureChannel.denyProjectRequired',
  bad_request: 'captureChannel.denyBadRequest',
  consent_required: 'captureChannel.denyConsentRequired',
  conflict: 'captureChannel.denyConflict',
  storage_wiped: 'captureChannel.denyStorageWiped',
}

function denialText(code: CaptureDenialCode | undefined, t: Translate): string {
  if (code === undefined) return t('captureChannel.denyUnknown')
  // Rows can be older than this program, or newer.
  return Object.hasOwn(DENIALS, code) ? t(DENIALS[code]) : code
}

export function targetName(
  { projectId, requestedProject }: CaptureAuditEntry,
  projects: readonly Project[],
  t: Translate,
): string {
  // A project that is no longer in the list is shown by its id. Without an id, what the request
  // had asked for stands in.
  if (projectId) return projects.find(({ id }) => id === projectId)?.name ?? projectId
  return requestedProject ?? t('captureChannel.targetUnknown')
}

const CONTROL_ERRORS: Record<IngressControlCode, MessageKey> = {
  storage_locked: 'captureChannel.errorLocked',
  no_credential: 'captureChannel.errorNoCredential',
  stale_credential: 'captureChannel.errorStaleCredential',
  unknown_project: 'captureChannel.errorUnknownProject',
}

// The code can stand anywhere in what a failed request says.
function parseIngressControlCode(message: string): IngressControlCode | null {
  // With the prefix followed by "stale_credential: retry", the pattern takes the leading run of
  // small letters and underscores, "stale_credential", and the schema accepts it. Without the
  // prefix, or with an unknown code behind it, the result is null.
  const [, behind = ''] = message.split(INGRESS_CONTROL_ERROR_PREFIX)
  return IngressControlCodeSchema.safeParse(/^[a-z_]*/.exec(behind)?.[0]).data ?? null
}

/**
 * Takes whatever was thrown, also values that are no Error. A known code gives its own message,
 * anything else the fallback of the step that failed.
 */
export function stepErrorKey(error: unknown, fallback: MessageKey): MessageKey {
  const code = parseIngressControlCode(error instanceof Error ? error.message : String(error))
  return code ? CONTROL_ERRORS[code] : fallback
}
