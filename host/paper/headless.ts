/*
 * Turns an HTML string into the bytes of a PDF or PNG by driving a headless browser over its
 * DevTools protocol. A drawing opens the HTML under the given address, lets a script in the page
 * settle fonts, pictures and tables, and only then prints or captures it. The browser starts in an
 * emptied profile folder and is stopped before that folder is removed, whether the drawing
 * succeeds or fails.
 */
import type { CDPSession } from 'puppeteer-core'
import { mkdir, rm } from '../../backend/disk/own-files'
import { startBrowser } from '../window/browser'
import { joinPictures } from './join-pictures'
import { readyScript } from './ready'

export interface HeadlessOptions {
  browser: string
  // Gone when the page is drawn.
  profile: string
  // Styles, fonts and pictures come from the local server, and nothing from anywhere else.
  port: number
  /**
   * A document request for exactly this URL is answered with the HTML from memory, while styles,
   * fonts and pictures from its host reach the local server.
   */
  address: string
  cookie: { name: string; value: string }
}

// Draws a document in a browser of its own, without scripts.
export async function drawDocument(
  options: HeadlessOptions,
  html: string,
  form: 'pdf' | 'png',
): Promise<Uint8Array> {
  const { profile } = options
  await remove(profile)
  await mkdir(profile, { recursive: true, mode: 0o700 })
  const { browser, exited, stop } = await startBrowser(options.browser, browserArguments(options))
  // Rejects when the browser exits, so a crash ends the race below. An ordinary stop makes it
  // reject too, when nobody waits any more: the empty catch keeps that from being an unhandled
  // rejection.
  const gone = exited.then(() => Promise.reject(new Error('The browser ended while it drew')))
  gone.catch(() => {})
  try {
    const target = await browser.waitForTarget(each => each.type() === 'page')
    const page = await target.createCDPSession()
    const drawing = open(page, options, html).then(() =>
      form === 'pdf' ? drawPdf(page) : drawPng(page),
    )
    return await Promise.race([drawing, gone])
  } finally {
    await stop()
    // The browser's last processes write a moment longer.
    await remove(profile).catch(() => {})
  }
}

async function open(
  page: CDPSession,
  { address, cookie }: HeadlessOptions,
  html: string,
): Promise<void> {
  // In place before Fetch.enable, so no paused request goes unanswered. Only documents are paused:
  // a frame in the HTML that asks for another address is aborted.
  page.on('Fetch.requestPaused', ({ requestId, request }) => {
    const answer =
      request.url === address
        ? page.send('Fetch.fulfillRequest', {
            requestId,
            responseCode: 200,
            responseHeaders: HEADERS,
            body: Buffer.from(html).toString('base64'),
          })
        : page.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    answer.catch(() => {})
  })
  await Promise.all([
    page.send('Page.enable'),
    page.send('Emulation.setScriptExecutionDisabled', { value: true }),
    page.send('Network.setCookie', { ...cookie, url: address, httpOnly: true }),
    page.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] }),
  ])
  // Listens before navigating, because the load event may come before the reply to Page.navigate.
  const loaded = new Promise(resolve => page.once('Page.loadEventFired', resolve))
  await page.send('Page.navigate', { url: address }, PATIENT)
  await loaded
}

function remove(folder: string): Promise<void> {
  return rm(folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 })
}

async function drawPdf(page: CDPSession): Promise<Uint8Array> {
  await settle(page, 'paper')
  const { stream = '' } = await page.send(
    'Page.printToPDF',
    { printBackground: true, preferCSSPageSize: true, transferMode: 'ReturnAsStream' },
    PATIENT,
  )
  const parts: Buffer[] = []
  for (;;) {
    const { data, base64Encoded, eof } = await page.send('IO.read', { handle: stream }, PATIENT)
    // The last piece may carry data together with eof, so it is kept before the check; latin1
    // turns each character into one byte.
    parts.push(Buffer.from(data, base64Encoded ? 'base64' : 'latin1'))
    if (eof) return Buffer.concat(parts)
  }
}

async function drawPng(page: CDPSession): Promise<Uint8Array> {
  const { width, height } = await settle(page, 'picture')
  // A picture of a book would take minutes, and few programs could show it.
  const scale = height > SHARP_PX ? 1 / PIXEL_RATIO : 1
  const strips: Uint8Array[] = []
  // A height of 9000 gives clips at 0, 4000 and 8000, the last one 1000 high. They share one
  // width, which joinPictures relies on.
  for (let y = 0; y < height; y += STRIP_PX) {
    const { data } = await page.send(
      'Page.captureScreenshot',
      {
        captureBeyondViewport: true,
        clip: { x: 0, y, width, height: Math.min(STRIP_PX, height - y), scale },
      },
      PATIENT,
    )
    strips.push(Buffer.from(data, 'base64'))
  }
  return joinPictures(strips)
}

async function settle(
  page: CDPSession,
  form: 'paper' | 'picture',
): Promise<{ width: number; height: number }> {
  const expression = `${readyScript(form)}(document)`
  const { result } = await page.send(
    'Runtime.evaluate',
    { expression, awaitPromise: true, returnByValue: true },
    PATIENT,
  )
  return result.value
}

// A book takes minutes.
const PATIENT = { timeout: 0 }

// Browsers draw no longer picture in one piece.
const STRIP_PX = 4000
/**
 * Higher pages are captured at scale 1/2, which cancels the device factor of 2: 12000 CSS pixels
 * give 12000 rows, not 24000.
 */
const SHARP_PX = 10_000
const PIXEL_RATIO = 2

const HEADERS = [
  { name: 'Content-Type', value: 'text/html; charset=utf-8' },
  {
    name: 'Content-Security-Policy',
    value: `default-src 'none'; style-src 'self' 'unsafe-inline'; font-src 'self'; img-src 'self' data:`,
  },
]

/**
 * Port 80 of the address's host leads to the local port, and other host names don't resolve.
 */
function browserArguments({ address, port, profile }: HeadlessOptions): string[] {
  return [
    '--headless=new',
    `--user-data-dir=${profile}`,
    `--host-resolver-rules=MAP ${new URL(address).hostname}:80 127.0.0.1:${port}, MAP * ~NOTFOUND`,
    '--window-size=800,1000',
    `--force-device-scale-factor=${PIXEL_RATIO}`,
    '--hide-scrollbars',
    '--load-extension=',
    '--no-first-run',
    '--no-default-browser-check',
    '--disable-component-update',
    '--disable-background-networking',
    '--disable-sync',
    '--password-store=basic',
    '--use-mock-keychain',
    // The browser refuses to run as root with it.
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    'about:blank',
  ]
}
