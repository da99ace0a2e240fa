/*
 * Drives the MCP server over real HTTP, from the grants in the settings to the text that an
 * assistant gets. Before each test a backend starts on a free port with two projects, of which
 * only one is granted. The tests then change pages, grants, token or lock through the backend and
 * ask through the SDK's client, or through call where the headers matter. Clients made by connect
 * are collected, so that they can be closed before the backend is.
 */
import { randomUUID } from 'node:crypto'
import { inspect } from 'node:util'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { OutsideDocuments } from '../local-server/outside-documents'
import { call, freePort } from '../local-server/testing'
import { startTestBackend, type TestBackend } from '../testing'

let app: TestBackend
let port: number
/**
 * The project that is not granted: its titles and ids must not turn up in answers unless a test
 * grants it.
 */
let other: string
const clients: Client[] = []

beforeEach(async () => {
  // The port has to be known before the backend starts, for it is handed over with the settings.
  port = await freePort()
  app = startTestBackend({ onDisk: true, settings: { mcp: { port } } })
  await app.invoke('mcp:set-enabled', { enabled: true })
  other = app.invoke('projects:create', { name: 'Чужой', color: '' }).id
  app.invoke('mcp:grants-set', { projectIds: [app.projectId] })
})
afterEach(async () => {
  // Taking the clients out of the list keeps the next test from closing them again.
  for (const client of clients.splice(0)) await client.close()
  await app.close()
})

/**
 * Asked for at each call of connect, so a new client brings the token that holds now, also after a
 * renewal.
 */
const tokenNow = () => app.invoke('mcp:status').token ?? ''

async function connect(name = 'Claude Code', token = tokenNow()): Promise<Client> {
  const client = new Client({ name, version: '1' })
  clients.push(client)
  const url = new URL(`http://127.0.0.1:${port}/mcp`)
  const headers = { Authorization: `Bearer ${token}` }
  // This already sends the first request, so a refused token makes connect itself reject.
  await client.connect(new StreamableHTTPClientTransport(url, { requestInit: { headers } }))
  return client
}

async function ask(client: Client, name: string, input: object): Promise<string> {
  const { content } = await client.callTool({ name, arguments: { ...input } })
  return (content as { text: string }[])[0]?.text ?? ''
}

function create(title: string, body: string, project_id = app.projectId) {
  return app.invoke('items:create', {
    ...{ type: 'note', title, body, project_id, prepend_note_date: false },
  })
}

/**
 * Carries both marks by which a link is recognised, the item's id and its address, and the title
 * as its text, which is what must not leak.
 */
const link = ({ id, project_id, slug, title }: ReturnType<typeof create>) =>
  `<a href="zelkora://${project_id}/note/${slug}" data-zelkora-item-id="${id}" class="zelkora-item-link">${title}</a>`

it('lets an assistant find, read and follow what is allowed', async () => {
  const target = create('Смета', '<p>Итого</p>')
  const page = create(
    'Ремонт',
    `<h2>Кухня</h2><p>Плитка, см. ${link(target)}</p><ul><li><p>затирка</p></li></ul>`,
  )
  const client = await connect()
  expect((await client.listTools()).tools.map(({ name }) => name)).toEqual([
    ...['search_items', 'read_item', 'project_outline', 'get_backlinks'],
  ])
  expect(await ask(client, 'search_items', { query: 'плитка' })).toContain(page.id)
  expect(JSON.parse(await ask(client, 'read_item', { id: page.id })).text).toBe(
    `## Кухня\n\nПлитка, см. [Смета](zelkora://${app.projectId}/note/${target.slug})\n\n- затирка\n`,
  )
  expect(await ask(client, 'get_backlinks', { id: target.id })).toContain('Ремонт')
  expect(await ask(client, 'project_outline', { project_id: app.projectId })).toContain('Смета')

  // The newest entry comes first. Four tools were called, so the outline is at the front and the
  // search is fourth; listing the tools leaves no entry.
  const [entry, , , first] = app.invoke('mcp:audit-list', { limit: 200 })
  expect(entry).toMatchObject({ clientId: 'Claude Code', scopeHit: true })
  expect(first?.summary).toBe('Поиск «плитка»: найдено 1')
})

