import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import type { IncomingMessage } from 'node:http'

// Every program and every web page of the machine can reach the port. Served is only
// who brings the secret of this run, from a page of our own, under a name of ours:
// the name keeps out pages whose address was pointed at this machine, the origin keeps
// out those of other local servers, for cookies ignore ports.
//
// A secret can be read in the browser's tools, so none outlives a lock and the next unlocking.
export class Access {
  // Of the application window. While it gets a new one it has both.
  private readonly ofWindow = [randomText()]
  // Each other browser has one of its own.
  private readonly ofBrowsers = new Set<string>()
  private readonly proofKey = randomText()
  private readonly cookieName: string
  // In the addresses that nobody has opened yet, with who waits for that.
  private readonly entryKeys = new Map<string, () => void>()
  private readonly browserHost: string

  constructor(port: number) {
    this.cookieName = `zelkora-${port}`
    this.browserHost = `${browserName()}:${port}`
  }

  // For a plain browser. It is good for one, which then has the cookie: whoever reads it later, in a
  // terminal or a history, gets in nowhere.
  newBrowserAddress(): string {
    return `http://${this.browserHost}${this.newEntry(() => {})}`
  }

  newEntry(onUse: () => void): string {
    const key = randomText()
    this.entryKeys.set(key, onUse)
    return `/?key=${key}`
  }

  get windowCookie(): Cookie {
    return { name: this.cookieName, value: this.ofWindow[0] ?? '' }
  }

  // Answers what ends the former one.
  renewWindowCookie(): () => void {
    this.ofWindow.unshift(randomText())
    return () => void this.ofWindow.pop()
  }

  // Those that have come, and those that were to come.
  forgetBrowsers(): void {
    this.ofBrowsers.clear()
    this.entryKeys.clear()
  }

  // A page names its load when it connects again, and knows this run by the proof that came with it.
  // So nobody can pass himself off by the proof that he got for a page of his own.
  newLoad(): { load: string; proof: string } {
    const load = randomText()
    return { load, proof: this.proofOf(load) }
  }

  proofOf(load: string): string {
    return createHmac('sha256', this.proofKey).update(load).digest('base64url')
  }

  allows(request: IncomingMessage): boolean {
    const secrets = isOfWindow(request) ? this.ofWindow : this.ofBrowsers
    return this.isOurPage(request) && isAmong(secrets, cookieOf(request, this.cookieName))
  }

  // A socket is always opened by a page, and pages always name their origin.
  allowsSocket(request: IncomingMessage): boolean {
    return request.headers.origin !== undefined && this.allows(request)
  }

  // The cookie for a request that brings a key in its address. Null: it has none, or a used one.
  cookieFor(request: IncomingMessage): string | null {
    const key = this.keyIn(request) ?? ''
    const onUse = this.entryKeys.get(key)
    if (!onUse) return null
    this.entryKeys.delete(key)
    const secret = randomText()
    this.ofBrowsers.add(secret)
    onUse()
    return `${this.cookieName}=${secret}; Path=/; HttpOnly; SameSite=Strict`
  }

  isLate(request: IncomingMessage): boolean {
    return this.keyIn(request) !== null
  }

  private keyIn({ headers, method, url = '' }: IncomingMessage): string | null {
    if (headers.host !== this.browserHost || method !== 'GET') return null
    const [path, query] = url.split('?')
    return path === '/' ? new URLSearchParams(query).get('key') : null
  }

  private isOurPage({ headers }: IncomingMessage): boolean {
    const { host, origin } = headers
    if (host !== WINDOW_HOST && host !== this.browserHost) return false
    if (origin !== undefined) return origin === `http://${host}`
    // Pictures and scripts are asked for without an origin. The application window
    // is left out: it shows no other pages, and loads pictures by a redirect from
    // their own scheme, which counts as foreign.
    const site = headers['sec-fetch-site']
    return host === WINDOW_HOST || site === undefined || site === 'same-origin' || site === 'none'
  }
}

export interface Cookie {
  name: string
  value: string
}

export function isOfWindow({ headers }: IncomingMessage): boolean {
  return headers.host === WINDOW_HOST
}

function isAmong(secrets: Iterable<string>, text = ''): boolean {
  const given = Buffer.from(text)
  return [...secrets].some(secret => {
    const wanted = Buffer.from(secret)
    return given.length === wanted.length && timingSafeEqual(given, wanted)
  })
}

// Fixed whatever the port. Only the application window finds this server under the name.
export const WINDOW_HOST = 'zelkora.localhost'

// Browsers send a cookie to every port of its host. So each run has a host of its own, which no other
// server is asked under. Safari finds no such names, and would show nothing at all.
function browserName(): string {
  if (process.platform === 'darwin') return '127.0.0.1'
  return `zelkora-${randomBytes(8).toString('hex')}.localhost`
}

const randomText = () => randomBytes(32).toString('base64url')

function cookieOf(request: IncomingMessage, name: string): string | undefined {
  const cookies = request.headers.cookie?.split('; ') ?? []
  return cookies.find(cookie => cookie.startsWith(`${name}=`))?.slice(name.length + 1)
}
