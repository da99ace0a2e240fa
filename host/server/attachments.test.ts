import { afterEach, beforeEach, expect, it } from 'vitest'
import { startTestBackend, type TestBackend } from '../../backend/testing'
import { attachmentPath } from '../../shared/attachments/path'
import { type LocalServer, startServer } from './server'

let app: TestBackend
let server: LocalServer
beforeEach(async () => {
  app = startTestBackend()
  const { backend } = app
  server = await startServer({ backend, attachments: backend, pages: app.home.root, bridge: '' })
})
afterEach(async () => {
  await server.close()
  app.close()
})

async function store(mime: string, text: string): Promise<string> {
  const item = { type: 'note', title: 'Страница', project_id: app.projectId } as const
  const { id: itemId } = app.invoke('items:create', item)
  const bytes = new TextEncoder().encode(text)
  return (await app.invoke('attachments:save', { itemId, mime, bytes })).url
}

function load(url: string, method = 'GET'): Promise<Response> {
  const { name, value } = server.cookie
  const headers = { Cookie: `${name}=${value}` }
  return fetch(`http://127.0.0.1:${server.port}${attachmentPath(url)}?x=1`, { method, headers })
}

const SCRIPT = '<svg xmlns="http://www.w3.org/2000/svg"><script>alert(1)</script></svg>'

it('gives pictures that run no script and stay in no cache', async () => {
  const url = await store('image/svg+xml', SCRIPT)
  const response = await load(url)
  expect(await response.text()).toBe(SCRIPT)
  expect(Object.fromEntries(response.headers)).toMatchObject({
    'content-type': 'image/svg+xml',
    'content-security-policy': "default-src 'none'; style-src 'unsafe-inline'; sandbox",
    'x-content-type-options': 'nosniff',
    'cache-control': 'no-store',
  })
  expect(response.headers.get('content-disposition')).toBeNull()
  expect((await load(url, 'HEAD')).headers.get('content-length')).toBe(String(SCRIPT.length))

  app.invoke('attachments:delete', { url })
  expect((await load(url)).status).toBe(404)
})

it.each(['text/plain', 'text/html', 'application/pdf'])('gives %s as a download', async mime => {
  const response = await load(await store(mime, '<script>alert(1)</script>'))
  expect(response.headers.get('content-disposition')).toBe('attachment')
  expect(response.headers.get('content-type')).not.toBe('text/html')
  await response.text()
})
