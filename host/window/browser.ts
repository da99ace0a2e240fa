import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { devNull } from 'node:os'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Browser, ConnectionTransport } from 'puppeteer-core'

export interface BrowserProcess {
  browser: Browser
  // Resolves when the process is gone, and its profile with it written; false: it has failed.
  exited: Promise<boolean>
  // For what fails while the first window is set up: `ClosedAtStart`, or the error itself.
  causeOf(error: unknown): Promise<unknown>
  // Closes every window without a question.
  stop(): Promise<void>
}

// The user has closed the window before anything could be shown in it.
export class ClosedAtStart extends Error {
  override message = 'The browser was closed at its start'
}

// Starts the browser and connects to it. It ends by itself when this process dies.
export async function startBrowser(
  program: string,
  args: string[],
  env = process.env,
): Promise<BrowserProcess> {
  const child = spawn(program, ['--remote-debugging-pipe', ...args], {
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    // Its reports of crashes hold what stood in memory, in files that no password protects. Where
    // none can be written it goes on without.
    env: { ...env, CHROME_CONFIG_HOME: devNull },
    // Ctrl+C in a terminal reaches every process of its group, and the browser would
    // go before anything is saved.
    detached: process.platform !== 'win32',
  })
  const exited = new Promise<boolean>(resolve => {
    child.once('exit', code => resolve(code === 0))
    child.once('error', () => resolve(false))
  })
  const failure = failureOf(child)
  // Loading the library takes as long as the browser's start: both at once. This half of it
  // only speaks to a browser; the other would find, install and start one. It has the same
  // objects under types of its own.
  const connected = import('puppeteer-core/internal/puppeteer-core-browser.js').then(
    async ({ connect }) =>
      (await connect({
        transport: pipeOf(child),
        defaultViewport: null,
        // A browser that is packed up by the system may not get the pipes at all.
        protocolTimeout: LONGEST_ANSWER_MS,
      })) as unknown as Browser,
  )
  // The connection goes first, and then the browser.
  async function causeOf(error: unknown): Promise<unknown> {
    const isClosed = await Promise.race([exited, sleep(LONGEST_END_MS, false)])
    return isClosed ? new ClosedAtStart() : error
  }
  const browser = await Promise.race([connected, failure]).catch(async error => {
    const cause = await causeOf(error)
    child.kill()
    throw cause
  })

  return {
    browser,
    exited,
    causeOf,
    async stop() {
      browser.close().catch(() => {})
      const killing = setTimeout(() => child.kill('SIGKILL'), LONGEST_WRITE_MS)
      await exited
      clearTimeout(killing)
    },
  }
}

const LONGEST_ANSWER_MS = 30_000
const LONGEST_END_MS = 5000
// On a slow disk. What the browser hasn't written when it is killed is lost: the zoom, and what the
// pages remember.
const LONGEST_WRITE_MS = 20_000

// Rejects when the browser ends, with the last that it said.
async function failureOf(child: ChildProcess): Promise<never> {
  let said = ''
  child.stderr?.on('data', text => {
    said = `${said}${text}`.slice(-2000)
  })
  // Rejects with an "error" event, when there is no such program.
  await once(child, 'exit')
  throw new Error(`The browser ended at its start. ${said}`)
}

// The browser speaks on two pipes, each message with a zero byte after it.
function pipeOf(child: ChildProcess): ConnectionTransport {
  const [, , , toBrowser, fromBrowser] = child.stdio as [
    null,
    null,
    NodeJS.ReadableStream,
    NodeJS.WritableStream,
    NodeJS.ReadableStream,
  ]
  const transport: ConnectionTransport = {
    send: message => void toBrowser.write(`${message}\0`),
    close: () => toBrowser.end(),
  }
  let parts: string[] = []
  fromBrowser.setEncoding('utf8')
  fromBrowser.on('data', (text: string) => {
    const [rest = '', ...more] = text.split('\0')
    parts.push(rest)
    for (const next of more) {
      const message = parts.join('')
      parts = [next]
      // One at a time: whoever waited for an answer goes on before the next event comes.
      setImmediate(() => transport.onmessage?.(message))
    }
  })
  fromBrowser.on('close', () => transport.onclose?.())
  // A write after the browser's end; `exited` tells of that.
  toBrowser.on('error', () => {})
  fromBrowser.on('error', () => {})
  return transport
}
