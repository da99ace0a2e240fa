import { dirname } from 'node:path'
import { mkdirSync, readFileSync, rmSync } from '../disk/own-files'
import { replaceFile } from '../disk/replace-file'
import type { Home } from '../home'

// What this machine remembers of a store with a password, out of reach of whoever can write in its
// folder: that it has one, and the address for letters.

const NOT_YET = 'not yet'

// Null: the store has no password, as far as is known here. "not yet": nobody has opened it here.
export function knownAddress({ machine }: Home): string | null {
  try {
    return readFileSync(machine.letters, 'utf8')
  } catch {
    return null
  }
}

export function rememberAddress(home: Home, address: string | null): void {
  if (knownAddress(home) === address) return
  mkdirSync(dirname(home.machine.letters), { recursive: true, mode: 0o700 })
  replaceFile(home.machine.letters, address ?? NOT_YET)
}

export function forgetAddress({ machine }: Home): void {
  rmSync(machine.letters, { force: true })
}
