import { createServer, type RequestListener, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { startTestBackend } from '../testing'
import { isPublicAddress } from './public-address'
import { fetchRemotePicture } from './remote-picture'

const gif = Buffer.from('GIF89a\x02\x00\x01\x00\x00\x00', 'latin1')
const bmp = Buffer.alloc(58)
bmp.write('BM')
bmp.writeUInt32LE(40, 14)

let server: Server
let port: number
let answers: Record<string, RequestListener>
let requests: { url?: string; headers: object }[]

beforeEach(async () => {
  requests = []
  answers = {}
  server = createServer((request, response) => {
    requests.push({ url: request.url ?? '', headers: request.headers })
    const answer = answers[request.url ?? '']
    if (answer) answer(request, response)
    else response.writeHead(404).end()
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  port = (server.address() as AddressInfo).port
})
afterEach(async () => {
  server.closeAllConnections()
  await new Promise(resolve => server.close(resolve))
})

const own = () => new Set([`127.0.0.1:${port}`])
const fetchPicture = (path: string, timeoutMs?: number) =>
  fetchRemotePicture(`http://127.0.0.1:${port}${path}`, { trustedHosts: own(), timeoutMs })
const redirectTo =
  (location: string): RequestListener =>
  (_request, response) =>
    void response.writeHead(302, { Location: location }).end()

describe('a picture from the web', () => {
  it.each([
    ['a GIF that is called a text', gif, 'image/gif'],
    ['a BMP', bmp, 'image/bmp'],
    [
      'an SVG behind its declarations',
      '<?xml version="1.0"?>\n<!-- by hand --><!DOCTYPE svg [\n<!ENTITY a "b">\n]>\n<svg xmlns="&a;"/>',
      'image/svg+xml',
    ],
    ['an SVG with a mark before it', '\ufeff<!-- > --><svg xmlns="x"></svg>', 'image/svg+xml'],
    ['a web page that holds an SVG', '<!doctype html><html><svg ></svg></html>', null],
    ['a text', 'BMW builds cars, and this is a longer text', null],
  ])('is known by its content: %s', async (_name, content, mime) => {
    answers['/file'] = (_request, response) =>
      void response.writeHead(200, { 'Content-Type': 'text/plain' }).end(content)
    const picture = await fetchPicture('/file')
    if (mime === null) expect(picture).toEqual({ refused: 'not-image' })
    else expect(picture).toEqual({ mime, bytes: Buffer.from(content) })
  })

  it('is asked for without a word about who asks', async () => {
    await fetchPicture('/file')
    expect(Object.keys(requests[0]?.headers ?? {}).sort()).toEqual([
      'accept',
      'accept-encoding',
      'connection',
      'host',
      'user-agent',
    ])
  })

  it('is refused when the address leads on too often', async () => {
    for (let n = 0; n < 6; n++) answers[`/${n}`] = redirectTo(`/${n + 1}`)
    answers['/6'] = (_request, response) => void response.end(gif)
    expect(await fetchPicture('/1')).toMatchObject({ mime: 'image/gif' })
    expect(await fetchPicture('/0')).toEqual({ refused: 'redirect' })
  })

  it.each([
    ['another address of this machine', 'http://127.0.0.2:9/', 'private-address'],
    ['a name of this machine', 'http://localhost:9/', 'private-address'],
    ['this machine in the new form', 'http://[::1]:9/', 'private-address'],
    ['this machine in another notation', 'http://0x7f000001:9/', 'private-address'],
    ['a file', 'file:///etc/passwd', 'url'],
    ['a name and password', 'http://me:secret@127.0.0.1/', 'url'],
  ])('is refused when the address leads on to %s', async (_name, target, refused) => {
    answers['/file'] = redirectTo(target)
    expect(await fetchPicture('/file')).toEqual({ refused })
  })

  it('ends at its limits while it loads', async () => {
    const megabyte = Buffer.alloc(1024 * 1024, 'x')
    let sent = 0
    answers['/endless'] = (_request, response) => {
      const more = () => {
        do sent += 1
        while (response.write(megabyte))
      }
      response.on('drain', more)
      more()
    }
    answers['/slow'] = (_request, response) => void response.write('GIF89a')
    expect(await fetchPicture('/endless')).toEqual({ refused: 'too-large' })
    expect(sent).toBeLessThan(100)
    expect(await fetchPicture('/slow', 100)).toEqual({ refused: 'timeout' })
    expect(await fetchPicture('/missing')).toEqual({ refused: 'network' })
  })
})

it.each([
  ['8.8.8.8', true],
  ['2a00:1450:4010:c0f::71', true],
  ['10.1.2.3', false],
  ['172.31.0.1', false],
  ['172.32.0.1', true],
  ['192.168.1.1', false],
  ['169.254.169.254', false],
  ['100.100.0.1', false],
  ['0.0.0.0', false],
  ['255.255.255.255', false],
  ['::ffff:127.0.0.1', false],
  ['::', false],
  ['fd00::1', false],
  ['fe80::1', false],
  ['2002:7f00:1::', false],
  ['64:ff9b::7f00:1', false],
  ['example.org', false],
])('%s is public: %s', (address, isPublic) => expect(isPublicAddress(address)).toBe(isPublic))

it('fetches only what was pasted, also when the word of it comes a moment later', async () => {
  const app = startTestBackend({ trustedPictureHosts: [...own()] })
  answers['/a.gif?x=1&y=2'] = (_request, response) => void response.end(gif)
  const itemId = app.invoke('items:create', {
    type: 'note',
    title: 'Страница',
    project_id: app.projectId,
  }).id
  const url = `http://127.0.0.1:${port}/a.gif?x=1&y=2`
  expect(await app.invoke('attachments:fetch-remote', { itemId, url })).toEqual({
    refused: 'not-pasted',
  })
  expect(requests).toEqual([])

  const fetched = app.invoke('attachments:fetch-remote', { itemId, url })
  const bridge = { id: 'bridge', page: 'main' } as const
  app.backend.request('attachments:grant-paste-urls', { urls: [url] }, bridge, true)
  const answer = await fetched
  expect(answer).toMatchObject({ width: 2, height: 1, url: expect.stringMatching(/\.gif$/) })
  await app.close()
})
