import type { WindowPort } from '../../backend/ports'
import type { BrowserSpelling } from '../../backend/spellcheck/spelling'
import { printInWindow } from '../paper/print-in-window'
import { forgetLastBackground, keepBackground, showLastBackground } from './background'
import { type OnPrivileged, serveBridge } from './bridge-calls'
import { startBrowser } from './browser'
import { type BrowserDialogs, createDialogs } from './dialogs'
import { dragOut } from './drag-out'
import { WindowFrame } from './frame'
import { Helper } from './helper'
import { LeaveQuestions } from './leave-questions'
import { guardPage } from './page-guard'
import { prepareProfile } from './profile'
import { Zoom } from './zoom'

export interface AppWindow extends WindowPort {
  readonly dialogs: BrowserDialogs
  isMinimized(): Promise<boolean>
  // Shows the system's dialog for a document, and resolves when it has closed.
  print(html: string): Promise<void>
  // The window is gone, and the browser with it.
  readonly closed: Promise<void>
  // Has everything saved first.
  reload(): Promise<void>
  // Closes the window without asking.
  dispose(): Promise<void>
}

export interface WindowOptions {
  browser: string
  profile: string
  port: number
  // The page, under a host name that only this window leads to `port`.
  address: string
  cookie: { name: string; value: string }
  // The browser reads them only when it starts.
  spelling: BrowserSpelling
  headless: boolean
  // For tests: <profile>/DevToolsActivePort then says where the browser listens. Any
  // program of the machine could read the pages there.
  debuggingPort: boolean
  onPrivileged: OnPrivileged
  // The user zoomed by keys or the mouse wheel.
  onZoom(factor: number): void
  onMaximized(isMaximized: boolean): void
  // Has everything saved; false keeps the window open.
  mayClose(isWindowOpen: boolean): Promise<boolean>
  // The window goes now; its browser takes a moment longer.
  onClosing(): void
}

// A window of the browser that shows nothing but our page.
export async function openWindow(options: WindowOptions): Promise<AppWindow> {
  const { address, cookie } = options
  const isFirstStart = prepareProfile(options.profile, options.spelling)
  const { browser, exited, stop } = await startBrowser(
    options.browser,
    browserArguments(options, isFirstStart),
  )
  // Whether somebody had the last word before the window goes.
  let isSettled = false
  function close(): Promise<void> {
    isSettled = true
    options.onClosing()
    return stop()
  }

  try {
    const target = await browser.waitForTarget(each => each.type() === 'page')
    const page = await target.createCDPSession()
    const questions = new LeaveQuestions(page, mayLeave, close)
    const frame = new WindowFrame(page, options.onMaximized)
    const helper = new Helper(browser)
    const zoom = new Zoom(helper, page, options.onZoom)

    function mayLeave(): Promise<boolean> {
      // Not awaited: the page may hang. It answers this before it saves.
      keepBackground(page, options.profile).catch(() => {})
      return options.mayClose(true)
    }

    // The browser has begun with an empty page, for only now all this can be set up.
    await Promise.all([
      showLastBackground(page, options.profile),
      page.send('Page.enable'),
      page.send('Network.setCookie', {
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
      guardPage(browser, target, page, address),
      serveBridge(page, options.onPrivileged),
      frame.start(),
    ])
    let resizing: NodeJS.Timeout | undefined
    page.on('Page.frameResized', () => {
      clearTimeout(resizing)
      resizing = setTimeout(() => {
        Promise.all([frame.check(), zoom.check()]).catch(() => {})
      }, RESIZED_MS)
    })
    // On macOS the browser would live on without a window.
    browser.on('targetdestroyed', gone => {
      if (gone === target) stop()
    })
    await page.send('Page.navigate', { url: address })
    page.once('Page.loadEventFired', () => {
      Promise.all([zoom.start(), forgetLastBackground(page)]).catch(() => {})
    })

    return {
      // A browser that was ended from outside didn't ask: what other pages hold is saved now.
      closed: exited.then(async () => void (isSettled || (await options.mayClose(false)))),
      dialogs: createDialogs(page, helper),
      show: () => frame.show(),
      minimize: () => frame.minimize(),
      toggleMaximize: () => frame.toggleMaximize(),
      isMaximized: () => frame.isMaximized(),
      isMinimized: () => frame.isMinimized(),
      setZoom: factor => zoom.set(factor),
      dragOut: path => dragOut(page, path),
      print: html => printInWindow(page, html),
      close: () => questions.closeWindow(),
      reload: () => questions.reload(),
      dispose: close,
    }
  } catch (error) {
    await stop()
    throw error
  }
}

function browserArguments(options: WindowOptions, isFirstStart: boolean): string[] {
  const { address, debuggingPort, headless, port, profile } = options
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
    '--disable-features=Translate,MediaRouter,OptimizationHints',
    // Fields of times and dates are written in the language of the page.
    '--enable-blink-features=LangAttributeAwareFormControlUI',
    // Nothing secret is kept in this profile, so the user isn't asked for the key ring.
    '--password-store=basic',
    '--use-mock-keychain',
    ...(isFirstStart || headless ? ['--window-size=1280,800'] : []),
    ...(headless ? ['--headless=new'] : []),
    ...(debuggingPort ? ['--remote-debugging-port=0'] : []),
    // The browser refuses to run as root with it.
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
  ]
}

const RESIZED_MS = 100
