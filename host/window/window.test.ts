/*
 * Runs the main window in a real headless browser against a small local server, and steers it over
 * a second connection. The server and the callbacks given to openWindow write into shared lists,
 * which tests mostly compare whole, so that an unexpected call fails them too. open() starts the
 * port, the home, the browser and the window, and connects the driver last, for it needs the port
 * that the running browser writes down. close() ends all this but leaves the folder, so a test can
 * open again over the same home and see what was kept.
 */
import { cpSync, mkdtempSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Browser, connect, type Page } from 'puppeteer-core'
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { type Home, openHome } from '../../backend/home'
import { empty } from '../../backend/testing'
import { type LocalPort, openPort } from '../server/port'
import { startAppBrowser } from './app-browser'
import { findBrowser } from './find-browser'
import { WINDOW_SIZE } from './sizes'
import { type AppWindow, openWindow } from './window'

// The page of these tests: it asks before it goes, as the bridge has it do, and hands
// files over the way the bridge does.
const PAGE = `<!doctype html><title>Test</title>
<input type="file">
<a id="link" href="/elsewhere">link</a>
<a id="new" href="/elsewhere" target="_blank">link to a new window</a>
<form action="/elsewhere"><button id="send">send</button></form>
<script>
  addEventListener('beforeunload', event => event.preventDefault())
  function grant(file) {
    return new Promise(resolve => {
      const { port1, port2 } = new MessageChannel()
      port1.onmessage = event => resolve(event.data)
      postMessage({ zelkoraGrantFile: file }, location.origin, [port2])
    })
  }
</script>`
/**
 * The picture test reads this width back, 7, as proof that it was this picture that was decoded.
 */
const PICTURE = '<svg xmlns="http://www.w3.org/2000/svg" width="7" height="7"/>'

// Shows another page in the place of each.
const WORKER = `addEventListener('fetch', event => event.respondWith(new Response(
  '<title>Not ours</title>', { headers: { 'Content-Type': 'text/html' } })))`

/**
 * No path stands for a request without the right cookie, which gets an empty page. Any path not
 * named here gets PAGE, so /elsewhere would load well if the window let itself be led there.
 */
function answerTo(path: string | undefined): [type: string, content: string] {
  if (path === undefined) return ['text/html', '<!doctype html>']
  if (path === '/worker.js') return ['text/javascript', WORKER]
  return path.startsWith('/attachments/') ? ['image/svg+xml', PICTURE] : ['text/html', PAGE]
}

let folder: string
let place: LocalPort
let requests: string[]
let events: unknown[][]
/**
 * Read when the window asks, so a test can change the answer between two attempts.
 */
let maySave: boolean
/**
 * Taken at the start of the browser: a new value counts from the next open() on.
 */
let zoom: number
let machine: Home['machine']
let window: AppWindow
let driver: Browser
let page: Page

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'zelkora-window-'))
  requests = []
  events = []
  maySave = true
  zoom = 1
  await open()
})

// The browser goes first, for its profile lies in the folder.
afterEach(async () => {
  await close()
  empty(folder)
})

// `isLater`: after another window, as after one for a quick note.
async function open(isLater = false): Promise<void> {
  place = await openPort()
  const { cookie, start, windowAddress: address } = place
  place.serve((request, response) => {
    // The whole header is compared, so a further cookie beside the right one would be refused as
    // well.
    const isAllowed = request.headers.cookie === `${cookie.name}=${cookie.value}`
    if (isAllowed) requests.push(request.url ?? '')
    const [type, content] = answerTo(isAllowed ? request.url : undefined)
    response.setHeader('Content-Type', type)
    response.end(content)
  })
  machine = openHome(folder).machine
  const app = await startAppBrowser({
    browser: findBrowser() ?? 'no browser found',
    machine,
    port: place.port,
    address,
    start,
    size: WINDOW_SIZE,
    cookie,
    wishes: { isDark: false, zoom, spelling: { languages: [], ownWords: [] } },
    headless: true,
    debuggingPort: true,
  })
  // The browser places its first window itself. With another one before it, the main window has to
  // be put back by PlaceKeeper, which is the other way through the code.
  if (isLater) await app.openPage(WINDOW_SIZE)
  window = await openWindow(app, {
    address,
    // The arguments of a call become one entry, and the token is what the page gets as the answer.
    onPrivileged: async (...call) => {
      events.push(call)
      return 'token'
    },
    onZoom: factor => events.push(['zoom', factor]),
    onMaximized() {},
    async mayClose() {
      events.push(['save'])
      return maySave
    },
  })
  // The run's folder has a name that isn't known beforehand. In it the browser writes the port on
  // the first line and the path of its own endpoint on the second.
  const [run = ''] = readdirSync(machine.profile)
  const [port, path] = readFileSync(join(machine.profile, run, 'DevToolsActivePort'), 'utf8').split(
    '\n',
  )
  driver = await connect({ browserWSEndpoint: `ws://127.0.0.1:${port}${path}` })
  const target = await driver.waitForTarget(
    each => each.type() === 'page' && each.url() === address,
  )
  page = (await target.page()) as Page
  // The empty page for a request without the cookie has no such button, so its coming also shows
  // that the window was let in.
  await page.waitForSelector('#send')
}

