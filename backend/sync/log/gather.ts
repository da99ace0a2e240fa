/*
 * Fetches the head files of the roster's devices that aren't mere invitations, and of a limited
 * number of strangers. They are opened in repeated passes, because keys and statements from one
 * head may make another readable. Only a head whose signature fits adds to what is known. The
 * result is stored, and then the revocations named by heads that stayed closed are passed on.
 */
import type { Exchange } from '../fleet'
import {
  type Knowledge,
  knowledgeOf,
  remember,
  withFleetKeys,
  withStatements,
} from '../roster/knowledge'
import { hearRevoked } from '../roster/shut-out'
import { ownSelf, publicKey, type Self } from '../self'
import { FILE_BYTES, type SyncStorage } from '../storages/storage'
import { headPath, openHead, type ReadHead, revokedBy } from './head'
import { isSignedBy } from './sealed-files'

// Reads all heads, and learns from them who belongs to the fleet.

// Heads of devices that nobody here knows. Whoever fills the storage with them only delays.
const MAX_STRANGERS = 50
const STRANGERS_BYTES = 2 * FILE_BYTES

export type Heads = Map<string, ReadHead | { kind: 'missing' }>

export async function gatherHeads(exchange: Exchange): Promise<Heads> {
  const { store, storage } = exchange
  const { roster } = knowledgeOf(store)
  const devices = [...roster.members.values()].filter(({ invitation }) => !invitation)
  const files = await headFiles(
    storage,
    devices.map(({ node }) => node),
  )
  // What was said here meanwhile counts too.
  const before = knowledgeOf(store)
  // Nothing is awaited between the fresh read of `before` and `remember`, so no statement made
  // here in between can be overwritten.
  const { known, heads, revoked } = readHeads(before, ownSelf(store), files)
  // If no head opened, `known` is still the same object and nothing is stored.
  if (known !== before) remember(store, known)
  hearRevoked(store, revoked)
  return heads
}

export async function headFiles(
  storage: SyncStorage,
  nodes: string[],
): Promise<Map<string, Uint8Array | null>> {
  const there = await storage.list('heads')
  const strangers = there
    .map(({ name }) => name)
    .filter(name => /^[0-9a-z]+$/.test(name) && !nodes.includes(name))
  const files = new Map<string, Uint8Array | null>()
  for (const node of nodes) files.set(node, await storage.read(headPath(node)))
  let left = STRANGERS_BYTES
  // Sorted, so that the choice doesn't depend on the order in which the storage lists them.
  for (const node of strangers.sort().slice(0, MAX_STRANGERS)) {
    // The strangers share one allowance: after a file of FILE_BYTES and one half as long, the next
    // may have half of FILE_BYTES.
    const file = await storage.read(headPath(node), Math.min(left, FILE_BYTES))
    files.set(node, file)
    left -= file?.length ?? 0
  }
  return files
}

// One head can say who wrote another, or hold its key: whatever order they come in.
export function readHeads(
  before: Knowledge,
  self: Self,
  files: Map<string, Uint8Array | null>,
): { known: Knowledge; heads: Heads; revoked: string[] } {
  let known = before
  const heads: Heads = new Map()
  let waiting = [...files].flatMap(([node, file]) => (file ? [{ node, file }] : []))
  for (;;) {
    // `known` grows while the filter runs, so later heads in the same pass profit too. If the key
    // for A lies in B's head and A comes first, pass 1 opens B, pass 2 opens A, and pass 3 finds
    // nothing waiting and ends the loop.
    const still = waiting.filter(({ node, file }) => {
      const read = openHead(known, self, node, file)
      heads.set(node, read)
      if (read.kind !== 'whole') return true
      const { head } = read
      // The head's own statements count before its signature is checked, as they may be what
      // introduces its author. If the check fails, `next` is dropped and `known` stays as it was.
      const next = withStatements(known, head.statements)
      if (!isFrom(next, node, file)) {
        heads.set(node, { kind: 'broken' })
        return true
      }
      // A device that was revoked can still have revoked others before it knew (K4).
      known = next.roster.members.get(node)!.isRevoked ? next : withFleetKeys(next, head.keys)
      return false
    })
    if (still.length === waiting.length) break
    waiting = still
  }
  for (const [node, file] of files) if (!file) heads.set(node, { kind: 'missing' })
  // A head that stayed closed still names revocations in its envelope, which needs no key. They
  // count only if its author is a member who isn't revoked.
  const unopened = waiting.filter(
    ({ node, file }) => isFrom(known, node, file) && !known.roster.members.get(node)?.isRevoked,
  )
  return { known, heads, revoked: unopened.flatMap(({ file }) => revokedBy(known, file)) }
}

function isFrom({ fleet, roster }: Knowledge, node: string, file: Uint8Array): boolean {
  const member = roster.members.get(node)
  // A revoked member can pass here, so both callers look at `isRevoked` themselves.
  if (!member?.wasMember || member.invitation) return false
  return isSignedBy(fleet, headPath(node), file, publicKey('Ed25519', member.keys.signing))
}
