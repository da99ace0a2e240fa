import { isDeepStrictEqual } from 'node:util'
import Database from 'better-sqlite3-multiple-ciphers'
import type { Basis } from '../../backend/basis'
import { insertFile } from '../../backend/files/records'
import { claimSlug } from '../../backend/items/slugs'
import { changeItem } from '../../backend/items/write'
import { type Protection, unprotected } from '../../backend/keys/protection'
import { noteChanges } from '../../backend/store/change-notes'
import { migrations } from '../../backend/store/migrations'
import { Store } from '../../backend/store/store'
import { countState, noteRestored } from '../../backend/sync/count-state'
import { beginAgain, runCycle, type Stop } from '../../backend/sync/cycle'
import type { Exchange } from '../../backend/sync/fleet'
import {
  approveRequest,
  lookForRequests,
  openRequests,
} from '../../backend/sync/joining/doorkeeper'
import { foundFleet } from '../../backend/sync/joining/enter'
import { applyApproval, askToJoin, codeToCompare } from '../../backend/sync/joining/newcomer'
import { leaveFleet } from '../../backend/sync/leave-fleet'
import { foundStorageAgain } from '../../backend/sync/log/manifest'
import { hasReadAll } from '../../backend/sync/notices'
import { isSealedPage, openSealedPage } from '../../backend/sync/records/locked-pages'
import { countingIn } from '../../backend/sync/restored'
import { fleetIdOf } from '../../backend/sync/roster/knowledge'
import { devicesOf, revokeDevice } from '../../backend/sync/roster/members'
import { isShutOut } from '../../backend/sync/roster/shut-out'
import { chooseStorage } from '../../backend/sync/service/chosen-storage'
import { isHome } from '../../backend/sync/storages/home-storage'
import type { SyncStorage } from '../../backend/sync/storages/storage'
import { startTestBackend, type TestBackend } from '../../backend/testing'
import { readText } from '../../backend/versions/texts'
import { DEFAULT_SPACE_ID } from '../../shared/projects/spaces'
import type { ChecklistItem, Item, ItemChange } from '../../shared/records'
import { BEGINNING_WANTED, textMark } from '../../shared/text/text-mark'
import { type Attachments, exchangeAttachments, hashOf, makeAttachment } from './attachments'
import { allLists, changeByChance } from './board-lists'
import type { Random } from './random'
import { Killed, type SharedFiles, StorageFull } from './shared-files'
import type { World } from './world'

// What the judge remembers beside the store; it travels with copies and images of it.
interface Memory {
  // For each item, every text, title and checklist that somebody knew who wrote what is here. For each
  // project, every goal.
  known: Map<string, Set<string>>
  // Saved here, and not written over by hand since.
  owed: Map<string, Set<string>>
  // The entries of checklists that somebody put in here, and those that he ticked, with their items.
  entries: Map<string, string>
  ticks: Map<string, string>
  // The same for the lists of boards: which list, and whose.
  onBoards: Map<string, [list: string, place: string]>
  // The entries of all these lists that somebody took out here: which list, and whose.
  takenOut: Map<string, [list: string, place: string]>
  // The levels of priority that somebody gave to tasks here.
  levels: Map<string, string>
  wasMember: boolean
}

export interface Image {
  store: Buffer
  memory: Memory
  protection: Protection
  attachments: Attachments
  shared: SharedFiles
}

type Place = 'text' | 'title'
type ChangedLists = Pick<World, 'levelsLetGo' | 'removed' | 'touched' | 'unticked'>

// A whole program in a fleet, without its window.
export class Device {
  stepsToLive = Number.POSITIVE_INFINITY
  clockErrorMs = 0
  // What happens while files travel.
  meanwhile = async () => {}
  protection: Protection
  attachments: Attachments
  // The storage that it exchanges through.
  shared: SharedFiles
  private isDiskFull = false
  private readonly log = {
    error: (area: string, error: unknown) => {
      // What the program cleans up meanwhile can say so later.
      if (this.isDiskFull || isOfFullDisk(error)) return
      throw new Error(`${area} failed`, { cause: error })
    },
  }
  // What one backup after another has changed since the others last heard of this device.
  private restored = noLists()
  // The texts in the open editors.
  private readonly tabs = new Map<string, string>()
  private database: Database.Database
  private program: TestBackend
  private memory: Memory
  private storage: SyncStorage
  // The password can come, change and go while something runs.
  private readonly keyring: Protection = {
    isProtected: () => this.protection.isProtected(),
    checkPassword: password => this.protection.checkPassword(password),
    key: use => this.protection.key(use),
    lockKeyForOthers: () => this.protection.lockKeyForOthers(),
    openLockKey: (wrapped, password) => this.protection.openLockKey(wrapped, password),
  }

