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

const UNKNOWN_TYPE = 'application/octet-stream'

export function hasDroppedFilePath(file: File): boolean {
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

const running = new Set<Promise<unknown>>()

// For whoever is about to close the window: a large file is not waited for.
export async function filesArrived(longestWaitMs = 5000): Promise<void> {
  const end = Date.now() + longestWaitMs
  while (running.size > 0 && Date.now() < end) {
    await Promise.race([
      Promise.all(running),
      new Promise(resolve => setTimeout(resolve, end - Date.now())),
    ])
    // Their chips come into the page right after, and the next file of the same drop sets out.
    await new Promise(resolve => setTimeout(resolve))
  }
}

// Attaches a file to an item. Null: it was refused, which the user was told, or he cancelled.
export async function attachFileRaw(
  file: File,
  itemId: string,
  options: AttachOptions = {},
): Promise<Attached | null> {
  const attaching = attach(file, itemId, options)
  running.add(attaching)
  return attaching.finally(() => running.delete(attaching))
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
      const token = await grantOf(file)
      const channel = kind === 'link' ? 'files:link' : 'files:attach-path'
      return { saved: await invoke(channel, { itemId, name, mime, token }), kind }
    }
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
  return kind && { kind: 'token', token: await grantOf(file), fileKind: kind }
}

export function pushOverCopyCapToast(file: File): void {
  const size = formatFileSize(file.size)
  const message = t('attachmentsPlugin.overCopyCap', { name: file.name, size })
  useToastStore.getState().push(message, 'warn')
}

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
