import { z } from 'zod'
import { request } from './channel'

export interface BackupStatus {
  lastBackupAt: string | null
  lastFailure: BackupFailure | null
  // Null: the folder can't be read.
  usage: BackupUsage | null
}

export interface BackupFailure {
  at: string
  reason: BackupFailureReason
  // Of attachments that are not encrypted yet.
  count?: number
}

export const BACKUP_FAILURE_REASONS = [
  'attachments-not-encrypted',
  'attachments-scan-failed',
  'vault-locked',
  'snapshot-busy',
  'dest-unwritable',
  'dest-away',
  'store-damaged',
  'unknown',
] as const
export type BackupFailureReason = (typeof BACKUP_FAILURE_REASONS)[number]

export interface BackupUsage {
  count: number
  bytes: number
}

// An image is the whole store as it lies on the disk. A portable archive holds its records in
// a form of their own, never encrypted.
export type BackupInspection =
  | { kind: 'image'; encrypted: boolean; hasRecovery: boolean }
  | { kind: 'portable' }
  | { kind: 'unknown' }

export interface ImageRestoreResult {
  encrypted: boolean
  counts: { projects: number; items: number }
}

export interface PortableRestoreResult {
  projects: number
  items: number
  // Records that were no valid ones.
  skipped?: number
  // A folder of old attachments that could not be removed.
  residualPath?: string
}

// One that `backup:pick-restore` gave out in this run: no page can name another file.
const picked = z.object({ zipPath: z.string() })

export const backupChannels = {
  'backup:status': request().answers<BackupStatus>(),
  'backup:run-now': request().answers<{ filePath: string }>(),
  'backup:open-dir': request().answers<void>(),
  // Null: the user cancelled.
  'backup:pick-dir': request().answers<{ token: string; dir: string } | null>(),
  // Null: back to the program's own folder.
  'backup:set-dir': request(z.object({ token: z.string().nullable() })).answers<{ ok: boolean }>(),
  'backup:pick-restore': request().answers<{ zipPath: string } | null>(),
  'backup:inspect': request(picked).answers<BackupInspection>(),
  'backup:restore': request(
    picked.extend({ mode: z.enum(['merge', 'replace']) }),
  ).answers<PortableRestoreResult>(),
  // `secret`: the password or phrase of an encrypted one, tried before anything is replaced.
  'backup:restore-image': request(
    picked.extend({ secret: z.string().optional() }),
  ).answers<ImageRestoreResult>(),
}