it('shows nothing of other projects and of pages with a lock, not even that they exist', async () => {
  const foreign = create('Зарплаты', '<p>плитка</p>', other)
  const locked = create('Дневник', '<p>плитка</p>')
  app.store.run('UPDATE items SET locked = 1 WHERE id = ?', locked.id)
  const open = create('Открытая', `<p>плитка ${link(foreign)} и ${link(locked)}</p>`)
  // Gives the open page a backlink from a foreign one, which get_backlinks has to leave out.
  app.invoke('items:update', { id: foreign.id, body: link(open) })
  const client = await connect()

  const answers = await Promise.all([
    ask(client, 'search_items', { query: 'плитка' }),
    ask(client, 'search_items', { query: 'плитка', project_id: other }),
    ask(client, 'search_items', { query: 'project:Чужой' }),
    ask(client, 'search_items', { query: 'is:locked' }),
    ask(client, 'read_item', { id: open.id }),
    ask(client, 'get_backlinks', { id: open.id }),
    ask(client, 'project_outline', {}),
    ask(client, 'project_outline', { project_id: app.projectId }),
  ])
  expect(answers[0]).toContain(open.id)
  // It holds the word in the text of a link that is hidden.
  expect(await ask(client, 'search_items', { query: 'зарплаты' })).toBe('Not found')
  for (const answer of answers) {
    expect(answer).not.toMatch(/Зарплаты|Дневник|Чужой/)
    expect(answer).not.toContain(foreign.id)
    expect(answer).not.toContain(locked.id)
  }
  for (const { id, slug, project_id } of [foreign, locked]) {
    // The same page by its id, its full address and the address without its scheme.
    for (const ref of [id, `zelkora://${project_id}/note/${slug}`, `${project_id}/note/${slug}`]) {
      const answer = await ask(client, 'read_item', { id: ref })
      // Compared with the answer for an id that does not exist: any difference would tell that the
      // page is there.
      expect(answer).toBe(await ask(client, 'read_item', { id: 'n_none' }))
    }
    expect(await ask(client, 'get_backlinks', { id })).toBe('Not found')
  }
  expect(await ask(client, 'project_outline', { project_id: other })).toBe('Not found')

  // What is withdrawn holds for clients that are connected, too.
  app.invoke('mcp:grants-set', { projectIds: [] })
  // The reach is worked out anew for each call of a tool, so the client need not connect again.
  expect(await ask(client, 'read_item', { id: open.id })).toBe('Not found')
  expect(await ask(client, 'search_items', { query: 'плитка' })).toBe('Not found')
  app.invoke('mcp:set-grant-all', { grantAll: true })
  expect(await ask(client, 'read_item', { id: foreign.id })).toContain('Зарплаты')
  // Granting everything widens the projects only; a page with a lock stays out of reach.
  expect(await ask(client, 'read_item', { id: locked.id })).toBe('Not found')
})

it('serves many at once, also whoever came long before them', async () => {
  const connected = await Promise.all(Array.from({ length: 60 }, () => connect()))
  const answers = await Promise.all(connected.map(client => ask(client, 'project_outline', {})))
  expect(answers.filter(answer => answer.includes(app.projectId))).toHaveLength(60)
  // These end without saying so.
  await Promise.all(Array.from({ length: 60 }, () => connect()))
  // Each request gets a server of its own that is closed after it, so the sixty later clients push
  // nobody out.
  for (const client of connected) {
    expect(await ask(client, 'project_outline', {})).toContain(app.projectId)
  }
})

// Each mark opens something that is never finished. A search that ran on to the end from every one
// of 200,000 brackets would take some 20 billion steps.
it.each([
  ['[', 'text'],
  ['[a](zelkora:', 'text'],
  ['<a ', 'text'],
  ['<a ', 'html'],
  ['<a x="', 'html'],
  ['<a href="zelkora:a">', 'html'],
] as const)('reads a page full of "%s", written to hold the program up', async (mark, format) => {
  const { id } = create('Плитка', '')
  // A broken count is cut down by repeat: a mark of 12 characters comes 16,666 times.
  const body = `плитка ${mark.repeat(200_000 / mark.length)}`
  app.invoke('items:update', { id, body, body_format: format })
  const client = await connect()
  const startedAt = performance.now()
  expect(await ask(client, 'search_items', { query: 'плитка' })).toContain(id)
  if (format === 'text') {
    expect(await ask(client, 'read_item', { id })).toContain('плитка')
  }
  expect(performance.now() - startedAt).toBeLessThan(3000)
})

