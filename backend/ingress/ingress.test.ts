/*
 * Tests the capture channel over real HTTP on a free local port, against a test backend. Before
 * each test the channel is switched on, a token issued and the test project granted, so that a
 * plain post succeeds; the tests then change what they are about. Results are read back through
 * the app's own calls: titles for what was made, log for what was recorded, newest first. The last
 * test builds a second channel by hand, to open and close its store.
 */
import { once } from 'node:events'
import { createServer, request } from 'node:http'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { call, freePort } from '../local-server/testing'
import { openSettings } from '../settings/settings'
import { startTestBackend, type TestBackend } from '../testing'
import { CaptureChannel } from './capture-channel'

let app: TestBackend
let port: number
let token: string
const confirm = vi.fn(async () => true)
/**
 * 32 letters from a to p, the form that extensionOf asks for.
 */
const EXTENSION = 'abcdefghijklmnop'.repeat(2)

beforeEach(async () => {
  app = startTestBackend({ dialogs: { confirm } })
  port = await freePort()
  await app.invoke('ingress:config-set', { enabled: true, port })
  token = app.invoke('ingress:issue-token').token
  // Comes after the token, since grants-set refuses without one.
  grant(app.projectId)
})
afterEach(async () => {
  // The mock is shared by the tests, and one of them counts its calls.
  confirm.mockClear()
  await app.close()
})

function grant(...projectIds: string[]): void {
  // The epoch is asked for anew each time, as a test may have issued another token.
  const { credentialEpoch = '' } = app.invoke('ingress:status')
  app.invoke('ingress:grants-set', { projectIds, credentialEpoch })
}

/**
 * A string goes out as it is, for bodies that are no JSON. Later headers win, so a test can
 * replace the token.
 */
function post(wish: unknown, headers: Record<string, string> = {}) {
  return call(
    {
      port,
      method: 'POST',
      path: '/capture',
      headers: { Authorization: `Bearer ${token}`, ...headers },
    },
    typeof wish === 'string' ? wish : JSON.stringify(wish),
  )
}

const newProject = (name: string) => app.invoke('projects:create', { name, color: '' }).id
const titles = () => app.invoke('items:list').map(({ title }) => title)
const log = () =>
  app
    .invoke('ingress:audit-list', { limit: 200 })
    .map(({ denialCode, outcome }) => denialCode ?? outcome)

it('creates a page in a granted project, and nothing anywhere else', async () => {
  const other = newProject('Чужой')
  const { status, body } = await post({ title: 'Найдено', body: '<h2>Текст</h2>' })
  expect(status).toBe(201)
  const { id } = body as { id: string }
  expect(app.invoke('items:get', { id })).toMatchObject({
    ...{ type: 'note', title: 'Найдено', body: '<h2>Текст</h2>', project_id: app.projectId },
  })

  expect(await post({ title: 'x', project_id: other })).toMatchObject({
    ...{ status: 403, body: { error: 'forbidden_project' } },
  })
  expect((await post({ title: 'x', project_id: 'no such project' })).body).toEqual({
    error: 'forbidden_project',
  })
  app.invoke('projects:archive', { id: app.projectId })
  // The one grant is still found without a project_id, but its project isn't active: 403, not
  // project_required.
  expect((await post({ title: 'x' })).status).toBe(403)
  app.invoke('projects:unarchive', { id: app.projectId })
  grant(app.projectId, other)
  expect((await post({ title: 'x' })).body).toEqual({ error: 'project_required' })
  expect(titles()).toEqual(['Найдено'])
  // The rows stand in this order: project_required, the archived project, the unknown id, then the
  // other project.
  const [, , stranger, known] = app.invoke('ingress:audit-list', { limit: 200 })
  expect(stranger).toMatchObject({ requestedProject: 'no such project' })
  expect(known).toMatchObject({ projectId: other })
})

it('takes from HTML only what a page may hold', async () => {
  const secret = app.invoke('items:create', {
    ...{ type: 'note', title: 'Секрет', project_id: newProject('Чужой') },
  }).id
  const { body } = await post({
    title: ' Со\nстраницы ',
    body: `<script>alert(1)</script><p onclick="x()">Раз <a href="javascript:x()">два</a></p>
      <img src="https://example.org/a.png" alt="Схема"><img src=x onerror=alert(1)>
      <div class="note-page-embed" data-page-id="${secret}"></div>
      <div class="note-file-chip" data-file-id="f">имя</div>`,
  })
  const item = app.invoke('items:get', (body as { id: string }) ?? { id: '' })
  expect(item?.title).toBe('Со страницы')
  expect(item?.body).toContain('<a href="https://example.org/a.png">Схема</a>')
  expect(item?.body).not.toMatch(/script|onclick|onerror|data-page-id|data-file-id/)
})

