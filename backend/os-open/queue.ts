import { type Stats, statSync } from 'node:fs'
import { basename } from 'node:path'
import type { OsOpenEntry } from '../../shared/channels/os-open'
import { fileExtensionOf, TEXT_FILE_EXTENSIONS } from '../../shared/code/languages'
import { EXCALIDRAW_FILE_EXTENSION } from '../../shared/pages/diagram-body'
import type { Basis } from '../basis'
import type { ReadGrants } from '../files/read-grants'
import type { Navigation } from '../navigate/navigation'

// Files that the system asked the program to open: by "open with", by the command line,
// by a second start. They wait until a page takes them.
export class OpenQueue {
  private readonly paths: string[] = []

  constructor(
    private readonly context: Pick<Basis, 'emit' | 'host' | 'log'> & {
      navigation: Navigation
      readGrants: ReadGrants
    },
  ) {}

  add(paths: readonly string[]): void {
    if (paths.length === 0) return
    this.paths.push(...paths)
    const { emit, host, log, navigation } = this.context
    host.window.show().catch(error => log.error('open files', error))
    emit('osOpen:pending', undefined, navigation.ownPage)
  }

  takeNext(): OsOpenEntry | null {
    const path = this.paths.shift()
    if (path === undefined) return null
    const name = basename(path)
    // Asking a server that is away would hold up everything for many seconds.
    if (/^(\\\\|\/\/)/.test(path)) return { kind: 'rejected', reason: 'network-path', name }
    const file = fileAt(path)
    const reason = refusalOf(name, file)
    if (reason || !file) return { kind: 'rejected', reason: reason ?? 'missing', name }
    return { name, size: file.size, token: this.context.readGrants.grant(path) }
  }
}

function fileAt(path: string): Stats | null {
  try {
    return statSync(path)
  } catch {
    return null
  }
}

function refusalOf(
  name: string,
  file: Stats | null,
): 'missing' | 'directory' | 'unsupported' | null {
  if (!file) return 'missing'
  if (file.isDirectory()) return 'directory'
  const kind = fileExtensionOf(name)
  const opens = TEXT_FILE_EXTENSIONS.has(kind) || kind === EXCALIDRAW_FILE_EXTENSION
  return file.isFile() && opens ? null : 'unsupported'
}
