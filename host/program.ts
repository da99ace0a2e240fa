import { readdirSync } from 'node:fs'
import { extname, join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { createBackend } from '../backend/backend'
import { UserError } from '../backend/errors'
import type { DialogPort, WindowPort } from '../backend/ports'
import { Turns } from '../shared/turns'
import { type Arguments, isForCapture } from './arguments'
import { readBuild, readReportAddress } from './build'
import { chooseFolder } from './desktop/folder-chooser'
import { keyStore } from './desktop/key-store'
import { removeNotices, showNotice } from './desktop/notices'
import { createDesktop } from './desktop/openers'
import { askQuestion } from './desktop/question'
import { programCommand, systemEntries } from './desktop/system-entries'
import { PATIENCE_MS, type Wish } from './hand-over'
import type { Opened } from './open'
import { createPaper } from './paper/paper'
import { type LocalServer, startServer } from './server/server'
import { followTimeZone } from './time-zone'
import type { AppBrowser } from './window/app-browser'
import { ClosedAtStart } from './window/browser'
import { CaptureWindow } from './window/capture-window'
import { Inspection } from './window/inspection'
import { type AppWindow, openWindow } from './window/window'

export { bringBackAndTell, describeTrouble, mayBePlain, settleLoss } from './trouble'
export { showTrouble } from './trouble-window'

// Tests have no dialogs: all files are chosen in this folder.
const testFiles = process.env.ZELKORA_TEST_FILES

// Tests have a server of their own for reports.
const testReports = process.env.ZELKORA_TEST_REPORTS

// Beside this file when it is built.
const built = (path: string) => fileURLToPath(new URL(path, import.meta.url))
const packageFile = built('../../package.json')

// `starting` is the browser of the windows; null: there are none so far. `startWindows` starts one
// for a later wish; null: the machine has none.
export async function run(
  opened: Opened,
  wanted: Arguments,
  starting: Promise<AppBrowser> | null,
  startWindows: (wish: Wish) => Promise<AppBrowser> | null,
): Promise<void> {
  const { home, instance, keyring, place, store } = opened
  let app: AppBrowser | null = null
  let newest = starting
  let window: AppWindow | null = null
  let capture: CaptureWindow | null = null
  let server: LocalServer | null = null

  const backend = createBackend({
    home,
    store,
    keyring,
    host: {
      keyStore,
      window: { ...portTo(() => window), show: showMainWindow },
      capture: {
        show: async () => capture?.show(),
        hide: async () => capture?.hide(),
        command: [...programCommand(built('start.js'), home.name), '--capture'],
      },
      desktop: createDesktop(),
      notices: {
        // When the browser doesn't say, one notice too many is better than none.
        isWindowFocused: async () => window && (await window.isFocused().catch(() => false)),
        show: showNotice,
        removeAll: removeNotices,
      },
      dialogs: testFiles ? dialogsFor(testFiles) : dialogsOf(() => window),
      clipboard: { addPicture: (page, address) => server?.addPicture(page, address) },
      paper: createPaper({
        pages: built('../pages'),
        profile: `${home.machine.profile}-paper`,
        server: () => server,
        window: () => window,
      }),
      ...systemEntries(programCommand(built('main.js'), home.name)),
      build: readBuild(packageFile, () => server?.browserVersion() ?? ''),
      reports: testReports
        ? { email: 'reports@example.org', service: testReports }
        : readReportAddress(packageFile),
    },
    trustedPictureHosts: process.env.ZELKORA_TEST_PICTURE_HOSTS?.split(','),
  })
  server = await startServer({
    place,
    backend,
    attachments: backend,
    pages: built('../pages'),
    bridge: built('../bridge/main.js'),
    admit: async cookie => (await newest?.catch(() => null))?.admit(cookie),
  })

  // Whoever read what the program says may be gone, with his terminal. Telling of that would fail
  // again, without an end.
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {})
  // A fault in one request must not take the pages' unsaved text with it.
  process.on('uncaughtException', error => console.error('[fault]', error))
  followTimeZone()

  let isEnding = false
  async function end(): Promise<void> {
    if (isEnding) return
    isEnding = true
    instance.leave()
    try {
      await window?.dispose()
      await app?.stop()
      await backend.close(server?.close())
    } catch (error) {
      console.error('[end]', error)
    }
    // In any case: living on without a window, it would turn every later start away.
    instance.release()
    process.exit(0)
  }
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.on(signal, async () => {
      const decision = backend.mayClose(false)
      instance.waitFor(decision)
      if (await decision) return end()
      // A browser of the user's own may be behind other windows.
      console.error(
        'Правки не сохранились. Прервите ещё раз, чтобы выйти без них.\n' +
          'Your changes were not saved. Interrupt again to quit without them.',
      )
    })
  }

  const { captureAddress, windowAddress } = place
  // The bridge in the window, on the road that its page can't use.
  const bridge = { id: 'window', page: 'main' } as const

  // A program that was started for a quick note gets its main window when it's asked for.
  let opening: Promise<void> | null = null
  async function showMainWindow(): Promise<void> {
    if (window) await window.show()
    else if (app) {
      opening ??= openMainWindow(app).finally(() => {
        opening = null
      })
      await opening
    }
  }
  async function openMainWindow(browserOfWindows: AppBrowser): Promise<void> {
    window = await openWindow(browserOfWindows, {
      address: windowAddress,
      onPrivileged: async (channel, payload) => backend.request(channel, payload, bridge, true),
      onZoom: factor => backend.setZoom(factor),
      onMaximized: isMaximized => backend.windowMaximized(isMaximized),
      mayClose(isWindowOpen) {
        const decision = backend.mayClose(isWindowOpen)
        instance.waitFor(decision)
        return decision
      },
    })
    void backend.showZoom()
  }

  // The program ends with its windows, unless it began without: then it goes on for other browsers.
  const endsWithWindows = starting !== null
  async function showWindows(coming: Promise<AppBrowser>, wish: Wish): Promise<void> {
    let isClosing = false
    newest = coming
    try {
      app = await coming
      const inspection = new Inspection(
        app.browser,
        () => backend.shown(),
        () => Promise.all([window?.beginAnew(), capture?.beginAnew()]),
      )
      const stopWatching = backend.onEvent(name => {
        if (name === 'storage:locked') inspection.end().catch(console.error)
      })
      app.exited.then(stopWatching)
      // Without any window the program would live on.
      app.closing.then(() => {
        isClosing = true
        if (endsWithWindows && (window || capture)) instance.leave()
      })
      const captureWindow = new CaptureWindow(app, captureAddress)
      await (isForCapture(wish) ? captureWindow.show() : showMainWindow())
      capture = captureWindow
      app.exited.then(async () => {
        await (window?.closed ?? backend.mayClose(false))
        if (endsWithWindows) return end()
        backend.windowGone()
        app = null
        newest = null
        window = null
        capture = null
      })
    } catch (error) {
      // The user closed the window before its page came.
      if (endsWithWindows && (isClosing || error instanceof ClosedAtStart)) return end()
      await app?.stop()
      app = null
      window = null
      console.error(
        'Окно не открылось: откройте адрес ниже в любом браузере.\n' +
          'The window did not open: open the address below in any browser.',
        error,
      )
    }
  }
  if (starting) await showWindows(starting, wanted)
  const running = server
  if (!app) console.log(`Zelkora: ${running.newBrowserAddress()}`)

  const open = (wish: Wish) => {
    backend.openFiles(wish.files)
    if (wish.address) backend.openAddress(wish.address)
    return wish.address !== null || wish.files.length > 0
  }
  open(wanted)
  // One window after the other: two starts can come at once.
  const turns = new Turns()
  instance.onWish(wish => {
    const fulfilled = turns.take(async () => {
      const hasOpened = open(wish)
      const wantsAddress = !hasOpened && !wish.hasWindow && !wish.capture
      if (app && !wantsAddress) {
        const shown = hasOpened || (wish.capture ? capture?.show() : showMainWindow())
        if (shown instanceof Promise) shown.catch(error => console.error('[window]', error))
        return null
      }
      const coming = wish.hasWindow ? startWindows(wish) : null
      if (coming) await showWindows(coming, wish)
      return wantsAddress || !(app || hasOpened) ? running.newBrowserAddress() : null
    })
    // A slow window comes in any case, and the start needn't wait for it.
    return Promise.race([fulfilled, sleep(PATIENCE_MS / 2, null, { ref: false })])
  })

  // While the program is developed, its pages are rebuilt under it.
  process.on('message', message => message === 'reload' && window?.reload())
}

