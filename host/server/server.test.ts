/*
 * Sends real HTTP requests and WebSockets to a server on this machine, to check whom it lets in
 * and what becomes of requests when a connection drops. One server is shared by both groups, while
 * the test of locking starts its own, with a backend that it can lock by itself. The access tests
 * send headers made by hand; the connection tests run the bridge's `connect` over sockets from
 * `openSocket`, with the proof read from `/bridge.js`. The tests also share `created` and `emit`,
 * so what one leaves there the next one sees.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import { WebSocket as Socket, WebSocketServer } from 'ws'
import { connect } from '../../bridge/connection'
import { decodeFrame, encodeFrame, type Frame, MAX_MESSAGE_BYTES } from '../../shared/wire/frames'
import type { PageBackend } from './page-socket'
import { type LocalServer, startServer } from './server'
import { ask } from './testing'

// What is tested here is the way to the backend and back, so this one only shows what
// arrives: it sends payloads back, and tells of each as an event.
const created: unknown[] = []
/**
 * Set when the shared server subscribes by `onEvent`. Tests call it to send an event as the
 * backend would.
 */
let emit: (name: string, payload: unknown) => void
const backend: PageBackend = {
  request(channel, payload) {
    if (channel === 'later') return new Promise(resolve => setTimeout(resolve, 20, payload))
    // Noted at once and answered 20 ms later, so `created` tells how often the work was carried
    // out, even if an answer is lost on the way.
    if (channel === 'items:create') {
      created.push(payload)
      return new Promise(resolve => setTimeout(resolve, 20, payload))
    }
    if (channel === 'refuse') throw new Error('Заголовок длиннее допустимого')
    // The answer is sent as soon as `request` returns. Emitted right here, the event would
    // overtake it.
    setImmediate(() => emit('done', payload))
    return payload
  },
  onEvent(listener) {
    emit = listener
    return () => {}
  },
  pageGone() {},
  pageStart: () => ({ firstFrame: {}, places: null }),
}

let server: LocalServer
let own: { host: string; origin: string; cookie: string }

const folder = mkdtempSync(join(tmpdir(), 'zelkora-server-'))

beforeAll(async () => {
  const pages = join(folder, 'pages')
  mkdirSync(pages)
  writeFileSync(join(pages, 'index.html'), 'the page')
  // It lies beside the folder of the pages, not in it. So it is also a file that really exists for
  // the paths that try to leave that folder.
  writeFileSync(join(folder, 'outside.js'), 'the bridge')
  server = await startServer({ backend, pages, bridge: join(folder, 'outside.js') })
  own = {
    host: 'zelkora.localhost',
    origin: 'http://zelkora.localhost',
    // As a window that gets each new one.
    get cookie() {
      // Read at each use, because a lock renews the cookie and a text kept from before would be
      // refused. A spread such as `{ ...own }` holds the value of that moment.
      return `${server.cookie.name}=${server.cookie.value}`
    },
  }
})
afterAll(async () => {
  await server.close()
  rmSync(folder, { recursive: true })
})

type Headers = Record<string, string>

