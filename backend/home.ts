import { createHash } from 'node:crypto'
import { chmodSync, existsSync, mkdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { basename, dirname, isAbsolute, join, relative, sep } from 'node:path'
import { realPath } from './disk/own-files'

// The folder that holds everything of one user. Only its owner can read it.
export interface Home {
  root: string
  // The same as its user calls it: he may have made a link of it.
  name: string
  database: string
  // What opens an encrypted database, itself under its password and phrase.
  keys: string
  attachments: string
  // Files that were dragged out of the window, and attached ones that other programs show.
  // Nothing in these two outlives the run.
  dragged: string
  opened: string
  // Of quick notes, written while the store is locked.
  drafts: string
  backups: string
  // What is known of the backups, as the machine keeps it too: a copy, for where the folder is moved to.
  backupState: string
  exports: string
  settings: string
  tabs: string
  // There while the window doesn't answer with its tabs.
  windowStopped: string
  telemetry: string
  // What this machine keeps by itself, out of reach of whoever can write in the folder: some clouds
  // and shared disks let others do that.
  machine: {
    // The browser's profile, new with each run.
    profile: string
    // Where it lies instead when there is room: in memory, until the user logs out.
    profileInMemory: string | null
    // The program's own files as the browser has compiled them. It keeps nothing else there.
    compiled: string
    // Of the main window: where it stood last, and the colour of its ground.
    window: string
    ground: string
    // There as long as the store has a password: the address for what is written while it is locked.
    letters: string
    // By which a restored store is told what was chosen here (backend/backup/restoring/chosen-here.ts).
    chosen: string
    // Where the backups go, and which of those there are the store's own: in the folder somebody else
    // could say that those of other stores are.
    backupSettings: string
    backupState: string
    // A file for each export that is under way: where it lies as long as it isn't whole.
    unfinished: string
    // What the browser underlines by, for all stores.
    dictionaries: string
  }
}

// `forBrowser`: a folder of this machine that the browser can use, if not every one will do.
export function openHome(name: string, forBrowser?: string): Home {
  if (!existsSync(name)) makeFolder(name)
  const root = realPath(name)
  // The folder may be older than this program and open to others.
  if (process.platform !== 'win32') chmodSync(root, 0o700)
  const own = placeOnMachine(root)
  const id = basename(own)
  const ofBrowser = realPath(forBrowser ?? machineFolder())
  return {
    root,
    name,
    database: join(root, 'zelkora.db'),
    keys: join(root, 'zelkora.keys'),
    attachments: join(root, 'attachments'),
    dragged: join(root, 'dragged'),
    opened: join(root, 'opened'),
    drafts: join(root, 'drafts'),
    backups: join(root, 'backups'),
    backupState: join(root, 'backups.json'),
    exports: join(root, 'exports'),
    settings: join(root, 'settings.json'),
    tabs: join(root, 'session-tabs.json'),
    windowStopped: join(root, 'session-tabs.coming'),
    telemetry: join(root, 'telemetry.jsonl'),
    machine: {
      profile: join(ofBrowser, id, 'browser'),
      profileInMemory: forBrowser ? null : inMemory(id),
      compiled: join(ofBrowser, id, 'compiled'),
      window: join(own, 'window.json'),
      ground: join(own, 'ground.json'),
      letters: join(own, 'letters'),
      chosen: join(own, 'chosen.json'),
      backupSettings: join(own, 'backup-settings.json'),
      backupState: join(own, 'backups.json'),
      unfinished: join(own, 'unfinished'),
      dictionaries: join(ofBrowser, 'dictionaries'),
    },
  }
}

// Where the machine keeps what belongs to the store in a folder.
export function placeOnMachine(home: string): string {
  const id = createHash('sha256').update(realPath(home)).digest('hex').slice(0, 16)
  return join(realPath(machineFolder()), id)
}

// Of this user, on this machine alone.
function machineFolder(): string {
  const { LOCALAPPDATA, XDG_STATE_HOME } = process.env
  if (XDG_STATE_HOME) return join(XDG_STATE_HOME, 'zelkora')
  if (process.platform === 'darwin') return join(homedir(), 'Library/Application Support/Zelkora')
  return LOCALAPPDATA ? join(LOCALAPPDATA, 'Zelkora') : join(homedir(), '.local/state/zelkora')
}

// Linux gives each session of the user a folder there.
function inMemory(id: string): string | null {
  const { XDG_RUNTIME_DIR: ofSession } = process.env
  return ofSession ? join(realPath(ofSession), 'zelkora', id, 'browser') : null
}

// As its user knows it: what is his own begins with "~".
export function shownFolder(path: string): string {
  const inside = relative(homedir(), path)
  const isElsewhere = inside.startsWith('..') || isAbsolute(inside)
  return isElsewhere ? path : ['~', ...inside.split(sep)].filter(Boolean).join('/')
}

// Node's own way to make a whole path says "not found" where the disk can't be written to.
function makeFolder(path: string): void {
  const parent = dirname(path)
  if (parent !== path && !existsSync(parent)) makeFolder(parent)
  mkdirSync(path, { mode: 0o700 })
}
