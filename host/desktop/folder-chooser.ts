import { spawn } from 'node:child_process'
import { UserError } from '../../backend/errors'

// The browser's own dialog names no folder: the desktop's programs do. Null: cancelled.
export async function chooseFolder(): Promise<string | null> {
  for (const [program, ...args] of choosers[process.platform] ?? []) {
    const answer = await ask(program, args)
    if (answer !== undefined) return answer
  }
  throw new UserError('Нет окна для выбора папки — установите программу zenity или kdialog')
}

type Command = [program: string, ...args: string[]]

const choosers: Partial<Record<NodeJS.Platform, Command[]>> = {
  linux: [
    ['zenity', '--file-selection', '--directory'],
    ['kdialog', '--getexistingdirectory'],
  ],
  darwin: [['osascript', '-e', 'POSIX path of (choose folder)']],
  win32: [
    [
      'powershell.exe',
      '-NoProfile',
      '-STA',
      '-Command',
      `[Console]::OutputEncoding = [Text.Encoding]::UTF8
Add-Type -AssemblyName System.Windows.Forms
$dialog = New-Object System.Windows.Forms.FolderBrowserDialog
if ($dialog.ShowDialog() -eq 'OK') { $dialog.SelectedPath }`,
    ],
  ],
}

// Undefined: the program isn't there.
function ask(program: string, args: string[]): Promise<string | null | undefined> {
  return new Promise(resolve => {
    const child = spawn(program, args, { stdio: ['ignore', 'pipe', 'ignore'] })
    const parts: Buffer[] = []
    child.stdout.on('data', part => parts.push(part))
    child.once('error', () => resolve(undefined))
    child.once('close', () => {
      // Only the line's own end: a folder's name can end with a blank.
      const path = Buffer.concat(parts)
        .toString()
        .replace(/\r?\n$/, '')
      resolve(path || null)
    })
  })
}