  private constructor(
    private readonly world: World,
    { store, memory, protection, attachments, shared }: Image,
  ) {
    this.memory = structuredClone(memory)
    this.protection = protection
    this.attachments = new Map(attachments)
    this.database = new Database(store)
    this.program = this.start()
    this.shared = shared
    this.storage = this.watched(shared.seenBy(this))
  }

  // One with a store of its own, in which somebody worked before.
  static create(world: World, shared = world.shared): Device {
    return new Device(world, {
      store: emptyStore(),
      memory: emptyMemory(),
      protection: unprotected,
      attachments: new Map(),
      shared,
    })
  }

  static copyOf(world: World, image: Image): Device {
    return new Device(world, image)
  }

  get store(): Store {
    return this.program.store
  }

  // As a page asks for it.
  get invoke(): TestBackend['invoke'] {
    this.program.clock.now = new Date(this.clock())
    return this.program.invoke
  }

  // The same for a whole page.
  request(channel: string, payload: unknown, pageId?: string): unknown {
    this.program.clock.now = new Date(this.clock())
    return this.program.request(channel, payload, pageId)
  }

  // Empty before it belongs to a fleet.
  node(): string {
    return this.store.get<{ node: string }>('SELECT node FROM sync_self')?.node ?? ''
  }

  image(): Image {
    const { protection, shared } = this
    const attachments = new Map(this.attachments)
    const memory = structuredClone(this.memory)
    return { store: this.database.serialize(), memory, protection, attachments, shared }
  }

  // An image that goes on beside this device. What has no stamp yet both will have written as a whole:
  // nobody can tell then which of them has ticked it since.
  copied(): Image {
    const unstamped = this.store.all<{ entry: string }>(
      `SELECT entry.value ->> 'id' AS entry FROM items, json_each(checklist) AS entry
       WHERE 'item/' || items.id IN (SELECT record FROM sync_changes)`,
    )
    for (const { entry } of unstamped) this.world.unticked.add(entry)
    return this.image()
  }

  restore({ store, memory, protection, attachments, shared }: Image): void {
    this.close()
    this.goTo(shared)
    this.protection = protection
    this.attachments = new Map(attachments)
    this.tabs.clear()
    this.memory = structuredClone(memory)
    this.database = new Database(store)
    this.program = this.start()
  }

  // From a backup, in the program: the user says whose state counts (D8).
  async bringBack(image: Image, counting: 'own' | 'others'): Promise<void> {
    const { attachments, shared, store } = this.image()
    const former = Device.copyOf(this.world, { ...image, store })
    this.restore({ ...image, shared, attachments: new Map([...attachments, ...image.attachments]) })
    if (!countingIn(former.store)) this.restored = noLists()
    noteRestored(this.context(), former.store)
    if (countingIn(this.store)) await countState(this.exchange(), counting)
    this.noteChangedLists(former)
    if (counting === 'own') {
      for (const [name, changes] of Object.entries(this.restored)) {
        for (const each of changes) this.world[name as keyof ChangedLists].add(each)
      }
    }
    former.close()
  }

  private noteChangedLists(former: Device): void {
    const { levelsLetGo, removed, touched, unticked } = this.restored
    // What lay in the trash can stand outside of it again, with the lists that it had then.
    former.store.run('UPDATE items SET deleted_at = NULL')
    for (const id of former.items()) {
      levelsLetGo.add(`${id} ${former.levelOf(id)}`)
      const [before, now] = [former, this].map(
        ({ invoke }) =>
          new Map(invoke('items:get', { id })?.checklist?.map(each => [each.id, each])),
      ) as [Map<string, ChecklistItem>, Map<string, ChecklistItem>]
      for (const entry of [...before.keys(), ...now.keys()]) {
        if (!now.has(entry)) removed.add(entry)
        const isSame = before.get(entry)?.text === now.get(entry)?.text
        if (!now.get(entry)?.done || !isSame) unticked.add(entry)
        if (!isDeepStrictEqual(before.get(entry), now.get(entry))) touched.add(entry)
      }
    }
    const places = [
      DEFAULT_SPACE_ID,
      ...['folders', 'projects', 'items'].flatMap(former.idsOf, former),
    ]
    for (const { isThere, read } of Object.values(allLists)) {
      for (const place of places.filter(place => isThere(former, place))) {
        const [before, now] = [read(former, place), isThere(this, place) ? read(this, place) : []]
        for (const entry of [...before, ...now]) {
          const [old, own] = [before, now].map(list =>
            list.find(each => each.label === entry.label),
          )
          if (!own) removed.add(entry.label)
          if (!isDeepStrictEqual(old, own)) touched.add(entry.label)
        }
      }
    }
  }

