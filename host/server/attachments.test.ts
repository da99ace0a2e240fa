/*
 * Stores files through the test backend and fetches them over HTTP as the application window does,
 * with its host and cookie, to check what a browser may do with them. Backend and server are
 * started anew for each test. A test gets an address from `store` and hands it to `load`, which
 * turns it into a path on the server.
 */
import { afterEach, beforeEach, expect, it } from 'vitest'
import { startTestBackend, type TestBackend } from '../../backend/testing'
import { attachmentPath } from '../../shared/attachments/path'
import { WINDOW_HOST } from './access'
import { type LocalServer, startServer } from './server'
import { type Answer, ask } from './testing'

let app: TestBackend
let server: LocalServer
beforeEach(async () => {
  app = startTestBackend()
  const { backend } = app
  server = await startServer({ backend, attachments: backend, pages: app.home.root, bridge: '' })
})
afterEach(async () => {
  await server.close()
  await app.close()
})

async function store(mime: string, text: string): Promise<string> {
  const item = { type: 'note', title: 'Страница', project_id: app.projectId } as const
  const { id: itemId } = app.invoke('items:create', item)
  const bytes = new TextEncoder().encode(text)
  return (await app.invoke('attachments:save', { itemId, mime, bytes })).url
}

/**
 * The query behind the path must not keep the attachment from being found.
 */
function load(url: string, method = 'GET'): Promise<Answer> {
  const { name, value } = server.cookie
  const headers = { host: WINDOW_HOST, cookie: `${name}=${value}` }
  return ask(server.port, `${attachmentPath(url)}?x=1`, headers, method)
}

const SCRIPT = '<svg xmlns="http://www.w3.org/2000/svg"><script>alert(1)</script></svg>'

it('gives pictures that run no script and stay in no cache', async () => {
  const url = await store('image/svg+xml', SCRIPT)
  const response = await load(url)
  expect(response.text).toBe(SCRIPT)
  expect(response.headers).toMatchObject({
    'content-type': 'image/svg+xml',
    'content-security-policy': "default-src 'none'; style-src 'unsafe-inline'; sandbox",
    'x-content-type-options': 'nosniff',
    'cache-control': 'no-store',
  })
  expect(response.headers).not.toHaveProperty('content-disposition')
  // `SCRIPT` is plain ASCII, one byte to a character, so its `length` is also the size in bytes.
  expect((await load(url, 'HEAD')).headers['content-length']).toBe(String(SCRIPT.length))

  app.invoke('attachments:delete', { url })
  expect((await load(url)).status).toBe(404)
})

it.each(['text/plain', 'text/html', 'application/pdf'])('gives %s as a download', async mime => {
  // `sendAttachment` passes on the type that its source names, so for `text/html` the last check
  // holds only if the source names another.
  const response = await load(await store(mime, '<script>alert(1)</script>'))
  expect(response.headers['content-disposition']).toBe('attachment')
  expect(response.headers['content-type']).not.toBe('text/html')
})
