/*
 * Keeps one entry file in the autostart folder and tells the state from its text alone.
 */
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import type { SystemEntryPort } from '../../backend/ports'
import { desktopEntry, readText, writeText } from './desktop-entry'

// Starts the program with the desktop.
export function createAutostart(configFolder: string, command: readonly string[]): SystemEntryPort {
  const path = join(configFolder, 'autostart/zelkora.desktop')
  const entry = desktopEntry(command, {})
  return {
    async read() {
      const text = readText(path)
      if (text === null) return 'off'
      // Comes before the comparison: our entry followed by "Hidden=true" would otherwise count as
      // 'on'.
      if (/^(Hidden\s*=\s*true|X-GNOME-Autostart-enabled\s*=\s*false)\s*$/m.test(text)) {
        return 'blocked'
      }
      // Desktops add lines of their own.
      return text.includes(entry.trimEnd()) ? 'on' : 'drifted'
    },
    // Turning on replaces the whole file, a blocking line included; turning off twice is no error.
    async write(enabled) {
      if (enabled) writeText(path, entry)
      else rmSync(path, { force: true })
    },
  }
}
