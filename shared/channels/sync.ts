import { z } from 'zod'
import type { MessageKey } from '../messages'
import type { ItemType } from '../records'
import { SYNC_BACKEND_TYPES } from '../settings/record'
import { request } from './channel'

// Times are ISO texts, null as long as it did not happen.
export interface SyncStatus {
  enabled: boolean
  // Storage and key are here, whether or not sync is switched on.
  configured: boolean
  backendType: (typeof SYNC_BACKEND_TYPES)[number]
  folderPath: string
  // This device.
  node: string
  lastError: string | null
  // What the user can do about it: sign in again, where the server no longer takes the password or
  // key that is stored here, upload everything to a storage that was emptied, or say whose state
  // counts after a restore.
  remedy?: 'sign in' | 'upload again' | 'say what counts'
  // Local changes that are still to be uploaded.
  outboxCount: number
  lastPushAt: string | null
  lastPullAt: string | null
  lastCycleAt: string | null
  // The folder can't be watched and is asked at intervals.
  watchDegraded: boolean
  // Devices that were not seen for a long time.
  silentPeers: string[]
  conditionalWrites: boolean
}

// One page was edited on two devices at once: the later edit is in the page, the other
// one is kept as a version.
export interface SyncConflict {
  versionId: string
  itemId: string
  itemTitle: string
  // The other device.
  node: string
  createdAt: string
  locked: boolean
}

export interface SyncConflictHistoryEntry {
  versionId: string
  itemId: string
  // Null: the page was deleted.
  itemTitle: string | null
  itemType?: ItemType
  projectId?: string
  projectName?: string
  // The device whose edit lost.
  node: string
  createdAt: string
  resolvedAt: string | null
  locked: boolean
}

export interface SyncRosterDevice {
  node: string
  revoked: boolean
}

// What protects the fleet's key against the loss of this machine.
export interface SyncBackupState {
  supported: boolean
  cloudKey: boolean
  wrapPhrase: boolean
}

// A device that asks to join, with the code that its screen shows.
export interface SyncEnrollRequest {
  id: string
  sas: string
}

export interface EnrollApplyResult {
  applied: boolean
  // The key that came is not the one of the compared code.
  mismatch?: boolean
}

export interface DetectedCloud {
  vendor: 'gdrive' | 'yandex' | 'dropbox' | 'onedrive' | 'icloud' | (string & {})
  label: string
  rootPath: string
  // The folder inside it that sync uses; it need not exist yet.
  zelkoraPath: string
  confidence: 'high' | 'low'
  warning?: string
}

// With what this device signs in to a storage behind a server. What proves it is never given out.
export interface SyncAccess {
  type: SyncBackendDescriptor['type']
  // A user's name, or the id of a key.
  login: string
}

interface StorageContents {
  formatTooNew: boolean
  manifestVersion?: number
  // A fleet lives there already.
  manifestExists: boolean
  // The fleet keeps its key there too.
  hasOpenKey: boolean
  // This device belongs to it, and needs no key.
  isMember?: boolean
}

export interface FolderProbe extends StorageContents {
  writable: boolean
}

export interface NetworkProbe extends StorageContents {
  ok: boolean
  error?: string
  // The storage refuses to create what is there already.
  conditionalWrites: boolean
}

const httpAddress = z.url({
  protocol: /^https?$/,
  error: 'refusal.addressWithoutHttps' satisfies MessageKey,
})

const SyncBackendDescriptorSchema = z.discriminatedUnion('type', [
  z.object({
    type: z.literal('webdav'),
    url: httpAddress,
    username: z.string().optional(),
    password: z.string().optional(),
    prefix: z.string().optional(),
    // A certificate of its own is accepted, by this connection alone.
    allowInsecureTls: z.literal(true).optional(),
  }),
  z.object({
    type: z.literal('s3'),
    endpoint: httpAddress,
    bucket: z.string().min(1),
    region: z.string().optional(),
    accessKeyId: z.string(),
    secretAccessKey: z.string(),
    forcePathStyle: z.literal(true),
    prefix: z.string().optional(),
  }),
])
export type SyncBackendDescriptor = z.infer<typeof SyncBackendDescriptorSchema>

