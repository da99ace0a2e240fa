import { readFile } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { setTimeout as sleep } from 'node:timers/promises'
import { type WebSocket, WebSocketServer } from 'ws'
import { encodeFrame, MAX_MESSAGE_BYTES } from '../../shared/wire/frames'
import { type Cookie, isOfWindow, WINDOW_HOST } from './access'
import {
  ADD_PICTURE,
  type AttachmentSource,
  NEW_ENTRY,
  pageScript,
  sendAttachment,
} from './attachments'
import { readPageFile } from './files'
import { commonHeaders } from './headers'
import { isOfOtherAccount } from './own-account'
import {
  Created,
  firstMessagesOf,
  isAgain,
  type PageBackend,
  senderOf,
  serveRequests,
} from './page-socket'
import { EMPTY, HTML, type LocalPort, openPort } from './port'

export interface LocalServer extends Pick<LocalPort, 'port' | 'windowAddress' | 'cookie'> {
  // The pages for another browser of this machine. Each address is good for one.
  newBrowserAddress(): string
  // The version of the browser that showed a page last, "" before any did.
  browserVersion(): string
  // See ClipboardPort.
  addPicture(pageId: string, address: string): void
  close(): Promise<void>
}

export interface ServerOptions {
  // Absent: it opens one of its own.
  place?: LocalPort
  backend: PageBackend
  attachments?: AttachmentSource
  pages: string
  bridge: string
  // Gives the application window its new cookie, if there is one.
  admit?(cookie: Cookie): Promise<unknown>
}