  close(): void {
    this.program.close()
  }

  // The ids of the items outside the trash, or in it.
  items(isInTrash = false): string[] {
    return this.idsOf(`items WHERE (deleted_at IS NOT NULL) = ${isInTrash ? 1 : 0}`)
  }

  idsOf(table: string): string[] {
    return this.store.all<{ id: string }>(`SELECT id FROM ${table} ORDER BY id`).map(({ id }) => id)
  }

  // All that a user can see, but for what this device alone knows.
  shown(): Map<string, Record<string, unknown>> {
    const rows = (kind: string, sql: string) =>
      this.store
        .all<{ id: string }>(sql)
        .map(({ id, ...row }): [string, Record<string, unknown>] => [`${kind} ${id}`, row])
    const items = rows(
      'item',
      'SELECT items.*, body FROM items JOIN item_bodies ON item_id = items.id',
    )
    for (const [, row] of items) {
      for (const column of ['row', 'active_version_id', 'deletion_id']) delete row[column]
    }
    return new Map([
      ...items,
      ...rows('project', 'SELECT * FROM projects'),
      ...rows('space', 'SELECT * FROM folders'),
      ...rows('folder', 'SELECT * FROM item_folders'),
      ...rows('template', 'SELECT * FROM templates'),
      ...rows('file', 'SELECT id, item_id, name, hash FROM files WHERE item_id IS NOT NULL'),
      ...rows(
        'setting',
        `SELECT concat(setting.key, ' ', entry.key) AS id, entry.value
         FROM store_settings AS setting, json_each(setting.value) AS entry`,
      ),
    ])
  }

  // The texts that lost a conflict, of items that nobody ever deleted.
  textsInConflict(): string[] {
    return this.store
      .all<{ id: string }>(
        `SELECT lost.id FROM sync_records AS lost JOIN sync_records AS item ON item.id = lost.lost_from
         WHERE json_extract(item.state, '$.tombstone') IS NULL ORDER BY lost.id`,
      )
      .map(({ id }) => id)
  }

  newItem(projectId: string, word: string, type: 'note' | 'task' = 'note'): string {
    const body = `<p>${word}</p>`
    const { id } = this.invoke('items:create', {
      type,
      title: 'Страница',
      project_id: projectId,
      prepend_note_date: false,
      body,
    })
    this.remember(id, 'text', word)
    return id
  }

  // `word` is one that nobody ever wrote before, and is no part of another.
  write(id: string, place: Place, word: string): void {
    if (place === 'text') {
      this.save(id, word, () => `<p>${word}</p>`)
      return
    }
    setOf(this.memory.owed, id).delete(this.invoke('items:get', { id })?.title ?? '')
    this.update(id, { title: word })
    this.remember(id, place, word)
  }

  // One entry of it, or its order.
  changeChecklist(id: string, word: string, random: Random): void {
    const list = [...(this.invoke('items:get', { id })?.checklist ?? [])]
    const { entries, owed, ticks } = this.memory
    const at = random.below(list.length)
    const entry = list[at]
    const chance = random.below(10)
    if (!entry || chance < 4) {
      list.splice(at, 0, { id: word, text: word, done: false })
      entries.set(word, id)
      this.remember(id, 'checklist', word)
    } else if (chance < 6) {
      list[at] = { ...entry, done: !entry.done }
      this.world.touched.add(entry.id)
      if (entry.done) this.world.unticked.add(entry.id)
      else ticks.set(entry.id, id)
    } else if (chance < 7) list.splice(at, 1, ...list.splice(random.below(list.length), 1, entry))
    else {
      setOf(owed, id).delete(entry.text)
      if (chance < 9) {
        list[at] = { ...entry, text: word }
        this.world.touched.add(entry.id)
        // No tick goes over to that.
        this.world.unticked.add(entry.id)
        this.remember(id, 'checklist', word)
      } else {
        list.splice(at, 1)
        this.noteTakenOut(entry.id, 'checklist', id)
        // Whoever ticks it meanwhile brings it back.
        this.world.removed.add(entry.id)
        this.world.unticked.add(entry.id)
      }
    }
    this.invoke('items:update', { id, checklist: list })
  }

