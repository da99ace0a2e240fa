import { stat } from 'node:fs/promises'
import { basename } from 'node:path'
import type { Readable } from 'node:stream'
import type { AnswerOf, ParsedPayloadOf } from '../../shared/channels/channel'
import { FOLDER_MIME, type fileChannels } from '../../shared/channels/files'
import type { Basis, Sender } from '../basis'
import type { BlobContent } from '../blobs/blob-content'
import type { BlobFiles } from '../blobs/blob-files'
import { statSoon } from '../disk/answers'
import { writeWhole } from '../disk/write-whole'
import { UserError } from '../errors'
import { openOnDesktop } from '../shell/open-path'
import type { Sync } from '../sync/service/sync'
import { chooseFile } from './choose-file'
import { exportFileName } from './export-file-name'
import { isAsLent, lend, pathForCopy } from './lent'
import { type FileRow, requireFile } from './records'
import type { ReplaceQuestions } from './replace-questions'

type Needs = Basis & { blobs: BlobFiles; sync: Sync }

// For what lies in a file, which may still be on its way from another device.
export interface ContentNeeds extends Basis {
  blobs: BlobFiles
  sync: Sync
}

// A link opens in its place. Of a copy the other program gets one of its own, which it can't
// write to: what it changed there would never come back.
export async function openFile(
  context: Needs,
  { fileId, itemId }: ParsedPayloadOf<(typeof fileChannels)['files:open']>,
): Promise<AnswerOf<(typeof fileChannels)['files:open']>> {
  const file = requireFile(context, fileId)
  const { path, isNew } =
    file.kind === 'link'
      ? { path: await livePath(file), isNew: false }
      : await workingCopy(context, file, itemId ?? file.item_id)
  if (!(await openOnDesktop(context, path))) {
    throw new UserError('refusal.notOpened', { name: file.name })
  }
  if (isNew) return { openedCopy: file.name }
  if (file.kind === 'copy' || file.mime === FOLDER_MIME) return {}
  const now = await stat(path)
  const isChanged = now.mtimeMs !== file.changed_at || now.size !== file.bound_size
  return isChanged ? { linkChanged: true } : {}
}

export async function exportFile(
  context: Needs & { replaceQuestions: ReplaceQuestions },
  sender: Sender,
  fileId: string,
): Promise<{ ok: true; path: string } | { ok: false }> {
  const file = requireCopy(context, fileId)
  // Before a place is asked for: it may not have come from another device yet.
  await (await openCopy(context, file)).close()
  const path = await chooseFile(context, sender, file.name)
  if (!path) return { ok: false }
  // The user chose for minutes perhaps.
  await writeWhole(path, await contentOfCopy(context, requireCopy(context, fileId)))
  return { ok: true, path }
}

export function requireCopy(context: Basis, fileId: string): FileRow {
  const file = requireFile(context, fileId)
  if (file.kind !== 'copy') throw new UserError('refusal.isLink')
  return file
}

// To be read or destroyed.
export async function contentOfCopy(context: ContentNeeds, file: FileRow): Promise<Readable> {
  return (await openCopy(context, file)).stream()
}

// To be closed, or its stream to be read or destroyed.
export async function openCopy(
  context: ContentNeeds,
  { hash, name }: FileRow,
): Promise<BlobContent> {
  const { blobs, sync } = context
  const blob = hash && (await blobs.open(hash))
  if (blob) return blob
  if (hash && sync.ask(hash)) throw new UserError('syncTrouble.fileOnItsWay', { name })
  throw new UserError('refusal.noFile', { name })
}

async function livePath({ name, path }: FileRow): Promise<string> {
  if (!path || !(await statSoon(path))) throw new UserError('refusal.noFile', { name })
  return path
}

// Whoever writes in the folder could have put another file there. It stays, for the user may have
// changed it himself, and the program gets a new copy.
async function workingCopy(
  context: Needs,
  file: FileRow,
  itemId: string | null,
): Promise<WorkingCopy> {
  const { home } = context
  const name = exportFileName(file.name)
  const key = `${itemId} ${file.id}`
  const former = copies.get(key)
  if (former && basename(former) === name && isAsLent(home, former)) {
    return { path: former, isNew: false }
  }
  const path = pathForCopy(home.opened, name)
  await lend(context, path, itemId, await contentOfCopy(context, file), 0o400)
  copies.set(key, path)
  return { path, isNew: true }
}

interface WorkingCopy {
  path: string
  isNew: boolean
}

// The last copy of each file, for each page: what is saved beside it comes there.
const copies = new Map<string, string>()
