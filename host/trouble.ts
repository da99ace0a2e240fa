import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { bringBack, restoreCommand, withWayBack } from '../backend/backup/without-store'
import { hasSpace } from '../backend/disk/disk-space'
import { realPath } from '../backend/disk/own-files'
import { UserError } from '../backend/errors'
import { type Home, openHome } from '../backend/home'
import { StoreError, storeError } from '../backend/store/open'
import { t } from '../shared/translate'
import { askQuestion } from './desktop/question'
import type { PageBackend } from './server/page-socket'
import { startServer } from './server/server'
import { startAppBrowser } from './window/app-browser'
import { WINDOW_SIZE } from './window/sizes'
import { openWindow } from './window/window'

// What keeps the program from starting, in both languages: the user's choice of one may
// stand in the very store that can't be read.
export interface Trouble {
  ru: string
  en: string
}

export function describeTrouble(error: unknown, home: string): Trouble {
  const cause = storeError(error, home)
  const isDamaged = cause instanceof StoreError && cause.kind === 'damaged'
  const known = isDamaged ? withWayBack(cause, openHome(home)) : cause
  if (known instanceof UserError) {
    const { key, params } = known
    return { ru: t('ru', key, params), en: t('en', key, params) }
  }
  const message = error instanceof Error ? error.message : String(error)
  return {
    ru: `Zelkora не может работать с папкой ${home}. Ваши данные не тронуты. ${message}`,
    en: `Zelkora cannot use the folder ${home}. Your data was left as it is. ${message}`,
  }
}

// Nobody is asked, for scripts do it too. Whoever meant another store finds the way back.
export async function bringBackAndTell(home: Home, backup: string): Promise<void> {
  const path = await bringBack(home, backup)
  if (!path) return
  const params = { path, command: restoreCommand(home, path) }
  for (const locale of ['ru', 'en'] as const) console.log(t(locale, 'storeTrouble.kept', params))
}

// The store had a password and has none now.
export async function mayBePlain(): Promise<boolean> {
  const question = (['ru', 'en'] as const).map(locale => t(locale, 'storeTrouble.mayBePlain'))
  return (await askQuestion(question.join('\n\n'))) === true
}

// Shows the text in a window of its own until the user closes it. Nothing of the home
// folder is used: it may be what is broken.
export async function showTrouble(
  { ru, en }: Trouble,
  browser: string,
  look: { headless: boolean; debuggingPort: boolean },
): Promise<void> {
  const folder = mkdtempSync(join(realPath(await placeWithRoom()), 'zelkora-'))
  try {
    writeFileSync(join(folder, 'index.html'), troublePage(ru, en))
    const server = await startServer({ backend: noBackend, pages: folder, bridge: '' })
    const address = server.windowAddress
    const app = await startAppBrowser({
      ...look,
      browser,
      machine: {
        profile: join(folder, 'browser'),
        compiled: join(folder, 'compiled'),
        window: join(folder, 'window.json'),
        ground: join(folder, 'ground.json'),
        letters: join(folder, 'letters'),
        chosen: join(folder, 'chosen.json'),
        dictionaries: join(folder, 'dictionaries'),
      },
      port: server.port,
      address,
      size: WINDOW_SIZE,
      cookie: server.cookie,
      wishes: { isDark: false, zoom: 1, spelling: { languages: [], ownWords: [] } },
    })
    const window = await openWindow(app, {
      address,
      onPrivileged: async () => null,
      onZoom() {},
      onMaximized() {},
      mayClose: async () => true,
    })
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
      process.on(signal, () => window.dispose())
    }
    await window.show()
    await window.closed
    await server.close()
  } finally {
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

// A full disk may be the trouble. What Linux gives each session lies in memory.
async function placeWithRoom(): Promise<string> {
  const { XDG_RUNTIME_DIR: ofSession } = process.env
  const hasRoom = await hasSpace(tmpdir(), 0).catch(() => false)
  return hasRoom || !ofSession ? tmpdir() : ofSession
}

const noBackend: PageBackend = {
  request() {
    throw new Error('The store is not open')
  },
  onEvent: () => () => {},
  pageGone() {},
  pageStart: () => ({ firstFrame: {}, places: null }),
}

function troublePage(ru: string, en: string): string {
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
  p + p {
    margin-top: 1.5rem; padding-top: 1.5rem;
    border-top: 1px solid light-dark(#ded9d3, #363431);
    color: light-dark(#576164, #a6a29d);
  }
</style>
<h1>Zelkora не открылась</h1>
<p>${escapeHtml(ru)}</p>
<p lang="en">${escapeHtml(en)}</p>
</html>`
}

function escapeHtml(text: string): string {
  return text.replace(/[&<>"]/g, character => `&#${character.charCodeAt(0)};`)
}
