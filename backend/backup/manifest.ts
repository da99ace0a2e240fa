import { z } from 'zod'
import { realPath } from '../disk/own-files'
import { WrappedKeysSchema } from '../keys/key-file'
import { BoardSettingsSchema } from '../settings/settings'
import { isSimpleJson, parseSimpleJson } from '../texts/simple-json'
import { KEPT_NAME } from './kept-files'
import { type Archive, foreignFile, openArchive } from './read-archive'
import { Refusal } from './refusal'

// The first thing to read in a backup: what it is, and whether this program knows its form. A
// changed form gets a new version, so that older programs refuse it.
export const VERSIONS = {
  // 2: the attachments lie beside the archive.
  'zelkora-image': 2,
  'zelkora-portable': 1,
} as const
const MANIFEST = 'manifest.json'
export const DATABASE = 'zelkora.db'
export const BLOB_NAME = /^attachments\/([0-9a-f]{64})$/
// Of a portable archive: the records of each kind, one a line.
const RECORD_FILES = [
  'folders.jsonl',
  'projects.jsonl',
  'item-folders.jsonl',
  'items.jsonl',
  'files.jsonl',
] as const
export type RecordFile = (typeof RECORD_FILES)[number]

// The attachments of an image beside its archive (kept-files.ts).
const KeptSchema = z.object({
  mark: z.string().regex(/^\w{6}$/),
  names: z.array(z.string().regex(KEPT_NAME)),
})
export type Kept = z.infer<typeof KeptSchema>

const ManifestSchema = z.object({
  format: z.enum(['zelkora-image', 'zelkora-portable']),
  version: z.number(),
  appVersion: z.string(),
  createdAt: z.string(),
  // Of an image whose store had a password: what opens it.
  keys: WrappedKeysSchema.optional(),
  attachments: KeptSchema.optional(),
  // Of a portable archive: the columns and priorities of its tasks.
  boards: BoardSettingsSchema.optional().catch(undefined),
  // The SHA-256 of each file, as it was when it was packed.
  files: z.record(z.string(), z.string()),
})
export type Manifest = z.infer<typeof ManifestSchema>

export interface OpenBackup {
  path: string
  archive: Archive
  manifest: Manifest
}

const MANIFEST_BYTES = 256 * 1024 * 1024
// A line for each of a million attachments.
const MANIFEST_SIGNS = 5_000_000

// Null: the file is no backup of ours.
export async function openBackup(path: string): Promise<OpenBackup | null> {
  const archive = await openArchive(path)
  if (!archive) return null
  try {
    const manifest = archive.has(MANIFEST)
      ? readManifest(await archive.readText(MANIFEST, MANIFEST_BYTES))
      : null
    if (manifest) {
      requireWhole(archive, manifest)
      return { path: realPath(path), archive, manifest }
    }
  } catch (error) {
    archive.close()
    throw error
  }
  archive.close()
  return null
}

function requireWhole(archive: Archive, { format, files }: Manifest): void {
  if (archive.fault) throw archive.fault
  const needed: readonly string[] = format === 'zelkora-image' ? [DATABASE] : RECORD_FILES
  const foreign = archive.names.find(
    name => name !== MANIFEST && !needed.includes(name) && !BLOB_NAME.test(name),
  )
  if (foreign !== undefined) throw foreignFile(foreign)
  const isWhole =
    needed.every(name => archive.has(name)) &&
    Object.keys(files).every(name => archive.has(name)) &&
    archive.names.every(name => name === MANIFEST || Object.hasOwn(files, name))
  if (!isWhole) throw new Refusal('backupRestore.damaged')
}

function readManifest(text: string): Manifest | null {
  if (!isSimpleJson(text, MANIFEST_SIGNS)) throw new Refusal('backupRestore.tooLarge')
  const value = parseSimpleJson(text, MANIFEST_SIGNS)
  const begin = z.object({ format: z.string(), version: z.number() }).safeParse(value)
  if (!begin.success || !begin.data.format.startsWith('zelkora-')) return null
  const { format, version } = begin.data
  const known = new Map<string, number>(Object.entries(VERSIONS)).get(format) ?? 0
  if (version > known) throw new Refusal('backupRestore.newer')
  const manifest = ManifestSchema.safeParse(value)
  if (!manifest.success) throw new Refusal('backupRestore.damaged', {}, manifest.error)
  return manifest.data
}
