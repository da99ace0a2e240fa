/*
 * Reads and writes what the store keeps for the capture channel: the hash of one token, the
 * granted projects and the idempotency keys already used. The epoch, a random id made with each
 * token, ties them together: grants and keys are written with it, and whoever holds an older epoch
 * can be told that the token was replaced.
 */
import type { Basis } from '../basis'
import { randomId } from '../ids'
import { hashOf, newToken } from '../local-server/tokens'
import { hasProject } from '../projects/store'
import { agreedTime } from '../store/agreed-time'
import type { Store } from '../store/store'

// The token of the capture channel, and the projects that it may write to. They are read from the
// store for each request: what was withdrawn has no effect any more.

export interface Credential {
  epoch: string
  tokenHash: string
}

export function readCredential(store: Store): Credential | undefined {
  return store.get<Credential>('SELECT epoch, token_hash AS tokenHash FROM capture_credential')
}

// The old token and all that it was granted are gone.
export function issueToken(store: Store): string {
  const token = newToken()
  store.write(() => {
    // In one write with the insert, so that readCredential finds one token at most.
    revokeToken(store)
    store.run(
      'INSERT INTO capture_credential (epoch, token_hash) VALUES (?, ?)',
      ...[randomId(16), hashOf(token)],
    )
  })
  // The one time that the token itself is given out: the store has its hash alone.
  return token
}

export function revokeToken(store: Store): void {
  store.run('DELETE FROM capture_credential')
}

export interface GrantedProject {
  id: string
  name: string
  status: string
}

export function grantedProjects(store: Store): GrantedProject[] {
  return store.all<GrantedProject>(
    `SELECT projects.id, projects.name, projects.status
     FROM capture_grants JOIN projects ON projects.id = project_id ORDER BY projects.name, project_id`,
  )
}

export function setGrants(store: Store, epoch: string, projectIds: readonly string[]): void {
  store.write(() => {
    store.run('DELETE FROM capture_grants')
    for (const id of new Set(projectIds)) {
      store.run('INSERT INTO capture_grants (epoch, project_id) VALUES (?, ?)', epoch, id)
    }
  })
}

const KEPT_DAYS = 30

export interface KeptRequest {
  requestHash: string
  itemId: string
}

export function findKey(store: Store, { epoch }: Credential, key: string): KeptRequest | undefined {
  return store.get<KeptRequest>(
    `SELECT request_hash AS requestHash, item_id AS itemId FROM capture_keys
     WHERE epoch = ? AND key = ?`,
    epoch,
    key,
  )
}

export function keepKey(
  { now, store }: Basis,
  { epoch }: Credential,
  key: string,
  { itemId, requestHash }: KeptRequest,
): void {
  // Old keys go only when a new one is kept: a key of 31 days ago still gives a replay until then.
  // ISO times in UTC sort as text, so the comparison holds.
  const oldest = new Date(agreedTime(store, now()) - KEPT_DAYS * 24 * 60 * 60 * 1000)
  store.run('DELETE FROM capture_keys WHERE made_at < ?', oldest.toISOString())
  store.run(
    'INSERT INTO capture_keys (epoch, key, request_hash, item_id, made_at) VALUES (?, ?, ?, ?, ?)',
    ...[epoch, key, requestHash, itemId, now().toISOString()],
  )
}

// See `keepAccess`.
export function keepCredential(present: Store, next: Store): void {
  // Hash and epoch move over unchanged, so the same token still opens the channel; used keys are
  // not copied here. If there was no token, next ends up without one.
  const credential = readCredential(present)
  next.write(() => {
    revokeToken(next)
    if (!credential) return
    next.run(
      'INSERT INTO capture_credential (epoch, token_hash) VALUES (?, ?)',
      ...[credential.epoch, credential.tokenHash],
    )
    // Projects that next doesn't have are dropped from the grants.
    const projectIds = grantedProjects(present).map(({ id }) => id)
    setGrants(
      next,
      credential.epoch,
      projectIds.filter(id => hasProject(next, id)),
    )
  })
}
