import { spawn } from 'node:child_process'
import { dirname } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { DesktopPort } from '../../backend/ports'
import { findMailProgram } from './mail-program'

// Whether the program took the arguments. They reach it as they are.
export type Run = (program: string, args: string[]) => Promise<boolean>

export function createDesktop(
  platform: string = process.platform,
  run: Run = runProgram,
): DesktopPort {
  if (platform === 'darwin') {
    return {
      openUrl: url => run('open', [url]),
      openPath: path => run('open', [path]),
      showInFolder: path => run('open', ['-R', path]),
      mailProgram: async () => 'unknown',
    }
  }
  if (platform === 'win32') {
    // Quoted by hand, for a comma would end the path. No path holds a quote itself.
    return {
      openUrl: url => run('rundll32.exe', ['url.dll,FileProtocolHandler', url]),
      openPath: path => run('explorer.exe', [`"${path}"`]),
      showInFolder: path => run('explorer.exe', [`/select,"${path}"`]),
      mailProgram: async () => 'unknown',
    }
  }
  return {
    openUrl: url => run('xdg-open', [url]),
    openPath: path => run('xdg-open', [path]),
    showInFolder: async path =>
      (await run('dbus-send', showItemMessage(path))) || run('xdg-open', [dirname(path)]),
    mailProgram: findMailProgram,
  }
}

// Opens the folder with the file selected in it; not every file manager knows it.
function showItemMessage(path: string): string[] {
  // A comma would begin a second file.
  const address = pathToFileURL(path).href.replaceAll(',', '%2C')
  return [
    '--session',
    '--print-reply',
    '--reply-timeout=3000',
    '--dest=org.freedesktop.FileManager1',
    '/org/freedesktop/FileManager1',
    'org.freedesktop.FileManager1.ShowItems',
    `array:string:${address}`,
    'string:',
  ]
}

const runProgram: Run = (program, args) =>
  new Promise(resolve => {
    const child = spawn(program, args, {
      stdio: 'ignore',
      // What the user opened lives on when this program ends.
      detached: true,
      windowsVerbatimArguments: true,
    })
    child.unref()
    child.once('error', () => resolve(false))
    // Explorer reports a failure whatever it did.
    child.once('exit', code => resolve(code === 0 || program === 'explorer.exe'))
    // Some openers stay as long as what they opened.
    setTimeout(() => resolve(true), PATIENCE_MS).unref()
  })

const PATIENCE_MS = 3000
