/*
 * Puts one shared check, `keepsFiles`, to a storage in a folder, on WebDAV and on S3, and then
 * tries each where it can go wrong. Every test gets a fresh temporary folder, in which the S3
 * server is started too. The network storages don't talk to their server directly: a proxy stands
 * between, which notes the requests in `asked` and spoils them as the list in `faults` says. A
 * test therefore sets `faults` right before the call it is meant for. The last groups feed in
 * hostile answers and listings written in another style.
 */
import '../../rejection-text'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { type Fault, type FaultProxy, startFaultProxy } from '../../../tests/sync/fault-proxy'
import {
  type StorageServer,
  startS3Server,
  startWebdavServer,
} from '../../../tests/sync/storage-servers'
import { StorageFailure } from './failure'
import { openFolder, openNetwork } from './open-storage'
import { FILE_BYTES, type SyncStorage } from './storage'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'zelkora-sync-'))
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

/**
 * Null passes through, so a missing file shows up as null in a comparison and not as an exception.
 */
const textOf = (file: Uint8Array | null) => file && Buffer.from(file).toString()

/**
 * Functions, not servers: `folder` has no value until `beforeEach` has run, and each test needs a
 * server of its own.
 */
const SERVERS = [
  ['WebDAV', () => startWebdavServer()],
  ['S3', () => startS3Server(folder)],
] as const

describe('folder', () => {
  it('keeps files whole', () => keepsFiles(openFolder(folder)))

  // A hundred reads of 4 MB come to 400 MB. If each result were kept, the growth would go far past
  // the 150 MB allowed here, which still leaves the garbage collector room to be late.
  it('holds what was read no longer than whoever asked for it', async () => {
    const storage = openFolder(folder)
    await storage.write('blobs/film', Buffer.alloc(4_000_000))
    const before = process.memoryUsage().arrayBuffers
    let most = 0
    for (let part = 0; part < 100; part++) {
      await storage.read('blobs/film')
      most = Math.max(most, process.memoryUsage().arrayBuffers)
    }
    expect(most - before).toBeLessThan(150_000_000)
  })

  it('S3: one that fails is not an empty one', async () => {
    const storage = openFolder(folder)
    // Reading a file as a folder fails in another way than a missing folder does. Only the missing
    // one may count as empty, or a broken disk would look like a storage without any files.
    writeFileSync(join(folder, 'heads'), 'a file where a folder should be')
    await expect(storage.list('heads')).rejects.toThrow(`не читается: ${folder}`)
    await expect(storage.read('heads/a')).rejects.toThrow(`не читается: ${folder}`)
  })
})

describe('watching a folder', () => {
  // Two storages on one folder play two devices. What `storage` writes is its own, what `other`
  // writes has to be told.
  it('tells what others bring, also in new folders, and nothing of our own', async () => {
    const storage = openFolder(folder)
    const other = openFolder(folder)
    await storage.write('heads/us', Buffer.from('1'))
    let calls = 0
    const watch = storage.watch?.(() => calls++)
    await expect.poll(() => watch?.isDegraded()).toBe(false)
    // The watchers are set up after `watch` has returned. Without this pause the first write could
    // come before them.
    await sleep(100)

    await storage.write('heads/us', Buffer.from('2'))
    // Changes are gathered for 300 ms before they are told, so a wrong call would have come within
    // 600 ms.
    await sleep(600)
    expect(calls).toBe(0)
    // The order matters: `heads` is there already, `logs/them` is new with its first file, and the
    // second file shows whether the new folder got a watcher of its own.
    for (const path of ['heads/them', 'logs/them/first', 'logs/them/second']) {
      const before = calls
      await other.write(path, Buffer.from('1'))
      // A slow disk can take so long over one file that it is told of twice.
      await expect.poll(() => calls).toBeGreaterThan(before)
      await sleep(600)
    }
    watch?.stop()
    // Counted after the stop, so that only calls made in spite of it can change the number.
    const told = calls
    await other.write('heads/them', Buffer.from('2'))
    await sleep(600)
    expect(calls).toBe(told)
  })

  it('says that it can not', async () => {
    // The folder is never created, so looking for subfolders in it fails, and that has to show as
    // degraded.
    const watch = openFolder(join(folder, 'unmounted')).watch?.(() => {})
    await expect.poll(() => watch?.isDegraded()).toBe(true)
    watch?.stop()
  })
})

