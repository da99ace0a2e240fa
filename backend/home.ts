import { chmodSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'

// The folder that holds everything of one user. Only its owner can read it.
export interface Home {
  root: string
  database: string
  attachments: string
  backups: string
  profile: string
  settings: string
  tabs: string
  telemetry: string
}

export function openHome(root: string): Home {
  mkdirSync(root, { recursive: true, mode: 0o700 })
  // The folder may be older than this program and open to others.
  if (process.platform !== 'win32') chmodSync(root, 0o700)
  return {
    root,
    database: join(root, 'zelkora.db'),
    attachments: join(root, 'attachments'),
    backups: join(root, 'backups'),
    profile: join(root, 'browser'),
    settings: join(root, 'settings.json'),
    tabs: join(root, 'session-tabs.json'),
    telemetry: join(root, 'telemetry.jsonl'),
  }
}
