import { join } from 'node:path'
import {
  existsSync,
  readdir,
  readdirSync,
  rename,
  rm,
  rmSync,
  statSync,
} from '../../disk/own-files'
import type { Home } from '../../home'
import { isStoreDamaged, openReader } from '../../store/open'
import type { Store } from '../../store/store'
import { freePath, pathAside } from '../backup-names'
import { BackupError } from '../image'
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
  const { home, turns } = making
  const names = await readdir(home.backups).catch(() => [])
  for (const name of names.filter(name => FORMER.test(name)).sort()) {
    const closed = join(home.backups, name)
    if (turns.isClosed) return
    if (!existsSync(closed)) continue
    await packClosed(making, closed).catch(async error => {
      if (!isStoreDamaged(error instanceof BackupError ? error.cause : error)) throw error
      // Somebody may read more of it one day. Until then nothing waits for it.
      await rename(closed, pathAside(home))
    })
  }
}

// Answers the archive.
export async function packClosed(making: Making, closed: string): Promise<string> {
  const { folders, store } = making
  const path = await makeImage(making, 'formerStore', { closed }, { id: idIn(closed, store) })
  await rm(closed)
  await folders.thinOut('formerStore', path)
  return path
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