describe.each(SERVERS)('%s', (_kind, start) => {
  let server: StorageServer
  let proxy: FaultProxy
  // Called inside the tests, since `server` and `proxy` are set anew before each one. The address
  // is the proxy's, or no fault would ever reach the storage.
  const open = (prefix?: string) => openNetwork(server.descriptor(proxy.address, prefix), 10_000)
  beforeEach(async () => {
    server = await start()
    proxy = await startFaultProxy(server)
  })
  afterEach(async () => {
    await proxy.close()
    await server.close()
  })

  // The prefix needs both cleaning and encoding: `cleanPath` makes "Мои заметки (2026)/a+b" of it,
  // and the spaces, the plus and the letters outside ASCII must still arrive as the same folder.
  it.each([undefined, '/Мои заметки (2026)/a+b//'])('keeps files whole, below "%s"', prefix =>
    keepsFiles(open(prefix)),
  )

  it('keeps them where a server never refuses to create', async () => {
    // With such a server the refusal can't come from the create request. `writeIfAbsent` has to
    // find "one" by reading first and see that "two" differs from it.
    proxy.refusesSecond = false
    const storage = open()
    expect(await storage.writeIfAbsent('zelkora.json', Buffer.from('one'))).toBe(true)
    expect(await storage.writeIfAbsent('zelkora.json', Buffer.from('two'))).toBe(false)
    expect(textOf(await storage.read('zelkora.json'))).toBe('one')
  })

  it('keeps them where a server fails at a file whose folder is missing', async () => {
    proxy.failsWithoutFolder = true
    await keepsFiles(open('a/b'))
    // One that fails at everything gets a file as often as ever.
    proxy.faults = Array(100).fill({ status: 500 })
    // Emptied, so that only the requests of the next write are counted. Three PUTs are the usual
    // number of tries; making the folder and starting over must not multiply them.
    proxy.asked = []
    await expect(open().write('heads/a', Buffer.from('one'))).rejects.toThrow('500')
    expect(proxy.asked.filter(asked => asked.startsWith('PUT'))).toHaveLength(3)
  })

  it.each<[string, ...Fault[]]>([
    ['lost on the way', 'request lost', 'answer lost'],
    ['served twice', 'request twice'],
    ['half written, half read', 'request half written', 'answer half read'],
    ['busy', { status: 503 }, { status: 500 }],
    ['written while it is read', 'answer longer than told', 'answer longer than told'],
  ])('F2: tries again what is %s', async (_name, ...faults) => {
    const storage = open()
    // Written without faults, so that the folder exists and is known. The faults that follow then
    // hit the writing of the file and not the making of its folder.
    await storage.write('heads/a', Buffer.from('old'))
    const file = Buffer.from('x'.repeat(100_000))
    // Set again before every call, as a copy: each of the four operations has to get through the
    // whole row of faults by itself.
    proxy.faults = [...faults]
    await storage.write('heads/a', file)
    proxy.faults = [...faults]
    expect(textOf(await storage.read('heads/a'))).toBe(file.toString())
    proxy.faults = [...faults]
    // When the request is served twice, the second one finds nothing to delete. That has to count
    // as removed.
    await storage.remove('heads/a')
    proxy.faults = [...faults]
    expect(await storage.list('heads')).toEqual([])
  })

  it('J7: knows its own file when it was created by a request whose answer got lost', async () => {
    const storage = open()
    // The first request only looks whether there is one.
    proxy.faults = [null, 'answer lost']
    // The file is there although no answer said so, and a repeated request finds it in its way.
    // Comparing the content turns this into true; "two" in the next line differs and gets false.
    expect(await storage.writeIfAbsent('zelkora.json', Buffer.from('one'))).toBe(true)
    expect(await storage.writeIfAbsent('zelkora.json', Buffer.from('two'))).toBe(false)
  })
})

