import { basename, isAbsolute, join, relative } from 'node:path'
import { format } from 'date-fns'
import { z } from 'zod'
import { BACKUP_FAILURE_REASONS } from '../../shared/channels/backup'
import type { Log } from '../basis'
import { existsSync, readdir, readFileSync, statSync } from '../disk/own-files'
import { replaceFile } from '../disk/replace-file'
import type { Home } from '../home'
import { randomId } from '../ids'
import { ATTACHMENTS } from './kept-files'
import { openBackup } from './manifest'

// How the images are named. Those of the second kind hold what stood before a restore. Each kind
// is thinned out by itself, so that the way back lasts as long as the backups do.
export const KINDS = { backup: 'zelkora-backup', formerStore: 'zelkora-before-restore' } as const
export type Kind = keyof typeof KINDS

// More than the user can have kept.
const MOST_NAMES = 500

const MarkSchema = z.string().regex(/^\w{6}$/)

const StateSchema = z.object({
  // Stands in the names of this program's own images: it counts and deletes no others, although
  // several may use the same folder.
  mark: MarkSchema.default(() => randomId(6)),
  // The same in folders outside the home, once that turned out to be a copy of another one.
  outsideMark: MarkSchema.optional(),
  // Where the home lay.
  root: z.string().optional(),
  // The names of all, in the order in which they were made: a clock can be set in between.
  made: z.array(z.string()).default([]),
  lastBackupAt: z.string().nullable(),
  lastFailure: z
    .object({
      at: z.string(),
      reason: z.enum(BACKUP_FAILURE_REASONS),
      count: z.number().optional(),
    })
    .nullable(),
  // When a store that had been set aside took its place again: what the other one left can lie open
  // beside a password.
  putBackAt: z.string().optional(),
  // It also says so after a power cut.
  isUnderWay: z.boolean().default(false),
})
type State = z.infer<typeof StateSchema>

export interface FoundImage {
  archive: string | null
  // What goes with it: its folder, if nothing else lies there.
  all: string
}

// What is known of this store's backups, and which of those in a folder are its own.
export class OwnImages {
  // Kept here too: on a full disk it can't be written, and a try each minute would keep it full.
  state: State
  // By an earlier version, which didn't name all that it had made.
  private isEarlier: boolean

  constructor(
    private readonly home: Home,
    private readonly log: Log,
  ) {
    const root = home.root
    const known = readState(home.backupState)
    this.isEarlier = known.root === undefined
    this.state = { ...known, root }
    if (isCopy(home)) this.partFromOthers()
  }

  remember(change: Partial<State>): void {
    this.state = { ...this.state, ...change }
    try {
      replaceFile(this.home.backupState, `${JSON.stringify(this.state, null, 2)}\n`)
    } catch (error) {
      this.log.error('backup', error)
    }
  }

  markIn(folder: string): string {
    return markIn(this.home, this.state, folder)
  }

  has(folder: string, name: string): boolean {
    const [, kind, mark] = /^(.*)-\d{4}-\d\d-\d\d-\d{6}-(\w+?)(?:\.zip)?$/.exec(name) ?? []
    return mark === this.markIn(folder) && Object.values(KINDS).some(own => own === kind)
  }

  // Also those that the user renamed, or whose archive he took out.
  async find(folder: string): Promise<FoundImage[]> {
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
        const isOwn = isImage ? await this.owns(folder, join(path, name)) : this.has(folder, name)
        if (isOwn) archives.push(join(path, name))
      }
      const hasLostIt = archives.length === 0 && this.has(folder, entry)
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
    if (this.has(folder, basename(path))) return true
    const backup = await openBackup(path).catch(() => null)
    backup?.archive.close()
    return backup?.manifest.attachments?.mark === this.markIn(folder)
  }

  // Where the next one is made.
  async begin(kind: Kind, folder: string, now: Date): Promise<string> {
    const isUnknown = (name: string) => this.has(folder, name) && !this.state.made.includes(name)
    const unknown = isInside(this.home, folder) ? [] : (await readdir(folder)).filter(isUnknown)
    if (this.isEarlier) this.remember({ made: [...unknown.sort(), ...this.state.made] })
    // A copy of the home makes backups there, perhaps on another machine.
    else if (unknown.length > 0) this.partFromOthers()
    this.isEarlier = false
    const mark = this.markIn(folder)
    const path = freePath(now, time => join(folder, `${KINDS[kind]}-${time}-${mark}`))
    // Before it is there: a killed program has to know it again.
    this.remember({ made: [...this.state.made, basename(path)].slice(-MOST_NAMES) })
    return path
  }

  forget(names: readonly string[]): void {
    this.remember({ made: this.state.made.filter(name => !names.includes(name)) })
  }

  private partFromOthers(): void {
    this.remember({ outsideMark: randomId(6) })
  }
}

export function freePath(now: Date, pathAt: (time: string) => string): string {
  for (let time = now; ; time = new Date(time.getTime() + 1000)) {
    const path = pathAt(format(time, 'yyyy-MM-dd-HHmmss'))
    if (!existsSync(path)) return path
  }
}

// Of a store that can't be opened. Null: nothing is known.
export function ownMarkIn(home: Home, folder: string): string | null {
  return existsSync(home.backupState) ? markIn(home, readState(home.backupState), folder) : null
}

function markIn(home: Home, { mark, outsideMark }: State, folder: string): string {
  return isInside(home, folder) ? mark : (outsideMark ?? mark)
}

function isInside({ root }: Home, folder: string): boolean {
  const inside = relative(root, folder)
  return !inside.startsWith('..') && !isAbsolute(inside)
}

// The home that it was made of still lies where it did. Else it was moved, and goes on.
function isCopy({ backupState, root }: Home): boolean {
  const known = readState(backupState)
  if (!known.root || known.root === root) return false
  const other = join(known.root, basename(backupState))
  if (!existsSync(other) || readState(other).mark !== known.mark) return false
  const [one, two] = [other, backupState].map(path => statSync(path, { bigint: true }))
  return one?.ino !== two?.ino || one?.dev !== two?.dev
}

function readState(path: string): State {
  try {
    return StateSchema.parse(JSON.parse(readFileSync(path, 'utf8')))
  } catch {
    return StateSchema.parse({ lastBackupAt: null, lastFailure: null })
  }
}
