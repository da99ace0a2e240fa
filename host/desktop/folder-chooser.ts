/*
 * Opens a folder dialog through a program of the system and returns the path it prints.
 */
import { UserError } from '../../backend/errors'
import { type Command, runDialog } from './dialog-program'

// The browser's own dialog names no folder: the desktop's programs do. Null: cancelled.
export async function chooseFolder(): Promise<string | null> {
  // A platform without a list runs nothing and ends in the refusal below.
  const answer = await runDialog(choosers[process.platform])
  if (answer) return answer.output || null
  throw new UserError('refusal.noFolderDialog')
}

/**
 * Tried in order, the next only if the one before could not be started: cancelling zenity does not
 * open kdialog.
 */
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
