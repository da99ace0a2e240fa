import type { WindowPort } from '../../backend/ports'
import { printInWindow } from '../paper/print-in-window'
import type { AppBrowser } from './app-browser'
import { forgetLastBackground, keepBackground, showLastBackground } from './background'
import { type OnPrivileged, serveBridge } from './bridge-calls'
import { type BrowserDialogs, closeDialogs, createDialogs } from './dialogs'
import { dragOut } from './drag-out'
import { DrawingLimit } from './drawing-limit'
import { WindowFrame } from './frame'
import { helperOf } from './helper'
import { loadClean } from './inspection'
import { LeaveQuestions } from './leave-questions'
import { guardPage } from './page-guard'
import { PlaceKeeper } from './place'
import { WINDOW_SIZE } from './sizes'
import { Zoom } from './zoom'

export interface AppWindow extends WindowPort {
  readonly dialogs: BrowserDialogs
  isFocused(): Promise<boolean>
  // Shows the system's dialog for a document, and resolves when it has closed.
  print(html: string): Promise<void>
  // The window is gone, and the browser with it.
  readonly closed: Promise<void>
  // Has everything saved first.
  reload(): Promise<void>
  // Asks nobody, and leaves nothing of the page.
  beginAnew(): Promise<void>
  // Closes the window without asking.
  dispose(): Promise<void>
}

export interface WindowOptions {
  address: string
  onPrivileged: OnPrivileged
  // The user zoomed by keys or the mouse wheel.
  onZoom(factor: number): void
  onMaximized(isMaximized: boolean): void
  // Has everything saved; false keeps the window open.
  mayClose(isWindowOpen: boolean): Promise<boolean>
}

// The main window. The program ends with it, and with it every other one.
export async function openWindow(app: AppBrowser, options: WindowOptions): Promise<AppWindow> {
  const { browser, exited, machine, stop } = app
  const { address } = options
  // Whether somebody had the last word before the window goes.
  let isSettled = false
  async function close(): Promise<void> {
    isSettled = true
    // The page may be gone already.
    await place.keep().catch(() => {})
    await stop()
  }

  const { target, page, isPlaced, start } = await app.openPage(WINDOW_SIZE)
  const questions = new LeaveQuestions(page, mayLeave, close)
  const frame = new WindowFrame(page, options.onMaximized)
  const place = new PlaceKeeper(page, machine.window)
  const helper = helperOf(browser)
  const zoom = new Zoom(helper, page, options.onZoom)
  const drawingLimit = new DrawingLimit(page)

  function mayLeave(): Promise<boolean> {
    // Not awaited: the page may hang. It answers this before it saves.
    keepBackground(page, machine.ground).catch(() => {})
    return options.mayClose(true)
  }

  // The window has begun with an empty page, or waits for its own, for only now all this can be
  // set up.
  await Promise.all([
    app.admitted,
    // Only an empty page has a ground.
    !start && showLastBackground(page, machine.ground),
    page.send('Page.enable'),
    guardPage(page, address, start?.address),
    serveBridge(page, options.onPrivileged),
    questions.start(),
    frame.start(),
  ])
  let resizing: NodeJS.Timeout | undefined
  let resting: NodeJS.Timeout | undefined
  function lookAtRest(): void {
    clearTimeout(resting)
    resting = setTimeout(() => place.look().catch(() => {}), RESTING_MS)
  }
  page.on('Page.frameResized', () => {
    clearTimeout(resizing)
    resizing = setTimeout(() => {
      Promise.all([frame.check(), zoom.check()]).catch(() => {})
    }, RESIZED_MS)
    lookAtRest()
  })
  browser.on('targetdestroyed', gone => {
    if (gone === target) void stop()
  })
  if (start) {
    // A busy browser doesn't always tell of the first.
    const hasCome = new Promise(resolve => {
      page.once('Page.frameNavigated', resolve)
      page.once('Page.domContentEventFired', resolve)
    })
    start.letIn()
    await Promise.race([hasCome, exited])
  } else await page.send('Page.navigate', { url: address })
  page.once('Page.loadEventFired', () => {
    Promise.all([zoom.start(), forgetLastBackground(page)]).catch(() => {})
  })
  // The browser puts the first one where it was the last time, and any later one anywhere.
  if (!isPlaced) await place.putBack(frame, helper)
  lookAtRest()

  return {
    // A browser that was ended from outside didn't ask: what other pages hold is saved now.
    closed: exited.then(async () => void (isSettled || (await options.mayClose(false)))),
    dialogs: createDialogs(page, helper),
    show: () => frame.show(),
    minimize: () => frame.minimize(),
    toggleMaximize: () => frame.toggleMaximize(),
    isMaximized: () => frame.isMaximized(),
    isFocused: () => frame.isFocused(helper),
    setZoom: factor => zoom.set(factor),
    dragOut: path => dragOut(page, path),
    limitDrawing: async isDrawing => drawingLimit.watch(isDrawing),
    closeDialogs: () => closeDialogs(browser, page),
    print: html => printInWindow(page, html),
    close: () => questions.closeWindow(),
    reload: () => questions.reload(),
    beginAnew: () => questions.leaveTo(() => loadClean(page, address)),
    dispose: close,
  }
}

const RESIZED_MS = 100
const RESTING_MS = 500
