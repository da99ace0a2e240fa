/*
 * Keeps files on a WebDAV server by turning each storage call into HTTP requests that go through
 * one `ask`, which carries the login and the patience. Addresses are built below `root`, the
 * server's address with the cleaned prefix. Both ways of writing meet in `put`, which makes
 * missing folders and remembers in `folders` where a file has arrived, so that later writes there
 * need a single request. An answer that doesn't fit the call becomes a `StorageFailure` in
 * `refusal`.
 */
import type { SyncBackendDescriptor } from '../../../shared/channels/sync'
import { refused, StorageFailure } from './failure'
import { type Answer, openLine, PATIENCE_MS } from './line'
import { elementsOf, readXml, textIn } from './read-xml'
import {
  cleanPath,
  createOnce,
  LISTING_BYTES,
  type NetworkStorage,
  type StoredFile,
} from './storage'

type WebdavDescriptor = Extract<SyncBackendDescriptor, { type: 'webdav' }>

/**
 * Asks for two properties alone: the type tells folders from files, and the length is what the
 * caller gets.
 */
const LISTING = `<?xml version="1.0" encoding="utf-8"?>
<propfind xmlns="DAV:"><prop><resourcetype/><getcontentlength/></prop></propfind>`

export function webdavStorage(
  { url, username, password, prefix, allowInsecureTls }: WebdavDescriptor,
  patienceMs = PATIENCE_MS,
): NetworkStorage {
  // Must end with "/": `new URL(path, root)` replaces whatever follows the last slash, so the
  // prefix would lose its last part.
  const root = folderAddress(new URL(url), cleanPath(prefix))
  // One of the two is enough. A missing one is sent as empty, since the header needs the colon
  // between them.
  const hasLogin = Boolean(username || password)
  const login = Buffer.from(`${username ?? ''}:${password ?? ''}`).toString('base64')
  const proof: Record<string, string> = hasLogin ? { Authorization: `Basic ${login}` } : {}
  const ask = openLine({
    prove: async () => proof,
    allowInsecureTls: allowInsecureTls ?? false,
    patienceMs,
  })
  // Those that hold a file of this device.
  const folders = new Set<string>()

  const storage: NetworkStorage = {
    async list(folder) {
      const address = folderAddress(root, folder)
      // Depth 1 means the folder and what lies directly in it, without what is deeper.
      const headers = { Depth: '1', 'Content-Type': 'application/xml; charset=utf-8' }
      const answer = await ask({
        ...{ method: 'PROPFIND', address, headers },
        body: Buffer.from(LISTING),
        mostBytes: LISTING_BYTES,
      })
      if (answer.status === 404) return []
      if (answer.status !== 207) throw refusal(answer)
      return readListing(answer.body, address)
    },

    async read(path, mostBytes) {
      const answer = await ask({ method: 'GET', address: fileAddress(path), mostBytes })
      if (answer.status === 404) return null
      if (answer.status !== 200) throw refusal(answer)
      return answer.body
    },

    async write(path, content) {
      const answer = await put(path, content)
      if (!isDone(answer)) throw refusal(answer)
    },

    async create(path, content) {
      // With `*` the server is to write only if nothing has this name, and 412 is how it says that
      // something does. Each other failure is thrown, so false has one meaning.
      const answer = await put(path, content, { 'If-None-Match': '*' })
      if (answer.status === 412) return false
      if (!isDone(answer)) throw refusal(answer)
      return true
    },

    writeIfAbsent: (path, content) => createOnce(storage, path, content),

    async remove(path) {
      const answer = await ask({ method: 'DELETE', address: fileAddress(path) })
      // 404 is as good as done: the file is gone, perhaps through an earlier try of this same
      // request.
      if (!isDone(answer) && answer.status !== 404) throw refusal(answer)
    },

    close: ask.close,
  }
  return storage

  function fileAddress(path: string): URL {
    return new URL(encodePath(path), root)
  }

  // The folder is made first: to a file without one some servers answer as if they were out of order,
  // and those that are shouldn't get everything twice.
  async function put(path: string, body: Uint8Array, headers = {}): Promise<Answer> {
    // `.` is the folder of the file: for `/dav/logs/a` it is `/dav/logs/`.
    const address = fileAddress(path)
    const folder = new URL('.', address)
    if (!folders.has(folder.href)) await makeFolder(folder)
    const answer = await ask({ method: 'PUT', address, body, headers })
    if (isDone(answer)) folders.add(folder.href)
    // Somebody has removed it since.
    else if (folders.delete(folder.href) && isMissing(answer)) return put(path, body, headers)
    return answer
  }

  // What it can't make shows when the file is written.
  async function makeFolder(address: URL): Promise<void> {
    if (address.pathname === '/') return
    if (!isMissing(await ask({ method: 'MKCOL', address }))) return
    await makeFolder(new URL('..', address))
    await ask({ method: 'MKCOL', address })
  }

  function refusal(answer: Answer): StorageFailure {
    const { status, headers } = answer
    const { host } = root
    // A 401 without the header counts as basic, so it is put down to the login and not to a server
    // that takes no passwords.
    if (status === 401 && !/basic/i.test(headers['www-authenticate'] ?? 'basic')) {
      return new StorageFailure('syncStorage.noPasswordLogin', { host })
    }
    if (status === 401) {
      return new StorageFailure(hasLogin ? 'syncStorage.wrongLogin' : 'syncStorage.noLogin', {
        host,
      })
    }
    if (status === 403) return new StorageFailure('syncStorage.davDenied', { host })
    if (isMissing(answer)) {
      return new StorageFailure('syncStorage.davNoFolder', { host })
    }
    // A success status gets here only when it wasn't the one expected, such as 200 to a PROPFIND:
    // something answers, but not as WebDAV does.
    if (status < 300 || status === 405 || status === 501) {
      return new StorageFailure('syncStorage.notDav', { host })
    }
    return refused(root, status)
  }
}