  changeBoard(list: string, place: string, word: string, random: Random): void {
    const { read, save } = allLists[list]!
    const { changed, painted, removed } = changeByChance(read(this, place), word, random)
    if (painted) this.world.touched.add(painted)
    if (removed) {
      this.noteTakenOut(removed, list, place)
      this.world.removed.add(removed)
      for (const item of this.items()) this.world.levelsLetGo.add(`${item} ${this.levelOf(item)}`)
    }
    if (changed.some(({ label }) => label === word)) this.memory.onBoards.set(word, [list, place])
    save(this, place, changed)
  }

  giveLevel(task: string, random: Random): void {
    const { id, label } = random.pick(allLists.priorities!.read(this, ''))
    this.memory.levels.set(task, id!)
    // E6
    this.world.touched.add(label)
    this.invoke('items:update', { id: task, priority: id! })
  }

  private levelOf(item: string): string | undefined {
    return this.invoke('items:get', { id: item })?.priority
  }

  // Tasks whose level somebody took away who didn't know that they have it.
  lostLevels(): string[] {
    const levels = allLists.priorities!.read(this, '').map(({ id }) => id)
    return [...this.memory.levels].flatMap(([task, level]) => {
      const isLost = this.levelOf(task) === level && !levels.includes(level)
      return isLost && !this.world.levelsLetGo.has(`${task} ${level}`)
        ? [`${level} of ${task}`]
        : []
    })
  }

  // As long as a device that joined hasn't read what the others have, its lists don't tell that. Columns
  // come back with the cards that others put into them (E5).
  private noteTakenOut(entry: string, list: string, place: string): void {
    if (list === 'columns' || !this.isMember() || !hasReadAll(this)) return
    this.memory.takenOut.set(entry, [list, place])
  }

  // Entries that came back, though nobody has changed them since they were put in.
  entriesBack(other: Device): string[] {
    const { deleted, locked, touched } = this.world
    return [...other.memory.takenOut].flatMap(([entry, [list, place]]) => {
      if (touched.has(entry) || locked.has(place) || deleted.has(place)) return []
      return this.hasEntry(entry, list, place) ? [`${entry} (${list})`] : []
    })
  }

  private hasEntry(entry: string, list: string, place: string): boolean {
    const lists = allLists[list]
    if (lists?.isThere(this, place)) {
      return lists.read(this, place).some(({ label }) => label === entry)
    }
    const checklist = lists ? [] : this.invoke('items:get', { id: place })?.checklist
    return checklist?.some(({ id }) => id === entry) ?? false
  }

  // Entries that nobody took out of the boards.
  lostOnBoards(): string[] {
    return [...this.memory.onBoards].flatMap(([label, [list, place]]) => {
      const { isThere, read } = allLists[list]!
      const { deleted, removed } = this.world
      if (removed.has(label) || deleted.has(place) || !isThere(this, place)) return []
      return read(this, place).some(entry => entry.label === label) ? [] : [`${label} (${list})`]
    })
  }

  // Entries that nobody took out and that are gone, and ticks that nobody took back.
  lostEntries(): string[] {
    const { deleted, locked, removed, unticked } = this.world
    const lost = (
      kept: Map<string, string>,
      undone: Set<string>,
      isLost: (entry: ChecklistItem | undefined) => boolean,
    ) =>
      [...kept].flatMap(([id, item]) => {
        const sql = 'SELECT checklist FROM items WHERE id = ?'
        const row = this.store.get<{ checklist: string }>(sql, item)
        if (undone.has(id) || !row || this.hadTombstone(item) || deleted.has(item)) return []
        // Who can't read one of two lists has the other as a version.
        if (locked.has(item) && this.kept(item).includes(id)) return []
        const list: ChecklistItem[] = JSON.parse(row.checklist)
        return isLost(list.find(entry => entry.id === id)) ? [id] : []
      })
    return [
      ...lost(this.memory.entries, removed, entry => !entry),
      ...lost(this.memory.ticks, unticked, entry => entry?.done === false),
    ]
  }

