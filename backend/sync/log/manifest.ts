import { z } from 'zod'
import { SHORT_BYTES, type SyncStorage } from '../storages/storage'
import { parseOpen } from './plain-files'

// Which fleet a storage belongs to, and by which program it can be read.

export const MANIFEST = 'zelkora.json'
const FORM = 1
const VersionSchema = z.object({ version: z.number() })
const ManifestSchema = VersionSchema.extend({ fleet: z.string() })

export type Manifest =
  | { kind: 'missing' }
  // Only half of it is there.
  | { kind: 'broken' }
  | { kind: 'newer'; version: number }
  | { kind: 'whole'; fleet: string }

// False: another fleet lives there already.
export async function foundStorage(storage: SyncStorage, fleetId: string): Promise<boolean> {
  const manifest = JSON.stringify({ version: FORM, fleet: fleetId })
  if (!(await storage.writeIfAbsent(MANIFEST, Buffer.from(manifest)))) return false
  // J7. Not every server refuses the second of two that come at the same moment.
  const stored = await readManifest(storage)
  return stored.kind !== 'whole' || stored.fleet === fleetId
}

// For a device of the fleet that lived there already. What is left of a damaged file goes.
export async function foundStorageAgain(storage: SyncStorage, fleetId: string): Promise<boolean> {
  if ((await readManifest(storage)).kind === 'broken') await storage.remove(MANIFEST)
  return foundStorage(storage, fleetId)
}

export async function readManifest(storage: SyncStorage): Promise<Manifest> {
  const file = await storage.read(MANIFEST, SHORT_BYTES)
  if (!file) return { kind: 'missing' }
  try {
    const content = parseOpen(file)
    const { version } = VersionSchema.parse(content)
    // What else it holds, only that program knows.
    if (version > FORM) return { kind: 'newer', version }
    return { kind: 'whole', fleet: ManifestSchema.parse(content).fleet }
  } catch {
    return { kind: 'broken' }
  }
}