it('keeps a picture that stands in the text itself, and words about one', async () => {
  const png =
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg=='
  const address = `data:image/png;base64,${png}`
  const broken = 'data:image/png;base64,AAAA'
  // Three cases: a real picture, an address that is mere text in code, and a picture that can't be
  // read, of which the alt text is left.
  const { body } = await post({
    ...{ title: 'Снимок' },
    body: `<p>Раз</p><img alt="Кот" src="${address}"><p><code>src="${broken}"</code></p><img src='${broken}' alt="нет">`,
  })
  const { id } = body as { id: string }
  const page = app.invoke('items:get', { id })?.body ?? ''
  const [, url = '', hash = ''] =
    /<img src="([^"]+)" data-attachment-id="(\w+)" alt="Кот"/.exec(page) ?? []
  // The address holds the item's id, which is why capture makes the id before it converts the
  // body.
  expect(url).toBe(`zelkora-attachment://${id}/${hash}.png`)
  expect(app.store.get('SELECT 1 FROM blobs WHERE hash = ?', hash)).toBeDefined()
  expect(page).toContain(`<code>src="${broken}"</code>`)
  expect(page).toMatch(/<p>нет<\/p>$/)
})

it('keeps the lines and blanks of code', async () => {
  const { body } = await post({
    ...{ title: 'Код', body: '<pre><code class="language-python">if a:\n    b\n</code></pre>' },
  })
  // The line break and the four blanks survive; the last line break goes.
  expect(app.invoke('items:get', body as { id: string })?.body).toMatch(
    /data-lang="python" data-source="if a:\n {4}b"/,
  )
})

it('makes nothing twice for one key', async () => {
  const key = { 'Idempotency-Key': 'k-1' }
  // Both are on their way at once, so either can be the one that makes the item.
  const [one, two] = await Promise.all([post({ title: 'A' }, key), post({ title: 'A' }, key)])
  const [first, again] = one.status === 201 ? [one, two] : [two, one]
  expect(again).toMatchObject({
    ...{ status: 200, body: { ...(first.body as object), replayed: true } },
  })
  expect((await post({ title: 'B' }, key)).status).toBe(409)
  expect(titles()).toEqual(['A'])
  expect(log()).toEqual(['conflict', 'replayed', 'success'])
})

describe('whoever may not come in', () => {
  // The headers replace those of post. Rows that leave Authorization alone bring the right token,
  // and are still turned away without a log row. "null" is a header text here, unlike a missing
  // origin, which would be let through to the token check.
  it.each<[string, number, Record<string, string>]>([
    ['a web page', 403, { Origin: 'https://example.org' }],
    ['a page without an origin of its own', 403, { Origin: 'null' }],
    ['a name that was pointed at this machine', 403, { Host: 'evil.example' }],
    ['a wrong token', 401, { Authorization: 'Bearer x' }],
    ['no token', 401, { Authorization: '' }],
  ])('%s learns nothing and leaves no trace', async (_who, status, headers) => {
    expect((await post({ title: 'x' }, headers)).status).toBe(status)
    expect(titles()).toEqual([])
    expect(log()).toEqual([])
  })

  it('a withdrawn token, also in the middle of its request', async () => {
    // With Expect the server takes the headers first and answers 100 before the body is sent. So
    // the old token passes the first check, and the request then waits for its body.
    const late = request({
      ...{ port, method: 'POST', path: '/capture' },
      headers: { Authorization: `Bearer ${token}`, Expect: '100-continue' },
    })
    late.flushHeaders()
    await once(late, 'continue')
    token = app.invoke('ingress:issue-token').token
    grant(app.projectId)
    late.end(JSON.stringify({ title: 'x' }))
    const [{ statusCode }] = await once(late, 'response')
    // answerKnown finds another epoch than the one the request came in with.
    expect(statusCode).toBe(401)
    expect((await post({ title: 'x' })).status).toBe(201)
    app.invoke('ingress:revoke-token')
    expect((await post({ title: 'x' })).status).toBe(401)
    expect(app.invoke('ingress:status')).toMatchObject({ hasToken: false, grantedProjectIds: [] })
  })

  it('an extension, until the user has agreed', async () => {
    const origin = { Origin: `chrome-extension://${EXTENSION}` }
    expect((await post({ title: 'x' }, origin)).body).toEqual({ error: 'consent_required' })
    // The answer doesn't wait for the question, so the consent shows up a little later.
    await expect.poll(() => app.invoke('ingress:status').allowedExtensionIds).toEqual([EXTENSION])
    expect((await post({ title: 'x' }, origin)).status).toBe(201)
    const preflight = { port, method: 'OPTIONS', path: '/capture' }
    expect(await call({ ...preflight, headers: origin })).toMatchObject({
      status: 204,
      headers: { 'access-control-allow-origin': origin.Origin },
    })
    await app.invoke('ingress:config-set', { allowedExtensionIds: [] })
    expect((await call({ ...preflight, headers: origin })).status).toBe(403)
    expect((await post({ title: 'x' }, origin)).status).toBe(403)
    // The second refused post asks nothing: askedExtensions still holds the id.
    expect(confirm).toHaveBeenCalledTimes(1)
  })
})

