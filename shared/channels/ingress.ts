import { z } from 'zod'
import { INGRESS_ID_MAX_CHARS, INGRESS_TITLE_MAX_CHARS, PAYLOAD_ID_MAX_CHARS } from '../limits'
import { ItemBodyFormatSchema, ItemTypeSchema, normalizeItemType } from '../records'
import { AllowedExtensionIdsSchema, PortSchema } from '../settings/record'
import { request } from './channel'

// The capture channel: connectors on this machine create items through it.

export interface CaptureChannelStatus {
  // Grows with every change of the others.
  statusVersion: number
  enabled: boolean
  running: boolean
  listenError: 'port_busy' | 'other' | null
  listenErrorMessage: string | null
  port: number
  storageLocked: boolean
  hasToken: boolean
  hasWritableProject: boolean
  grantedProjectIds: string[]
  allowedExtensionIds: string[]
  // The token that the grants belong to.
  credentialEpoch?: string
}

export interface CaptureAuditEntry {
  id: string
  ts: string
  outcome: CaptureAuditOutcome
  denialCode?: CaptureDenialCode
  projectId?: string
  // As the request named it, when that is no project.
  requestedProject?: string
}

export type CaptureAuditOutcome = 'success' | 'replayed' | 'error' | 'denied'

export type CaptureDenialCode =
  | 'forbidden_project'
  | 'project_required'
  | 'bad_request'
  | 'consent_required'
  | 'conflict'
  | 'storage_wiped'

// A rejection names its reason by a code behind this mark.
export const INGRESS_CONTROL_ERROR_PREFIX = 'ingress-control:'
export const IngressControlCodeSchema = z.enum([
  'storage_locked',
  'no_credential',
  'stale_credential',
  'unknown_project',
])
export type IngressControlCode = z.infer<typeof IngressControlCodeSchema>

// What a connector sends.
export const CaptureChannelRequestSchema = z.object({
  title: z.string().min(1).max(INGRESS_TITLE_MAX_CHARS),
  body: z.string().optional(),
  project_id: z.string().max(INGRESS_ID_MAX_CHARS).optional(),
  type: z.preprocess(normalizeItemType, ItemTypeSchema).optional(),
  body_format: ItemBodyFormatSchema.optional(),
})
export type CaptureChannelRequest = z.infer<typeof CaptureChannelRequestSchema>

export const CaptureIdempotencyKeySchema = z
  .string()
  .min(1)
  .max(INGRESS_ID_MAX_CHARS)
  .regex(/^[\x21-\x7e]+$/, 'Ключ идемпотентности: печатаемый ASCII без пробелов')

const projectIds = z.array(z.string().max(PAYLOAD_ID_MAX_CHARS)).max(10_000)

export const ingressChannels = {
  'ingress:status': request().answers<CaptureChannelStatus>(),
  // Answers when the change has taken effect.
  'ingress:config-set': request(
    z.object({
      enabled: z.boolean().optional(),
      port: PortSchema.optional(),
      allowedExtensionIds: AllowedExtensionIdsSchema.optional(),
      // The list that the user has changed.
      beganExtensionIds: AllowedExtensionIdsSchema.optional(),
    }),
  ).answers<CaptureChannelStatus>(),
  'ingress:issue-token': request().answers<{ token: string }>(),
  'ingress:revoke-token': request().answers<void>(),
  'ingress:grants-set': request(
    z.object({
      projectIds,
      // The list that the user has changed. What was taken away elsewhere stays away.
      began: projectIds.optional(),
      credentialEpoch: z.string().max(PAYLOAD_ID_MAX_CHARS),
    }),
  ).answers<void>(),
  'ingress:audit-list': request(z.object({ limit: z.int().min(1).max(1000) })).answers<
    CaptureAuditEntry[]
  >(),
  'ingress:audit-clear': request().answers<void>(),
}