it('lets nobody in by what he saw before a lock, or while the store was locked', async () => {
  let tell: typeof emit = () => {}
  const asked: string[] = []
  const own = await startServer({
    ...{ pages: join(folder, 'pages'), bridge: join(folder, 'outside.js') },
    backend: {
      ...backend,
      // Whatever gets through is noted in `asked`, so the test can tell at its end that nothing
      // but the unlocking reached the backend.
      async request(channel) {
        asked.push(channel)
        return 'open'
      },
      onEvent(listener) {
        tell = listener
        return () => {}
      },
    },
  })
  const { host, origin, pathname, search } = new URL(own.newBrowserAddress())
  const statusAt = async (path: string, headers: Headers) =>
    (await ask(own.port, path, headers)).status
  // Opens an entry address with no cookie, as a browser does the first time, and answers the
  // headers that this browser sends from then on. Of `Set-Cookie` only the part before the first
  // semicolon goes back to a server.
  const enter = async (path: string) => {
    const { headers } = await ask(own.port, path, { host })
    return { host, origin, cookie: headers['set-cookie']?.split(';')[0] ?? '' }
  }
  const inWindow = () => {
    const name = 'zelkora.localhost'
    const { name: key, value } = own.cookie
    return { host: name, origin: `http://${name}`, cookie: `${key}=${value}` }
  }

  // Kept as it is now, to be tried again after the lock, while `inWindow()` reads the renewed
  // cookie.
  const seenInWindow = inWindow()
  const listener = openSocket(seenInWindow, [], own, 'listener')
  await once(listener, 'open')
  tell('storage:locked', undefined)
  await once(listener, 'close')
  expect(await statusAt('/', seenInWindow)).toBe(403)
  expect(await statusAt('/', inWindow())).toBe(200)

  // Whoever opens the store goes on in his browser.
  const seenLocked = await enter(pathname + search)
  // Made before the unlocking and opened only after it: by then its key must be forgotten, though
  // nobody has used it.
  const unopened = new URL(own.newBrowserAddress())
  const page = openSocket(seenLocked, [], own, 'unlocking')
  const watcher = openSocket(seenLocked, [], own, 'watching')
  await Promise.all([once(page, 'open'), once(watcher, 'open')])
  // He never closes his end.
  watcher.close = () => {}
  const heard: Frame[] = []
  page.on('message', (data: Buffer, isBinary) => {
    heard.push(decodeFrame(isBinary ? data : data.toString()))
  })
  page.send(encodeFrame({ kind: 'request', id: 1, channel: 'storage:unlock' }))
  // The array matches only at a length of one: the new entry is told while the answer to the
  // unlocking is still held back.
  await expect.poll(() => heard).toMatchObject([{ kind: 'event', name: 'host:new-entry' }])
  // His side of the socket is still open, so he can go on sending. That this request is not
  // carried out shows in `asked`, which never gets `items:list`.
  watcher.send(encodeFrame({ kind: 'request', id: 1, channel: 'items:list' }))
  expect(await statusAt('/', seenLocked)).toBe(403)
  const [entry] = heard
  // What `takeNewCookie` does in a browser: the event brings the address, and opening it brings
  // the cookie. Only then does the answer to the unlocking follow, as the next line waits for.
  const next = await enter(entry?.kind === 'event' ? String(entry.payload) : '')
  await expect.poll(() => heard).toMatchObject([{}, { kind: 'answer', id: 1 }])
  expect(await statusAt('/', next)).toBe(200)
  expect(await statusAt(unopened.pathname + unopened.search, { host })).toBe(403)
  expect(asked).toEqual(['storage:unlock'])

  // The other window asks for the password too. That is no reason to leave.
  const second = openSocket(inWindow(), [], own, 'second-window')
  await once(second, 'open')
  // An unlocking when the store is open already must not renew anything: the first page keeps its
  // socket and its cookie stays good.
  second.send(encodeFrame({ kind: 'request', id: 1, channel: 'storage:unlock' }))
  await once(second, 'message')
  expect(page.readyState).toBe(page.OPEN)
  expect(await statusAt('/', next)).toBe(200)
  await own.close()
})

const get = (path: string, headers: Headers) => ask(server.port, path, headers)

function openSocket(
  { origin, ...headers }: Headers,
  first: string[] | null = [],
  { port }: Pick<LocalServer, 'port'> = server,
  load = '12345678',
): Socket {
  const query = new URLSearchParams([
    ['page', 'main'],
    ['load', load],
    ...(first?.map(message => ['first', message]) ?? [['again', '']]),
  ])
  return new Socket(`ws://127.0.0.1:${port}/socket?${query}`, {
    origin,
    headers,
    maxPayload: MAX_MESSAGE_BYTES,
    // As in a browser: promises go on between two messages.
    allowSynchronousEvents: false,
  })
}

