/*
 * Turns a token for a dropped folder into a list of its files, each with a token of its own in
 * place of its path. One Found object goes down through the recursive walk and gathers the files
 * and skipped entries of every level. Once there are too many files, false travels up through the
 * levels, and the answer is empty but for the name. Only a whole walk leads to grants and
 * translated reasons.
 */
import type { Dirent } from 'node:fs'
import { readdir, stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { FolderScan } from '../../shared/channels/files'
import { FOLDER_DROP_MAX_FILES } from '../../shared/limits'
import { collator } from '../../shared/text/collator'
import { type MessageKey, t } from '../../shared/translate'
import type { Basis } from '../basis'
import { UserError } from '../errors'
import { takeGrant } from './attach'
import type { ReadGrants } from './read-grants'

interface Found {
  files: { name: string; size: number; path: string; relDir: string }[]
  skipped: { name: string; reason: MessageKey }[]
}

// Lists the files below a dropped folder, and lets the page ask for each of them.
export async function scanFolder(
  context: Basis & { readGrants: ReadGrants },
  token: string,
): Promise<FolderScan> {
  const path = takeGrant(context, token)
  const name = basename(path)
  const folder = await stat(path).catch(() => null)
  // A missing path, an unreadable one and a plain file all end here, since a failed stat counts as
  // null.
  if (!folder?.isDirectory()) throw new UserError('refusal.folderUnreadable', { name })
  const found: Found = { files: [], skipped: [] }
  const isWhole = await collect(path, name, found)
  if (!isWhole) return { name, truncated: true, entries: [], skipped: [] }
  const entries = found.files.map(({ path, ...file }) => ({
    ...file,
    token: context.readGrants.grant(path),
  }))
  const { uiLocale } = context.settings.onDevice()
  const skipped = found.skipped.map(({ name, reason }) => ({ name, reason: t(uiLocale, reason) }))
  return { name, truncated: false, entries, skipped }
}

// False: there are more than a drop takes.
async function collect(folder: string, relDir: string, found: Found): Promise<boolean> {
  const skip = (name: string, reason: MessageKey) => found.skipped.push({ name, reason })
  let entries: Dirent[]
  try {
    entries = await readdir(folder, { withFileTypes: true })
  } catch {
    // False would empty the whole answer, so an unreadable folder is only noted, and the walk goes
    // on beside it.
    skip(basename(folder), 'refusal.skippedUnreadableFolder')
    return true
  }
  entries.sort((a, b) => byName.compare(a.name, b.name))
  const folders: string[] = []
  for (const entry of entries) {
    const { name } = entry
    const path = join(folder, name)
    if (SYSTEM_FILES.has(name.toLowerCase())) continue
    // A link can lead anywhere, and back into this folder.
    if (entry.isSymbolicLink()) skip(name, 'refusal.skippedLink')
    else if (entry.isDirectory()) {
      if (name.startsWith('.')) skip(name, 'refusal.skippedHidden')
      else folders.push(name)
    } else if (entry.isFile()) {
      const file = await stat(path).catch(() => null)
      if (file) found.files.push({ name, size: file.size, path, relDir })
      else skip(name, 'refusal.skippedUnreadable')
    } else skip(name, 'refusal.skippedSpecial')
    // With a limit of 3, a third file passes and a fourth ends the walk.
    if (found.files.length > FOLDER_DROP_MAX_FILES) return false
  }
  for (const name of folders) {
    // relDir has slashes on any platform and starts at the dropped folder: b within a gives a/b.
    if (!(await collect(join(folder, name), `${relDir}/${name}`, found))) return false
  }
  return true
}

/**
 * Numeric, so that 2.txt comes before 10.txt.
 */
const byName = collator('ru', { numeric: true })
const SYSTEM_FILES: ReadonlySet<string> = new Set(['.ds_store', 'thumbs.db', 'desktop.ini'])
