import type { SyncBackupState, SyncRosterDevice, SyncStatus } from '../../../shared/channels/sync'
import type { Translate } from '../../../shared/translate'

// What a device may do in its fleet, and what endangers it.

export interface Fleet {
  status: SyncStatus
  devices: readonly SyncRosterDevice[]
  // Null: not known.
  backup: SyncBackupState | null
}

type Devices = Pick<Fleet, 'status' | 'devices'>

function ownEntry({ status, devices }: Devices): SyncRosterDevice | undefined {
  return devices.find(({ node }) => node === status.node)
}

// Whether this device may take others in, revoke them and bring them back.
export function canAuthorFleet(fleet: Devices): boolean {
  return ownEntry(fleet)?.revoked === false
}

export function canManageBackup(fleet: Devices): boolean {
  return fleet.devices.length > 0 && !ownEntry(fleet)?.revoked
}

// This machine alone can read what lies in the storage.
export function isSoloRisk({ devices, backup }: Pick<Fleet, 'devices' | 'backup'>): boolean {
  const isAlone = devices.filter(({ revoked }) => !revoked).length === 1
  return isAlone && backup?.supported === true && !backup.cloudKey && !backup.wrapPhrase
}

export function storageSummary(status: SyncStatus, t: Translate): string {
  const { backendType, folderPath, lastError } = status
  if (backendType === 'folder') {
    const folder = folderPath.split(/[/\\]/).findLast(Boolean) ?? '—'
    return `${t('syncSettings.backendFolder')} · ${folder}`
  }
  const name = NETWORK_STORAGES[backendType] ?? backendType
  return lastError ? name : `${name} · ${t('syncSettings.connected')}`
}

const NETWORK_STORAGES: Record<string, string | undefined> = { s3: 'S3', webdav: 'WebDAV' }