describe('a server that wants to hold the program up', () => {
  // Well-formed XML, 200,000 elements deep: a reader that calls itself for each level would run
  // out of stack.
  const nested = `${'<a>'.repeat(200_000)}${'</a>'.repeat(200_000)}`
  // One element with 200,000 attributes, all of different names, from a0 to a199999.
  const wide = `<a ${Array.from({ length: 200_000 }, (_, at) => `a${at}=""`).join(' ')}/>`
  // Names the same next page every time, so whoever simply follows the token never comes to an
  // end.
  const nextPage = `<ListBucketResult><NextContinuationToken>a</NextContinuationToken>
    </ListBucketResult>`

  it.each<[string, () => Promise<StorageServer>, Fault]>([
    ['WebDAV: nested', startWebdavServer, { status: 207, body: nested }],
    ['S3: nested', () => startS3Server(folder), { status: 200, body: nested }],
    ['S3: nested, in a refusal', () => startS3Server(folder), { status: 403, body: nested }],
    ['WebDAV: with attributes', startWebdavServer, { status: 207, body: wide }],
    [
      'S3: with one more page for ever',
      () => startS3Server(folder),
      { status: 200, body: nextPage },
    ],
  ])('%s', async (_name, start, fault) => {
    const server = await start()
    const proxy = await startFaultProxy(server)
    // Far more than the tries of one request, so that neither trying again nor asking for another
    // page gets past the fault to the real server.
    proxy.faults = Array(1000).fill(fault)
    const storage = openNetwork(server.descriptor(proxy.address))
    await expect(storage.list('logs')).rejects.toThrow(StorageFailure)
    await proxy.close()
    await server.close()
  })

  // One server plays both parts. With no pause it sends 1 MiB at a time without end, and with a
  // pause single letters.
  it('sends a file without an end, or a letter a minute', async () => {
    let pauseMs = 0
    let sent = 0
    const endless = createServer(async (_asked, response) => {
      sent = 0
      for (response.writeHead(200); response.writable; sent++) {
        response.write(pauseMs ? 'a' : Buffer.alloc(1024 * 1024))
        // Even a pause of 0 gives way to the event loop. Without it the loop would keep the
        // process to itself and the client could never read or hang up.
        await sleep(pauseMs)
      }
    })
    await new Promise<void>(resolve => endless.listen(0, '127.0.0.1', resolve))
    const url = `http://127.0.0.1:${(endless.address() as AddressInfo).port}`
    const storage = openNetwork({ type: 'webdav', url }, 300)
    expect(await storage.read('heads/a')).toHaveLength(0)
    // The limit is 8 MiB when the caller names none. Some more lies in buffers, but fewer than 100
    // pieces show that reading stopped early.
    expect(sent).toBeLessThan(100)
    // A letter every 50 ms is well within the patience of 300 ms, so a clock that starts again
    // with each byte would never run out. At this pace 8 MiB would take more than four days.
    pauseMs = 50
    await expect(storage.read('heads/a')).rejects.toThrow('молчит')
    // `close` alone waits for open connections to end, and these wouldn't end by themselves.
    endless.closeAllConnections()
    endless.close()
  })

  it('S4: puts a film in the place of a head', async () => {
    const storage = openFolder(folder)
    // One byte more than is read by default: it reads as empty, and whole as soon as the caller
    // allows for that byte.
    await storage.write('heads/a', Buffer.alloc(FILE_BYTES + 1))
    expect(await storage.read('heads/a')).toHaveLength(0)
    expect(await storage.read('heads/a', FILE_BYTES + 1)).toHaveLength(FILE_BYTES + 1)
  })
})

