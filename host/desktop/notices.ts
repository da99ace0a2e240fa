import { spawn } from 'node:child_process'

interface Notice {
  title: string
  text: string
  open: string
}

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
    run('osascript', ['-e', script, title, text], () => {})
  } else if (platform === 'linux') {
    const look = ['--app-name=Zelkora', '--hint=boolean:suppress-sound:true']
    const button = [`--action=default=${open}`, '--wait']
    run('notify-send', [...look, ...button, '--', title, text], answer => {
      if (answer.trim() === 'default') onClick()
    })
  }
}

function run(program: string, args: string[], onAnswer: (answer: string) => void): void {
  const child = spawn(program, args, { stdio: ['ignore', 'pipe', 'ignore'] })
  let answer = ''
  child.stdout.on('data', part => {
    answer += part
  })
  child.on('close', () => onAnswer(answer))
  // Without the program there are no notices; what is due is shown in the window.
  child.on('error', () => {})
  child.unref()
}
