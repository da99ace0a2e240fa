import { once } from 'node:events'
import { type IncomingMessage, request as requestHttp } from 'node:http'
import { request as requestHttps } from 'node:https'
import { isIP } from 'node:net'
import { RASTER_MIME, sniffRasterFormat } from '../../shared/attachments/raster'
import type { RemoteImageRefusal } from '../../shared/channels/attachments'
import { MAX_COPY_BYTES, MAX_URL_CHARS } from '../../shared/limits'
import { isPublicAddress, lookupPublic, PrivateAddressError } from './public-address'

export interface RemotePicture {
  bytes: Uint8Array
  mime: string
}

export interface FetchOptions {
  // Hosts with their port that count as public: the servers of tests.
  trustedHosts: ReadonlySet<string>
  timeoutMs?: number
}

const TIMEOUT_MS = 30_000
const MAX_REDIRECTS = 5

// Loads a picture from the web. Whoever wrote the page that the user copied from has
// chosen the address: it must not reach this machine's network, fill its memory or say
// who asks.
export async function fetchRemotePicture(
  address: string,
  { trustedHosts, timeoutMs = TIMEOUT_MS }: FetchOptions,
): Promise<RemotePicture | { refused: RemoteImageRefusal }> {
  const timeout = AbortSignal.timeout(timeoutMs)
  try {
    let url = vettedUrl(address)
    for (let redirects = 0; ; redirects++) {
      const response = await answerOf(url, trustedHosts, timeout)
      const location = redirectOf(response)
      if (location === null) return await pictureIn(response)
      response.destroy()
      if (redirects === MAX_REDIRECTS) throw new Refusal('redirect')
      url = vettedUrl(location, url)
    }
  } catch (error) {
    if (timeout.aborted) return { refused: 'timeout' }
    if (error instanceof Refusal) return { refused: error.reason }
    return { refused: error instanceof PrivateAddressError ? 'private-address' : 'network' }
  }
}

class Refusal extends Error {
  constructor(readonly reason: RemoteImageRefusal) {
    super(reason)
  }
}

function vettedUrl(address: string, base?: URL): URL {
  const url = URL.canParse(address, base?.href) ? new URL(address, base) : null
  const isWeb = url?.protocol === 'http:' || url?.protocol === 'https:'
  if (!isWeb || url.username || url.password || url.href.length > MAX_URL_CHARS) {
    throw new Refusal('url')
  }
  return url
}

async function answerOf(
  url: URL,
  trustedHosts: ReadonlySet<string>,
  signal: AbortSignal,
): Promise<IncomingMessage> {
  const isTrusted = trustedHosts.has(url.host)
  // An address instead of a name is never looked up.
  const host = url.hostname.replace(/^\[|\]$/g, '')
  if (!isTrusted && isIP(host) && !isPublicAddress(host)) throw new PrivateAddressError(host)
  const request = (url.protocol === 'https:' ? requestHttps : requestHttp)(url, {
    // A connection kept from another request would not be tested.
    agent: false,
    signal,
    headers: {
      Accept: 'image/avif,image/webp,image/*',
      'Accept-Encoding': 'identity',
      // Some large sites refuse programs that do not name themselves.
      'User-Agent': 'Mozilla/5.0 (compatible; Zelkora)',
    },
    ...(!isTrusted && { lookup: lookupPublic }),
  })
  // A request can still fail while its answer is read, which then fails too.
  request.on('error', () => {})
  request.end()
  const [response] = (await once(request, 'response')) as [IncomingMessage]
  return response
}

function redirectOf({ statusCode, headers }: IncomingMessage): string | null {
  const isRedirect = [301, 302, 303, 307, 308].includes(statusCode ?? 0)
  return isRedirect ? (headers.location ?? null) : null
}

async function pictureIn(response: IncomingMessage): Promise<RemotePicture> {
  if (response.statusCode !== 200) {
    response.destroy()
    throw new Refusal('network')
  }
  const parts: Buffer[] = []
  let size = 0
  for await (const part of response) {
    parts.push(part)
    size += part.length
    // Leaving the loop ends the connection.
    if (size > MAX_COPY_BYTES) throw new Refusal('too-large')
  }
  const bytes = Buffer.concat(parts)
  const mime = pictureMime(bytes)
  if (mime === null) throw new Refusal('not-image')
  return { bytes, mime }
}

// By the content: servers name types as they like.
function pictureMime(bytes: Buffer): string | null {
  const format = sniffRasterFormat(bytes)
  if (format) return RASTER_MIME[format]
  if (isBmp(bytes)) return 'image/bmp'
  return isSvg(bytes.toString('utf8', 0, SVG_START_BYTES)) ? 'image/svg+xml' : null
}

// Two letters alone could begin any text; the header's length follows at a fixed place.
function isBmp(bytes: Buffer): boolean {
  return (
    bytes.length > 26 &&
    bytes.toString('latin1', 0, 2) === 'BM' &&
    [12, 40, 52, 56, 64, 108, 124].includes(bytes.readUInt32LE(14))
  )
}

const SVG_START_BYTES = 64 * 1024

// The root element counts: many web pages hold an SVG somewhere.
function isSvg(start: string): boolean {
  let rest = start.trimStart()
  while (!/^<svg[\s>]/.test(rest)) {
    // Before it stand comments, declarations and the end of a list of them.
    const end = rest.startsWith('<!--') ? '-->' : /^(?:<[?!]|\])/.test(rest) ? '>' : null
    const at = end === null ? -1 : rest.indexOf(end)
    if (end === null || at < 0) return false
    rest = rest.slice(at + end.length).trimStart()
  }
  return true
}
