import type { Browser, CDPSession, Target } from 'puppeteer-core'
import type { BrowserSpelling } from '../../backend/spellcheck/for-browser'
import { startBrowser } from './browser'
import { prepareProfile } from './profile'

// The browser that draws the program's windows. They show nothing but its own pages.
export interface AppBrowser {
  readonly browser: Browser
  readonly profile: string
  // A window with an empty page: only before it loads ours can all be set up in it.
  openPage(size: Size): Promise<AppPage>
  // Our pages get their cookie and rights. Whoever leads a window to one waits for it; what else
  // is set up goes on beside.
  readonly admitted: Promise<unknown>
  // The last window goes now; the browser takes a moment longer.
  readonly closing: Promise<void>
  // Resolves when it is gone, and its profile with it written.
  readonly exited: Promise<void>
  // Closes every window without a question.
  stop(): Promise<void>
}

export interface AppPage {
  target: Target
  page: CDPSession
  // It stands where the browser has put it: where it was the last time.
  isPlaced: boolean
}

export interface Size {
  width: number
  height: number
}

export interface BrowserOptions {
  browser: string
  profile: string
  port: number
  // What the first window will show, under a host name that only this browser leads to `port`.
  address: string
  size: Size
  cookie: { name: string; value: string }
  // The browser reads them only when it starts.
  spelling: BrowserSpelling
  headless: boolean
  // For tests: <profile>/DevToolsActivePort then says where the browser listens. Any
  // program of the machine could read the pages there.
  debuggingPort: boolean
}

export async function startAppBrowser(options: BrowserOptions): Promise<AppBrowser> {
  const { address, cookie, profile } = options
  const isFirstStart = prepareProfile(profile, options.spelling)
  const { browser, exited, ...process } = await startBrowser(
    options.browser,
    browserArguments(options, isFirstStart),
  )
  let tellClosing = () => {}
  const closing = new Promise<void>(resolve => {
    tellClosing = resolve
  })
  function stop(): Promise<void> {
    tellClosing()
    return process.stop()
  }
  try {
    const target = await browser.waitForTarget(each => each.type() === 'page')
    const first = { target, page: await target.createCDPSession(), isPlaced: true }
    const open = new Map([[target, first.page]])
    let unused: AppPage | null = first
    let takeNext: ((target: Target) => void) | null = null

    // Open tabs hold unsaved text, so no page leads to another window by itself.
    browser.on('targetcreated', created => {
      // Previews for the printer have another type; the developer's tools may stay.
      if (created.type() !== 'page' || created.url().startsWith('devtools:')) return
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
      const created = new Promise<Target>(resolve => {
        takeNext = resolve
      })
      // Opened by one of our windows, it has no address bar either.
      const [opener] = open.values()
      const features = `noopener,popup,width=${width},height=${height}`
      await opener?.send('Runtime.evaluate', {
        expression: `void window.open('about:blank', '', '${features}')`,
        userGesture: true,
      })
      const next = await created.finally(() => {
        takeNext = null
      })
      const page = await next.createCDPSession()
      open.set(next, page)
      return { target: next, page, isPlaced: false }
    }

    const admitted = Promise.all([
      first.page.send('Network.setCookie', {
        ...cookie,
        url: address,
        httpOnly: true,
        sameSite: 'Strict',
      }),
      browser
        .defaultBrowserContext()
        .overridePermissions(new URL(address).origin, [
          'clipboard-read',
          'clipboard-write',
          'clipboard-sanitized-write',
        ]),
    ])
    // Told to whoever waits.
    admitted.catch(() => {})
    return { browser, profile, openPage, admitted, closing, exited, stop }
  } catch (error) {
    await stop()
    throw error
  }
}

// The last resort, for the window is seen for a moment.
async function closeStray(target: Target): Promise<void> {
  const stray = await target.createCDPSession()
  await stray.send('Page.close')
}

function browserArguments(options: BrowserOptions, isFirstStart: boolean): string[] {
  const { address, debuggingPort, headless, port, profile, size } = options
  return [
    `--app=${address}`,
    `--user-data-dir=${profile}`,
    // The name stays the same whatever the port, and with it the pages' local storage.
    `--host-resolver-rules=MAP ${new URL(address).hostname}:80 127.0.0.1:${port}`,
    // No bars that warn of these arguments.
    '--test-type',
    '--enable-unsafe-extension-debugging',
    // The machine's own extensions have no business in our page.
    '--load-extension=',
    '--no-first-run',
    '--no-default-browser-check',
    '--hide-crash-restore-bubble',
    '--disable-search-engine-choice-screen',
    '--disable-component-update',
    '--disable-sync',
    '--disable-features=Translate,MediaRouter,OptimizationHints,BackgroundResourceFetch',
    // Fields of times and dates are written in the language of the page.
    '--enable-blink-features=LangAttributeAwareFormControlUI',
    // Nothing secret is kept in this profile, so the user isn't asked for the key ring.
    '--password-store=basic',
    '--use-mock-keychain',
    ...(isFirstStart || headless ? [`--window-size=${size.width},${size.height}`] : []),
    ...(headless ? ['--headless=new'] : []),
    ...(debuggingPort ? ['--remote-debugging-port=0'] : []),
    // The browser refuses to run as root with it.
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
  ]
}
