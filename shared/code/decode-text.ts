/*
 * Tells what a selected text encodes and returns it in readable form, or null when nothing fits.
 * The trimmed text goes through four readers in turn, and the first result wins. Each reader
 * answers null for input that it cannot read, including input on which the platform's decoders
 * throw, so callers need no error handling.
 */
import type { Translate } from '../translate'
import { scanJson } from './structured/json-scanner'
import { printJson } from './structured/json-tools'

// What a selected piece of text says: a token, a moment, Base64 or a part of a web address.

export interface DecodeResult {
  kind: 'jwt' | 'epoch' | 'base64' | 'url'
  output: string
  // Both as indented JSON.
  jwt?: { header: string; payload: string }
}

export function decodedName({ kind }: DecodeResult, t: Translate): string {
  return kind === 'epoch' ? t('decodedPane.epoch') : NAMES[kind]
}

// The same in both languages.
const NAMES = { jwt: 'JWT', base64: 'Base64', url: 'URL' }

export function decodeSelection(text: string): DecodeResult | null {
  const trimmed = text.trim()
  // No text passes two of the shape tests: a token needs dots, a web address needs "%", and Base64
  // allows neither. Moments have 10 or 13 digits, while Base64 needs a length divisible by four.
  return tryJwt(trimmed) ?? tryEpoch(trimmed) ?? tryBase64(trimmed) ?? tryUrl(trimmed)
}

// The signature is neither read nor checked.
function tryJwt(text: string): DecodeResult | null {
  const [, ...parts] = /^([\w-]+)\.([\w-]+)\.[\w-]*$/.exec(text) ?? []
  // Without a match `parts` is empty, so both names are undefined and the next line returns null.
  const [header, payload] = parts.map(part => indented(textOfBase64(base64OfUrl(part))))
  if (!header || !payload) return null
  const output = `header:\n${header}\n\npayload:\n${payload}`
  return { kind: 'jwt', output, jwt: { header, payload } }
}

function indented(json: string | null): string | null {
  const scan = scanJson(json ?? '')
  return 'root' in scan ? printJson(scan.root, '  ') : null
}

const EPOCH_SECONDS_MIN = Date.UTC(2000, 0) / 1000
const EPOCH_SECONDS_MAX = Date.UTC(2100, 0) / 1000

function tryEpoch(text: string): DecodeResult | null {
  if (!/^(\d{10}|\d{13})$/.test(text)) return null
  const seconds = Number(text) / (text.length === 13 ? 1000 : 1)
  if (seconds < EPOCH_SECONDS_MIN || seconds > EPOCH_SECONDS_MAX) return null
  // Dividing milliseconds by 1000 can leave a binary fraction; rounding brings back the whole
  // number, so 1704189600123 keeps its .123.
  const output = new Date(Math.round(seconds * 1000)).toISOString()
  return { kind: 'epoch', output }
}

// Of signs that no text has.
const BAD_SIGN_RATIO = 0.1

function tryBase64(text: string): DecodeResult | null {
  if (text.length < 8 || text.length % 4 !== 0 || !/^[A-Za-z\d+/]+={0,2}$/.test(text)) return null
  const output = textOfBase64(text)
  if (!output) return null
  // Counts control characters other than tab and line breaks, and U+FFFD, which the decoder puts
  // in place of malformed UTF-8. Two such signs among nine give 0.22, above the limit, so the text
  // is refused.
  const badCount = output.match(/[^\t\n\r -\ufffc\ufffe\uffff]/g)?.length ?? 0
  if (badCount / output.length > BAD_SIGN_RATIO) return null
  return { kind: 'base64', output }
}

function tryUrl(text: string): DecodeResult | null {
  if (!/%[\da-f]{2}/i.test(text)) return null
  try {
    const output = decodeURIComponent(text)
    return output === text ? null : { kind: 'url', output }
  } catch {
    return null
  }
}

function base64OfUrl(text: string): string {
  // `atob` knows only the standard alphabet. It accepts missing padding, so none is added here.
  return text.replaceAll('-', '+').replaceAll('_', '/')
}

function textOfBase64(text: string): string | null {
  try {
    return new TextDecoder().decode(Uint8Array.from(atob(text), sign => sign.charCodeAt(0)))
  } catch {
    return null
  }
}
