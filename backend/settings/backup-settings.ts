import { dirname } from 'node:path'
import { AppSettingsSchema, type BackupSettings } from '../../shared/settings/record'
import { mkdirSync, readFileSync } from '../disk/own-files'
import { replaceFile } from '../disk/replace-file'
import type { Home } from '../home'

// Where backups go and how many stay there is kept by the machine: whoever may write in the store's
// folder could else lead the program into others of the user, where it removes what is too much. The
// copy in `settings.json` is what a store begins with that comes here from elsewhere.

// Null: the machine knows nothing of this store yet.
export function readBackupSettings({ machine }: Home): BackupSettings | null {
  try {
    const text = readFileSync(machine.backupSettings, 'utf8')
    return AppSettingsSchema.shape.backup.parse(JSON.parse(text))
  } catch {
    return null
  }
}

export function keepBackupSettings(home: Home, settings: BackupSettings): void {
  const text = JSON.stringify(settings)
  if (text === JSON.stringify(readBackupSettings(home))) return
  const { backupSettings } = home.machine
  try {
    mkdirSync(dirname(backupSettings), { mode: 0o700 })
    replaceFile(backupSettings, text)
  } catch (error) {
    // Where the machine keeps none, the copy counts at the next start, too.
    if (readBackupSettings(home)) throw error
  }
}
