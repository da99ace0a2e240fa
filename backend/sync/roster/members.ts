import type { Exchange } from '../fleet'
import { gatherHeads } from '../log/gather'
import { ownNode, ownSelf, type PublicKeys, type Self } from '../self'
import { type Knowledge, knowledgeOf, remember, withStatements } from './knowledge'
import { isShutOut } from './shut-out'
import { type Addition, type Invitation, type Said, state } from './statements'

// What a device says about who belongs to the fleet. The others hear of it with the next cycle.

type Speaker = Pick<Exchange, 'store' | 'now' | 'randomId'>

// Long enough that nobody guesses the secret.
export const SECRET_LENGTH = 32

export interface Device {
  node: string
  isRevoked: boolean
}

// Without those that this computer or another one was before a backup took their place. If somebody lives
// on as one of them, in a copied home, it gives a sign of life.
export function devicesInUse(exchange: Pick<Exchange, 'store'>): Device[] {
  const { store } = exchange
  const { members } = knowledgeOf(store).roster
  return devicesOf(exchange).filter(({ node }) => {
    const { replacedAt = null } = members.get(node) ?? {}
    const sql = 'SELECT 1 FROM sync_read_heads WHERE node = ? AND time > ?'
    return replacedAt === null || node === ownNode(store) || store.get(sql, node, replacedAt)
  })
}

// This device first, then by the time of joining.
export function devicesOf({ store }: Pick<Exchange, 'store'>): Device[] {
  const own = ownNode(store)
  return [...knowledgeOf(store).roster.members.values()]
    .filter(({ invitation }) => !invitation)
    .sort(
      (one, other) =>
        Number(other.node === own) - Number(one.node === own) ||
        one.joinedAt - other.joinedAt ||
        (one.node < other.node ? -1 : 1),
    )
    .map(({ node, isRevoked }) => ({
      node,
      isRevoked: node === own ? isShutOut(store) : isRevoked,
    }))
}

// K2: from now on it can read nothing new. It takes along the phrase that it made or came in by,
// since it could have kept the words, and the open key: whoever reaches the storage comes in by that.
export async function revokeDevice(exchange: Exchange, node: string): Promise<void> {
  const { store } = exchange
  const known = await latestKnowledge(exchange)
  const { members } = known.roster
  const device = members.get(node)
  if (!device || node === ownNode(store)) throw new Error(`No other device ${node}`)
  if (device.isRevoked) return
  const invitations = [...members.values()].filter(
    ({ invitation, additions, authors }) =>
      invitation === 'open' ||
      (invitation === 'phrase' &&
        (additions.some(id => device.authors.includes(id)) ||
          authors.some(id => device.additions.includes(id)))),
  )
  remember(store, without(exchange, known, [node, ...invitations.map(({ node }) => node)]))
}

// K3. It gets all keys with the next head.
export async function returnDevice(exchange: Exchange, node: string): Promise<void> {
  const { store } = exchange
  const known = await latestKnowledge(exchange)
  const device = known.roster.members.get(node)
  if (!device) throw new Error(`No device ${node}`)
  if (device.isRevoked) remember(store, withMember(exchange, known, device.keys))
}

// A revocation shuts out whoever came in by the same way without its author's knowledge: so first
// hear what the others said.
export async function latestKnowledge(exchange: Exchange): Promise<Knowledge> {
  const { store } = exchange
  await gatherHeads(exchange)
  if (isShutOut(store)) throw new Error('This device was revoked')
  return knowledgeOf(store)
}

// The following are remembered by whoever asks for them.

export function withMember(
  { store, now, randomId }: Speaker,
  known: Knowledge,
  keys: PublicKeys,
  { instead = [], invitation = null }: Partial<Pick<Addition, 'instead' | 'invitation'>> = {},
  author: Self = ownSelf(store),
): Knowledge {
  const random = randomId(SECRET_LENGTH)
  return withSaid(known, author, by => ({
    kind: 'added',
    by,
    keys,
    invitation,
    time: now(),
    random,
    ...(instead.length > 0 && { instead }),
  }))
}

export function hasInvitation(store: Exchange['store'], kind: Invitation): boolean {
  const members = [...knowledgeOf(store).roster.members.values()]
  return members.some(({ invitation, isRevoked }) => invitation === kind && !isRevoked)
}

// J5: nobody can come in by them any more.
export function withoutInvitations(
  speaker: Speaker,
  known: Knowledge,
  kind: Invitation,
): Knowledge {
  const invitations = [...known.roster.members.values()].filter(
    ({ invitation, isRevoked }) => invitation === kind && !isRevoked,
  )
  const nodes = invitations.map(({ node }) => node)
  return nodes.length > 0 ? without(speaker, known, nodes) : known
}

function without({ store, randomId }: Speaker, known: Knowledge, nodes: string[]): Knowledge {
  const additions = nodes.flatMap(node => known.roster.members.get(node)?.additions ?? [])
  const staying = known.statements.flatMap(({ id, said }) =>
    said.kind === 'added' && said.by && additions.includes(said.by) ? [id] : [],
  )
  const random = randomId(SECRET_LENGTH)
  return withSaid(known, ownSelf(store), by => ({
    kind: 'revoked',
    by,
    additions,
    staying,
    random,
  }))
}

function withSaid(known: Knowledge, author: Self, said: (by: string) => Said): Knowledge {
  const by = known.roster.members.get(author.node)?.speaksBy
  if (!by) throw new Error('This device was revoked')
  return withStatements(known, [state(said(by), author)])
}
