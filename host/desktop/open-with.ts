import { execFile } from 'node:child_process'
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'
import type { SystemEntryPort } from '../../backend/ports'
import { hasAssociation, withAssociation, withoutEntry } from './associations'
import { desktopEntry, readText, writeText } from './desktop-entry'

const ENTRY = 'zelkora.desktop'

// Before the program that had to be chosen for the double click, so that it isn't chosen any more
// when ours is gone.
const FORMER = 'X-Zelkora-Former='

// Every file that the program opens is one to the system, a kind of its own or not.
const TYPE = 'text/plain'

// Puts the program among those that the file managers offer for a file. What opens it by a double
// click stays as it was.
export function createOpenWith(
  { config, data }: { config: string; data: string },
  command: readonly string[],
  defaults: Defaults = systemDefaults,
): SystemEntryPort {
  const entryPath = join(data, 'applications', ENTRY)
  const listPath = join(config, 'mimeapps.list')
  const entry = desktopEntry(command, { MimeType: `${TYPE};` }, '%F')
  return {
    async read() {
      const text = readText(entryPath)
      const isListed = hasAssociation(readText(listPath) ?? '', ENTRY, TYPE)
      if (text === null && !isListed) return 'off'
      return text?.split(FORMER)[0] === entry && isListed ? 'on' : 'drifted'
    },
    async write(enabled) {
      const list = readText(listPath) ?? ''
      const kept = readText(entryPath)?.split(FORMER)[1]?.trim() ?? ''
      if (!enabled) {
        rmSync(entryPath, { force: true })
        const others = withoutEntry(list, ENTRY, TYPE, kept)
        if (others === '') rmSync(listPath, { force: true })
        else if (others !== list) writeText(listPath, others)
        return
      }
      const former = await defaults.read(TYPE)
      writeText(entryPath, kept ? `${entry}${FORMER}${kept}\n` : entry)
      writeText(listPath, withAssociation(list, ENTRY, TYPE))
      // Where nothing was chosen, desktops take the program that was added last.
      if (former && former !== ENTRY && (await defaults.read(TYPE)) === ENTRY) {
        await defaults.choose(TYPE, former)
        writeText(entryPath, `${entry}${FORMER}${former}\n`)
      }
    },
  }
}

// Which program opens a type of files.
export interface Defaults {
  // Empty: none.
  read(type: string): Promise<string>
  choose(type: string, entry: string): Promise<void>
}

const run = promisify(execFile)

const systemDefaults: Defaults = {
  read: async type => (await run('xdg-mime', ['query', 'default', type])).stdout.trim(),
  choose: async (type, entry) => void (await run('xdg-mime', ['default', entry, type])),
}