export async function startServer({
  place: given,
  backend,
  attachments,
  pages,
  bridge,
  admit = async () => {},
}: ServerOptions): Promise<LocalServer> {
  const place = given ?? (await openPort())
  const { access, http } = place
  place.serve((request, response) => {
    answer(request, response).catch(error => {
      console.error('[server]', error)
      response.destroy()
    })
  })

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { host } = request.headers
    const send = (status: number, headers: Record<string, string>, content: string | Buffer) => {
      response.writeHead(status, { ...commonHeaders(host), ...headers })
      response.end(request.method === 'HEAD' ? undefined : content)
    }

    const cookie = access.cookieFor(request)
    // A page of our own leads on: after a redirect the browser would still count the
    // place of the clicked link as the origin, and keep the cookie back.
    if (cookie) return send(200, { ...HTML, 'Set-Cookie': cookie }, ENTRY)
    // The application window starts on this empty page, before it has the cookie.
    if (!access.allows(request)) return send(403, HTML, access.isLate(request) ? SPENT : EMPTY)
    if (request.method !== 'GET' && request.method !== 'HEAD') return send(405, HTML, EMPTY)

    const path = (request.url ?? '/').split('?')[0] ?? '/'
    if (path === '/bridge.js') {
      const isApplicationWindow = host === WINDOW_HOST
      const { platform } = process
      const facts = { platform, isApplicationWindow, ...access.newLoad(), ...backend.pageStart() }
      const script = `var zelkoraHost = ${JSON.stringify(facts)};\n${await readFile(bridge, 'utf8')}\n${pageScript(isApplicationWindow)}`
      return send(200, { ...HTML, 'Content-Type': 'text/javascript; charset=utf-8' }, script)
    }
    if (attachments && path.startsWith('/attachments/')) {
      const isSent = await sendAttachment(attachments, path, request, response, commonHeaders(host))
      return isSent ? undefined : send(404, HTML, EMPTY)
    }
    const file = await readPageFile(pages, path)
    if (file) send(200, file.headers, file.content)
    else send(404, HTML, EMPTY)
  }

  const sockets = new WebSocketServer({ noServer: true, maxPayload: MAX_MESSAGE_BYTES })
  // The open socket of each page load.
  const current = new Map<string, WebSocket>()
  const ofWindow = new WeakSet<WebSocket>()
  let browserVersion = ''
  const running = new Set<Promise<void>>()
  const created = new Created()

  function leave(pageId: string, socket: WebSocket | undefined): void {
    if (!socket || current.get(pageId) !== socket) return
    current.delete(pageId)
    backend.pageGone(pageId)
  }

  http.on('upgrade', async (request, stream, head) => {
    const sender = senderOf(request)
    // Until the socket takes it over.
    stream.on('error', () => {})
    const isStranger = await isOfOtherAccount(request.socket)
    // The program has ended meanwhile.
    if (!http.listening) return stream.destroy()
    if (isStranger || !sender || !access.allowsSocket(request)) {
      stream.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n')
      return
    }
    browserVersion =
      /(?:Chrome|Firefox|Version)\/([\d.]+)/.exec(request.headers['user-agent'] ?? '')?.[1] ?? ''
    sockets.handleUpgrade(request, stream, head, socket => {
      if (isAgain(request)) socket.send(access.proofOf(sender.id))
      // A page that lost its connection can be back before the loss is noticed here.
      leave(sender.id, current.get(sender.id))
      current.set(sender.id, socket)
      if (isOfWindow(request)) ofWindow.add(socket)
      serveRequests(socket, sender, watched, running, created, firstMessagesOf(request))
      socket.on('error', error => console.error('[socket]', error.message))
      socket.on('close', () => leave(sender.id, socket))
    })
  })

  // Whoever unlocks the store goes on. Another browser, and whoever took a cookie while it was locked,
  // needs a new address. A second window where the password is typed later ends nothing more: what
  // is being written in the first one would be lost.
  let wasLocked = true
  const watched: PageBackend = {
    ...backend,
    request(channel, payload, sender) {
      const answer = backend.request(channel, payload, sender)
      if (!UNLOCKS.has(channel) && channel !== 'storage:lock') return answer
      return Promise.resolve(answer).then(async done => {
        if (!UNLOCKS.has(channel)) await toldLocked
        else if (wasLocked) {
          wasLocked = false
          await admitAfterUnlock(current.get(sender.id))
        }
        return done
      })
    },
  }

  async function admitAfterUnlock(own: WebSocket | undefined): Promise<void> {
    access.forgetBrowsers()
    for (const socket of sockets.clients) {
      const isWindow = ofWindow.has(socket) && socket.readyState === socket.OPEN
      if (socket === own || isWindow) continue
      // He may leave his end open. Nothing is done for him any more.
      socket.removeAllListeners('message')
      close(socket)
    }
    const endFormer = access.renewWindowCookie()
    // What it asked for with the former one is on its way.
    admit(access.windowCookie).then(() => setTimeout(endFormer, ON_ITS_WAY_MS).unref(), logFailure)
    if (!own || ofWindow.has(own)) return
    const hasCome = new Promise<void>(resolve => {
      const address = access.newEntry(resolve)
      own.send(encodeFrame({ kind: 'event', name: NEW_ENTRY, payload: address }))
    })
    await Promise.race([hasCome, sleep(ON_ITS_WAY_MS, undefined, { ref: false })])
  }

  // The pages load anew when they hear of the lock, so they have their new cookie before.
  let toldLocked = Promise.resolve()
  async function tellLocked(message: string | Uint8Array): Promise<void> {
    const endFormer = access.renewWindowCookie()
    const former = [...sockets.clients].filter(socket => ofWindow.has(socket))
    const admitted = admit(access.windowCookie)
    const hasNew = admitted.then(() => true, logFailure)
    await Promise.race([hasNew, sleep(ADMIT_MS, undefined, { ref: false })])
    for (const socket of sockets.clients) socket.send(message)
    hasNew.then(isAdmitted => {
      if (!isAdmitted) return
      endFormer()
      for (const socket of former) close(socket)
    })
  }

  const stopEvents = backend.onEvent((name, payload, pageId) => {
    const message = encodeFrame({ kind: 'event', name, payload })
    wasLocked ||= name === 'storage:locked'
    if (name === 'storage:locked' && !payload) {
      created.forget()
      toldLocked = tellLocked(message)
      return
    }
    if (pageId !== undefined) current.get(pageId)?.send(message)
    else for (const socket of sockets.clients) socket.send(message)
  })

  return {
    port: place.port,
    windowAddress: place.windowAddress,
    get cookie() {
      return place.cookie
    },
    newBrowserAddress: () => access.newBrowserAddress(),
    browserVersion: () => browserVersion,
    addPicture(pageId, address) {
      current.get(pageId)?.send(encodeFrame({ kind: 'event', name: ADD_PICTURE, payload: address }))
    },
    async close() {
      // What pages sent last without waiting is still written. A request can also wait
      // for the user, in a dialog.
      await Promise.race([Promise.all(running), sleep(LAST_WORK_MS, undefined, { ref: false })])
      stopEvents()
      for (const socket of sockets.clients) socket.terminate()
      http.closeAllConnections()
      await new Promise(resolve => http.close(resolve))
    },
  }
}

// What is on its way to a page still arrives there.
function close(socket: WebSocket): void {
  socket.close()
  setTimeout(() => socket.terminate(), ON_ITS_WAY_MS).unref()
}

const LAST_WORK_MS = 5000
const UNLOCKS: ReadonlySet<string> = new Set(['storage:unlock', 'storage:unlock-recovery'])
const ON_ITS_WAY_MS = 3000
// A busy browser must not hold up the lock.
const ADMIT_MS = 500
const logFailure = (error: unknown) => console.error('[server]', error)
const SPENT = `${EMPTY}<title>Zelkora</title>
<p>Этот адрес больше не действует. Запустите Zelkora ещё раз: она даст новый.
<p lang="en">This address is no longer valid. Start Zelkora again: it gives a new one.`
const ENTRY = '<!doctype html><meta http-equiv="refresh" content="0;url=/">'
