import { basename } from 'node:path'
import { existsSync, filesNamed, renameSync, rmSync, statSync } from '../disk/own-files'
import type { Home } from '../home'
import { formerName, isEncrypted } from '../keys/key-file'

// Whether the store has a password is told by `isProtected`: its database is open by now, and only
// SQLite may read that file (`firstBytes` in backend/keys/key-file.ts).

// Copies of the database that are encrypted while it is not, or the other way round: nobody can
// open the one kind, and anybody the other.
export function removeFormerForms({ database, root }: Home, isProtected: boolean): void {
  for (const path of filesNamed(root, `${basename(database)}.version-`)) {
    if (isEncrypted(path) !== isProtected) rmSync(path)
  }
}

// Of those that a backup took the place of, once the store has got a password. Not at a start: the
// backup can have had one, and its user was just told where the damaged store lies.
export function removeOpenFormers(home: Home, isProtected: boolean): void {
  if (!isProtected) return
  const files = filesNamed(home.root, formerName(home))
  const encrypted = files.filter(isEncrypted)
  for (const path of files) {
    // Its log goes with it.
    if (!encrypted.includes(path.replace(/-(wal|shm)$/, ''))) rmSync(path)
  }
}

// A start with a backup ended before that was in the place of the store: the file set aside is still the
// store itself, under a second name, and what was written last lies in the log beside that. Only before
// anybody opens the store.
export function takeBackLog(home: Home): void {
  const { database, root } = home
  const store = statSync(database, { bigint: true, throwIfNoEntry: false })
  if (!store || store.nlink === 1n) return
  const seconds = filesNamed(root, formerName(home)).filter(path => {
    const { dev, ino } = statSync(path, { bigint: true })
    return dev === store.dev && ino === store.ino
  })
  for (const path of seconds) {
    for (const end of ['-wal', '-shm']) {
      if (existsSync(path + end)) renameSync(path + end, database + end)
    }
    rmSync(path)
  }
}
