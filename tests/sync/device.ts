import Database from 'better-sqlite3-multiple-ciphers'
import { expect } from 'vitest'
import { Store } from '../../backend/store/store'
import { beginAgain, runCycle, type Stop } from '../../backend/sync/cycle'
import type { Exchange } from '../../backend/sync/fleet'
import {
  approveRequest,
  lookForRequests,
  openRequests,
} from '../../backend/sync/joining/doorkeeper'
import { foundFleet } from '../../backend/sync/joining/enter'
import { applyApproval, askToJoin, codeToCompare } from '../../backend/sync/joining/newcomer'
import { foundStorage } from '../../backend/sync/manifest'
import type { RecordState, Value } from '../../backend/sync/merge'
import { unpackState } from '../../backend/sync/packed'
import { changeRecord, deleteRecord } from '../../backend/sync/records'
import { fleetIdOf } from '../../backend/sync/roster/knowledge'
import { devicesOf, revokeDevice } from '../../backend/sync/roster/members'
import { isShutOut } from '../../backend/sync/roster/shut-out'
import { createRosterTables } from '../../backend/sync/roster/tables'
import { becomeSelf, newSelf, ownNode } from '../../backend/sync/self'
import type { SyncStorage } from '../../backend/sync/storage'
import { createSyncTables } from '../../backend/sync/tables'
import { Killed, StorageFull } from './shared-files'
import type { World } from './world'

// What the judge remembers beside the store; it travels with copies and images of it.
interface Memory {
  // For each record, every text and title that somebody knew who wrote what this device has.
  known: Map<string, Set<string>>
  // Saved here, and not written over by hand since.
  owed: Map<string, Set<string>>
}

export interface Image {
  store: Buffer
  memory: Memory
}

export class Device {
  store: Store
  stepsToLive = Number.POSITIVE_INFINITY
  clockErrorMs = 0
  // Somebody goes on writing while files travel.
  meanwhile = () => {}
  private database: Database.Database
  private memory: Memory
  private readonly storage: SyncStorage

  constructor(
    private readonly world: World,
    image?: Image,
  ) {
    this.database = new Database(image?.store ?? ':memory:')
    this.store = new Store(this.database)
    this.memory = structuredClone(image?.memory ?? { known: new Map(), owed: new Map() })
    if (!image) {
      createSyncTables(this.store)
      createRosterTables(this.store)
      becomeSelf(this.store, newSelf(world.randomId))
    }
    this.storage = this.watched(world.shared.seenBy(this))
  }

  node(): string {
    return ownNode(this.store)
  }

  image(): Image {
    return { store: this.database.serialize(), memory: structuredClone(this.memory) }
  }

  restore({ store, memory }: Image): void {
    this.close()
    this.database = new Database(store)
    this.store = new Store(this.database)
    this.memory = structuredClone(memory)
  }

  close(): void {
    this.store.close()
  }

  records(): Map<string, RecordState> {
    const rows = this.store.all<{ id: string; state: string }>(
      'SELECT id, state FROM sync_records WHERE lost_from IS NULL ORDER BY id',
    )
    return new Map(rows.map(({ id, state }) => [id, unpackState(state)]))
  }

  // The texts that lost a conflict, of records that nobody ever deleted.
  textsInConflict(): string[] {
    const records = this.records()
    return this.store
      .all<{ id: string; lost_from: string }>(
        'SELECT id, lost_from FROM sync_records WHERE lost_from IS NOT NULL ORDER BY id',
      )
      .flatMap(({ id, lost_from: from }) => (records.get(from)?.tombstone === null ? [id] : []))
  }

  // `word` is one that nobody ever wrote before, and is no part of another.
  write(id: string, place: 'text' | 'title', word: string): void {
    const owed = setOf(this.memory.owed, id)
    const known = setOf(this.memory.known, id)
    owed.delete(this.shown(id, place))
    owed.add(word)
    if (place === 'text') for (const older of known) this.world.followed.add(older)
    known.add(word)
    this.world.writers.set(word, this.node())
    const change = place === 'text' ? { text: word } : { fields: { title: word } }
    changeRecord(this.store, this.clock(), id, change)
  }

  set(id: string, fields: Record<string, Value>): void {
    changeRecord(this.store, this.clock(), id, { fields })
  }

  deleteForGood(id: string): void {
    for (const word of setOf(this.memory.known, id)) setOf(this.world.deleted, id).add(word)
    this.memory.owed.delete(id)
    deleteRecord(this.store, id)
  }

  // null: done, or cut off by something that the next cycle gets over.
  async cycle(stepsToLive = Number.POSITIVE_INFINITY): Promise<Stop | null> {
    this.stepsToLive = stepsToLive
    const node = this.node()
    const stop = await unlessCutOff(runCycle(this.exchange()))
    this.stepsToLive = Number.POSITIVE_INFINITY
    if (this.node() !== node) this.world.sharedNodes.add(node)
    return stop
  }

