import { env } from 'node:process'
import type { Browser, CDPSession, Target } from 'puppeteer-core'
import type { Home } from '../../backend/home'
import type { ForBrowser } from '../../backend/ui/for-browser'
import type { Cookie } from '../server/access'
import type { WaitingStart } from '../server/port'
import { ClosedAtStart, startBrowser } from './browser'
import { makeProfile, removeProfiles } from './profile'

// The browser that draws the program's windows. They show nothing but its own pages.
export interface AppBrowser {
  readonly browser: Browser
  readonly machine: Home['machine']
  // A window with an empty page: only before it loads ours can all be set up in it.
  openPage(size: Size): Promise<AppPage>
  // The page of the window that `opens` opens. Any other is closed.
  pageFrom(opens: () => Promise<unknown>): Promise<AppPage>
  // Our pages get their cookie and rights. Whoever leads a window to one waits for it; what else
  // is set up goes on beside.
  readonly admitted: Promise<unknown>
  // Once more, with another cookie.
  admit(cookie: Cookie): Promise<unknown>
  // The last window goes now; the browser takes a moment longer.
  readonly closing: Promise<void>
  // Resolves when it is gone, and its profile with it.
  readonly exited: Promise<unknown>
  // Closes every window without a question.
  stop(): Promise<void>
}

export interface AppPage {
  target: Target
  page: CDPSession
  // It stands where the browser has put it: where it was the last time.
  isPlaced: boolean
  // It asks for its page already, which waits to be let in.
  start: WaitingStart | null
}

export interface Size {
  width: number
  height: number
}

export interface BrowserOptions {
  browser: string
  machine: Home['machine']
  port: number
  // What the first window will show, under a host name that only this browser leads to `port`.
  address: string
  // Null: the first window begins with an empty page.
  start?: WaitingStart | null
  // It has no window until one is opened.
  startsUnseen?: boolean
  size: Size
  cookie: Cookie
  // The browser reads them only when it starts.
  wishes: ForBrowser
  headless: boolean
  // For tests: the profile's DevToolsActivePort then says where the browser listens. Any
  // program of the machine could read the pages there.
  debuggingPort: boolean
}

export async function startAppBrowser(options: BrowserOptions): Promise<AppBrowser> {
  const { address, cookie, machine, start = null } = options
  const { profile, isPlaced } = await makeProfile(machine, options.wishes)
  const { browser, ...process } = await startBrowser(
    options.browser,
    browserArguments(options, profile, isPlaced),
    // The window's ground before the browser has drawn anything, and its dialogs.
    options.wishes.isDark ? { GTK_THEME: 'Adwaita:dark', ...env } : env,
  )
  const exited = process.exited.then(() => removeProfiles(machine))
  let tellClosing = () => {}
  const closing = new Promise<void>(resolve => {
    tellClosing = resolve
  })
  async function stop(): Promise<void> {
    tellClosing()
    await process.stop()
    await exited
  }
  try {
    const own = await browser.target().createCDPSession()
    const open = new Map<Target, CDPSession>()
    let unused: AppPage | null = null
    if (!options.startsUnseen) {
      const target = await Promise.race([browser.waitForTarget(isPage), exited])
      if (!target) throw new Error('The browser ended before its window came')
      unused = { target, page: await target.createCDPSession(), isPlaced: true, start }
      open.set(target, unused.page)
    }
    let takeNext: ((target: Target) => void) | null = null

    // Open tabs hold unsaved text, so no page leads to another window by itself.
    browser.on('targetcreated', created => {
      // Previews for the printer have another type; the developer's tools may stay.
      if (created.type() !== 'page' || isTools(created)) return
      if (open.has(created)) return
      if (takeNext) takeNext(created)
      else closeStray(created).catch(() => {})
    })
    // On macOS the browser would live on without a window.
    browser.on('targetdestroyed', gone => {
      if (open.delete(gone) && open.size === 0) void stop()
    })

    async function openPage({ width, height }: Size): Promise<AppPage> {
      if (unused) {
        const page = unused
        unused = null
        return page
      }
      return pageFrom(async () => {
        // Opened by one of our windows, it has no address bar either.
        const [opener] = open.values()
        const features = `noopener,popup,width=${width},height=${height}`
        await opener?.send('Runtime.evaluate', {
          expression: `void window.open('about:blank', '', '${features}')`,
          userGesture: true,
        })
      })
    }

    async function pageFrom(opens: () => Promise<unknown>): Promise<AppPage> {
      const created = new Promise<Target>(resolve => {
        takeNext = resolve
      })
      try {
        await opens()
        const target = await created
        const page = await target.createCDPSession()
        open.set(target, page)
        return { target, page, isPlaced: false, start: null }
      } finally {
        takeNext = null
      }
    }

    const admit = (next: Cookie) =>
      own.send('Storage.setCookies', {
        cookies: [{ ...next, url: address, httpOnly: true, sameSite: 'Strict' }],
      })
    const admitted = Promise.all([
      admit(cookie),
      browser
        .defaultBrowserContext()
        .overridePermissions(new URL(address).origin, [
          'clipboard-read',
          'clipboard-write',
          'clipboard-sanitized-write',
        ]),
    ])
    // A failure is told to whoever waits.
    admitted.catch(() => {})
    return { browser, machine, openPage, pageFrom, admitted, admit, closing, exited, stop }
  } catch (error) {
    // On macOS the browser lives on without a window.
    const isClosed = browser.connected && !options.startsUnseen && !browser.targets().some(isPage)
    const cause = isClosed ? new ClosedAtStart() : await process.causeOf(error)
    await stop()
    throw cause
  }
}

