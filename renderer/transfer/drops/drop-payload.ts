/*
 * Splits a drop into files and folders, and reads a file as text that has to be valid UTF-8. The
 * splitting is synchronous, while the reading waits for the bytes.
 */
import { decodeTextFileStrict } from '../../../shared/text/strict-utf8'

export interface DropPayload {
  files: readonly File[]
  dirs: readonly File[]
}

export function dragHasDroppableFile(transfer: DataTransfer | null): transfer is DataTransfer {
  return transfer?.types.includes('Files') ?? false
}

// To be asked while the drop is handled: the browser empties it afterwards.
export function collectDropPayload(transfer: DataTransfer): DropPayload {
  const entries = [...transfer.items].flatMap(item => {
    if (item.kind !== 'file') return []
    return { file: item.getAsFile(), isFolder: item.webkitGetAsEntry()?.isDirectory ?? false }
  })
  // If the items name no file, or one of them yields null, the plain file list is used instead.
  // Folders aren't told apart then.
  if (entries.length === 0 || entries.some(({ file }) => !file)) {
    return { files: [...transfer.files], dirs: [] }
  }
  const pick = (wanted: boolean) =>
    entries.flatMap(({ file, isFolder }) => (file && isFolder === wanted ? file : []))
  return { files: pick(false), dirs: pick(true) }
}

/**
 * A class of its own lets the caller tell a wrong encoding from a file that couldn't be read.
 */
export class InvalidUtf8Error extends Error {
  override name = 'InvalidUtf8Error'
}

export async function readFileTextStrict(file: File): Promise<string> {
  const text = decodeTextFileStrict(new Uint8Array(await file.arrayBuffer()))
  if (!text.ok) throw new InvalidUtf8Error('Файл не в UTF-8')
  return text.text
}
