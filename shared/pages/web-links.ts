import { MAX_URL_CHARS } from '../limits'

// Links that pages hold beside those to items: web addresses and files of this machine.

export function isWebHref(href: string): boolean {
  return /^\s*https?:\/\//i.test(href)
}

export function isFileHref(href: string): boolean {
  return /^\s*file:\/\//i.test(href)
}

// What a user types as a web address. "" for anything that is none.
export function normalizeWebHref(href: string): string {
  const text = href.trim()
  if (isWebHref(text)) return text
  if (/^[a-z][a-z0-9+.-]*:/i.test(text)) return ''
  const address = text.replace(/^\/\//, '')
  // "https://" before a path of this machine would name its first folder as the host.
  return /^[^\\/]/.test(address) ? `https://${address}` : ''
}

// The address of a typed Windows or network path. A path of another kind gives "".
export function normalizeFileHref(input: string): string {
  const text = input.trim()
  if (isFileHref(text)) return text
  if (/^[a-z]:[\\/]/i.test(text)) return `file:///${encodePath(text)}`
  if (text.startsWith('\\\\')) return `file://${encodePath(text.slice(2))}`
  return ''
}

export function normalizeLinkHref(input: string): string {
  const text = input.trim()
  if (/^zelkora:\/\//i.test(text)) return text
  return normalizeWebHref(text) || normalizeFileHref(text)
}

// One web address and nothing else.
export function isLinkableUrl(text: string): boolean {
  return /^https?:\/\/\S+$/i.test(text.trim())
}

export function canonicalWebUrl(raw: string): string | null {
  const text = raw.trim()
  if (text === '' || text.length > MAX_URL_CHARS) return null
  try {
    const { protocol, href } = new URL(text)
    const isWeb = protocol === 'http:' || protocol === 'https:'
    return isWeb && href.length <= MAX_URL_CHARS ? href : null
  } catch {
    return null
  }
}

// "#" and "?" are letters of a file's name here; left alone they would end the path.
function encodePath(path: string): string {
  // Half a surrogate pair has no encoding.
  const wellFormed = path.replace(/\p{Surrogate}/gu, '\ufffd')
  return encodeURI(wellFormed.replaceAll('\\', '/')).replaceAll('#', '%23').replaceAll('?', '%3F')
}
