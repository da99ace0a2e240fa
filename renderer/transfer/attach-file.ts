/*
 * Brings a file to the backend in one of two ways. A file with a path on disk is granted through
 * the bridge and sent as a token, to be copied or linked; any other is read into memory and sent
 * as bytes, which can only become a copy. Attaching to an item reports its own failures and gives
 * null, while resolving a source for a new page lets errors reach the caller.
 */
import type { AttachedFile, ContainerSource, FileKind } from '../../shared/channels/files'
import { MAX_COPY_BYTES } from '../../shared/limits'
import { formatFileSize } from '../items'
import {
  invoke,
  localizeIpcError,
  pageBridge,
  translateCached as t,
  userError,
  useToastStore,
} from '../ui'
import { chooseFileTransferKind } from './large-files'
import { followArrival } from './on-its-way'

const UNKNOWN_TYPE = 'application/octet-stream'

export function hasDroppedFilePath(file: File): boolean {
  // Without a bridge the answer is false, so the file takes the way of bytes.
  return pageBridge()?.hasDroppedFilePath(file) ?? false
}

export interface AttachOptions {
  // Decided already, for all files of an operation.
  fileKind?: FileKind | undefined
  // Takes the failure's text in place of a toast.
  onError?: ((message: string) => void) | undefined
}

interface Attached {
  saved: AttachedFile
  kind: FileKind
}

// Attaches a file to an item. Null: it was refused, which the user was told, or he cancelled.
export function attachFileRaw(
  file: File,
  itemId: string,
  options: AttachOptions = {},
): Promise<Attached | null> {
  // The wrapped promise gives null for caught failures too, so callers have to check the result
  // and can't count on a rejection.
  return followArrival(attach(file, itemId, options))
}

async function attach(
  file: File,
  itemId: string,
  { fileKind, onError }: AttachOptions,
): Promise<Attached | null> {
  const { name } = file
  const mime = file.type || UNKNOWN_TYPE
  try {
    if (hasDroppedFilePath(file)) {
      const kind = fileKind ?? (await chooseFileTransferKind(file))
      if (!kind) return null
      // Asked for after the choice, so that a cancelled one leaves no grant behind.
      const token = await grantOf(file)
      const channel = kind === 'link' ? 'files:link' : 'files:attach-path'
      return { saved: await invoke(channel, { itemId, name, mime, token }), kind }
    }
    // Checked before bytesOf, which would load the whole file into memory. Files with a path have
    // returned above and don't meet this limit here.
    if (file.size > MAX_COPY_BYTES) {
      const message = overByteCapMessage(file)
      if (onError) onError(message)
      else useToastStore.getState().push(message, 'warn')
      return null
    }
    const saved = await invoke('files:attach', { itemId, name, mime, bytes: await bytesOf(file) })
    return { saved, kind: 'copy' }
  } catch (error) {
    console.error('attachFileRaw failed', error)
    const message = localizeIpcError(error, t('attachmentsPlugin.attachError'))
    if (onError) onError(message)
    else useToastStore.getState().push(message, 'error')
    return null
  }
}

// A file as the backend makes a page of it. Null: the user cancelled.
export async function resolveContainerSource(
  file: File,
  fileKind?: FileKind,
): Promise<ContainerSource | null> {
  if (!hasDroppedFilePath(file)) {
    const { name, type } = file
    return { kind: 'bytes', name, mime: type || UNKNOWN_TYPE, bytes: await bytesOf(file) }
  }
  const kind = fileKind ?? (await chooseFileTransferKind(file))
  // A cancelled choice passes through as null, and no grant is requested then.
  return kind && { kind: 'token', token: await grantOf(file), fileKind: kind }
}

export function pushOverCopyCapToast(file: File): void {
  const size = formatFileSize(file.size)
  const message = t('attachmentsPlugin.overCopyCap', { name: file.name, size })
  useToastStore.getState().push(message, 'warn')
}

/**
 * A missing bridge and an empty token end alike, in an error with a text for the user. attach
 * turns it into a message; resolveContainerSource passes it on.
 */
async function grantOf(file: File): Promise<string> {
  const token = await pageBridge()?.grantDroppedFile(file)
  if (!token) throw userError(t('fileTransfer.notGranted', { name: file.name }))
  return token
}

function overByteCapMessage({ name, size }: File): string {
  const limit = formatFileSize(MAX_COPY_BYTES)
  return t('fileTransfer.overByteCap', { name, size: formatFileSize(size), limit })
}

async function bytesOf(file: File): Promise<Uint8Array> {
  return new Uint8Array(await file.arrayBuffer())
}
