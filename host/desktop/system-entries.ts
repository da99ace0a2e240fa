import { homedir } from 'node:os'
import { join } from 'node:path'
import type { HostPorts } from '../../backend/ports'
import { createAutostart } from './autostart'
import { createOpenWith } from './open-with'

// Only the desktops of Linux keep these lists in files. A program that is being developed stays
// out of them.
export function systemEntries(
  program: string,
  home: string,
): Pick<HostPorts, 'autostart' | 'osOpenWith'> {
  const { ZELKORA_BROWSER, ZELKORA_DEV, XDG_CONFIG_HOME, XDG_DATA_HOME } = process.env
  if (process.platform !== 'linux' || ZELKORA_DEV === '1') return {}
  const folders = {
    config: XDG_CONFIG_HOME || join(homedir(), '.config'),
    data: XDG_DATA_HOME || join(homedir(), '.local/share'),
  }
  const command = [
    // The desktop knows nothing of what was set in a terminal.
    ...(ZELKORA_BROWSER ? ['env', `ZELKORA_BROWSER=${ZELKORA_BROWSER}`] : []),
    ...[process.execPath, program, '--home', home],
  ]
  return {
    autostart: createAutostart(folders.config, command),
    osOpenWith: createOpenWith(folders, command),
  }
}