it.each<[string, unknown, Record<string, string>?]>([
  ['no JSON', '{'],
  ['no title', { body: 'x' }],
  ['a title of a megabyte', { title: 'x'.repeat(1024 * 1024) }],
  ['a text that no page can hold', { title: 'x', body: 'x'.repeat(6 * 1024 * 1024) }],
  ['more than any request has', 'x'.repeat(20 * 1024 * 1024)],
  // To parse them would hold the user up.
  ['a million brackets', '['.repeat(1_000_000)],
  ['a scene of them', { title: 'x', type: 'diagram', body: '['.repeat(2_000_000) }],
  ['a key with a blank', { title: 'x' }, { 'Idempotency-Key': 'a b' }],
])('refuses %s', async (_what, wish, headers) => {
  expect(await post(wish, headers)).toMatchObject({ status: 400, body: { error: 'bad_request' } })
  // The token was right, so the refusal leaves its row.
  expect(log()).toEqual(['bad_request'])
})

it('says why it does not listen, and keeps token and grants while it is off', async () => {
  const { grantedProjectIds, statusVersion } = app.invoke('ingress:status')
  const busy = await freePort()
  // Holds the port, so that the channel can't have it.
  const taken = createServer().listen(busy, '127.0.0.1')
  await once(taken, 'listening')
  // Set before the call below, so that the timer of the next attempt is a fake one and can be run
  // ahead. Sockets go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const status = await app.invoke('ingress:config-set', { port: busy })
  expect(status).toMatchObject({ running: false, listenError: 'port_busy', grantedProjectIds })
  expect(status.statusVersion).toBeGreaterThan(statusVersion)
  // Once the port is free again it does.
  taken.close()
  await once(taken, 'close')
  vi.advanceTimersByTime(10_000)
  vi.useRealTimers()
  await expect.poll(() => app.invoke('ingress:status').running).toBe(true)

  // Also goes back to the port that post uses.
  const off = await app.invoke('ingress:config-set', { enabled: false, port })
  expect(off).toMatchObject({ running: false, listenError: null, hasToken: true })
  // Switched off, nothing listens at all: no 503, the connection itself is refused.
  await expect(post({ title: 'x' })).rejects.toThrow('ECONNREFUSED')
  await app.invoke('ingress:config-set', { enabled: true })
  expect((await post({ title: 'x' })).status).toBe(201)
})

it('refuses grants that were chosen for another token, or for a project that is gone', () => {
  const { credentialEpoch = '' } = app.invoke('ingress:status')
  // Keeps to the epoch read above, also once the token has changed.
  const set = (projectIds: string[]) =>
    app.invoke('ingress:grants-set', { projectIds, credentialEpoch })
  expect(() => set([app.projectId, 'gone'])).toThrow('ingress-control:unknown_project')
  app.invoke('ingress:issue-token')
  expect(() => set([app.projectId])).toThrow('ingress-control:stale_credential')
  app.invoke('ingress:revoke-token')
  expect(() => set([app.projectId])).toThrow('ingress-control:no_credential')
})

it('lets nobody in while the store is locked', async () => {
  const log = { error: () => {} }
  // Holds what this test touches, hence the cast: no blobs and no outside documents.
  const context = {
    settings: openSettings(app.home, app.store, log),
    store: app.store,
    now: () => new Date(),
    log,
  } as unknown as ConstructorParameters<typeof CaptureChannel>[0]
  const channel = new CaptureChannel(context)
  // The app's own channel gives up the port, which the second one needs.
  await app.invoke('ingress:config-set', { enabled: false })
  // Saved directly, not through config-set, so the app's channel isn't told to listen again.
  context.settings.save({ api: { enabled: true, port, allowedExtensionIds: [] } })
  channel.storeShown()
  // storeShown returns before the server listens.
  await vi.waitFor(() => {
    expect(channel.status()).toMatchObject({ running: true, hasToken: true })
  })
  await channel.storeHidden()
  await expect(post({ title: 'x' })).rejects.toThrow('ECONNREFUSED')
  // The setting stays on; what comes from the store reads as absent, though the token is still
  // there.
  expect(channel.status()).toMatchObject({
    ...{ enabled: true, running: false, storageLocked: true, hasToken: false },
  })
  expect(() => channel.requireOpen()).toThrow('ingress-control:storage_locked')
})
