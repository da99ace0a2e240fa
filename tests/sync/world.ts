import { randomBytes } from 'node:crypto'
import type { Member, Roster } from '../../backend/sync/fleet'
import type { Fleet } from '../../backend/sync/sealed-files'
import type { Random } from './random'
import type { SharedFiles } from './shared-files'

// What all devices of a fleet share, and what the judge notes down about them.
export interface World {
  shared: SharedFiles
  fleet: Fleet
  roster: TestRoster
  time: number
  randomId(length: number): string
  // What a segment's writer knew of the records in it.
  written: Map<string, { length: number; known: (readonly [string, Set<string>])[] }>
  writers: Map<string, string>
  // Ids under which two programs wrote: what they did until they noticed can't be told apart.
  sharedNodes: Set<string>
  // Somebody who knew this text wrote another one.
  followed: Set<string>
  // What those knew who deleted the record for good.
  deleted: Map<string, Set<string>>
}

export function createWorld(random: Random, shared: SharedFiles): World {
  const roster = new TestRoster()
  return {
    shared,
    fleet: { id: 'fleet', key: randomBytes(32) },
    roster,
    time: Date.UTC(2026, 0, 1),
    randomId: length => random.share().toString(36).slice(2).padEnd(length, '0').slice(0, length),
    written: new Map(),
    writers: new Map(),
    sharedNodes: roster.replaced,
    followed: new Set(),
    deleted: new Map(),
  }
}

class TestRoster implements Roster {
  readonly replaced = new Set<string>()
  private readonly known = new Map<string, Member>()

  members(): Member[] {
    return [...this.known.values()]
  }

  succeed(oldNode: string, { node, publicKey }: Pick<Member, 'node' | 'publicKey'>): void {
    this.replaced.add(oldNode)
    this.known.set(node, { node, publicKey, isRevoked: false })
  }

  revoke(node: string): void {
    const member = this.known.get(node)
    if (member) this.known.set(node, { ...member, isRevoked: true })
  }
}
