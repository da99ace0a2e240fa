import { type ChildProcess, execFile, spawn, spawnSync } from 'node:child_process'
import { setTimeout as sleep } from 'node:timers/promises'
import { promisify } from 'node:util'

// A screen of its own with a window manager and true keys: only there a window can be without the
// keyboard. `null` where the machine lacks the programs.
export async function openRealScreen(): Promise<RealScreen | null> {
  const areThere = ['Xvfb', 'openbox', 'xdotool'].every(
    name => spawnSync('which', [name]).status === 0,
  )
  if (!areThere) return null
  const server = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '1400x900x24'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  })
  const name = await new Promise<string>(resolve => {
    server.stdio[3]?.once('data', data => resolve(`:${String(data).trim()}`))
  })
  const env = { ...process.env, DISPLAY: name }
  const manager = spawn('openbox', [], { env, stdio: 'ignore' })
  // It takes the keyboard itself first, and tells of its desktops after that.
  const hasBegun = () => spawnSync('xdotool', ['get_num_desktops'], { env }).status === 0
  while (!hasBegun()) await sleep(20)
  return new RealScreen(name, [manager, server])
}

class RealScreen {
  constructor(
    readonly name: string,
    private readonly programs: ChildProcess[],
  ) {}

  // Types as soon as another window has the keyboard.
  async typeIntoNextWindow(letters: string): Promise<void> {
    const before = await this.focused()
    while ((await this.focused()) === before) await sleep(5)
    for (const letter of letters) await this.xdotool('key', letter)
  }

  close(): void {
    for (const program of this.programs) program.kill()
  }

  private focused(): Promise<string> {
    return this.xdotool('getwindowfocus').catch(() => '')
  }

  private async xdotool(...args: string[]): Promise<string> {
    const env = { ...process.env, DISPLAY: this.name }
    return (await promisify(execFile)('xdotool', args, { env })).stdout
  }
}
