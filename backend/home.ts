import { chmodSync, existsSync, mkdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, isAbsolute, join, relative, sep } from 'node:path'

// The folder that holds everything of one user. Only its owner can read it.
export interface Home {
  root: string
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
  // When the last backup was made: a restored store must not turn it back.
  backupState: string
  exports: string
  profile: string
  settings: string
  tabs: string
  telemetry: string
}

export function openHome(root: string): Home {
  if (!existsSync(root)) makeFolder(root)
  // The folder may be older than this program and open to others.
  if (process.platform !== 'win32') chmodSync(root, 0o700)
  return {
    root,
    database: join(root, 'zelkora.db'),
    keys: join(root, 'zelkora.keys'),
    attachments: join(root, 'attachments'),
    dragged: join(root, 'dragged'),
    opened: join(root, 'opened'),
    drafts: join(root, 'drafts'),
    backups: join(root, 'backups'),
    backupState: join(root, 'backups.json'),
    exports: join(root, 'exports'),
    profile: join(root, 'browser'),
    settings: join(root, 'settings.json'),
    tabs: join(root, 'session-tabs.json'),
    telemetry: join(root, 'telemetry.jsonl'),
  }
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
