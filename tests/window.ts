import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { type Browser, chromium, type Page } from '@playwright/test'

// The program in its own window. Where there is no display, the same window is drawn
// unseen.
export class ProgramWindow {
  private program: ChildProcess | null = null
  private browser: Browser | null = null
  private openPage: Page | null = null
  // What the program wrote into its log: requests that no page should send, and failures.
  readonly faults: string[] = []

  constructor(
    readonly home: string,
    // Stands in for the dialogs that ask for a file or folder.
    readonly files = join(home, 'chosen'),
    private readonly display = process.env.DISPLAY,
  ) {
    mkdirSync(this.files, { recursive: true })
  }

  get page(): Page {
    if (!this.openPage) throw new Error('The program is not running')
    return this.openPage
  }

  async start(...args: string[]): Promise<void> {
    for (const former of this.portFiles()) rmSync(former)
    this.program = spawn(process.execPath, ['dist/host/main.js', '--home', this.home, ...args], {
      stdio: ['ignore', 'inherit', 'pipe'],
      env: {
        ...process.env,
        DISPLAY: this.display,
        XDG_STATE_HOME: this.state,
        ZELKORA_TEST_WINDOW: this.display ? 'visible' : 'headless',
        ZELKORA_TEST_FILES: this.files,
      },
    })
    this.program.stderr?.pipe(process.stderr, { end: false })
    this.program.stderr?.on('data', text => {
      this.faults.push(...(String(text).match(/^\[[^\]]+\] .*/gm) ?? []))
    })
    const address = await endpoint(() => this.portFiles()[0], this.program)
    this.browser = await chromium.connectOverCDP(address)
    this.openPage = await this.pageAt(args.includes('--capture') ? '/capture/' : '/')
    // The window begins with an empty page of the same address.
    await this.openPage.waitForFunction(() => 'api' in window)
  }

  // What the program keeps elsewhere on the machine.
  private get state(): string {
    return join(this.home, 'state')
  }

  // There the browser says where it listens.
  private portFiles(): string[] {
    const inside = (folder: string) =>
      existsSync(folder) ? readdirSync(folder).map(name => join(folder, name)) : []
    return inside(join(this.state, 'zelkora'))
      .flatMap(store => inside(join(store, 'browser')))
      .map(profile => join(profile, 'DevToolsActivePort'))
      .filter(existsSync)
  }

  // Ends the program as closing its window does, and starts it again.
  async restart(): Promise<void> {
    await this.end('SIGTERM')
    await this.start()
  }

  // As Ctrl+C in its terminal does.
  interrupt(): void {
    this.program?.kill('SIGINT')
  }

  // The power fails.
  async kill(): Promise<void> {
    await this.end('SIGKILL')
  }

  private async end(signal: NodeJS.Signals): Promise<void> {
    const { program } = this
    if (!program || program.exitCode !== null || program.signalCode !== null) return
    const gone = once(program, 'exit')
    const { browser } = this
    // The browser writes its profile for a moment longer than the program lives.
    const hasClosed = new Promise(resolve => browser?.once('disconnected', resolve))
    program.kill(signal)
    await gone
    await Promise.race([hasClosed, sleep(5000)])
    await browser?.close().catch(() => {})
    this.openPage = null
  }

  async pageAt(path: string): Promise<Page> {
    for (let wait = 0; wait < 1200; wait++) {
      const pages = this.browser?.contexts().flatMap(context => context.pages()) ?? []
      const page = pages.find(each => each.url() === `http://zelkora.localhost${path}`)
      if (page) return page
      await sleep(50)
    }
    throw new Error('The window did not open')
  }
}

// The last processes of a browser still write when it is gone.
export async function remove(folder: string): Promise<void> {
  for (let tries = 0; ; tries++) {
    try {
      rmSync(folder, { recursive: true, force: true })
      return
    } catch (error) {
      if (tries > 50) throw error
      await sleep(100)
    }
  }
}

async function endpoint(find: () => string | undefined, program: ChildProcess): Promise<string> {
  for (let wait = 0; wait < 1200 && program.exitCode === null; wait++) {
    const file = find()
    const [port, path] = file ? readFileSync(file, 'utf8').split('\n') : []
    if (port && path) return `ws://127.0.0.1:${port}${path}`
    await sleep(50)
  }
  throw new Error('The program did not open its window')
}
