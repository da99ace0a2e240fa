import { sanitizeFileName, shortFileName } from '../../shared/text/file-names'
import { translateCached as t } from '../ui'

// One step of a path, made of what the user has written.
export function pathStep(name: string): string {
  return shortFileName(sanitizeFileName(name, t('markdownExport.unnamedFile')))
}

export function joinPath(...parts: readonly string[]): string {
  return parts.filter(Boolean).join('/')
}

// From the folder of one file to another file.
function relativePathBetween(fromFile: string, toFile: string): string {
  const from = fromFile.split('/').slice(0, -1)
  const to = toFile.split('/')
  let shared = 0
  while (shared < from.length && shared < to.length - 1 && from[shared] === to[shared]) shared += 1
  return [...from.slice(shared).map(() => '..'), ...to.slice(shared)].join('/')
}

// The same as an address: these signs would end or change a path there.
export function hrefBetween(fromFile: string, toFile: string): string {
  return relativePathBetween(fromFile, toFile).replace(/[%#&]/g, encodeURIComponent)
}

export function splitName(name: string): { base: string; extension: string } {
  const dot = name.lastIndexOf('.')
  return dot > 0
    ? { base: name.slice(0, dot), extension: name.slice(dot + 1) }
    : { base: name, extension: '' }
}

// Gives each file a name of its own in its folder, whichever system will hold it: some take
// "Plan" and "plan" for one name.
export class NamePool {
  private readonly taken = new Set<string>()
  private readonly lastNumbers = new Map<string, number>()

  take(folder: string, base: string, extension: string): string {
    const nameWith = (ending: string) =>
      joinPath(folder, extension ? `${base}${ending}.${extension}` : `${base}${ending}`)
    const wanted = keyOf(nameWith(''))
    for (let count = this.lastNumbers.get(wanted) ?? 1; ; count++) {
      const path = nameWith(count === 1 ? '' : `-${count}`)
      if (this.taken.has(keyOf(path))) continue
      this.taken.add(keyOf(path))
      this.lastNumbers.set(wanted, count + 1)
      return path
    }
  }
}

function keyOf(path: string): string {
  return path.normalize().toLowerCase()
}
