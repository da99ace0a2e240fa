/*
 * Looks for the local folders of known cloud programs and proposes a place for sync inside each.
 * For every vendor, paths from the program's own configuration and paths from a list of usual
 * places are gathered, checked on disk and freed of repeats. Missing or unreadable files and
 * folders simply yield nothing, so one broken configuration doesn't spoil the rest of the search.
 */
import { readdir, readFile, realpath } from 'node:fs/promises'
import { isAbsolute, join, sep } from 'node:path'
import type { DetectedCloud } from '../../../shared/channels/sync'
import { statSoon } from '../../disk/answers'

// Where the programs of clouds keep their folder on this machine.

// Inside the cloud's.
export const OWN_FOLDER = 'Zelkora'

/**
 * Platform, home and variables come from the caller, but path rules such as isAbsolute and the
 * separator are those of the system the code runs on.
 */
export interface Machine {
  platform: NodeJS.Platform
  home: string
  env: Record<string, string | undefined>
}

interface Cloud {
  vendor: DetectedCloud['vendor']
  label: string
  // Folders that its program names in its own configuration.
  configured?(machine: Machine): Promise<(string | undefined)[]>
  // Where they usually lie, mostly below the home folder. A part that ends with "*" is the start of a
  // name.
  places: string[]
}

/**
 * The order here is the order of the results. Within places, a deeper folder must stand before the
 * one that holds it: "Google Drive/My Drive" found first makes "Google Drive" drop out, but not
 * the other way round.
 */
const CLOUDS: Cloud[] = [
  {
    vendor: 'gdrive',
    label: 'Google Drive',
    // Only what lies in "My Drive" is copied.
    places: [
      'G:/My Drive',
      'G:/Мой диск',
      'Library/CloudStorage/GoogleDrive-*/My Drive',
      'Library/CloudStorage/GoogleDrive-*/Мой диск',
      'My Drive',
      'Мой диск',
      'Google Drive/My Drive',
      'Google Drive/Мой диск',
      'Google Drive',
      'Google Диск',
    ],
  },
  {
    vendor: 'yandex',
    label: 'Yandex Disk',
    configured: async machine => {
      const config = await readText(join(configFolder(machine), 'yandex-disk/config.cfg'))
      return [valueIn(config, 'dir')]
    },
    places: ['Yandex.Disk', 'YandexDisk', 'Yandex.Disk.localized'],
  },
  {
    vendor: 'dropbox',
    label: 'Dropbox',
    configured: async machine => {
      const { home, env } = machine
      const folders =
        machine.platform === 'win32'
          ? [env.APPDATA, env.LOCALAPPDATA].map(folder => folder && join(folder, 'Dropbox'))
          : [join(home, '.dropbox')]
      const infos = folders.map(folder => readText(folder && join(folder, 'info.json')))
      return (await Promise.all(infos)).flatMap(dropboxFolders)
    },
    places: ['Dropbox', 'Library/CloudStorage/Dropbox*'],
  },
  {
    vendor: 'onedrive',
    label: 'OneDrive',
    configured: async machine => {
      const { env, home } = machine
      // Its program sets them, one for each account.
      if (machine.platform === 'win32') return [env.OneDriveConsumer, env.OneDriveCommercial]
      const config = await readText(join(configFolder(machine), 'onedrive/config'))
      // A leading "~/" is expanded because foldersOf passes over paths that aren't absolute.
      return [valueIn(config, 'sync_dir')?.replace(/^~(?=\/)/, home)]
    },
    places: ['OneDrive', 'OneDrive - *', 'Library/CloudStorage/OneDrive-*'],
  },
  {
    vendor: 'icloud',
    label: 'iCloud Drive',
    places: ['Library/Mobile Documents/com~apple~CloudDocs', 'iCloudDrive'],
  },
]

// Surely named folders come first. A folder that is reached by several ways is given once.
export async function detectClouds(machine: Machine): Promise<DetectedCloud[]> {
  const found = await Promise.all(CLOUDS.map(cloud => foldersOf(cloud, machine)))
  return found.flat()
}

async function foldersOf(
  { vendor, label, configured, places }: Cloud,
  machine: Machine,
): Promise<DetectedCloud[]> {
  const named = (await configured?.(machine)) ?? []
  // "G:/My Drive" is absolute only under Windows path rules. Elsewhere it is looked for below the
  // home folder, where it normally doesn't exist and is dropped later.
  const usual = await Promise.all(
    places.map(place => (isAbsolute(place) ? [place] : matching(machine.home, place.split('/')))),
  )
  const known: string[] = []
  const found: DetectedCloud[] = []
  for (const rootPath of [...named, ...usual.flat()]) {
    // Missing settings, relative paths and anything that isn't a folder end up falsy here. The
    // separators added in the comparison below keep /h/Dropbox from being taken for a parent of
    // /h/Dropbox2.
    const real = rootPath && isAbsolute(rootPath) && (await realFolder(rootPath))
    // One that holds another is only the way there.
    if (!real || known.some(folder => `${folder}${sep}`.startsWith(`${real}${sep}`))) continue
    // Comparison uses resolved paths, so a link and its target count as one, while the result
    // keeps the path as it was named or found.
    known.push(real)
    found.push({
      ...{ vendor, label, rootPath, zelkoraPath: join(rootPath, OWN_FOLDER) },
      confidence: named.includes(rootPath) ? 'high' : 'low',
    })
  }
  return found
}

async function matching(folder: string, [part, ...rest]: string[]): Promise<string[]> {
  if (part === undefined) return [folder]
  if (!part.endsWith('*')) return matching(join(folder, part), rest)
  const names = await readdir(folder).catch(() => [])
  const fitting = names.filter(name => name.startsWith(part.slice(0, -1)))
  return (await Promise.all(fitting.map(name => matching(join(folder, name), rest)))).flat()
}

async function realFolder(path: string): Promise<string | null> {
  try {
    return (await statSoon(path))?.isDirectory() ? await realpath(path) : null
  } catch {
    return null
  }
}

function configFolder({ home, env }: Machine): string {
  // An empty variable falls back to .config as well, which ?? would not do.
  return env.XDG_CONFIG_HOME || join(home, '.config')
}

async function readText(path: string | undefined): Promise<string> {
  return path ? readFile(path, 'utf8').catch(() => '') : ''
}

// `name = "value"` on a line of its own.
function valueIn(config: string, name: string): string | undefined {
  // Only spaces may precede the name, so a line starting with "#" doesn't match. The name goes
  // into the pattern unescaped and must hold no special characters, as "dir" and "sync_dir" do.
  return new RegExp(`^\\s*${name}\\s*=\\s*"?([^"\\n]+)`, 'm').exec(config)?.[1]?.trim()
}

/**
 * Takes the path of each account: {"personal":{"path":"/a"},"other":1} gives ["/a"]. Empty or
 * half-written text makes JSON.parse throw and counts as no accounts.
 */
function dropboxFolders(info: string): string[] {
  try {
    const accounts: unknown[] = Object.values(JSON.parse(info))
    return accounts.flatMap(account => {
      const isNamed = typeof account === 'object' && account !== null && 'path' in account
      return isNamed && typeof account.path === 'string' ? [account.path] : []
    })
  } catch {
    return []
  }
}
