import { join } from 'node:path'
import { existsSync, readdir, readdirSync, rm, rmSync, statSync } from '../../disk/own-files'
import type { Home } from '../../home'
import { openReader } from '../../store/open'
import type { Store } from '../../store/store'
import { freePath } from '../backup-names'
import { type Making, makeImage } from './make-image'
import { idOf } from './own-images'

// The databases that restores replaced: the way back. They wait in the home until they are images like
// the others.

const FORMER = /^former-[\d-]+\.db$/

// For the one that a restore is about to replace.
export function formerStorePath({ backups }: Home, now: Date): string {
  return freePath(now, time => join(backups, `former-${time}.db`))
}

// For whoever has the store to himself.
export async function packFormerStores(making: Making): Promise<void> {
  const { folders, home, store, turns } = making
  const names = await readdir(home.backups).catch(() => [])
  for (const name of names.filter(name => FORMER.test(name)).sort()) {
    const closed = join(home.backups, name)
    if (turns.isClosed) return
    if (!existsSync(closed)) continue
    const path = await makeImage(making, 'formerStore', { closed }, { id: idIn(closed, store) })
    await rm(closed)
    await folders.thinOut('formerStore', path)
  }
}

function idIn(path: string, { key }: Store): string | null {
  const former = openReader({ path, key })
  try {
    return idOf(former)
  } finally {
    former.close()
  }
}

// The program ended just before the replacing: the file is still the store itself, under a
// second name.
export function dropUndoneRestores({ backups, database }: Home): void {
  if (!existsSync(backups) || !existsSync(database)) return
  const { dev, ino } = statSync(database, { bigint: true })
  for (const name of readdirSync(backups)) {
    const path = join(backups, name)
    const isHalf = name.endsWith('.db.part')
    if (!isHalf && !FORMER.test(name)) continue
    const file = statSync(path, { bigint: true, throwIfNoEntry: false })
    if (isHalf || (file?.dev === dev && file.ino === ino)) rmSync(path)
  }
}
