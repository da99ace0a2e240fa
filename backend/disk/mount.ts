import { statSync } from 'node:fs'
import { dirname } from 'node:path'

// The folder in which the disk appears that holds the given one.
export function mountOf(folder: string): string {
  const parent = dirname(folder)
  const isOnSame = parent !== folder && statSync(parent).dev === statSync(folder).dev
  return isOnSame ? mountOf(parent) : folder
}

// While a disk is away its folder can be there, on the disk below it.
export function isMounted(mount: string): boolean {
  try {
    return mountOf(mount) === mount
  } catch {
    return false
  }
}
