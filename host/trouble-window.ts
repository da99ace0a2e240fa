/*
 * Serves one small page from a port of its own and shows it in a browser window whose files lie in
 * a temporary folder. A button posts the place of its choice in the list; the server resolves a
 * promise with that choice, and this promise races against the closing of the window. The choice
 * is carried out while the window still stands. Then the window, the server and the folder go, in
 * that order.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { hasSpace } from '../backend/disk/disk-space'
import { realPath } from '../backend/disk/own-files'
import { commonHeaders } from './server/headers'
import { EMPTY, HTML, openPort } from './server/port'
import { startAppBrowser } from './window/app-browser'
import { WINDOW_SIZE } from './window/sizes'
import { openWindow } from './window/window'

// What keeps the program from starting, in both languages: the user's choice of one may
// stand in the very store that can't be read.
export interface Trouble {
  ru: string
  en: string
}

// How windows look in tests.
export interface WindowLook {
  headless: boolean
  debuggingPort: boolean
}

// What the user may do about it, and what the window says meanwhile.
interface Choice {
  name: Trouble
  isUnderWay?: Trouble
  /**
   * May return a promise, which is awaited. What it throws reaches the caller of `showTrouble`,
   * after the window and the folder are gone.
   */
  run(): unknown
}

// Shows the text in a window of its own, until the user closes it or one of his choices is carried out.
// Answers whether one was. Nothing of the home folder is used: it may be what is broken.
export async function showTrouble(
  trouble: Trouble,
  browser: string,
  look: WindowLook,
  choices: readonly Choice[] = [],
): Promise<boolean> {
  const folder = mkdtempSync(join(realPath(await placeWithRoom()), 'zelkora-'))
  const { access, cookie, http, port, serve, windowAddress } = await openPort()
  const choice = new Promise<Choice>(resolve => {
    serve((request, response) => {
      const isAllowed = access.allows(request)
      // `/1` gives `choices[1]`. A path such as `/choose.js` gives NaN and so no choice, and the
      // request is answered like any other.
      const chosen = request.method === 'POST' && choices[Number(request.url?.slice(1))]
      // The first choice counts: a promise resolves once, so later posts change nothing.
      if (isAllowed && chosen) resolve(chosen)
      const isScript = request.url === SCRIPT_PATH
      response.writeHead(isAllowed ? 200 : 403, {
        ...commonHeaders(request.headers.host),
        ...HTML,
        ...(isScript && { 'Content-Type': 'text/javascript; charset=utf-8' }),
      })
      response.end(!isAllowed ? EMPTY : isScript ? SCRIPT : troublePage(trouble, choices))
    })
  })
  try {
    // Every path lies in the temporary folder, so the browser starts without anything of the home
    // folder and leaves nothing there.
    const app = await startAppBrowser({
      ...look,
      browser,
      machine: {
        profile: join(folder, 'browser'),
        profileInMemory: null,
        compiled: join(folder, 'compiled'),
        window: join(folder, 'window.json'),
        ground: join(folder, 'ground.json'),
        letters: join(folder, 'letters'),
        chosen: join(folder, 'chosen.json'),
        backupSettings: join(folder, 'backup-settings.json'),
        backupState: join(folder, 'backups.json'),
        unfinished: join(folder, 'unfinished'),
        dictionaries: join(folder, 'dictionaries'),
      },
      port,
      address: windowAddress,
      size: WINDOW_SIZE,
      cookie,
      wishes: { isDark: false, zoom: 1, spelling: { languages: [], ownWords: [] } },
    })
    const window = await openWindow(app, {
      address: windowAddress,
      onPrivileged: async () => null,
      onZoom() {},
      onMaximized() {},
      mayClose: async () => true,
    })
    const end = () => void window.dispose()
    const signals = ['SIGINT', 'SIGTERM', 'SIGHUP'] as const
    // Without a handler a signal would end the process at once, and the `finally` blocks that
    // remove the folder would never run.
    for (const signal of signals) process.on(signal, end)
    try {
      await window.show()
      // When the window is closed first there is nothing to run, and the answer is false.
      const chosen = await Promise.race([choice, window.closed])
      await chosen?.run()
      return Boolean(chosen)
    } finally {
      await window.dispose()
      // Taken off only after the window is gone, so that a signal during its disposal doesn't cut
      // the cleaning short.
      for (const signal of signals) process.off(signal, end)
    }
  } finally {
    http.closeAllConnections()
    http.close()
    // Files may still be held for a moment, hence the retries. A folder that is gone already is no
    // error.
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

// A full disk may be the trouble. What Linux gives each session lies in memory.
async function placeWithRoom(): Promise<string> {
  const { XDG_RUNTIME_DIR: ofSession } = process.env
  const hasRoom = await hasSpace(tmpdir(), 0).catch(() => false)
  // A check that fails counts as no room. Without a session folder the usual place is taken all
  // the same.
  return hasRoom || !ofSession ? tmpdir() : ofSession
}

const SCRIPT_PATH = '/choose.js'
/**
 * All buttons are disabled at the first click, those of the other language too.
 * `data-is-under-way` is read as `dataset.isUnderWay`; when it is empty the button keeps its text.
 */
const SCRIPT = `for (const button of document.querySelectorAll('button')) {
  button.onclick = () => {
    for (const each of document.querySelectorAll('button')) each.disabled = true
    button.textContent = button.dataset.isUnderWay || button.textContent
    fetch(button.value, { method: 'POST' })
  }
}`

function troublePage(trouble: Trouble, choices: readonly Choice[]): string {
  const part = (locale: keyof Trouble) => {
    // The value is the place in `choices`, so the server has to look it up in the same list. Both
    // languages give the same value for the same choice.
    const buttons = choices.map(({ name, isUnderWay }, place) => {
      const later = escapeHtml(isUnderWay?.[locale] ?? '')
      return `<button value="/${place}" data-is-under-way="${later}">${escapeHtml(name[locale])}</button>`
    })
    return `<section lang="${locale}"><p>${escapeHtml(trouble[locale])}</p>${buttons.join('\n')}</section>`
  }
  return `<!doctype html>
<html lang="ru">
<meta charset="utf-8">
<title>Zelkora</title>
<style>
  :root {
    color-scheme: light dark;
    color: light-dark(#20282c, #e5e2de);
    background: light-dark(#fefcfb, #242321);
    font: 15px/24px "Golos Text", system-ui, sans-serif;
  }
  body { max-width: 36rem; margin: 15vh auto; padding: 0 2rem }
  h1 { font-size: 1.5rem; font-weight: 600 }
  p { overflow-wrap: anywhere; white-space: pre-line }
  section + section {
    margin-top: 1.5rem; padding-top: 0.5rem;
    border-top: 1px solid light-dark(#ded9d3, #363431);
    color: light-dark(#576164, #a6a29d);
  }
  button {
    margin: 0 8px 8px 0; padding: 0 14px; height: 2rem;
    border: 1px solid light-dark(#ded9d3, #4a4744); border-radius: 6px;
    font: inherit; font-size: 13px; font-weight: 500;
    color: light-dark(#20282c, #e5e2de); background: light-dark(#fffefd, #2e2c2a);
  }
  h1 + section button:first-of-type {
    border-color: transparent; color: #fff; background: light-dark(#0a6676, #278191);
  }
  button:disabled { opacity: 0.45 }
</style>
<h1>Zelkora не открылась</h1>
${part('ru')}
${part('en')}
<script src="${SCRIPT_PATH}"></script>
</html>`
}

/**
 * `<` becomes `&#60;`. Single quotes stay as they are, so attributes must stand in double ones.
 */
function escapeHtml(text: string): string {
  return text.replace(/[&<>"]/g, character => `&#${character.charCodeAt(0)};`)
}
