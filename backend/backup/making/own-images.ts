import { basename, dirname, isAbsolute, join, relative } from 'node:path'
import type { Log } from '../../basis'
import { mountOf } from '../../disk/mount'
import { existsSync, mkdirSync, readdir, readdirSync, statSync } from '../../disk/own-files'
import { replaceFile } from '../../disk/replace-file'
import type { Home } from '../../home'
import { randomId } from '../../ids'
import type { Store } from '../../store/store'
import { freePath, KINDS, type Kind, markOfHalf, partsOf } from '../backup-names'
import { ATTACHMENTS } from '../kept-files'
import { type OpenBackup, openBackup } from '../manifest'
import {
  MarkSchema,
  MOST_FOLDERS,
  MOST_NAMES,
  MOST_STORES,
  newState,
  readState,
  type State,
} from './backup-state'

export interface FoundImage {
  archive: string | null
  // What goes with it: its folder, if nothing else lies there.
  all: string
}

// The store itself knows its id, so that nothing else in its place passes for it.
const STORE_ID = 'store-id'

export function idOf(store: Store): string | null {
  const row = store.get<{ value: string }>('SELECT value FROM meta WHERE key = ?', STORE_ID)
  return MarkSchema.safeParse(row?.value).data ?? null
}

// What is known of this store's backups, and which of those in a folder are its own.
export class OwnImages {
  // Kept here too: on a full disk it can't be written, and a try each minute would keep it full.
  state: State
  // By an earlier version, which didn't name all that it had made.
  private isEarlier: boolean
  // The machine knew a store in this folder.
  private readonly isKnown: boolean

  constructor(
    private readonly home: Home,
    private readonly log: Log,
  ) {
    const { backupState, machine, root } = home
    const kept = readState(machine.backupState)
    // What the folder says is believed once, when the store comes here: somebody else may write there.
    const known = kept ?? readState(backupState)
    this.isEarlier = known !== null && known.root === undefined
    // Until it has made one itself it may end many times.
    this.state = { ...(known ?? newState()), root: this.isEarlier ? undefined : root }
    this.isKnown = kept !== null
    if (kept) return
    const isShared = isOfAnother(home, this.state)
    const own = isShared ? { outsideMark: randomId(6), made: [] } : {}
    this.state = { ...this.state, ...own, elsewhere: [] }
    this.write(machine.backupState)
  }

  remember(change: Partial<State>): void {
    this.state = { ...this.state, ...change }
    this.write(this.home.machine.backupState)
    this.write(this.home.backupState)
  }

  private write(path: string): void {
    try {
      mkdirSync(dirname(path), { mode: 0o700 })
      replaceFile(path, `${JSON.stringify(this.state, null, 2)}\n`)
    } catch (error) {
      this.log.error('backup', error)
    }
  }

  // The open store. One without an id was made by an earlier version, or took the place of its own
  // former content: it goes on as the one that was here. Answers whether it is another one.
  follow(store: Store): boolean {
    const id = idOf(store)
    if (id) return this.changeTo(id)
    // Its folder was deleted, and another one begun: what the former left elsewhere stays whole.
    if (this.isKnown && !existsSync(this.home.backupState)) this.changeTo(randomId(6))
    try {
      store.run('INSERT OR REPLACE INTO meta (key, value) VALUES (?, ?)', STORE_ID, this.state.mark)
    } catch (error) {
      // On a full disk the store opens all the same. The next start names it.
      this.log.error('backup', error)
    }
    return false
  }

  // Before an image takes the place of the store: older ones hold no id, and some can't be read yet.
  expect({ manifest, path }: OpenBackup): void {
    const mark = manifest.attachments?.mark ?? partsOf(basename(path))?.mark
    if (mark && mark !== this.state.outsideMark) this.changeTo(mark)
  }

  // Before an empty store takes the place of a lost one.
  expectNew(): void {
    this.changeTo(randomId(6))
  }

  private changeTo(mark: string): boolean {
    const { formerMarks, mark: former, outsideMark } = this.state
    if (mark === former) return false
    const left = [former, ...(outsideMark ? [outsideMark] : []), ...formerMarks]
    this.remember({
      mark,
      outsideMark: undefined,
      formerMarks: left.filter(each => each !== mark).slice(0, MOST_STORES),
      lastBackupAt: null,
      lastFailure: null,
    })
    return true
  }

  // He can choose another one, and what was made stays where it is.
  noteFolder(path: string): void {
    const { elsewhere } = this.state
    if (path === this.home.backups || elsewhere.some(known => known.path === path)) return
    const next = [{ path, mount: mountOf(path) }, ...elsewhere]
    this.remember({ elsewhere: next.slice(0, MOST_FOLDERS) })
  }

  markIn(folder: string): string {
    return markIn(this.home, this.state, folder)
  }

  // Of all stores that were ever here. Elsewhere another machine may go on with one of them.
  marksIn(folder: string): string[] {
    const { formerMarks } = this.state
    return [this.markIn(folder), ...(isInside(this.home, folder) ? formerMarks : [])]
  }

  has(folder: string, name: string): boolean {
    return partsOf(name)?.mark === this.markIn(folder)
  }

  // Where an archive that is no image is written until it is whole.
  partOf(target: string): string {
    return `${target}.${this.markIn(dirname(target))}.part`
  }

  // What a killed run was writing, or removing.
  isHalf(folder: string, name: string): boolean {
    const mark = markOfHalf(name)
    return mark !== undefined && this.marksIn(folder).includes(mark)
  }

