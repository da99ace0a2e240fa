/*
 * Keeps files as objects in one S3 bucket, under an optional prefix. The methods go through `ask`,
 * which builds the address and hands the request to the line; the line calls `prove` before each
 * sending, so repeated tries are signed anew. `ask` and `prove` share `signedRegion`, which a
 * refusal from the server can correct. Unexpected answers pass through `refusal`, which turns the
 * error code in the XML, or else the status, into a `StorageFailure`.
 */
import { webcrypto } from 'node:crypto'
import { AwsV4Signer } from 'aws4fetch'
import type { SyncBackendDescriptor } from '../../../shared/channels/sync'
import { refused, StorageFailure } from './failure'
import { type Answer, type Ask, openLine, PATIENCE_MS } from './line'
import { elementsOf, readXml, textIn } from './read-xml'
import {
  cleanPath,
  createOnce,
  LISTING_BYTES,
  type NetworkStorage,
  type StoredFile,
} from './storage'

type S3Descriptor = Extract<SyncBackendDescriptor, { type: 's3' }>

// An empty page of a listing counts for as much.
const PAGE_BYTES = 256 * 1024

export function s3Storage(
  { endpoint, bucket, region, accessKeyId, secretAccessKey, prefix }: S3Descriptor,
  patienceMs = PATIENCE_MS,
): NetworkStorage {
  const server = new URL(endpoint)
  // Some services show their address with the bucket in it.
  const base = server.pathname.replace(/\/+$/, '')
  const folder = base.endsWith(`/${bucket}`) ? base : `${base}/${encode(bucket)}`
  // Either empty or ending in one slash: an empty prefix must not put a slash before the keys.
  const keyPrefix = cleanPath(prefix) && `${cleanPath(prefix)}/`
  // Copied with a space or a line break, as it happens.
  const secret = secretAccessKey.trim()
  // Undefined: as the address tells.
  let signedRegion = region || undefined

  const line = openLine({
    async prove({ method, address, headers = {}, body = new Uint8Array() }) {
      // The key id becomes part of a header, which can't carry spaces or other alphabets here. The
      // check runs with the first request, not when the storage is opened.
      if (!/^[\x21-\x7e]+$/.test(accessKeyId)) {
        throw new StorageFailure('syncStorage.oddKeyId')
      }
      // The signature covers this hash, so it must be made from exactly the bytes that are sent;
      // without a body it is the hash of zero bytes.
      const hash = Buffer.from(await webcrypto.subtle.digest('SHA-256', body)).toString('hex')
      const signer = new AwsV4Signer({
        ...{ method, url: address.href, accessKeyId, secretAccessKey: secret, service: 's3' },
        ...(signedRegion && { region: signedRegion }),
        headers: { ...headers, 'X-Amz-Content-Sha256': hash },
      })
      return Object.fromEntries((await signer.sign()).headers)
    },
    allowInsecureTls: false,
    patienceMs,
  })

  const storage: NetworkStorage = {
    async list(folder) {
      // With the prefix `notes` and the folder `keys` this is `notes/keys/`, 11 characters, and
      // the key `notes/keys/open` is cut to `open`. The delimiter keeps deeper keys out of
      // `Contents`.
      const start = keyPrefix + (folder && `${folder}/`)
      const files: StoredFile[] = []
      let token: string | undefined
      let left = LISTING_BYTES
      do {
        // A server could name a next page for ever.
        if (left <= 0) throw notS3()
        const answer = await ask('GET', '', {
          mostBytes: left,
          query: {
            ...{ 'list-type': '2', delimiter: '/', prefix: start },
            ...(token && { 'continuation-token': token }),
          },
        })
        if (answer.status !== 200) throw await refusal(answer)
        // Even a tiny page costs `PAGE_BYTES`, so the number of pages is bounded too. A page
        // longer than what is left arrives empty from the line and fails as XML.
        left -= Math.max(answer.body.length, PAGE_BYTES)
        const page = await readXml(answer.body)
        if (page?.name !== 'ListBucketResult') throw notS3()
        for (const entry of elementsOf(page, 'Contents')) {
          const name = textIn(entry, 'Key')?.slice(start.length)
          // An object named exactly like the folder's prefix leaves an empty name and is skipped.
          if (name) files.push({ name, length: Number(textIn(entry, 'Size')) })
        }
        token = textIn(page, 'NextContinuationToken')
      } while (token)
      return files
    },

    async read(path, mostBytes) {
      const answer = await ask('GET', path, { mostBytes })
      // A missing file is an ordinary answer, a missing bucket isn't: taken for null, a mistyped
      // bucket would look like an empty storage.
      if (answer.status === 404 && (await errorCode(answer)) !== 'NoSuchBucket') return null
      if (answer.status !== 200) throw await refusal(answer)
      return answer.body
    },

    async write(path, body) {
      const answer = await ask('PUT', path, { body })
      if (answer.status !== 200) throw await refusal(answer)
    },

    async create(path, body) {
      // The condition lets the server store the object only if the key is free. The line may
      // repeat a request whose answer was lost, so a 412 can also come from this call's own first
      // try.
      const answer = await ask('PUT', path, { body, headers: { 'If-None-Match': '*' } })
      // 409: another one is being created at this moment.
      if (answer.status === 412 || answer.status === 409) return false
      // The server doesn't support the condition. The plain write replaces whatever is there and
      // still gives true, which is how `refusesToReplace` comes to answer false.
      if (answer.status === 501) await storage.write(path, body)
      else if (answer.status !== 200) throw await refusal(answer)
      return true
    },

    writeIfAbsent: (path, content) => createOnce(storage, path, content),

    async remove(path) {
      const answer = await ask('DELETE', path)
      // 404 counts as done, so removing a file twice is no failure.
      if (![200, 204, 404].includes(answer.status)) throw await refusal(answer)
    },

    close: line.close,
  }
  return storage

  async function ask(
    method: string,
    path: string,
    {
      query = {},
      ...more
    }: Pick<Ask, 'headers' | 'body' | 'mostBytes'> & { query?: Record<string, string> } = {},
  ): Promise<Answer> {
    const address = new URL(server.origin)
    // The parts are encoded one by one, so the slashes between them stay: `/b`, `notes/` and
    // `keys/open` give `/b/notes/keys/open`. An empty path addresses the bucket itself, as
    // listings need.
    address.pathname = path
      ? [folder, ...(keyPrefix + path).split('/').map(encode)].join('/')
      : folder
    // Built by hand because `URLSearchParams` would write a space as `+` instead of `%20`.
    const pairs = Object.entries(query).map(pair => pair.map(encode).join('='))
    address.search = pairs.join('&')
    const answer = await line({ method, address, ...more })
    // Who left the region out learns it from the refusal.
    const isRefused = answer.status === 400 || answer.status === 403
    const told = isRefused ? await errorText(answer, 'Region') : ''
    // If the named region is the one already used, signing again would change nothing. Otherwise
    // the request is repeated once, and the region stays for later requests, even in place of a
    // configured one.
    if (!told || told === signedRegion) return answer
    signedRegion = told
    return line({ method, address, ...more })
  }

  async function refusal(answer: Answer): Promise<StorageFailure> {
    const { host } = server
    // Codes are looked at before statuses because they say more: a 403 with
    // `SignatureDoesNotMatch` means a wrong key, a bare 403 a denied bucket.
    const code = await errorCode(answer)
    if (code === 'NoSuchBucket') return new StorageFailure('syncStorage.noBucket', { host, bucket })
    if (/^(InvalidAccessKeyId|SignatureDoesNotMatch|Unauthorized)$/.test(code)) {
      return new StorageFailure('syncStorage.wrongKey', { host })
    }
    if (code === 'RequestTimeTooSkewed') {
      return new StorageFailure('syncStorage.wrongClock', { host })
    }
    // Servers report a full storage under various statuses; all of these codes are told as 507.
    if (/Quota|InsufficientStorage|StorageFull/.test(code)) return refused(server, 507)
    if (answer.status === 401 || answer.status === 403) {
      return new StorageFailure('syncStorage.bucketDenied', { host, bucket })
    }
    if (answer.status === 301) {
      return new StorageFailure('syncStorage.otherRegion', { bucket })
    }
    if (answer.status === 404 || answer.status === 405) return notS3()
    return refused(server, answer.status)
  }

  function notS3(): StorageFailure {
    return new StorageFailure('syncStorage.notS3', { host: server.host })
  }
}

function errorCode(answer: Answer): Promise<string> {
  return errorText(answer, 'Code')
}

async function errorText({ body }: Answer, name: string): Promise<string> {
  const error = await readXml(body)
  // Empty if the body isn't XML or lacks the element, so callers fall back to the status.
  return (error && textIn(error, name)) || ''
}

// Signatures are made over addresses in which these signs are encoded too.
function encode(text: string): string {
  // `encodeURIComponent` leaves these five signs as they are; `(` has the code 0x28 and becomes
  // `%28`.
  return encodeURIComponent(text).replace(
    /[!'()*]/g,
    sign => `%${sign.charCodeAt(0).toString(16).toUpperCase()}`,
  )
}