describe('listings as other servers write them', () => {
  // The last column is what the final request has to contain. The WebDAV listing mixes full
  // addresses with bare paths and holds two folders, which must not come out as files. In the S3
  // one the token `a+/=` has to be sent back encoded, as `a%2B%2F%3D`.
  it.each<[string, () => Promise<StorageServer>, string[], string]>([
    [
      'WebDAV',
      startWebdavServer,
      [
        `<?xml version="1.0"?><d:multistatus xmlns:d="DAV:" xmlns:s="http://sabredav.org/ns">
        <d:response><d:href>https://cloud.example/dav/a%20b/logs/</d:href><d:propstat><d:prop>
        <d:resourcetype><d:collection/></d:resourcetype></d:prop></d:propstat></d:response>
        <d:response><d:href>/dav/a%20b/logs/one%26two</d:href><d:propstat><d:prop>
        <d:resourcetype/><d:getcontentlength>12</d:getcontentlength></d:prop></d:propstat>
        </d:response><d:response><d:href>/dav/a%20b/logs/inner/</d:href><d:propstat><d:prop>
        <d:resourcetype><d:collection/></d:resourcetype></d:prop></d:propstat></d:response>
        <d:response><d:href>https://cloud.example/dav/a%20b/logs/three</d:href><d:propstat><d:prop>
        <d:getcontentlength>5</d:getcontentlength></d:prop></d:propstat></d:response>
        </d:multistatus>`,
      ],
      'PROPFIND /logs/',
    ],
    [
      'S3, in pages',
      () => startS3Server(folder),
      [
        `<ListBucketResult><IsTruncated>true</IsTruncated><Contents><Key>logs/one&amp;two</Key>
        <Size>12</Size></Contents><NextContinuationToken>a+/=</NextContinuationToken>
        </ListBucketResult>`,
        `<ListBucketResult><Contents><Key>logs/three</Key><Size>5</Size></Contents>
        <CommonPrefixes><Prefix>logs/inner/</Prefix></CommonPrefixes></ListBucketResult>`,
      ],
      'continuation-token=a%2B%2F%3D',
    ],
  ])('%s', async (name, start, bodies, asked) => {
    const server = await start()
    const proxy = await startFaultProxy(server)
    // One answer for each request, in order: the second S3 body is the answer to the request for
    // the second page.
    proxy.faults = bodies.map(body => ({ status: name === 'WebDAV' ? 207 : 200, body }))
    const files = await openNetwork(server.descriptor(proxy.address)).list('logs')
    expect(files).toEqual([
      { name: 'one&two', length: 12 },
      { name: 'three', length: 5 },
    ])
    expect(proxy.asked.at(-1)).toContain(asked)
    await proxy.close()
    await server.close()
  })
})

/**
 * What each kind of storage must do alike. It needs an empty storage, since it starts with a
 * missing file and later expects exactly one file at the top.
 */
async function keepsFiles(storage: SyncStorage): Promise<void> {
  expect(await storage.read('logs/a/one')).toBeNull()
  expect(await storage.list('logs/a')).toEqual([])

  await storage.write('logs/a/one', Buffer.from('first'))
  await storage.write('logs/a/one', Buffer.from('second'))
  // 200 characters leave little room below the 255 that common file systems allow, so anything
  // added to the name on the way has to stay short.
  const long = 'n'.repeat(200)
  await storage.write(`logs/a/${long}`, Buffer.from(''))
  await storage.write('logs/a/deeper/one', Buffer.from('third'))
  expect(textOf(await storage.read('logs/a/one'))).toBe('second')
  // Two and not three: `deeper/one` lies in a subfolder. The file of length 0 is listed like any
  // other.
  const files = await storage.list('logs/a')
  expect(files).toHaveLength(2)
  expect(files).toContainEqual({ name: 'one', length: 6 })
  expect(files).toContainEqual({ name: long, length: 0 })

  const texts = ['one', 'two', 'three']
  // All three start before one is awaited, so they really compete. Exactly one may win, and the
  // file must hold the winner's text.
  const founders = texts.map(text => storage.writeIfAbsent('zelkora.json', Buffer.from(text)))
  const isFirst = await Promise.all(founders)
  expect(isFirst.filter(Boolean)).toHaveLength(1)
  const founder = texts[isFirst.indexOf(true)] ?? ''
  expect(textOf(await storage.read('zelkora.json'))).toBe(founder)
  expect(await storage.writeIfAbsent('zelkora.json', Buffer.from(founder))).toBe(true)
  expect(await storage.list('')).toEqual([{ name: 'zelkora.json', length: founder.length }])

  await storage.remove('logs/a/one')
  // Removing what is gone already is no failure.
  await storage.remove('logs/a/one')
  expect(await storage.list('logs/a')).toHaveLength(1)
}