// The backend is there before its window, and without one when the pages are shown by a
// plain browser.
function portTo(window: () => AppWindow | null): Omit<WindowPort, 'show'> {
  return {
    minimize: async () => window()?.minimize(),
    toggleMaximize: async () => window()?.toggleMaximize(),
    isMaximized: async () => (await window()?.isMaximized()) ?? false,
    close: async () => window()?.close(),
    setZoom: async factor => window()?.setZoom(factor),
    dragOut: async path => (await window()?.dragOut(path)) ?? 'unable',
    limitDrawing: async isDrawing => window()?.limitDrawing(isDrawing),
    closeDialogs: async () => window()?.closeDialogs(),
  }
}

function dialogsOf(window: () => AppWindow | null): DialogPort {
  // Another browser tells no path.
  const ofWindow = () => {
    const shown = window()
    if (!shown) throw new UserError('refusal.noWindow')
    return shown.dialogs
  }
  return {
    saveFile: async name => ofWindow().saveFile(name),
    // On Linux the browser's own takes any name.
    asksToReplace: process.platform !== 'linux',
    openFile: async extensions => ofWindow().openFile(extensions),
    openFolder: chooseFolder,
    confirm: async question =>
      (await askQuestion(question)) ?? (await window()?.dialogs.confirm(question)) ?? null,
  }
}

function dialogsFor(folder: string): DialogPort {
  return {
    saveFile: async name => join(folder, name),
    asksToReplace: false,
    async openFile(extensions) {
      const names = readdirSync(folder, { recursive: true, encoding: 'utf8' })
      const name = names.find(each => !extensions.length || extensions.includes(extname(each)))
      return name ? join(folder, name) : null
    },
    openFolder: async () => folder,
    confirm: async () => true,
  }
}