  // Somewhere in the page. Now and then a paragraph goes.
  writeOn(id: string, word: string, random: Random): void {
    this.save(id, word, shown => {
      const lines = shown.split(/(?<=<\/p>)/).filter(Boolean)
      if (random.oneIn(4)) lines.splice(random.below(lines.length), 1)
      const at = random.below(lines.length + 1)
      const line = random.oneIn(3) ? lines[at] : undefined
      if (line) lines[at] = line.replace('</p>', ` ${word}</p>`)
      else lines.splice(at, 0, `<p>${word}</p>`)
      return lines.join('')
    })
  }

  private save(id: string, word: string, edit: (shown: string) => string): void {
    const stored = this.bodyOf(id)
    const shown = this.tabs.get(id) ?? stored
    const body = edit(shown)
    const owed = setOf(this.memory.owed, id)
    for (const each of this.world.writers.keys()) {
      // What came from elsewhere and nobody has looked at is owed to the user from now on.
      if (!shown.includes(each) && stored.includes(each)) owed.add(each)
      if (shown.includes(each) && !body.includes(each)) {
        owed.delete(each)
        this.world.followed.add(each)
      }
    }
    const answer = this.updateFrom(id, body, shown)
    if (this.tabs.has(id)) this.tabs.set(id, answer.body ?? '')
    this.remember(id, 'text', word)
  }

  // As the window saves.
  private updateFrom(id: string, body: string, shown: string): Item {
    const change = { body, began_from: textMark(shown) }
    try {
      return this.update(id, change)
    } catch (error) {
      if (!(error instanceof Error) || error.message !== BEGINNING_WANTED) throw error
      return this.update(id, { ...change, began_text: shown })
    }
  }

  private update(
    id: string,
    change: ItemChange & { began_from?: string; began_text?: string },
  ): Item {
    const isGone = this.store.get('SELECT 1 FROM items WHERE id = ?', id) === undefined
    // What the page then sends.
    const whole = { title: 'Страница', project_id: this.idsOf('projects')[0]! }
    return this.invoke('items:update', { id, ...(isGone && whole), ...change })
  }

  writeGoal(projectId: string, word: string): void {
    this.invoke('projects:update', { id: projectId, goal: word })
    setOf(this.memory.owed, projectId).clear()
    this.remember(projectId, 'text', word)
  }

  // Behind a lock whose password was given.
  writeLocked(id: string, word: string): void {
    const { body } = this.store.get<{ body: string }>(
      'SELECT body FROM item_bodies WHERE item_id = ?',
      id,
    )!
    changeItem(this.context(), id, { body: `<p>${word}</p>` })
    // The lock has closed its editor, and the password has opened it anew.
    this.tabs.delete(id)
    const owed = setOf(this.memory.owed, id)
    for (const each of this.world.writers.keys()) {
      if (!body.includes(each)) continue
      owed.delete(each)
      this.world.followed.add(each)
    }
    this.remember(id, 'text', word)
  }

  isLocked(id: string): boolean {
    return this.store.get('SELECT 1 FROM items WHERE id = ? AND locked = 1', id) !== undefined
  }

  setLocked(id: string, locked: boolean): void {
    this.world.locked.add(id)
    changeItem(this.context(), id, { locked })
    this.tabs.delete(id)
  }

  isSealed(id: string): boolean {
    return isSealedPage(this.store, id)
  }

  async openSealed(id: string, password: string): Promise<void> {
    await openSealedPage(this.context(), id, password)
  }

  // An editor that holds its text, whatever comes into the store, until it is opened again.
  openPage(id: string): void {
    this.tabs.set(id, this.bodyOf(id))
  }

  hasOpen(id: string): boolean {
    return this.tabs.has(id)
  }

  // Open pages that another device has deleted meanwhile. What is typed behind a lock stays in the
  // window until its password is given.
  openAndDeleted(): string[] {
    const here = new Set(
      this.idsOf('items WHERE deleted_at IS NULL OR deletion_id IS NOT NULL OR locked'),
    )
    return [...this.tabs.keys()].filter(id => !here.has(id))
  }

  // `kind`: 0 holds nothing, 1 is a large one.
  addFile(itemId: string, name: string, kind = 2): void {
    const content = makeAttachment(name, kind)
    const hash = hashOf(content)
    this.attachments.set(hash, content)
    this.store.run('INSERT OR REPLACE INTO blobs (hash) VALUES (?)', hash)
    insertFile(this.store, itemId, {
      ...{ id: `a_${this.world.randomId(16)}`, kind: 'copy', name, mime: 'text/plain' },
      ...{ size: content.length, hash },
    })
  }