function isPage(target: Target): boolean {
  return target.type() === 'page'
}

// The last resort, for the window is seen for a moment.
export async function closeStray(target: Target): Promise<void> {
  const stray = await target.createCDPSession()
  await stray.send('Page.close')
}

// The developer's tools, in a window of their own or beside the page.
export function isTools(target: Target): boolean {
  return target.url().startsWith('devtools:')
}

function browserArguments(options: BrowserOptions, profile: string, isPlaced: boolean): string[] {
  const { address, debuggingPort, headless, machine, port, size, start, startsUnseen } = options
  return [
    startsUnseen ? '--no-startup-window' : `--app=${start?.address ?? address}`,
    `--user-data-dir=${profile}`,
    // Compiling all anew would hold up each start.
    `--disk-cache-dir=${machine.compiled}`,
    `--host-resolver-rules=MAP ${new URL(address).hostname}:80 127.0.0.1:${port}`,
    // No bars that warn of these arguments.
    '--test-type',
    '--enable-unsafe-extension-debugging',
    // The machine's own extensions have no business in our page.
    '--load-extension=',
    // What is typed before the first paint reaches the page.
    '--allow-pre-commit-input',
    '--no-first-run',
    '--no-default-browser-check',
    '--hide-crash-restore-bubble',
    '--disable-search-engine-choice-screen',
    '--disable-component-update',
    '--disable-sync',
    '--disable-features=Translate,MediaRouter,OptimizationHints,BackgroundResourceFetch',
    // The first page would wait until a process for requests has started. They go to this program
    // alone. A browser that no longer knows this starts one.
    '--enable-features=NetworkServiceInProcess2',
    // Fields of times and dates are written in the language of the page.
    '--enable-blink-features=LangAttributeAwareFormControlUI',
    // Nothing secret is kept in this profile, so the user isn't asked for the key ring.
    '--password-store=basic',
    '--use-mock-keychain',
    ...(!isPlaced ? [`--window-size=${size.width},${size.height}`] : []),
    ...(headless ? ['--headless=new'] : []),
    ...(debuggingPort ? ['--remote-debugging-port=0'] : []),
    // The browser refuses to run as root with it.
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
  ]
}