// Which storage is meant. A network storage without `descriptor` is the one set up before.
const StorageChoiceSchema = z.object({
  backendType: z.enum(SYNC_BACKEND_TYPES),
  // Absolute; empty for network storages.
  folderPath: z.string(),
  descriptor: SyncBackendDescriptorSchema.optional(),
})
export type StorageChoice = z.infer<typeof StorageChoiceSchema>

const device = z.object({ node: z.string() })
const enrolment = z.object({ id: z.string() })

// Where the answer is a status, a text in `lastError` says that the operation failed.
export const syncChannels = {
  'sync:status': request().answers<SyncStatus>(),
  'sync:run': request().answers<SyncStatus>(),
  'sync:configure': request(
    StorageChoiceSchema.extend({ enabled: z.boolean() }),
  ).answers<SyncStatus>(),

  // The storage.
  'sync:detect-clouds': request().answers<DetectedCloud[]>(),
  // Without a path: the user cancelled.
  'sync:pick-folder': request().answers<{ folderPath?: string }>(),
  'sync:probe-folder': request(z.object({ folderPath: z.string() })).answers<FolderProbe>(),
  'sync:test-connection': request(
    z.object({ descriptor: SyncBackendDescriptorSchema }),
  ).answers<NetworkProbe>(),
  // Null: the storage is a folder, or there is none.
  'sync:access': request().answers<SyncAccess | null>(),
  // The same storage, with another way to sign in.
  'sync:renew-access': request(
    z.object({ login: z.string(), secret: z.string() }),
  ).answers<SyncStatus>(),

  'sync:upload-again': request().answers<SyncStatus>(),
  // After a restore: what the backup says, or what the other devices have.
  'sync:count-state': request(z.object({ of: z.enum(['own', 'others']) })).answers<SyncStatus>(),

  // The first device, and those that join it.
  'sync:founder': request(
    StorageChoiceSchema.extend({ cloudKey: z.boolean() }),
  ).answers<SyncStatus>(),
  'sync:join-open': request(StorageChoiceSchema).answers<SyncStatus>(),
  'sync:join-phrase': request(
    StorageChoiceSchema.extend({ phrase: z.string() }),
  ).answers<SyncStatus>(),
  'sync:enroll-start': request().answers<void>(),
  // Empty until a device of the fleet answered.
  'sync:enroll-sas': request().answers<string>(),
  'sync:enroll-apply': request().answers<EnrollApplyResult>(),
  'sync:enroll-cancel': request().answers<void>(),
  'sync:enroll-list': request().answers<SyncEnrollRequest[]>(),
  'sync:enroll-approve': request(enrolment).answers<SyncStatus>(),
  'sync:enroll-reject': request(enrolment).answers<void>(),

  // Devices and keys.
  'sync:roster-devices': request().answers<SyncRosterDevice[]>(),
  'sync:revoke-device': request(device).answers<SyncStatus>(),
  'sync:unrevoke-device': request(device).answers<SyncStatus>(),
  'sync:backup-state': request().answers<SyncBackupState>(),
  'sync:set-cloud-key': request(z.object({ enabled: z.boolean() })).answers<SyncBackupState>(),
  // Never given again.
  'sync:create-backup-phrase': request().answers<{ phrase: string }>(),
  'sync:delete-backup-phrase': request().answers<SyncBackupState>(),

  // Unresolved ones, newest first.
  'sync:conflicts-list': request().answers<SyncConflict[]>(),
  // Those that were settled by themselves, until the user has read of them.
  'sync:conflicts-unread': request().answers<SettledConflict[]>(),
  'sync:conflicts-read': request(z.object({ versionIds: z.array(z.string()) })).answers<void>(),
  'sync:conflicts-history': request(z.object({})).answers<SyncConflictHistoryEntry[]>(),
  'sync:resolve-conflict': request(
    z.object({
      versionId: z.string(),
      action: z.enum(['keep-current', 'take-incoming', 'keep-both']),
    }),
  ).answers<void>(),
}

export interface SettledConflict {
  versionId: string
  // Of the page.
  title: string
  // The text that stands there came from a backup, and is older than the other one.
  isRestored: boolean
}

export interface SyncEvents {
  'sync:status': SyncStatus
  // Those that were settled by themselves, and are still unread.
  'sync:conflicts': { conflicts: SettledConflict[] }
  'sync:enroll-incoming': SyncEnrollRequest
}
