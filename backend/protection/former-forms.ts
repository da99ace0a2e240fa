import { readdirSync, rmSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { Home } from '../home'
import { isEncrypted } from '../keys/key-file'

// Copies of the database that are encrypted while it is not, or the other way round: nobody can
// open the one kind, and anybody the other.
export function removeFormerForms({ database, root }: Home): void {
  const isNowEncrypted = isEncrypted(database)
  for (const name of readdirSync(root)) {
    const path = join(root, name)
    if (!name.startsWith(`${basename(database)}.version-`)) continue
    if (isEncrypted(path) !== isNowEncrypted) rmSync(path)
  }
}
