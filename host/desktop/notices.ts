import { spawn } from 'node:child_process'
import { createInterface } from 'node:readline'

interface Notice {
  title: string
  text: string
  open: string
}

// By the numbers that the system gave them. They stay in its list until somebody takes them away.
const shown = new Set<string>()

// A notice of the system, where it has a program for them. Texts are handed over as they
// are: nothing in a title is taken for an option or for code.
export function showNotice(
  { title, text, open }: Notice,
  onClick: () => void,
  platform: string = process.platform,
): void {
  if (platform === 'darwin') {
    const script =
      'on run argv\ndisplay notification (item 2 of argv) with title (item 1 of argv)\nend run'
    run('osascript', ['-e', script, title, text])
  } else if (platform === 'linux') {
    const look = ['--app-name=Zelkora', '--hint=boolean:suppress-sound:true']
    const button = [`--action=default=${open}`, '--print-id', '--wait']
    let id = ''
    run('notify-send', [...look, ...button, '--', title, text], line => {
      if (line === 'default') onClick()
      else {
        id = line
        shown.add(id)
      }
    }).on('close', () => shown.delete(id))
  }
}

// They name pages.
export function removeNotices(): void {
  for (const id of shown) {
    run('dbus-send', [
      '--session',
      '--dest=org.freedesktop.Notifications',
      '/org/freedesktop/Notifications',
      'org.freedesktop.Notifications.CloseNotification',
      `uint32:${id}`,
    ])
  }
}

function run(program: string, args: string[], onLine: (line: string) => void = () => {}) {
  const child = spawn(program, args, { stdio: ['ignore', 'pipe', 'ignore'] })
  createInterface(child.stdout).on('line', onLine)
  // Without the program there are no notices; what is due is shown in the window.
  child.on('error', () => {})
  child.unref()
  return child
}
