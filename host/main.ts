// Starts the program: npm start -- [--home DIR] [--restore BACKUP] [--no-window] [--capture] [FILE…]
//
// Here is what must come before the browser. All else loads while that starts, for it takes
// longest: see program.ts.
import { fileURLToPath } from 'node:url'
import { readForBrowser } from '../backend/ui/for-browser'
import { isForCapture, wantedOrExit } from './arguments'
import { endAsSecond, type Wish } from './hand-over'
import { enter } from './in-use.js'
import { type Opened, open } from './open'
import { type AppBrowser, startAppBrowser } from './window/app-browser'
import { findBrowser } from './window/find-browser'
import { WINDOW_SIZE } from './window/sizes'

// Tests look into the window: "headless" where there is no display, else "visible".
const testWindow = process.env.ZELKORA_TEST_WINDOW
const windowLook = { headless: testWindow === 'headless', debuggingPort: testWindow !== undefined }

await main()

async function main(): Promise<void> {
  // What the program writes is for its owner alone.
  process.umask(0o077)
  const wanted = wantedOrExit()
  holdBuild()
  const browser = wanted.hasWindow ? findBrowser() : null
  if (wanted.hasWindow && !browser) {
    console.error(
      'Не найден Chromium, Chrome или Edge: откройте адрес ниже в любом браузере.\n' +
        'No Chromium, Chrome or Edge found: open the address below in any browser.',
    )
  }

  let starting: Promise<AppBrowser> | null = null
  try {
    const opened = await open(wanted, browser, windowLook)
    if (opened) {
      starting = browser ? startWindows(opened, wanted, browser) : null
      const { run } = await import('./program')
      return await run(opened, wanted, starting, wish => {
        const found = findBrowser()
        return found ? startWindows(opened, wish, found) : null
      })
    }
  } catch (error) {
    await starting?.then(app => app.stop()).catch(() => {})
    const { describeTrouble, showTrouble } = await import('./program')
    const trouble = describeTrouble(error, wanted.home)
    console.error(`${trouble.ru}\n${trouble.en}`)
    if (browser) await showTrouble(trouble, browser, windowLook).catch(console.error)
    process.exit(1)
  }
  endAsSecond(null)
}

// Until this process ends, no start builds or installs anew what it runs from (tools/setup.mjs).
function holdBuild(): void {
  const places = fileURLToPath(new URL('../in-use', import.meta.url))
  enter(places, 'program').then(
    leave => process.on('exit', leave),
    // A folder that can't be written to isn't built anew either.
    () => {},
  )
}

function startWindows({ home, place }: Opened, wish: Wish, browser: string): Promise<AppBrowser> {
  const { cookie, port, start, windowAddress } = place
  const starting = startAppBrowser({
    ...windowLook,
    address: windowAddress,
    start,
    size: WINDOW_SIZE,
    startsUnseen: isForCapture(wish),
    browser,
    machine: home.machine,
    port,
    cookie,
    wishes: readForBrowser(home),
  })
  // Whoever waits for it is still loading.
  starting.catch(() => {})
  return starting
}