  // The hashes of those that pages name and that lie elsewhere.
  missingAttachments(devices: Device[]): string[] {
    const sql = 'SELECT DISTINCT hash FROM files WHERE item_id IS NOT NULL AND hash IS NOT NULL'
    const named = this.store.all<{ hash: string }>(sql).map(({ hash }) => hash)
    return named.filter(
      hash => !this.hasAttachment(hash) && devices.some(device => device.hasAttachment(hash)),
    )
  }

  // The program removes what nothing has named for a week.
  private hasAttachment(hash: string): boolean {
    return this.store.get('SELECT 1 FROM blobs WHERE hash = ?', hash) !== undefined
  }

  delete(id: string): void {
    this.noteTrash(id)
    this.invoke('items:delete', { id })
  }

  deleteProject(id: string): void {
    for (const item of this.idsOf(`items WHERE project_id = '${id}'`)) this.noteTrash(item)
    for (const word of setOf(this.memory.known, id)) this.world.deletedGoals.add(word)
    this.invoke('projects:delete', { id })
  }

  deleteForGood(id: string): void {
    this.noteDeletion(id, this.bodies().get(id))
    this.tabs.delete(id)
    this.invoke('items:trash-purge', { id })
  }

  // null: done, or cut off by something that the next cycle gets over.
  async cycle(stepsToLive = Number.POSITIVE_INFINITY): Promise<Stop | null> {
    this.stepsToLive = stepsToLive
    const node = this.node()
    const stop = await unlessCutOff(
      runCycle(this.exchange()).then(async stop => {
        const rounds = this.shared.isCalm ? 20 : 2
        if (!stop) await exchangeAttachments(this.exchange(), this.attachments, rounds)
        return stop
      }),
    )
    this.stepsToLive = Number.POSITIVE_INFINITY
    if (this.node() !== node) this.world.sharedNodes.add(node)
    return stop
  }

  async cycleWithFullDisk(): Promise<void> {
    this.meanwhile = async () => {}
    this.database.pragma(`max_page_count = ${this.database.pragma('page_count', { simple: true })}`)
    this.isDiskFull = true
    await this.cycle()
    this.isDiskFull = false
    this.database.pragma('max_page_count = 1000000')
  }

  goTo(shared: SharedFiles): void {
    if (shared === this.shared) return
    this.shared = shared
    this.storage = this.watched(shared.seenBy(this))
  }

  // False: another device was first, or it was cut off.
  async found(): Promise<boolean> {
    const isDone = (await unlessCutOff(foundFleet(this.exchange()))) ?? false
    if (isDone) {
      this.chooseStorage()
      this.memory.wasMember = true
    }
    return isDone
  }

  // The storage holds its fleet.
  isHome(): Promise<boolean> {
    return isHome(this.context(), this.storage)
  }

  // False: another fleet lives in the storage.
  async comeBack(): Promise<boolean> {
    if (!(await this.isHome())) return false
    beginAgain(this.store)
    this.chooseStorage()
    return true
  }

  async setUpAgain(): Promise<void> {
    await foundStorageAgain(this.storage, fleetIdOf(this.store))
    beginAgain(this.store)
  }

  // What lost a conflict and hasn't gone up yet is a version here alone from now on.
  leaveFleet(): void {
    this.world.sharedNodes.add(this.node())
    this.tabs.clear()
    // How old a tick is that hasn't gone up yet, nobody can tell from then on (E2).
    this.memory.ticks.clear()
    // It forgets the tombstones too.
    for (const [id, words] of this.memory.owed) {
      for (const word of words) if (this.isDeleted(id, word)) words.delete(word)
    }
    this.store.write(() => {
      // Whoever reads an archive gives each page an address of its own, also where the exchange was cut
      // off before it had one (L2).
      const pages = this.store.all<{ id: string; project_id: string; slug: string }>(
        'SELECT id, project_id, slug FROM items ORDER BY id',
      )
      for (const { id, project_id, slug } of pages) {
        const own = claimSlug(this.store, project_id, slug, id)
        if (own !== slug) this.store.run('UPDATE items SET slug = ? WHERE id = ?', own, id)
      }
      leaveFleet(this.store)
    })
  }

  private chooseStorage(): void {
    chooseStorage(this.context(), { backendType: 'folder', folderPath: '/' }, false)
  }

