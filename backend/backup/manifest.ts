import { z } from 'zod'
import { type Archive, foreignFile, openArchive } from './read-archive'
import { Refusal } from './refusal'

// The first thing to read in a backup: what it is, and whether this program knows its form. A
// changed form gets a new version, so that older programs refuse it.
export const BACKUP_VERSION = 1
export const MANIFEST = 'manifest.json'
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

const HashSchema = z.string().regex(/^[0-9a-f]{64}$/)
const made = { appVersion: z.string(), createdAt: z.string() }
const ManifestSchema = z.discriminatedUnion('format', [
  z.object({
    format: z.literal('zelkora-image'),
    ...made,
    database: HashSchema,
    // Attachments whose content was no longer what their name says when they were packed.
    damaged: z.array(HashSchema),
  }),
  z.object({ format: z.literal('zelkora-portable'), ...made }),
])
export type Manifest = z.infer<typeof ManifestSchema>
export type ImageManifest = Extract<Manifest, { format: 'zelkora-image' }>

export interface OpenBackup<M extends Manifest = Manifest> {
  archive: Archive
  manifest: M
}

const MANIFEST_BYTES = 64 * 1024 * 1024

// Null: the file is no backup of ours.
export async function openBackup(path: string): Promise<OpenBackup | null> {
  const archive = await openArchive(path)
  if (!archive) return null
  try {
    const manifest = archive.has(MANIFEST)
      ? readManifest(await archive.readText(MANIFEST, MANIFEST_BYTES))
      : null
    if (manifest) {
      if (archive.fault) throw archive.fault
      const foreign = archive.names.find(name => !isExpected(name))
      if (foreign !== undefined) throw foreignFile(foreign)
      return { archive, manifest }
    }
  } catch (error) {
    archive.close()
    throw error
  }
  archive.close()
  return null
}

function readManifest(text: string): Manifest | null {
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch {
    return null
  }
  const begin = z.object({ format: z.string(), version: z.number() }).safeParse(value)
  if (!begin.success || !begin.data.format.startsWith('zelkora-')) return null
  if (begin.data.version > BACKUP_VERSION) throw new Refusal('backupRestore.newer')
  const manifest = ManifestSchema.safeParse(value)
  if (!manifest.success) throw new Refusal('backupRestore.damaged', {}, manifest.error)
  return manifest.data
}

function isExpected(name: string): boolean {
  return (
    name === MANIFEST ||
    name === DATABASE ||
    BLOB_NAME.test(name) ||
    (RECORD_FILES as readonly string[]).includes(name)
  )
}