describe('access', () => {
  // Functions, because the list is read when the tests are collected, and `own` and `server` are
  // set only later, in `beforeAll`.
  const strangers: [string, () => Headers][] = [
    ['a program without the secret', () => ({ ...own, cookie: 'other=1' })],
    ['a program with a wrong secret', () => ({ ...own, cookie: `${server.cookie.name}=wrong` })],
    [
      'a name pointed at this machine',
      () => ({ ...own, host: 'evil.example', origin: 'http://evil.example' }),
    ],
    ['a foreign page', () => ({ ...own, origin: 'http://evil.example' })],
    [
      'another local server, whose pages send our cookie',
      () => {
        // On macOS this is the host of plain browsers, so there the foreign origin is enough to
        // refuse it. Elsewhere that host has a random name, and this one is refused by itself.
        const host = `127.0.0.1:${server.port}`
        return { ...own, host, origin: 'http://127.0.0.1:3000', 'sec-fetch-site': 'same-site' }
      },
    ],
  ]

  it.each(strangers)('gives nothing to %s', async (_name, headers) => {
    const { status, text } = await get('/', headers())
    expect(status).toBe(403)
    expect(text).not.toMatch(/<(?:script|body|div)/)
    // A refused upgrade never opens. The library reports it as an error whose message holds the
    // status.
    const outcome = await new Promise(resolve => {
      const socket = openSocket(headers())
      socket.on('open', () => resolve('open'))
      socket.on('error', error => resolve(error.message))
    })
    expect(outcome).toContain('403')
  })

  // Only the system's own account may start a program for another one.
  it.runIf(process.platform === 'linux' && process.getuid?.() === 0)(
    'gives nothing to another account that has seen the cookie',
    async () => {
      const headers = { ...own, upgrade: 'websocket', connection: 'upgrade' }
      // The first request is a plain one, the second asks for a socket. The other process ends
      // with code 0 only at a 403, and `exit` gives the code and the signal, hence `[0, null]` for
      // both.
      const asked = ['/', '/socket?page=main&load=12345678'].map((path, place) => {
        const request = { port: server.port, path, headers: place ? headers : { ...own } }
        const script = `require('http').get(${JSON.stringify({ host: '127.0.0.1', ...request })}, answer =>
          process.exit(answer.statusCode === 403 ? 0 : 1))`
        return once(spawn(process.execPath, ['-e', script], { uid: 65534, cwd: '/' }), 'exit')
      })
      expect(await Promise.all(asked)).toEqual([
        [0, null],
        [0, null],
      ])
    },
  )

  it('gives no picture or script to the page of another local server', async () => {
    const host = `127.0.0.1:${server.port}`
    // No origin here, as when a script or picture is asked for, so `sec-fetch-site` has to tell.
    // Another port of the same host counts as `same-site`, which `isOurPage` doesn't take.
    const headers = { host, cookie: own.cookie, 'sec-fetch-site': 'same-site' }
    expect((await get('/bridge.js', headers)).status).toBe(403)
  })

  it('lets one plain browser in by the printed address, and then by its cookie', async () => {
    const { host, pathname, search } = new URL(server.newBrowserAddress())
    expect((await get('/', { host })).status).toBe(403)
    const entry = await get(pathname + search, { host })
    const cookie = entry.headers['set-cookie'] ?? ''
    expect(cookie).toMatch(/; HttpOnly; SameSite=Strict$/)
    const page = await get('/', { host, cookie: cookie.split(';')[0] ?? '' })
    expect(page).toMatchObject({ status: 200, text: 'the page' })

    // `cookieFor` deletes a key as it is used, so the same address brings no second cookie, only a
    // page that says why.
    const late = await get(pathname + search, { host })
    expect(late.status).toBe(403)
    expect(late.headers).not.toHaveProperty('set-cookie')
    expect(late.text).toContain('no longer valid')
  })

  // Decoded and joined, the first three lead to `outside.js` beside the folder, and `fileFor`
  // drops what doesn't begin with the folder. The last one has no ending that `types` knows.
  it.each(['/../outside.js', '/%2e%2e/outside.js', '/..%2foutside.js', '/%00'])(
    'serves nothing outside the pages: %s',
    async path => expect((await get(path, own)).status).toBe(404),
  )
})

