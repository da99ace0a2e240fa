import { readdirSync, rmSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { Home } from '../home'
import { formerName, isEncrypted } from '../keys/key-file'

// Copies of the database that are encrypted while it is not, or the other way round: nobody can
// open the one kind, and anybody the other. Of those that a backup took the place of only the latter
// go.
export function removeFormerForms(home: Home): void {
  const { database, root } = home
  const isNowEncrypted = isEncrypted(database)
  for (const name of readdirSync(root)) {
    const path = join(root, name)
    if (name.startsWith(formerName(home))) {
      // Its log goes with it.
      if (isNowEncrypted && !isEncrypted(path.replace(/-(wal|shm)$/, ''))) rmSync(path)
      continue
    }
    if (!name.startsWith(`${basename(database)}.version-`)) continue
    if (isEncrypted(path) !== isNowEncrypted) rmSync(path)
  }
}
