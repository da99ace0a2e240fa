import type { PublicKeys } from '../self'
import {
  type Addition,
  type Invitation,
  nodeAdded,
  type Revocation,
  type Statement,
} from './statements'

// Who belongs to the fleet, worked out from its statements (docs/sync.md: K). Their order says
// nothing.

export interface Member {
  node: string
  keys: PublicKeys
  invitation: Invitation | null
  // The statements that added it, and those that had added their authors. It speaks by one that
  // still holds.
  additions: string[]
  authors: string[]
  speaksBy: string | null
  isRevoked: boolean
  // Whoever was never let in rightly is revoked, and nothing that he says is taken in.
  wasMember: boolean
  joinedAt: number
  // When another device took its place.
  replacedAt: number | null
}

export interface Roster {
  members: Map<string, Member>
  revokedAdditions: Set<string>
  // By revoked devices, but they hold all the same.
  stayingAdditions: string[]
  // Of devices that didn't come back.
  revocationsInForce: string[]
}

export function rosterOf(statements: Statement[]): Roster {
  const additions = new Map<string, Addition>()
  const revocations = new Map<string, Revocation>()
  const against = new Map<string, Revocation[]>()
  for (const { id, said } of statements) {
    if (said.kind === 'added') additions.set(id, said)
    else {
      revocations.set(id, said)
      for (const addition of said.additions) {
        against.set(addition, [...(against.get(addition) ?? []), said])
      }
    }
  }

  // K1. Revocations always count. So they can't depend on each other, and two devices that
  // revoke each other are both out.
  const counted = new Map<string, boolean>()
  const counts = (id: string): boolean => {
    const found = counted.get(id)
    if (found !== undefined) return found
    const by = additions.get(id)?.by ?? null
    const isCounting =
      by === null ||
      (counts(by) && (against.get(by) ?? []).every(({ staying }) => staying.includes(id)))
    counted.set(id, isCounting)
    return isCounting
  }

  const members = new Map<string, Member>()
  for (const id of [...additions.keys()].sort()) {
    const addition = additions.get(id)!
    const node = nodeAdded(addition)
    const member = members.get(node)
    const isMember = counts(id) && !against.has(id)
    members.set(node, {
      node,
      keys: addition.keys,
      invitation: addition.invitation,
      additions: [...(member?.additions ?? []), id],
      authors: [...(member?.authors ?? []), ...(addition.by ? [addition.by] : [])],
      speaksBy: member?.speaksBy ?? (isMember ? id : null),
      isRevoked: (member?.isRevoked ?? true) && !isMember,
      wasMember: (member?.wasMember ?? false) || counts(id),
      joinedAt: Math.min(member?.joinedAt ?? Number.POSITIVE_INFINITY, addition.time),
      replacedAt: null,
    })
  }
  // Whoever took the same place before was that computer, too.
  const taking = [...additions].flatMap(([id, addition]) =>
    addition.instead && counts(id) ? [{ ...addition, instead: addition.instead }] : [],
  )
  for (const { instead, time } of taking) {
    const before = taking.filter(
      other => other.time < time && other.instead.some(node => instead.includes(node)),
    )
    for (const node of [...instead, ...before.map(nodeAdded)]) {
      const member = members.get(node)
      if (member) member.replacedAt = Math.max(member.replacedAt ?? 0, time)
    }
  }

  const isOut = (id: string) => {
    const addition = additions.get(id)
    return addition !== undefined && members.get(nodeAdded(addition))!.isRevoked
  }
  return {
    members,
    revokedAdditions: new Set(against.keys()),
    stayingAdditions: [...against.values()].flatMap(([first, ...others]) =>
      first!.staying.filter(id => others.every(({ staying }) => staying.includes(id))),
    ),
    revocationsInForce: [...revocations]
      .filter(([, { additions }]) => additions.some(isOut))
      .map(([id]) => id),
  }
}

// The statement that added a device, the one that had added its author, and so on.
export function additionsBehind(statements: Statement[], addition: string): string[] {
  const authors = new Map(statements.map(({ id, said }) => [id, said.by]))
  const behind: string[] = []
  for (let id: string | null = addition; id; id = authors.get(id) ?? null) behind.push(id)
  return behind
}
