import { type Command, runDialog } from './dialog-program'

// The browser's window may lie behind others, or be closed: the desktop's programs ask. Null:
// there are none.
export async function askQuestion(question: string): Promise<boolean | null> {
  return (await runDialog(commandsFor(question)[process.platform]))?.isDone ?? null
}

function commandsFor(question: string): Partial<Record<NodeJS.Platform, Command[]>> {
  return {
    linux: [
      ['zenity', '--question', '--no-markup', '--title=Zelkora', `--text=${question}`],
      ['kdialog', '--title', 'Zelkora', '--yesno', question],
    ],
    darwin: [
      [
        'osascript',
        ...['-e', 'on run argv'],
        // Cancelling makes the program fail.
        ...['-e', 'display dialog (item 1 of argv) with title "Zelkora"'],
        ...['-e', 'end run', question],
      ],
    ],
    win32: [
      [
        'powershell.exe',
        '-NoProfile',
        '-STA',
        '-Command',
        `Add-Type -AssemblyName System.Windows.Forms
$text = [Text.Encoding]::UTF8.GetString([Convert]::FromBase64String('${Buffer.from(question).toString('base64')}'))
if ([System.Windows.Forms.MessageBox]::Show($text, 'Zelkora', 'YesNo') -ne 'Yes') { exit 1 }`,
      ],
    ],
  }
}
