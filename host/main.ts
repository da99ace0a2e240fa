// Starts the program: npm start -- [--home DIR] [--no-window] [FILE…]
import { readdirSync } from 'node:fs'
import { extname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { type Backend, createBackend } from '../backend/backend'
import { type Home, openHome } from '../backend/home'
import type { DialogPort, WindowPort } from '../backend/ports'
import { openStore } from '../backend/store/open'
import type { Store } from '../backend/store/store'
import { type Arguments, readArguments, USAGE } from './arguments'
import { readBuild, readReportAddress } from './build'
import { chooseFolder } from './desktop/folder-chooser'
import { showNotice } from './desktop/notices'
import { createDesktop } from './desktop/openers'
import { askQuestion } from './desktop/question'
import { systemEntries } from './desktop/system-entries'
import { createPaper } from './paper/paper'
import { type LocalServer, startServer } from './server/server'
import { claimInstance, type Instance, type Wish } from './single-instance'
import { describeTrouble, showTrouble } from './trouble'
import { findBrowser } from './window/find-browser'
import { type AppWindow, openWindow } from './window/window'

// Tests look into the window: "headless" where there is no display, else "visible".
const testWindow = process.env.ZELKORA_TEST_WINDOW
const windowLook = { headless: testWindow === 'headless', debuggingPort: testWindow !== undefined }

// Tests have no dialogs: all files are chosen in this folder.
const testFiles = process.env.ZELKORA_TEST_FILES

// Tests have a server of their own for reports.
const testReports = process.env.ZELKORA_TEST_REPORTS

// Beside this file when it is built.
const built = (path: string) => fileURLToPath(new URL(path, import.meta.url))
const packageFile = built('../../package.json')

await main()

async function main(): Promise<void> {
  // What the program writes is for its owner alone.
  process.umask(0o077)
  const wanted = argumentsOrUsage()
  const browser = wanted.hasWindow ? findBrowser() : null
  if (wanted.hasWindow && !browser) {
    console.error(
      'Не найден Chromium, Chrome или Edge: откройте адрес ниже в любом браузере.\n' +
        'No Chromium, Chrome or Edge found: open the address below in any browser.',
    )
  }

  try {
    const opened = await open(wanted)
    if (opened) return await run(opened, wanted, browser)
  } catch (error) {
    const trouble = describeTrouble(error, wanted.home)
    console.error(`${trouble.ru}\n${trouble.en}`)
    if (browser) await showTrouble(trouble, browser, windowLook).catch(console.error)
    process.exit(1)
  }
  console.log('Zelkora уже открыта. / Zelkora is already running.')
  process.exit(0)
}

function argumentsOrUsage(): Arguments {
  try {
    // npm runs its scripts in the project's folder and says where it was called.
    const isNpmStart = process.env.npm_lifecycle_event === 'start'
    const folder = (isNpmStart && process.env.INIT_CWD) || process.cwd()
    return readArguments(process.argv.slice(2), folder)
  } catch (error) {
    console.error(`${error instanceof Error ? error.message : error}\n${USAGE}`)
    process.exit(2)
  }
}

interface Opened {
  home: Home
  instance: Instance
  store: Store
}

// Null when the program runs already and took over what this start asks for.
async function open({ home: folder, files, address }: Arguments): Promise<Opened | null> {
  const home = openHome(folder)
  const instance = await claimInstance(home.root, { files, address })
  return instance && { home, instance, store: openStore(home.database) }
}

async function run(opened: Opened, wanted: Arguments, browser: string | null): Promise<void> {
  const { home, instance, store } = opened
  let window: AppWindow | null = null
  let server: LocalServer | null = null

  const backend = createBackend({
    home,
    store,
    host: {
      window: portTo(() => window),
      desktop: createDesktop(),
      notices: {
        isWindowVisible: async () => window !== null && !(await window.isMinimized()),
        show: showNotice,
      },
      dialogs: testFiles ? dialogsFor(testFiles) : dialogsOf(() => window),
      clipboard: { addPicture: (page, address) => server?.addPicture(page, address) },
      paper: createPaper({
        pages: built('../pages'),
        profile: `${home.profile}-paper`,
        server: () => server,
        window: () => window,
      }),
      ...systemEntries(built('main.js'), home.root),
      build: readBuild(packageFile, () => server?.browserVersion() ?? ''),
      reports: testReports
        ? { email: 'reports@example.org', service: testReports }
        : readReportAddress(packageFile),
    },
    trustedPictureHosts: process.env.ZELKORA_TEST_PICTURE_HOSTS?.split(','),
  })
  server = await startServer({
    backend,
    attachments: backend,
    pages: built('../pages'),
    bridge: built('../bridge/main.js'),
  })

  // A fault in one request must not take the pages' unsaved text with it.
  process.on('uncaughtException', error => console.error('[fault]', error))

  let isEnding = false
  async function end(): Promise<void> {
    if (isEnding) return
    isEnding = true
    instance.leave()
    try {
      await window?.dispose()
      await server?.close()
      await backend.close()
    } catch (error) {
      console.error('[end]', error)
    }
    // In any case: living on without a window, it would turn every later start away.
    instance.release()
    process.exit(0)
  }
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.on(signal, () => backend.flush().finally(end))
  }

  if (browser) {
    window = await openMainWindow(browser, opened, server, backend)
    window?.closed.then(end)
    // The browser keeps it too, as long as its profile lives.
    if (window) void backend.showZoom()
  }
  if (!window) console.log(`Zelkora: ${server.browserAddress}`)

  const fulfil = (wish: Wish) => {
    backend.openFiles(wish.files)
    if (wish.address) backend.openAddress(wish.address)
    else window?.show()
  }
  if (wanted.address || wanted.files.length > 0) fulfil(wanted)
  instance.onWish(fulfil)

  // While the program is developed, its pages are rebuilt under it.
  process.on('message', message => message === 'reload' && window?.reload())
}