  isMember(): boolean {
    return this.node() !== '' && !isShutOut(this.store)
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
      if (this.isMember() && !isCutOff(error)) throw error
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
    if (isDone) {
      this.chooseStorage()
      // J6. What the others have had before they may have taken out.
      if (this.memory.wasMember) {
        this.memory.onBoards.clear()
        this.memory.levels.clear()
      }
      this.memory.wasMember = true
      // What it took out before, its lists don't tell.
      this.memory.takenOut.clear()
    }
    return isDone ?? false
  }

  // Words that were saved here, and are neither shown nor kept nor deleted by somebody who knew.
  lostWords(): string[] {
    return [...this.memory.owed].flatMap(([id, words]) => {
      if (this.isProject(id)) return this.lostGoals(id, words)
      const kept = this.kept(id)
      return [...words].filter(word => !kept.includes(word) && !this.isDeleted(id, word))
    })
  }

  // A title has no list of those who saw it: whoever deletes a later one deletes it too.
  private isDeleted(id: string, word: string): boolean {
    const isKnown = !word.startsWith('text') || this.world.deleted.get(id)?.has(word)
    return this.hadTombstone(id) && isKnown === true
  }

  // Texts that were saved on `other`, that nobody went on from, and that never came here.
  untoldWords(other: Device): string[] {
    return [...other.memory.owed].flatMap(([id, words]) => {
      if (this.hadTombstone(id) || other.isProject(id)) return []
      const kept = this.kept(id)
      const { followed, writers, sharedNodes } = this.world
      const hasToBeHere = (word: string) =>
        word.startsWith('text') && !followed.has(word) && !sharedNodes.has(writers.get(word)!)
      return [...words].filter(word => hasToBeHere(word) && !kept.includes(word))
    })
  }

  private isProject(id: string): boolean {
    return [...setOf(this.memory.known, id)].some(word => word.startsWith('goal'))
  }

  // T6. Projects have no versions: what lost a conflict is a page.
  private lostGoals(projectId: string, words: Set<string>): string[] {
    const { deletedGoals, followed, sharedNodes, writers } = this.world
    const project = this.store.get<{ goal: string }>(
      'SELECT goal FROM projects WHERE id = ?',
      projectId,
    )
    return [...words].filter(word => {
      const isGone = deletedGoals.has(word) || sharedNodes.has(writers.get(word)!)
      if (project?.goal === word || followed.has(word) || isGone) return false
      return !this.store.get('SELECT 1 FROM item_bodies WHERE instr(body, ?) > 0', word)
    })
  }

  private bodies(store = this.store): Map<string, string> {
    const rows = store.all<{ id: string; body: string }>(
      'SELECT item_id AS id, body FROM item_bodies',
    )
    return new Map(rows.map(({ id, body }) => [id, body]))
  }

  // All texts, titles and checklists of an item that somebody can find here.
  kept(id: string): string {
    const versions = this.store.all<{ id: string }>(
      'SELECT id, title, snapshot FROM item_versions WHERE item_id = ?',
      id,
    )
    return JSON.stringify([
      this.store.get(
        'SELECT title, checklist, body FROM items JOIN item_bodies ON item_id = id WHERE id = ?',
        id,
      ),
      versions.map(version => [version, readText(this.store, version.id)]),
    ])
  }

  private context(): Basis {
    const { keyring: protection, store } = this
    const now = () => new Date(this.clock())
    // No more than this is asked for.
    return { emit: () => {}, now, protection, store } as unknown as Basis
  }

  private remember(id: string, place: Place | 'checklist', word: string): void {
    const known = setOf(this.memory.known, id)
    if (place === 'text') for (const older of known) this.world.followed.add(older)
    known.add(word)
    setOf(this.memory.owed, id).add(word)
    this.world.writers.set(word, this.node())
  }

