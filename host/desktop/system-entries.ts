import { homedir } from 'node:os'
import { join } from 'node:path'
import type { HostPorts } from '../../backend/ports'
import { createAutostart } from './autostart'
import { createOpenWith } from './open-with'

// Starts this very copy of the program, from anywhere.
export function programCommand(program: string, home: string): string[] {
  const { ZELKORA_BROWSER } = process.env
  return [
    // The desktop knows nothing of what was set in a terminal.
    ...(ZELKORA_BROWSER && process.platform !== 'win32'
      ? ['env', `ZELKORA_BROWSER=${ZELKORA_BROWSER}`]
      : []),
    ...[process.execPath, program, '--home', home],
  ]
}

// Only the desktops of Linux keep these lists in files. A program that is being developed stays
// out of them.
export function systemEntries(
  command: readonly string[],
): Pick<HostPorts, 'autostart' | 'osOpenWith'> {
  const { ZELKORA_DEV, XDG_CONFIG_HOME, XDG_DATA_HOME } = process.env
  if (process.platform !== 'linux' || ZELKORA_DEV === '1') return {}
  const folders = {
    config: XDG_CONFIG_HOME || join(homedir(), '.config'),
    data: XDG_DATA_HOME || join(homedir(), '.local/share'),
  }
  return {
    autostart: createAutostart(folders.config, command),
    osOpenWith: createOpenWith(folders, command),
  }
}
