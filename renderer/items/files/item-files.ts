/*
 * Serves whatever shows or takes in attached files: a module-wide set of listeners told which
 * item's files changed, image types by extension, and sizes as text or group totals.
 */
import { fileExtensionOf } from '../../../shared/code/languages'
import { DEFAULT_LOCALE } from '../../../shared/settings/record'
import { decimalText, readCachedLocale } from '../../ui'

// The files that are attached to items.

type Listener = (itemId: string) => void

const listeners = new Set<Listener>()

export function emitItemFilesChanged(itemId: string): void {
  // Goes over a snapshot, so a listener that subscribes or unsubscribes during the round doesn't
  // change who is called in it.
  for (const listener of [...listeners]) listener(itemId)
}

/**
 * The set holds a function once: subscribed twice, it is called once, and either returned function
 * removes it.
 */
export function subscribeItemFilesChanged(listener: Listener): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

const IMAGE_MIME_BY_EXTENSION: ReadonlyMap<string, string> = new Map([
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['gif', 'image/gif'],
  ['webp', 'image/webp'],
  ['svg', 'image/svg+xml'],
  ['bmp', 'image/bmp'],
  ['avif', 'image/avif'],
])

export const IMAGE_FILE_EXTENSIONS: ReadonlySet<string> = new Set(IMAGE_MIME_BY_EXTENSION.keys())

export function imageMimeForName(name: string): string | null {
  return IMAGE_MIME_BY_EXTENSION.get(fileExtensionOf(name)) ?? null
}

const KIB = 1024
const MIB = KIB * KIB

const SIZE_UNITS = { ru: ['Б', 'КБ', 'МБ'], en: ['B', 'KB', 'MB'] } as const

/**
 * Units step by 1024 and kilobytes are rounded whole: 1536 bytes give 2 KB. Megabytes keep one
 * decimal below 10.
 */
export function formatFileSize(bytes: number): string {
  const [b, kb, mb] = SIZE_UNITS[readCachedLocale() ?? DEFAULT_LOCALE]
  if (bytes < KIB) return `${bytes} ${b}`
  if (bytes < MIB) return `${Math.round(bytes / KIB)} ${kb}`
  return `${decimalText(bytes / MIB, bytes < 10 * MIB ? 1 : 0)} ${mb}`
}

export interface FileGroup {
  count: number
  totalSize: number
}

/**
 * Null instead of a zero count lets callers test a group by truthiness.
 */
export function toGroup(files: readonly { size: number }[]): FileGroup | null {
  if (files.length === 0) return null
  return { count: files.length, totalSize: files.reduce((sum, file) => sum + file.size, 0) }
}