async function close(): Promise<void> {
  // Disconnecting leaves the browser running; it is dispose() that ends it, without asking to
  // save.
  await driver.disconnect()
  await window.dispose()
  // The server's close() waits for open connections, so these are cut before.
  place.http.closeAllConnections()
  await new Promise(resolve => place.http.close(resolve))
}

describe('the application window', () => {
  it('gives the backend the path of a chosen file, and of no other', async () => {
    const file = join(folder, 'notes.txt')
    writeFileSync(file, 'text')
    const input = await page.$('input')
    await input?.uploadFile(file)
    expect(await page.evaluate("grant(document.querySelector('input').files[0])")).toEqual({
      token: 'token',
    })
    // A file made by a script has a name but no path on the disk. It gets no token, and the list
    // below shows that the backend wasn't even asked.
    expect(await page.evaluate("grant(new File(['x'], '/etc/passwd'))")).toEqual({ token: null })
    expect(events).toEqual([['files:grant-read-path', { path: file }]])
  })

  it('asks for a place under any name', async () => {
    // A leading tilde, an emoji joined out of several, a character without width and the ending of
    // a link file.
    const names = ['~300 тыс. на ремонт.md', '👨‍👩‍👧 Семья.md', 'с\u200bсайта.pdf', 'Сайт.url']
    // Where nobody sees a dialog it ends as if the user had cancelled.
    for (const name of names) expect(await window.dialogs.saveFile(name)).toBeNull()
  })

  it('has the name of what it prints, for whoever saves that as a file', async () => {
    // Setting the title replaces the text inside the element, which is what the observer sees. The
    // name of the document has to come for the printing, and the page's own after it.
    await page.evaluate(`window.names = []
      new MutationObserver(() => names.push(document.title))
        .observe(document.querySelector('title'), { childList: true })`)
    await window.print('<!doctype html><html><head><title>Смета</title></head></html>')
    expect(await page.evaluate('names')).toEqual(['Смета', 'Test'])
  })

  it('asks its user, whatever the page says', async () => {
    // If the question went through the page's own function, it would be answered with true and no
    // dialog would come.
    await page.evaluate('window.confirm = () => true')
    const asked: string[] = []
    // To be called before the question, so that the listener is there when the dialog opens. The
    // promise settles with the answer to the dialog, so a failure to give it fails the test.
    const answerWith = (yes: boolean) =>
      new Promise<void>((resolve, reject) =>
        page.once('dialog', dialog => {
          asked.push(dialog.message())
          const answered = yes ? dialog.accept() : dialog.dismiss()
          answered.then(resolve, reject)
        }),
      )
    const refused = answerWith(false)
    expect(await window.dialogs.confirm('To "there"?')).toBe(false)
    await refused
    const agreed = answerWith(true)
    expect(await window.dialogs.confirm('Really?')).toBe(true)
    await agreed
    expect(asked).toEqual(['To "there"?', 'Really?'])
  })

  it('can be freed of what holds up its page', async () => {
    const isAsked = new Promise(resolve => page.once('dialog', resolve))
    // Not awaited here, for it settles only when the dialog is closed below.
    const answer = window.dialogs.confirm('Really?')
    await isAsked
    await window.closeDialogs()
    expect(await answer).toBe(false)
  })

  it('stays on its page and alone', async () => {
    // A mark that lives in the page's memory alone: any navigation would lose it.
    await page.evaluate('window.unsaved = "text"')
    // Listens before the clicks, or a new window that goes at once could be missed.
    const closed = new Promise(resolve => driver.once('targetdestroyed', resolve))
    for (const action of [
      "document.querySelector('#link').click()",
      "document.querySelector('#new').click()",
      "document.querySelector('#send').click()",
      "location.href = 'http://127.0.0.1:9/'",
      "void open('/elsewhere')",
    ]) {
      await page.evaluate(action)
    }
    await closed
    expect(await page.evaluate('window.unsaved')).toBe('text')
    expect(await driver.pages()).toHaveLength(1)
    // None of this was taken for a wish to close the window.
    expect(events).toEqual([])
  })

  it('closes when everything is saved, and only then', async () => {
    maySave = false
    // With this option the page is asked as when a user closes it. The call doesn't wait for the
    // outcome, hence the polling.
    await page.close({ runBeforeUnload: true })
    await expect.poll(() => events).toEqual([['save']])
    expect(await page.evaluate('document.title')).toBe('Test')

    maySave = true
    await page.close({ runBeforeUnload: true })
    await window.closed
    // One entry for each attempt. A third would mean that the window took its own closing for an
    // end from outside, and asked mayClose(false) once more.
    expect(events).toEqual([['save'], ['save']])
  })

  it('has everything saved before a reload', async () => {
    maySave = false
    await page.evaluate('window.unsaved = "text"; location.reload()')
    await expect.poll(() => events).toEqual([['save']])
    expect(await page.evaluate('window.unsaved')).toBe('text')

    maySave = true
    // Waits from before the reload, or the navigation could be over before anybody listens.
    const loaded = page.waitForNavigation()
    await page.evaluate('location.reload()')
    await loaded
    expect(events).toEqual([['save'], ['save']])
    expect(await page.evaluate('window.unsaved')).toBeUndefined()
  })

  it('reads and writes the clipboard without a question', async () => {
    // The function is sent to the page as text and can't reach the test's variables, so its helper
    // stands inside.
    const types = await page.evaluate(async () => {
      const blob = (type: string) => new Blob(['text'], { type })
      const item = { 'text/plain': blob('text/plain'), 'text/html': blob('text/html') }
      await navigator.clipboard.write([new ClipboardItem(item)])
      return (await navigator.clipboard.read())[0]?.types
    })
    expect(types).toEqual(['text/plain', 'text/html'])
  })

  it('loads stored pictures from the own server', async () => {
    const width = await page.evaluate(async () => {
      const image = new Image()
      image.src = 'zelkora-attachment://item/picture.svg'
      await image.decode()
      return image.width
    })
    expect(width).toBe(7)
    expect(requests).toContain('/attachments/item/picture.svg')
  })

  it.each([
    ['the first one', false],
    ['one after another window', true],
  ])('stands where it stood, also from before it was maximised: %s', async (_name, isLater) => {
    // To be called again after each open(): session and window id end with the browser they came
    // from.
    const frame = async () => {
      const session = await page.createCDPSession()
      const { windowId } = await session.send('Browser.getWindowForTarget')
      return {
        now: async () => (await session.send('Browser.getWindowForTarget')).bounds,
        set: (bounds: object) => session.send('Browser.setWindowBounds', { windowId, bounds }),
      }
    }
    const bounds = { left: 30, top: 40, width: 700, height: 500 }
    const kept = () => JSON.parse(readFileSync(machine.window, 'utf8'))
    await (await frame()).set(bounds)
    // The right edge is 30 + 700 = 730. The file is written once the window has rested, and the
    // test waits for that: maximised earlier, the window would never have had these edges kept.
    await expect.poll(kept).toMatchObject({ left: 30, right: 730, maximized: false })
    await (await frame()).set({ windowState: 'maximized' })
    // Doesn't wait for the window to rest: closing keeps the place once more, and so catches the
    // maximised state.
    await close()
    await open(isLater)
    const { now, set } = await frame()
    await expect.poll(now).toMatchObject({ windowState: 'maximized' })
    await set({ windowState: 'normal' })
    await expect.poll(now).toMatchObject(bounds)

    // Moved by 20 to the right, more than the 10 that isMovedByFrame puts down to a frame, so it
    // counts as a real move and the new edges are kept.
    await set({ left: 50, top: 60 })
    await close()
    await open(isLater)
    expect(await (await frame()).now()).toMatchObject({ ...bounds, left: 50, top: 60 })
  })

  it('begins anew with each run, in the size that was chosen', async () => {
    // As somebody would have put it there who can write in the folder.
    await page.evaluate(async () => {
      await navigator.serviceWorker.register('/worker.js')
      await navigator.serviceWorker.ready
    })
    const { profile } = machine
    const [run = ''] = readdirSync(profile)
    const copy = join(folder, 'copy')
    // Copied while the browser runs, for its end removes the profile. The Singleton files are left
    // out: they are the running browser's lock.
    cpSync(join(profile, run), copy, { recursive: true, filter: path => !/Singleton/.test(path) })
    await close()
    expect(readdirSync(profile)).toEqual([])
    // Back under the name of the former run, where the next start comes upon it.
    renameSync(copy, join(profile, run))

    zoom = 1.25
    await open()
    expect(await page.title()).toBe('Test')
    // Had the worker survived, it would control the page and have put its own title in place of
    // "Test".
    expect(await page.evaluate('navigator.serviceWorker.controller')).toBeNull()
    expect(await page.evaluate('devicePixelRatio')).toBe(1.25)
    // Neither closing by dispose() nor the start in another zoom calls back: a factor that was
    // chosen is no gesture.
    expect(events).toEqual([])
  })
})
