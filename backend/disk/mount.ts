import { readFileSync, statSync } from 'node:fs'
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

// The number of the mount that each folder shows. No disk is asked for them, and only Linux tells them.
export function mounts(): Map<string, string> {
  try {
    const lines = readFileSync('/proc/self/mountinfo', 'utf8').split('\n')
    return new Map(
      lines.map(line => {
        const [id = '', , , , folder = ''] = line.split(' ')
        const letter = (_: string, code: string) => String.fromCharCode(Number.parseInt(code, 8))
        return [folder.replace(/\\(\d{3})/g, letter), id]
      }),
    )
  } catch {
    return new Map()
  }
}
