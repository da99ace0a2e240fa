import { type AttachedFile, FOLDER_MIME } from '../../shared/channels/files'
import { fileExtensionOf, TEXT_FILE_EXTENSIONS } from '../../shared/code/languages'
import {
  LARGE_FILE_COPY_CEILING_BYTES,
  MAX_COPY_BYTES,
  MAX_EDIT_TEXT_BYTES,
} from '../../shared/limits'
import { imageMimeForName } from '../items'

// What can be done with an attached file, wherever it is shown.

export type AttachmentAction =
  'open' | 'open-folder' | 'relink' | 'import-copy' | 'export' | 'delete'

// The page that the file is attached to.
export interface AttachmentOwner {
  locked?: boolean
}

export function isFolder({ kind, mime }: Pick<AttachedFile, 'kind' | 'mime'>): boolean {
  return kind === 'link' && mime === FOLDER_MIME
}

export function isLinkBroken({ kind, link_status }: AttachedFile): boolean {
  return kind === 'link' && link_status !== 'ok'
}

export function canOpenInApp(file: AttachedFile): boolean {
  return !isFolder(file) && !isLinkBroken(file)
}

export function canOpenFolder(file: AttachedFile): boolean {
  return isFolder(file) && !isLinkBroken(file)
}

export function canRelink({ kind }: AttachedFile): boolean {
  return kind === 'link'
}

export function isImageChipFile(filename: string): boolean {
  return imageMimeForName(filename) !== null
}

// A stored picture that can stand in the text as one.
export function imageChipConvertible(file: AttachedFile | null | undefined): boolean {
  return (
    file?.kind === 'copy' &&
    Boolean(file.hash && file.url) &&
    file.size <= MAX_COPY_BYTES &&
    isImageChipFile(file.name)
  )
}

// `primary` can have a button of its own.
export function attachmentActions({
  file,
  owner,
}: {
  file: AttachedFile
  owner: AttachmentOwner
}): { primary: 'find-in-file' | null; menu: AttachmentAction[] } {
  if (owner.locked) return { primary: null, menu: [] }
  const isBroken = isLinkBroken(file)
  const offered: [AttachmentAction, boolean][] = [
    ['open', canOpenInApp(file)],
    ['open-folder', canOpenFolder(file)],
    ['relink', canRelink(file)],
    ['import-copy', canImportCopy(file)],
    ['export', file.kind === 'copy'],
    ['delete', true],
  ]
  const isSearchable = !isBroken && !isFolder(file) && isTextAttachment(file)
  return {
    primary: isSearchable ? 'find-in-file' : null,
    menu: offered.flatMap(([action, isOffered]) => (isOffered ? action : [])),
  }
}

export function attachmentClickAction({
  file,
  owner,
}: {
  file: AttachedFile
  owner: AttachmentOwner
}): 'open-in-app' | 'open-folder' | 'menu' {
  if (owner.locked || isLinkBroken(file)) return 'menu'
  return isFolder(file) ? 'open-folder' : 'open-in-app'
}

// Whether a menu offers to look inside a file. Shorter texts have a button for it.
export function extractAvailability(
  file: AttachedFile,
  owner: AttachmentOwner,
): { state: 'hidden' | 'enabled' } {
  const isOffered =
    !owner.locked &&
    !isLinkBroken(file) &&
    isTextAttachment(file) &&
    effectiveSize(file) > MAX_EDIT_TEXT_BYTES
  return { state: isOffered ? 'enabled' : 'hidden' }
}

// Also of a broken link: it is bound anew first.
function canImportCopy(file: AttachedFile): boolean {
  return canRelink(file) && !isFolder(file) && effectiveSize(file) <= LARGE_FILE_COPY_CEILING_BYTES
}

function isTextAttachment({ name }: AttachedFile): boolean {
  return TEXT_FILE_EXTENSIONS.has(fileExtensionOf(name))
}

function effectiveSize({ local_size, size }: AttachedFile): number {
  return local_size ?? size
}