  // Texts in the trash that nobody put there who knew them.
  unseenInTrash(): string[] {
    return this.items(true).flatMap(id => {
      // What was deleted for good waits there if it met a restored store, with all that this has (D8).
      if (this.hadTombstone(id)) return []
      const word = this.kept(id).match(/"body":"<p>(text\d+\.)/)?.[1]
      const words = [...(word ? [word] : []), ...this.entriesOf(id), this.placeOf(id)]
      return words.filter(each => !this.world.trashed.get(id)?.has(each))
    })
  }

  private placeOf(id: string): string {
    const sql = 'SELECT project_id FROM items WHERE id = ?'
    return `in ${this.store.get<{ project_id: string }>(sql, id)?.project_id}`
  }

  private entriesOf(id: string): string[] {
    const sql = 'SELECT checklist FROM items WHERE id = ?'
    const list = JSON.parse(this.store.get<{ checklist: string }>(sql, id)?.checklist || '[]')
    return (list as ChecklistItem[]).map(({ text }) => text)
  }

  private noteTrash(id: string): void {
    const known = setOf(this.memory.known, id)
    for (const word of [...known, this.placeOf(id)]) setOf(this.world.trashed, id).add(word)
  }

  private noteDeletion(id: string, body = ''): void {
    for (const [word] of body.matchAll(/goal\d+\./g)) this.world.deletedGoals.add(word)
    for (const word of setOf(this.memory.known, id)) setOf(this.world.deleted, id).add(word)
    this.memory.owed.delete(id)
  }

  private hadTombstone(id: string): boolean {
    const row = this.store.get<{ tombstone: string | null }>(
      `SELECT json_extract(state, '$.tombstone') AS tombstone FROM sync_records WHERE id = ?`,
      `item/${id}`,
    )
    return Boolean(row?.tombstone)
  }

  private bodyOf(id: string): string {
    return this.invoke('items:get', { id })?.body ?? ''
  }

  private clock(): number {
    return this.world.time + this.clockErrorMs
  }

  // What is too old in the trash goes when the program starts.
  private start(): TestBackend {
    this.database.pragma('foreign_keys = ON')
    // By it the database notes when something changed.
    this.database.function('unixepoch', { varargs: true }, () => this.clock() / 1000)
    const store = new Store(this.database)
    const before = this.bodies(store)
    const program = startTestBackend({ store, now: new Date(this.clock()), log: this.log })
    const after = this.bodies(store)
    for (const [id, body] of before) if (!after.has(id)) this.noteDeletion(id, body)
    return program
  }

  exchange(): Exchange {
    const { randomId } = this.world
    const { keyring: protection, store, storage } = this
    return {
      ...{ store, storage, randomId, protection },
      now: () => this.clock(),
      resting: new Map(),
      emit: () => {},
      onReceived: () => {},
      onRead: () => {},
      onSent: () => {},
      settleIn: () => {},
      log: this.log,
    }
  }

  // What is read whole is merged: from then on this device knows what the writer knew.
  private watched(storage: SyncStorage): SyncStorage {
    return {
      ...storage,
      read: async (path, mostBytes) => {
        const file = await storage.read(path, mostBytes)
        const written = this.world.written.get(path)
        if (written && file?.length === written.length) {
          for (const [id, words] of written.known) {
            for (const word of words) setOf(this.memory.known, id).add(word)
          }
        }
        await this.meanwhile()
        return file
      },
      write: async (path, content) => {
        const marked = this.store.all<{ id: string }>(
          `SELECT substr(id, instr(id, '/') + 1) AS id FROM sync_records
           WHERE mark IS NOT NULL AND (id GLOB 'item/*' OR id GLOB 'project/*')`,
        )
        const known = marked.map(({ id }) => [id, new Set(setOf(this.memory.known, id))] as const)
        const { length } = content
        if (path.startsWith('logs/')) this.world.written.set(path, { length, known })
        await storage.write(path, content)
        await this.meanwhile()
      },
    }
  }
}

async function unlessCutOff<Done>(work: Promise<Done>): Promise<Done | null> {
  try {
    return await work
  } catch (error) {
    if (isCutOff(error)) return null
    throw error
  }
}

function isCutOff(error: unknown): boolean {
  return error instanceof Killed || error instanceof StorageFull || isOfFullDisk(error)
}

function isOfFullDisk(error: unknown): boolean {
  return error instanceof Database.SqliteError && error.code === 'SQLITE_FULL'
}

let empty: Buffer | undefined

function emptyStore(): Buffer {
  if (!empty) {
    const database = new Database(':memory:')
    for (const step of migrations) database.exec(step)
    noteChanges(database)
    empty = database.serialize()
    database.close()
  }
  return empty
}

function noLists(): ChangedLists {
  return { levelsLetGo: new Set(), removed: new Set(), touched: new Set(), unticked: new Set() }
}

function emptyMemory(): Memory {
  return {
    known: new Map(),
    owed: new Map(),
    entries: new Map(),
    ticks: new Map(),
    onBoards: new Map(),
    takenOut: new Map(),
    levels: new Map(),
    wasMember: false,
  }
}

function setOf(sets: Map<string, Set<string>>, key: string): Set<string> {
  const set = sets.get(key) ?? new Set()
  sets.set(key, set)
  return set
}