it('hides links in Markdown whatever their text is', async () => {
  // Brackets in the title are the hard part: the body has them once escaped and once nested.
  const { slug } = create('Зарплаты [2026]', '', other)
  const hidden = `zelkora://${other}/note/${slug}`
  const { id } = create('Список', '')
  const body = [
    `- [x] до [Зарплаты \\[2026\\]](${hidden}) после`,
    `[[раз] [Зарплаты [2026]](<${hidden}> "Зарплаты")[два](https://example.org)`,
  ]
  app.invoke('items:update', { id, body: body.join('\n'), body_format: 'text' })
  const answer = await ask(await connect(), 'read_item', { id })
  // The box and the link to the web have no item's address behind their closing bracket, so they
  // stay. In the second line the bracket before the address pairs with the one before the title,
  // since the inner pair is already closed; the very first bracket stays unpaired and is kept.
  expect(JSON.parse(answer).text).toBe('- [x] до … после\n[[раз] …[два](https://example.org)')
})

it.each(['text', 'html'] as const)(
  'hides bare addresses, which tell the title, in %s',
  async format => {
    const seen = create('Плитка', '')
    const { slug } = create('Зарплаты', '', other)
    const { id } = create('Список', '')
    const visible = `zelkora://${app.projectId}/note/${seen.slug}`
    // The comma and the full stop behind an address are not part of it and must survive, and
    // capitals in the scheme must not get it through.
    const body = `до zelkora://${other}/note/${slug}, и ZELKORA://${other}/task/${slug}. ${visible}.`
    const text = format === 'html' ? `<p>${body}</p>` : body
    app.invoke('items:update', { id, body: text, body_format: format })
    const answer = JSON.parse(await ask(await connect(), 'read_item', { id }))
    expect(answer.text.trim()).toBe(`до …, и …. ${visible}.`)
  },
)

it('ends what was open when the token is renewed, and lets no web page in', async () => {
  const old = tokenNow()
  const client = await connect()
  await app.invoke('mcp:regenerate-token')
  // The client goes on sending the header that it was made with, and so the old token.
  await expect(ask(client, 'project_outline', {})).rejects.toThrow()
  await expect(connect('Claude Code', old)).rejects.toThrow()
  expect(await ask(await connect(), 'project_outline', {})).toContain(app.projectId)

  const hello = { port, method: 'POST', path: '/mcp' }
  // No initialize goes before it: a request must be answered without anything remembered from an
  // earlier one.
  const ping = JSON.stringify({ jsonrpc: '2.0', id: 1, method: 'ping' })
  const Authorization = `Bearer ${tokenNow()}`
  // The transport turns down a POST that does not accept both kinds.
  const kinds = {
    'Content-Type': 'application/json',
    Accept: 'application/json, text/event-stream',
  }
  // The token is right in every row, so a 403 can come only from the origin or the host. The bare
  // UUID has no dot and thus no client's name in it, and still gets its answer.
  for (const [status, headers] of [
    [403, { Authorization, Origin: 'http://localhost:3000' }],
    [403, { Authorization, Host: `evil.example:${port}` }],
    // Connected before the program was updated.
    [200, { Authorization, 'Mcp-Session-Id': randomUUID() }],
  ] as const) {
    const answer = await call({ ...hello, headers: { ...kinds, ...headers } }, ping)
    expect(answer.status).toBe(status)
  }
})

it('keeps who is connected through a lock, and tells him nothing meanwhile', async () => {
  // No window is there to answer the flush, so the test does, with the id that came with the
  // event.
  app.backend.onEvent((name, payload) => {
    if (name !== 'app:flush-saves') return
    app.invoke('app:flush-complete', { id: (payload as { id: string }).id, ok: true })
  })
  const password = 'long enough'
  await app.invoke('storage:protect', { password, trustDevice: false })
  const { id } = create('Дневник', '<p>ландыши</p>')
  const client = await connect()
  const read = () => ask(client, 'read_item', { id })
  // The spy lets the calls through. It is there to get at the instance that converts the pages,
  // which is otherwise out of the test's reach.
  const convert = vi.spyOn(OutsideDocuments.prototype, 'convert')
  // A function, because it has to look at what the instance holds after the lock, not now.
  const memory = () => inspect(convert.mock.contexts[0], { depth: 4 })
  expect(await read()).toContain('ландыши')

  await app.invoke('storage:lock')
  // After other answers many a client gives up, or asks for another token.
  await expect(read()).rejects.toMatchObject({ code: 503 })
  expect(memory()).not.toContain('ландыши')
  await app.invoke('storage:unlock', { password })
  // The same client with the same token: a lock renews nothing.
  expect(await read()).toContain('ландыши')
  app.invoke('mcp:grants-set', { projectIds: [] })
  expect(await read()).toBe('Not found')
  await app.invoke('mcp:regenerate-token')
  // Only now is the token itself refused; the lock gave 503, and the withdrawn grant an ordinary
  // answer.
  await expect(read()).rejects.toMatchObject({ code: 401 })
  convert.mockRestore()
})