  // Of all stores that were ever here, also those that the user renamed, or whose archive he took out.
  async find(folder: string): Promise<FoundImage[]> {
    await this.lookForOthers(folder)
    const found = (await readdir(folder)).map(async (entry): Promise<FoundImage[]> => {
      const path = join(folder, entry)
      const stats = statSync(path, { throwIfNoEntry: false })
      if (!stats) return []
      if (stats.isFile()) {
        return (await this.owns(folder, path)) ? [{ archive: path, all: path }] : []
      }
      // Some of them are none of ours.
      const names = await readdir(path).catch(() => [])
      const isImage = names.every(name => name === ATTACHMENTS || name.endsWith('.zip'))
      const archives: string[] = []
      for (const name of names) {
        const isOwn = isImage ? await this.owns(folder, join(path, name)) : this.knows(folder, name)
        if (isOwn) archives.push(join(path, name))
      }
      const hasLostIt = archives.length === 0 && this.knows(folder, entry)
      if (hasLostIt) return [{ archive: null, all: path }]
      // The user's own archives can lie there too.
      const isAlone = isImage && names.filter(name => name !== ATTACHMENTS).length === 1
      return archives.map(archive => ({ archive, all: isAlone ? path : archive }))
    })
    return (await Promise.all(found)).flat()
  }

  // Of one that can't be read only its name tells.
  private async owns(folder: string, path: string): Promise<boolean> {
    if (!path.endsWith('.zip') || !existsSync(path)) return false
    if (this.knows(folder, basename(path))) return true
    const backup = await openBackup(path).catch(() => null)
    backup?.archive.close()
    return this.marksIn(folder).includes(backup?.manifest.attachments?.mark ?? '')
  }

  private knows(folder: string, name: string): boolean {
    const { made } = this.state
    const isMade = made.includes(name) || made.includes(name.replace(/\.zip$/, ''))
    // Also under the mark that it had there before it parted from others.
    return (
      (isMade && !isInside(this.home, folder)) ||
      this.marksIn(folder).includes(partsOf(name)?.mark ?? '')
    )
  }

  // Where the next one is made. `store`: the id of the one that it holds, if that isn't here any more.
  async begin(
    kind: Kind,
    folder: string,
    now: Date,
    store: string | null = null,
  ): Promise<{ path: string; mark: string }> {
    await this.lookForOthers(folder)
    this.isEarlier = false
    const mark = store && store !== this.state.mark ? store : this.markIn(folder)
    const path = freePath(now, time => join(folder, `${KINDS[kind]}-${time}-${mark}`))
    // Before it is there: a killed program has to know it again.
    const made = [...this.state.made, basename(path)].slice(-MOST_NAMES)
    this.remember({ made, root: this.home.root })
    return { path, mark }
  }

  forget(names: readonly string[]): void {
    this.remember({ made: this.state.made.filter(name => !names.includes(name)) })
  }

  // Elsewhere a copy of the home can make backups too, perhaps on another machine, or a store whose id
  // somebody has given to this one. What this machine didn't make there isn't its own.
  private async lookForOthers(folder: string): Promise<void> {
    if (isInside(this.home, folder)) return
    const { made } = this.state
    const isUnknown = (name: string) => this.has(folder, name) && !made.includes(name)
    const unknown = (await readdir(folder)).filter(isUnknown).sort()
    if (unknown.length === 0) return
    this.remember(this.isEarlier ? { made: [...unknown, ...made] } : { outsideMark: randomId(6) })
  }
}

// Of a store that can't be opened, and then of those before it. None: nothing is known.
export function knownMarks(home: Home, folder: string): string[] {
  const state = knownState(home)
  return state ? [markIn(home, state, folder), ...state.formerMarks] : []
}

// In their order, the newest last.
export function namesMade(home: Home): string[] {
  return knownState(home)?.made ?? []
}

// Those that are known to be made one after the other stand so, among the rest: one of a clock that was
// ahead would be the newest for years. The rest another machine has made, in the same folder.
export function newestFirst<T extends { name: string }>(
  images: readonly T[],
  made: readonly string[],
): T[] {
  const placeOf = ({ name }: T) => made.indexOf(name)
  const known = images.filter(image => placeOf(image) >= 0)
  known.sort((one, other) => placeOf(one) - placeOf(other))
  return images
    .toSorted((one, other) => (one.name < other.name ? 1 : -1))
    .map(image => (placeOf(image) >= 0 && known.pop()) || image)
}

function knownState({ backupState, machine }: Home): State | null {
  return readState(machine.backupState) ?? readState(backupState)
}

function markIn(home: Home, { mark, outsideMark }: State, folder: string): string {
  return isInside(home, folder) ? mark : (outsideMark ?? mark)
}

function isInside({ root }: Home, folder: string): boolean {
  const inside = relative(root, folder)
  return !inside.startsWith('..') && !isAbsolute(inside)
}

// Another store of this machine makes its backups under a mark that this one calls its own: this one is
// a copy, or somebody says so falsely. What was moved here is another one no more.
function isOfAnother({ database, machine }: Home, { made, mark, outsideMark }: State): boolean {
  const marks = [mark, outsideMark, ...made.map(name => partsOf(name)?.mark)]
  const own = dirname(machine.backupState)
  const all = existsSync(dirname(own)) ? readdirSync(dirname(own)) : []
  return all.some(id => {
    const path = join(dirname(own), id, basename(machine.backupState))
    const other = path === machine.backupState ? null : readState(path)
    if (!other?.root || !existsSync(join(other.root, basename(database)))) return false
    return [other.mark, other.outsideMark].some(each => each && marks.includes(each))
  })
}