describe('connection', () => {
  // The server writes a fresh load and its proof into the script. The two belong together: a proof
  // fits no other load.
  const loadPage = async () => {
    const { text } = await get('/bridge.js', own)
    const [, load = '', proof = ''] = /"load":"([^"]+)","proof":"([^"]+)"/.exec(text) ?? []
    return { load, proof }
  }
  let page: Awaited<ReturnType<typeof loadPage>>
  beforeAll(async () => {
    page = await loadPage()
  })

  // `placeNow` is asked for each new socket, so a test can send the next connection to another
  // port. `drop` ends the latest socket without a closing handshake, as a lost connection would.
  // The empty error listener is needed because an `error` event that nobody listens to is thrown.
  function connectPage(placeNow = (): Pick<LocalServer, 'port'> => server) {
    const sockets: Socket[] = []
    const connection = connect(first => {
      const socket = openSocket(own, first, placeNow(), page.load)
      socket.on('error', () => {})
      sockets.push(socket)
      // The library's socket offers what the browser's does.
      return socket as unknown as WebSocket
    }, page.proof)
    return { connection, drop: () => sockets.at(-1)?.terminate() }
  }

  it('keeps the order of work: each answer before its event, and all in turn', async () => {
    const { connection } = connectPage()
    const seen: string[] = []
    connection.listen('done', payload => seen.push(`event ${payload}`))
    const ask = async (n: number) => seen.push(`answer ${await connection.request('echo', n)}`)
    await Promise.all([ask(1), ask(2), connection.request('later')])
    // Answers and events of different numbers may mix, so they are grouped by the number at their
    // end. The sort is stable: `answer 1, answer 2, event 1, event 2` becomes the list below,
    // while an event ahead of its own answer would stay ahead and fail.
    expect(seen.toSorted((a, b) => Number(a.at(-1)) - Number(b.at(-1)))).toEqual([
      'answer 1',
      'event 1',
      'answer 2',
      'event 2',
    ])
    expect(seen.indexOf('answer 1')).toBeLessThan(seen.indexOf('answer 2'))
  })

  it('carries bytes, nothing at all, and a body of 64 million characters', async () => {
    const { connection } = connectPage()
    const file = { name: 'a.png', bytes: Uint8Array.of(0, 128, 255) }
    expect(await connection.request('later', file)).toEqual(file)
    expect(await connection.request('later')).toBeUndefined()
    const body = 'ж'.repeat(64_000_000)
    // Compared here, so that a failure prints `false` and not the texts.
    expect((await connection.request('later', body)) === body).toBe(true)
  })

  it("rejects with the backend's own text", async () => {
    const { connection } = connectPage()
    await expect(connection.request('refuse')).rejects.toThrow('Заголовок длиннее допустимого')
  })

  it('rejects what is pending when it drops, and connects again', async () => {
    const { connection, drop } = connectPage()
    // Waits until the connection stands, so that `drop` has one to end. The next request takes 20
    // ms and is still pending then.
    await connection.request('echo')
    const readAgain = new Promise(resolve => connection.listen('items:changed', resolve))
    const lost = connection.request('later')
    drop()
    await expect(lost).rejects.toThrow('Связь с Zelkora прервалась')
    await readAgain
    expect(await connection.request('echo', 'again')).toBe('again')
  })

  it('says nothing to whoever has taken the port of a program that ended', async () => {
    // He had a page of his own while the program ran.
    const { proof } = await loadPage()
    const other = new WebSocketServer({ host: '127.0.0.1', port: 0 })
    const heard: unknown[] = []
    other.on('connection', socket => {
      socket.send(proof)
      socket.on('message', message => heard.push(String(message)))
      socket.send(encodeFrame({ kind: 'event', name: 'storage:locked', payload: undefined }))
    })
    await once(other, 'listening')
    const { port } = other.address() as AddressInfo
    let place: Pick<LocalServer, 'port'> = server
    const { connection, drop } = connectPage(() => place)
    await connection.request('echo')
    const told = vi.fn()
    connection.listen('storage:locked', told)

    // Changed before the drop, so that the bridge finds the other server when it connects again.
    // That one sends its proof and an event at once; the page must neither tell it anything nor
    // believe the event.
    place = { port }
    const page = connection.request('items:create', 'страница')
    drop()
    await expect(page).rejects.toThrow('Zelkora не отвечает')
    await expect(connection.request('echo', 'текст')).rejects.toThrow('Zelkora не отвечает')
    expect(heard).toEqual([])
    expect(told).not.toHaveBeenCalled()

    place = server
    await new Promise(resolve => connection.listen('items:changed', resolve))
    expect(await connection.request('echo', 'again')).toBe('again')
    other.close()
    // The creation above may have reached the backend before the drop, and the next test counts
    // from an empty list.
    created.length = 0
  })

  it('creates once what it drops over, and brings the answer', async () => {
    const { connection, drop } = connectPage()
    const answer = connection.request('items:create', 'страница')
    await expect.poll(() => created).toEqual(['страница'])
    drop()
    // `Created.once` knows a request by its load and number. Asked again after the drop, it gets
    // the kept answer, and the backend isn't called a second time.
    expect(await answer).toBe('страница')
    expect(created).toEqual(['страница'])
  })

  it('keeps no answer once the store is locked', async () => {
    for (const page of ['первая', 'вторая']) {
      // Both connections have the same load and number their requests alike. If the answers
      // outlived the lock, the second request would get `первая` back.
      emit('storage:locked', undefined)
      // Each asks as the same page, by the same number.
      expect(await connectPage().connection.request('items:create', page)).toBe(page)
    }
  })

  it('carries out nothing that follows a message it can’t read', async () => {
    const { connection } = connectPage()
    const done: unknown[] = []
    connection.listen('done', payload => done.push(payload))
    await connection.request('echo', 'before')

    const stranger = openSocket(own)
    await once(stranger, 'open')
    stranger.send('nonsense')
    // Already on its way when the server gives up the socket. `serve` stops listening before it
    // closes, so this must not be carried out.
    stranger.send(encodeFrame({ kind: 'request', id: 1, channel: 'echo', payload: 'behind it' }))
    await once(stranger, 'close')
    // Its event comes after whatever the other socket could have caused, so once it is here the
    // list is complete.
    await connection.request('echo', 'after')
    await expect.poll(() => done).toContain('after')
    expect(done).toEqual(['before', 'after'])
  })

  // Of a long text only the difference to the last one travels.
  it('brings a long text whole after one that didn’t arrive', async () => {
    const { connection, drop } = connectPage()
    const page = 'слово '.repeat(5000)
    const arrived: unknown[] = []
    // Takes the long part away to leave the ending. A body that was put together wrongly doesn't
    // contain `page` whole, and would show up at full length.
    connection.listen('done', ({ body }: { body: string }) => arrived.push(body.replace(page, '')))
    const save = (end: string, more = {}) =>
      connection.request('echo', { body: page + end, ...more })
    await save('раз')

    // The BigInt keeps this request from being sent. The next one must then build on `раз`, the
    // last text that the server has, and not on this one.
    await expect(save('раз два', { unsendable: 1n })).rejects.toThrow()
    await save('раз два три')

    const lost = save('раз два три четыре')
    drop()
    // At once, before there is a new connection.
    await lost.catch(() => save('раз два три четыре пять'))
    await expect.poll(() => arrived.at(-1)).toBe('раз два три четыре пять')
    // Only the first two are compared, because the text sent just before the drop may or may not
    // have arrived.
    expect(arrived.slice(0, 2)).toEqual(['раз', 'раз два три'])
  })
})
