import { z } from 'zod'
import type { SyncBackupState } from '../../../shared/channels/sync'
import { phraseText } from '../../keys/phrases/phrase'
import { GUESS_COST, SecretWrapSchema, unwrapBySecret, wrapBySecret } from '../../keys/wrapped-key'
import type { Exchange } from '../fleet'
import { plainFile, readPlain } from '../log/plain-files'
import { knowledgeOf } from '../roster/knowledge'
import type { Invitation } from '../roster/statements'
import { selfOf } from '../self'
import { SHORT_BYTES, type SyncStorage } from '../storages/storage'

// Files that let a device in by themselves: one for whoever can read the storage, one for whoever
// knows some words (docs/sync.md: J3 to J5).

// The secret of a member that is no device.
const KeySchema = z.object({ fleet: z.string(), secret: z.base64() })
export type Key = z.infer<typeof KeySchema>

const OpenSchema = KeySchema.extend({ node: z.string() })
const LockedSchema = z.object({ node: z.string(), wrap: SecretWrapSchema })

const PLACES = { open: 'keys/open', phrase: 'keys/phrase' } satisfies Record<Invitation, string>

export async function writeOpenKey(storage: SyncStorage, key: Key): Promise<void> {
  await storage.write(PLACES.open, plainFile('key', { ...key, node: nodeOfKey(key) }))
}

// null: it isn't there, or not whole yet.
export async function readOpenKey(storage: SyncStorage): Promise<Key | null> {
  return readPlain('key', OpenSchema, await storage.read(PLACES.open, SHORT_BYTES))
}

export async function writeLockedKey(
  storage: SyncStorage,
  key: Key,
  phrase: string,
): Promise<void> {
  const content = Buffer.from(JSON.stringify(key))
  const wrap = await wrapBySecret(content, phraseText(phrase), GUESS_COST)
  await storage.write(PLACES.phrase, plainFile('key', { node: nodeOfKey(key), wrap }))
}

export async function readLockedKey(
  storage: SyncStorage,
  phrase: string,
): Promise<Key | 'wrong key' | null> {
  const file = readPlain('key', LockedSchema, await storage.read(PLACES.phrase, SHORT_BYTES))
  if (!file) return null
  const content = await unwrapBySecret(file.wrap, phraseText(phrase))
  return content ? KeySchema.parse(JSON.parse(content.toString())) : 'wrong key'
}

export async function removeKeyFile(storage: SyncStorage, kind: Invitation): Promise<void> {
  await storage.remove(PLACES[kind])
}

// Which of them let a device in at present.
export async function keyBackups(
  exchange: Pick<Exchange, 'store' | 'storage'>,
): Promise<Omit<SyncBackupState, 'supported'>> {
  return {
    cloudKey: (await stateOf(exchange, 'open')) === 'working',
    wrapPhrase: (await stateOf(exchange, 'phrase')) === 'working',
  }
}

// A phrase goes with the device that made it, and a removal may have been cut off.
export async function removeDeadKeys({ store, storage }: Exchange): Promise<void> {
  for (const kind of ['open', 'phrase'] as const) {
    if ((await stateOf({ store, storage }, kind)) === 'dead') await storage.remove(PLACES[kind])
  }
}

async function stateOf(
  { store, storage }: Pick<Exchange, 'store' | 'storage'>,
  kind: Invitation,
): Promise<'working' | 'dead' | 'unknown'> {
  const file = await storage.read(PLACES[kind], SHORT_BYTES)
  const node = readPlain('key', z.object({ node: z.string() }), file)?.node
  const member = node && knowledgeOf(store).roster.members.get(node)
  if (!member) return 'unknown'
  return member.isRevoked ? 'dead' : 'working'
}

function nodeOfKey({ secret }: Key): string {
  return selfOf(Buffer.from(secret, 'base64')).node
}