function isDone({ status }: Answer): boolean {
  return status === 200 || status === 201 || status === 202 || status === 204
}

/**
 * 409 is WebDAV's answer when the folder above is missing; some servers say 404.
 */
function isMissing({ status }: Answer): boolean {
  return status === 404 || status === 409
}

/**
 * Encodes each part by itself, so the slashes stay: "a b/c&d" becomes "a%20b/c%26d". A colon is
 * encoded too, which keeps a name like "a:b" from being read as a full address.
 */
function encodePath(path: string): string {
  return path.split('/').map(encodeURIComponent).join('/')
}

// Folders end with "/": without it some servers redirect.
function folderAddress(base: URL, folder: string): URL {
  // A copy, since `root` itself is passed in for every listing.
  const address = new URL(base)
  address.search = ''
  address.hash = ''
  const path = [address.pathname.replace(/\/+$/, ''), encodePath(folder)]
  address.pathname = `${path.filter(Boolean).join('/')}/`
  return address
}

/**
 * Unreadable XML gives no entries, and then the two lengths are both 0. That is thrown as unclear
 * as well, because an empty list would claim that there are no files.
 */
async function readListing(body: Buffer, address: URL): Promise<StoredFile[]> {
  const listing = await readXml(body)
  const entries = listing ? elementsOf(listing, 'response') : []
  const files = entries.filter(entry => elementsOf(entry, 'collection').length === 0)
  // The folder itself is always among them.
  if (files.length === entries.length) {
    throw new StorageFailure('syncStorage.unclear', { host: address.host })
  }
  return files.flatMap(entry => {
    const name = nameIn(textIn(entry, 'href') ?? '')
    return name ? [{ name, length: Number(textIn(entry, 'getcontentlength') ?? 0) }] : []
  })
}

// Null: no name that this program gives.
function nameIn(href: string): string | null {
  // A percent sign without two hex digits after it makes decoding throw. Such an entry is left
  // out, and the rest of the listing stays usable.
  try {
    return decodeURIComponent(href.slice(href.lastIndexOf('/') + 1))
  } catch {
    return null
  }
}
