import { join } from 'node:path'
import { format } from 'date-fns'
import { existsSync } from '../disk/own-files'
import type { Home } from '../home'
import { formerName } from '../keys/key-file'

// How the images are named. Those of the second kind hold what stood before a restore. Each kind
// is thinned out by itself, so that the way back lasts as long as the backups do.
export const KINDS = { backup: 'zelkora-backup', formerStore: 'zelkora-before-restore' } as const
export type Kind = keyof typeof KINDS

// Where half-done work lies, readable by its owner only.
export function workshopOf(home: Home): string {
  return join(home.backups, 'unfinished')
}

interface NameParts {
  kind: Kind
  // To the minute.
  time: string
  // Of the store whose image it is.
  mark: string
}

// Null: that is no name of an image.
export function partsOf(name: string): NameParts | null {
  const [, start, day, hours, minutes, mark = ''] =
    /^(.*)-(\d{4}-\d\d-\d\d)-(\d\d)(\d\d)\d\d-(\w+?)(?:\.zip)?$/.exec(name) ?? []
  const kind = (['backup', 'formerStore'] as const).find(each => KINDS[each] === start)
  return kind ? { kind, time: `${day} ${hours}:${minutes}`, mark } : null
}

// Of what a killed run was writing, or removing. Undefined: it is nothing of that kind.
export function markOfHalf(name: string): string | undefined {
  const image = name.endsWith('.part') ? partsOf(name.slice(0, -'.part'.length)) : null
  return HALF_ARCHIVE.exec(name)?.[1] ?? image?.mark
}

// For a database that took the place of the store, or had it. `bringBack` knows it again by this name.
export function pathAside(home: Home): string {
  return freePath(new Date(), time => join(home.root, `${formerName(home)}${time}`))
}

const HALF_ARCHIVE = /^zelkora-\d{4}-\d\d-\d\d-\d{6}\.zip\.(\w{6})\.part$/

export function freePath(now: Date, pathAt: (time: string) => string): string {
  for (let time = now; ; time = new Date(time.getTime() + 1000)) {
    const path = pathAt(format(time, 'yyyy-MM-dd-HHmmss'))
    if (!existsSync(path)) return path
  }
}