  async found(): Promise<void> {
    expect(await foundFleet(this.exchange())).toBe(true)
  }

  async setUpAgain(): Promise<void> {
    await foundStorage(this.storage, fleetIdOf(this.store))
    beginAgain(this.store)
  }

  isMember(): boolean {
    return !isShutOut(this.store)
  }

  // The other members, as far as it knows.
  others(): string[] {
    const [, ...others] = devicesOf(this)
    return others.flatMap(({ node, isRevoked }) => (isRevoked ? [] : [node]))
  }

  // False: it was revoked itself meanwhile.
  async revoke(node: string): Promise<boolean> {
    try {
      await revokeDevice(this.exchange(), node)
      return true
    } catch (error) {
      if (this.isMember()) throw error
      return false
    }
  }

  // By a code that somebody compares. False: cut off; he tries again.
  async join(member: Device): Promise<boolean> {
    const [here, there] = [this.exchange(), member.exchange()]
    const isDone = await unlessCutOff(
      (async () => {
        if (await askToJoin(here)) return false
        for (let round = 0; round < 10; round++) {
          await lookForRequests(there)
          const code = await codeToCompare(here)
          const request = openRequests(there).find(({ sas }) => sas === code)
          if (request) await approveRequest(there, request.id)
          if ((await applyApproval(here)).applied) return true
        }
        return false
      })(),
    )
    return isDone ?? false
  }

  // Words that were saved here, and are neither shown nor kept nor deleted by somebody who knew.
  lostWords(): string[] {
    const records = this.records()
    return [...this.memory.owed].flatMap(([id, words]) => {
      const kept = this.kept(id)
      // A title has no list of those who saw it: whoever deletes a later one deletes it too.
      const isDeleted = (word: string) =>
        records.get(id)?.tombstone &&
        (word.startsWith('title') || this.world.deleted.get(id)?.has(word))
      return [...words].filter(word => !kept.includes(word) && !isDeleted(word))
    })
  }

  // Texts that were saved on `other`, that nobody went on from, and that never came here.
  untoldWords(other: Device): string[] {
    const records = this.records()
    return [...other.memory.owed].flatMap(([id, words]) => {
      if (records.get(id)?.tombstone) return []
      const kept = this.kept(id)
      const { followed, writers, sharedNodes } = this.world
      const hasToBeHere = (word: string) =>
        word.startsWith('text') && !followed.has(word) && !sharedNodes.has(writers.get(word)!)
      return [...words].filter(word => hasToBeHere(word) && !kept.includes(word))
    })
  }

  // All texts and titles of a record that somebody can find here.
  kept(id: string): string {
    const live = this.records().get(id)?.live
    const versions = this.store.all<{ text: string; fields: string }>(
      'SELECT text, fields FROM sync_versions WHERE record = ?',
      id,
    )
    return JSON.stringify([live?.text?.value, live?.fields.title?.value, versions])
  }

  private shown(id: string, place: 'text' | 'title'): string {
    const live = this.records().get(id)?.live
    return String(place === 'text' ? live?.text?.value : live?.fields.title?.value)
  }

  private clock(): number {
    return this.world.time + this.clockErrorMs
  }

  exchange(): Exchange {
    const { store, storage } = this
    return { store, storage, randomId: this.world.randomId, now: () => this.clock() }
  }

  // What is read whole is merged: from then on this device knows what the writer knew.
  private watched(storage: SyncStorage): SyncStorage {
    return {
      ...storage,
      read: async path => {
        const file = await storage.read(path)
        const written = this.world.written.get(path)
        if (written && file?.length === written.length) {
          for (const [id, words] of written.known) {
            for (const word of words) setOf(this.memory.known, id).add(word)
          }
        }
        this.meanwhile()
        return file
      },
      write: async (path, content) => {
        const marked = this.store.all<{ id: string }>(
          'SELECT id FROM sync_records WHERE mark IS NOT NULL',
        )
        const known = marked.map(({ id }) => [id, new Set(setOf(this.memory.known, id))] as const)
        const { length } = content
        if (path.startsWith('logs/')) this.world.written.set(path, { length, known })
        await storage.write(path, content)
        this.meanwhile()
      },
    }
  }
}

async function unlessCutOff<Done>(work: Promise<Done>): Promise<Done | null> {
  try {
    return await work
  } catch (error) {
    if (error instanceof Killed || error instanceof StorageFull) return null
    throw error
  }
}

function setOf(sets: Map<string, Set<string>>, key: string): Set<string> {
  const set = sets.get(key) ?? new Set()
  sets.set(key, set)
  return set
}
