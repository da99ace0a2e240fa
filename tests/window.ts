import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { type Browser, chromium, type Page } from '@playwright/test'
import { placeOnMachine } from '../backend/home'
import { layRussianKeys } from './russian-keyboard'

// The program in its own window. Where there is no display, the same window is drawn
// unseen.
export class ProgramWindow {
  private program: ChildProcess | null = null
  private browser: Browser | null = null
  private openPage: Page | null = null
  // What the program wrote into its log: requests that no page should send, and failures.
  readonly faults: string[] = []
  // Each browser has a profile of its own.
  private readonly known = new Set<string>()

  constructor(
    readonly home: string,
    // Stands in for the dialogs that ask for a file or folder.
    readonly files = join(home, 'chosen'),
    private readonly display = process.env.DISPLAY,
  ) {
    for (const folder of [this.files, this.temporary, this.session]) {
      mkdirSync(folder, { recursive: true, mode: 0o700 })
    }
  }

  get page(): Page {
    if (!this.openPage) throw new Error('The program is not running')
    return this.openPage
  }

  async start(...args: string[]): Promise<void> {
    this.launch(...args)
    await this.attach(args.includes('--capture') ? '/capture/' : '/')
    // The window begins with an empty page of the same address.
    await this.page.waitForFunction(() => 'api' in window)
  }

  // For a start that shows something else first.
  launch(...args: string[]): void {
    for (const former of this.portFiles()) rmSync(former)
    this.program = spawn(process.execPath, ['dist/host/main.js', '--home', this.home, ...args], {
      stdio: ['ignore', 'inherit', 'pipe'],
      env: this.environment,
    })
    this.program.stderr?.pipe(process.stderr, { end: false })
    this.program.stderr?.on('data', text => {
      this.faults.push(...(String(text).match(/^\[[^\]]+\] .*/gm) ?? []))
    })
  }

  // The user's, also for whatever else he starts.
  get environment(): NodeJS.ProcessEnv {
    return {
      ...process.env,
      DISPLAY: this.display,
      XDG_STATE_HOME: this.state,
      XDG_RUNTIME_DIR: this.session,
      TMPDIR: this.temporary,
      ZELKORA_TEST_WINDOW: this.display ? 'visible' : 'headless',
      ZELKORA_TEST_FILES: this.files,
    }
  }

  // As a picture, and as the document behind it. Nothing comes of a window that doesn't answer.
  async keepSight(file: string): Promise<void> {
    const keep = async () => {
      writeFileSync(`${file}.html`, (await this.openPage?.content()) ?? '')
      await this.openPage?.screenshot({ path: `${file}.png` })
    }
    await Promise.race([keep().catch(() => {}), sleep(20_000)])
  }

  // To the window that is there now, or comes next.
  async attach(path = '/'): Promise<void> {
    const { program } = this
    if (!program) throw new Error('The program is not running')
    const address = await endpoint(
      () => this.portFiles().find(file => !this.known.has(file)),
      program,
    )
    for (const file of this.portFiles()) this.known.add(file)
    this.browser = await chromium.connectOverCDP(address)
    this.openPage = await this.pageAt(path)
  }

  // What the program keeps elsewhere on the machine.
  private get state(): string {
    return join(this.home, 'state')
  }

  // Our pages as its browser has compiled them.
  get compiled(): string {
    return join(this.state, 'zelkora', basename(placeOnMachine(this.home)), 'compiled')
  }

  // Desktops on Linux give each session of a user a folder in memory.
  private get session(): string {
    return sessionOf(this.home)
  }

  // Where the window for troubles has its browser.
  private get temporary(): string {
    return join(this.home, 'tmp')
  }

  // There the browser says where it listens.
  private portFiles(): string[] {
    const inside = (folder: string) =>
      existsSync(folder) ? readdirSync(folder).map(name => join(folder, name)) : []
    const owners = [join(this.state, 'zelkora'), join(this.session, 'zelkora'), this.temporary]
    return owners
      .flatMap(inside)
      .flatMap(place => inside(join(place, 'browser')))
      .map(profile => join(profile, 'DevToolsActivePort'))
      .filter(existsSync)
  }

  // Ends the program as closing its window does, and starts it again.
  async restart(): Promise<void> {
    await this.end()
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

  async end(signal: NodeJS.Signals = 'SIGTERM'): Promise<void> {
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
      if (page) return layRussianKeys(page)
      await sleep(50)
    }
    throw new Error('The window did not open')
  }
}

const MEMORY = '/dev/shm'

function sessionOf(home: string): string {
  return existsSync(MEMORY) ? join(MEMORY, basename(home)) : join(home, 'session')
}

// The last processes of a browser still write when it is gone.
export async function remove(folder: string): Promise<void> {
  for (let tries = 0; ; tries++) {
    try {
      for (const each of [folder, sessionOf(folder)]) {
        rmSync(each, { recursive: true, force: true })
      }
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