async function openMainWindow(
  browser: string,
  { home, instance }: Opened,
  server: LocalServer,
  backend: Backend,
): Promise<AppWindow | null> {
  // The bridge in the window, on the road that its page can't use.
  const bridge = { id: 'window', page: 'main' } as const
  try {
    return await openWindow({
      ...windowLook,
      browser,
      profile: home.profile,
      port: server.port,
      address: server.windowAddress,
      cookie: server.cookie,
      spelling: backend.spellingForBrowser(),
      onPrivileged: async (channel, payload) => backend.request(channel, payload, bridge, true),
      onZoom: factor => backend.setZoom(factor),
      onMaximized: isMaximized => backend.windowMaximized(isMaximized),
      mayClose: isWindowOpen => backend.mayClose(isWindowOpen),
      onClosing: () => instance.leave(),
    })
  } catch (error) {
    console.error(
      'Окно не открылось: откройте адрес ниже в любом браузере.\n' +
        'The window did not open: open the address below in any browser.',
      error,
    )
    return null
  }
}

// The backend is there before its window, and without one when the pages are shown by a
// plain browser.
function portTo(window: () => AppWindow | null): WindowPort {
  return {
    show: async () => window()?.show(),
    minimize: async () => window()?.minimize(),
    toggleMaximize: async () => window()?.toggleMaximize(),
    isMaximized: async () => (await window()?.isMaximized()) ?? false,
    close: async () => window()?.close(),
    setZoom: async factor => window()?.setZoom(factor),
    dragOut: async path => (await window()?.dragOut(path)) ?? 'unable',
  }
}

function dialogsOf(window: () => AppWindow | null): DialogPort {
  return {
    saveFile: async name => (await window()?.dialogs.saveFile(name)) ?? null,
    openFile: async extensions => (await window()?.dialogs.openFile(extensions)) ?? null,
    openFolder: chooseFolder,
    confirm: async question =>
      (await askQuestion(question)) ?? (await window()?.dialogs.confirm(question)) ?? null,
  }
}

function dialogsFor(folder: string): DialogPort {
  return {
    saveFile: async name => join(folder, name),
    async openFile(extensions) {
      const names = readdirSync(folder)
      const name = names.find(each => !extensions.length || extensions.includes(extname(each)))
      return name ? join(folder, name) : null
    },
    openFolder: async () => folder,
    confirm: async () => true,
  }
}
