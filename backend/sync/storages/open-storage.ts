/*
 * Chooses the client for the storage that a choice or a descriptor names, and hands back one
 * common interface for it. A folder path must be absolute, or the call throws before any storage
 * is made. A network choice needs its descriptor, whose type decides between S3 and WebDAV.
 */
import { isAbsolute } from 'node:path'
import type { StorageChoice, SyncBackendDescriptor } from '../../../shared/channels/sync'
import { StorageFailure } from './failure'
import { folderStorage } from './folder'
import { s3Storage } from './s3'
import type { NetworkStorage, SyncStorage } from './storage'
import { webdavStorage } from './webdav'

// A choice without `descriptor` means the network storage set up before: whoever keeps that one
// puts it in.
export function openStorage({ backendType, folderPath, descriptor }: StorageChoice): SyncStorage {
  if (backendType === 'folder') return openFolder(folderPath)
  if (!descriptor) throw new StorageFailure('syncStorage.notSetUp')
  return openNetwork(descriptor)
}

export function openFolder(path: string): SyncStorage {
  // A relative path would depend on the directory the process runs in.
  if (!isAbsolute(path)) throw new StorageFailure('syncStorage.noFolder')
  return folderStorage(path)
}

export function openNetwork(
  descriptor: SyncBackendDescriptor,
  patienceMs?: number,
): NetworkStorage {
  return descriptor.type === 's3'
    ? s3Storage(descriptor, patienceMs)
    : webdavStorage(descriptor, patienceMs)
}
