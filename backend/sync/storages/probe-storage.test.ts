/*
 * Tries the probes of folders and network storages from outside, mostly through the backend's own
 * channels. Each test gets a fresh temporary folder and a fresh backend. The server tests also
 * start a WebDAV and an S3 server, and most reach them through a proxy that plays the listed
 * faults. The expected words are pieces of the messages users read, so a change of wording there
 * breaks tests here.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { inspect } from 'node:util'
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import type { SyncBackendDescriptor } from '../../../shared/channels/sync'
import {
  type Fault,
  type FaultProxy,
  LATE_MS,
  startFaultProxy,
} from '../../../tests/sync/fault-proxy'
import { SELF_SIGNED } from '../../../tests/sync/self-signed'
import {
  PASSWORD,
  type StorageServer,
  startS3Server,
  startWebdavServer,
} from '../../../tests/sync/storage-servers'
import { startTestBackend, type TestBackend } from '../../testing'
import { openNetwork } from './open-storage'
import { probeNetwork } from './probe-storage'

let folder: string
let app: TestBackend
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'zelkora-sync-'))
  // The folder dialog is replaced by one that answers at once with the temporary folder.
  app = startTestBackend({ dialogs: { openFolder: async () => folder } })
})
afterEach(async () => {
  await app.close()
  rmSync(folder, { recursive: true, force: true })
})

describe('a folder', () => {
  const probe = (folderPath: string) => app.invoke('sync:probe-folder', { folderPath })

  it('that was picked is tried, and nothing stays behind', async () => {
    expect(await app.invoke('sync:pick-folder')).toEqual({ folderPath: folder })
    const empty = { formatTooNew: false, manifestExists: false, hasOpenKey: false }
    // Neither `Cloud` nor `Zelkora` exists yet: the probe has to make both and remove both again,
    // so the parent must be empty on the next line.
    expect(await probe(join(folder, 'Cloud/Zelkora/'))).toEqual({ ...empty, writable: true })
    expect(readdirSync(folder)).toEqual([])

    writeFileSync(join(folder, 'file'), '')
    // Not among the user's own files.
    expect(await app.invoke('sync:pick-folder')).toEqual({ folderPath: join(folder, 'Zelkora') })
    // On POSIX systems a path below a plain file fails with ENOTDIR, not ENOENT, so it isn't taken
    // for an empty folder. Contents are read before writing is tried, so the probe rejects instead
    // of answering `writable: false`.
    const inFile = async () => probe(join(folder, 'file/Zelkora'))
    await expect(inFile()).rejects.toThrow('не читается')
  })

  it('tells what lies there', async () => {
    mkdirSync(join(folder, 'keys'))
    writeFileSync(join(folder, 'keys/open'), 'key')
    const manifest = join(folder, 'zelkora.json')
    const found = { writable: true, manifestExists: true, hasOpenKey: true, formatTooNew: false }
    writeFileSync(manifest, '{"version":1,"fleet":"ours"}')
    expect(await probe(folder)).toEqual(found)
    // A manifest that breaks off in the middle still counts as existing: only the kind `missing`
    // gives false.
    writeFileSync(manifest, '{"version":1,"fl')
    expect(await probe(folder)).toEqual(found)
    // `manifestVersion` is expected for a newer format only; `toEqual` would report it in the
    // answers above.
    writeFileSync(manifest, '{"version":7,"fleets":[]}')
    expect(await probe(folder)).toEqual({ ...found, formatTooNew: true, manifestVersion: 7 })
  })

  it("that holds the program's own files is refused", async () => {
    const probing = probe(join(app.home.root, 'Sync'))
    await expect(probing).rejects.toThrow('программа хранит сами заметки')
    // The refusal must leave no folder behind either.
    expect(existsSync(join(app.home.root, 'Sync'))).toBe(false)
  })
})

describe('a server', () => {
  let webdav: StorageServer
  let s3: StorageServer
  let proxies: FaultProxy[]
  // Proxies opened here are remembered, so that `afterEach` can close them whatever the test did.
  const front = async (server: StorageServer, tls?: typeof SELF_SIGNED) => {
    const proxy = await startFaultProxy(server, tls)
    proxies.push(proxy)
    return proxy
  }
  beforeEach(async () => {
    proxies = []
    webdav = await startWebdavServer()
    s3 = await startS3Server(folder)
  })
  afterEach(async () => {
    await Promise.all(proxies.map(proxy => proxy.close()))
    await Promise.all([webdav.close(), s3.close()])
  })

  it('is tried, and says whether it refuses to create what is there', async () => {
    for (const server of [webdav, s3]) {
      const proxy = await front(server)
      const descriptor = server.descriptor(proxy.address, 'zelkora')
      const probe = () => app.invoke('sync:test-connection', { descriptor })
      const empty = { formatTooNew: false, manifestExists: false, hasOpenKey: false }
      expect(await probe()).toEqual({ ok: true, ...empty, conditionalWrites: true })
      // The check file of the probe must be gone by now.
      expect(await openNetwork(descriptor).list('')).toEqual([])

      // From here on the second creation of the same file goes through. `create` then gives true
      // both times, and `refusesToReplace` answers with `!true`.
      proxy.refusesSecond = false
      await openNetwork(descriptor).write('zelkora.json', Buffer.from('{"version":1,"fleet":"a"}'))
      await openNetwork(descriptor).write('keys/open', Buffer.from('key'))
      const full = { formatTooNew: false, manifestExists: true, hasOpenKey: true }
      expect(await probe()).toEqual({ ok: true, ...full, conditionalWrites: false })
    }
  })

  // Another origin than the proxy's: `follow` in the line must stop there and name it, without
  // sending a request to it.
  const elsewhere = { Location: 'https://elsewhere.example/dav/' }
  // The columns are a name, the server, changes to its descriptor, faults in the order of the
  // requests, and words the message must contain. For the S3 web page, the 404 to the manifest
  // reads as a missing file; only the listing, whose 200 brings no whole XML, shows that no S3 is
  // there. For `closed for long`, 60 seconds are more than the 10 the line would wait, so the
  // first 503 is returned without a second try.
  it.each<[string, 'webdav' | 's3', Partial<SyncBackendDescriptor>, Fault[], string]>([
    ['wrong password', 'webdav', { password: 'wrong' }, [], 'не принял имя или пароль'],
    ['no password', 'webdav', { username: '', password: '' }, [], 'требует имя и пароль'],
    ['unknown host', 'webdav', { url: 'http://nowhere.invalid/' }, [], 'nowhere.invalid не найден'],
    ['closed port', 's3', { endpoint: 'http://127.0.0.1:1' }, [], 'никто не отвечает'],
    ['wrong key', 's3', { secretAccessKey: 'wrong' }, [], 'не принял ключ'],
    ['odd key', 's3', { accessKeyId: 'ключ' }, [], 'знаки, которых там не бывает'],
    ['missing bucket', 's3', { bucket: 'other' }, [], 'нет бакета «other»'],
    ['a web page', 'webdav', {}, [{ status: 404 }, { status: 405 }], 'нет WebDAV'],
    ['a web page', 's3', {}, [{ status: 404 }, { status: 200, body: '<p>Hi' }], 'нет хранилища S3'],
    ['moved', 'webdav', {}, [{ status: 302, headers: elsewhere }], 'https://elsewhere.example'],
    ['silence', 'webdav', {}, ['answer late'], 'молчит'],
    ['full', 'webdav', {}, [null, null, { status: 507 }], 'закончилось место'],
    ['closed for long', 's3', {}, [{ status: 503, headers: { 'Retry-After': '60' } }], '(503)'],
  ])('that fails is told in words: %s, %s', async (_name, kind, changes, faults, words) => {
    const server = kind === 's3' ? s3 : webdav
    const proxy = await front(server)
    proxy.faults = faults
    // Changes are laid over the working descriptor last. One that replaces the address leads past
    // the proxy.
    const typed = { ...server.descriptor(proxy.address), ...changes } as SyncBackendDescriptor
    // Half of the proxy's delay: the client loses patience before the late answer comes.
    const answer = await probeNetwork(typed, 'ru', LATE_MS / 2)
    expect(answer).toMatchObject({ ok: false, error: expect.stringContaining(words) })
  })

  it('that fails is told in the language of the window', async () => {
    app.invoke('settings:save', { uiLocale: 'en' })
    // The server is asked directly here, as no fault is needed beyond the wrong password.
    const typed = { ...webdav.descriptor(`http://127.0.0.1:${webdav.port}`), password: 'wrong' }
    const { error } = await app.invoke('sync:test-connection', {
      descriptor: typed as SyncBackendDescriptor,
    })
    expect(error).toContain('didn’t accept the user name or password')
    writeFileSync(join(folder, 'file'), '')
    // A folder that can't be read rejects the call, while a failed connection comes back as an
    // answer with `error`; both have to follow the chosen language.
    const inFile = async () =>
      app.invoke('sync:probe-folder', { folderPath: join(folder, 'file/a') })
    await expect(inFile()).rejects.toThrow('can’t be read')
  })

  it('gets no password before its certificate was accepted, on that line alone', async () => {
    const proxy = await front(webdav, SELF_SIGNED)
    const descriptor = webdav.descriptor(proxy.address) as SyncBackendDescriptor & {
      type: 'webdav'
    }
    // Opened before any other storage accepts the certificate, and asked only after that, to show
    // that the permission doesn't spread.
    const careful = openNetwork(descriptor)
    // `inspect` also prints nested causes and extra properties, where request headers could hide.
    // Had the listing succeeded, `error` would be an array and the next check would fail.
    const error = await openNetwork(descriptor).list('').catch(inspect)
    expect(error).toContain('разрешите самоподписанный сертификат')
    expect(error).not.toContain(PASSWORD)
    // Basic authentication sends name and password in this form, so the plain search above
    // wouldn't find it.
    expect(error).not.toContain(Buffer.from(`anna:${PASSWORD}`).toString('base64'))

    expect(await openNetwork({ ...descriptor, allowInsecureTls: true }).list('')).toEqual([])
    await expect(careful.list('')).rejects.toThrow('нельзя верить')
    // Three listings were tried, but only the one that allowed the certificate got as far as a
    // request.
    expect(proxy.asked).toEqual(['PROPFIND /'])
  })
})
