import { createHash, createHmac } from 'node:crypto'
import type { IncomingHttpHeaders } from 'node:http'

// Checks the signature of an S3 request (AWS, version 4) the way a server does, from what came over
// the line.

export interface Signed {
  method: string
  // Path and query.
  url: string
  headers: IncomingHttpHeaders
  body: Uint8Array
}

// The code of the error that a server would answer with. Null: the request is right.
export function signatureError(
  { method, url, headers, body }: Signed,
  secret: string,
  wantedRegion: string,
): string | null {
  const proof = /^AWS4-HMAC-SHA256 Credential=[^/]+\/(.+), SignedHeaders=(.+), Signature=(\w+)$/
  const [, scope = '', names = '', signature] = proof.exec(headers.authorization ?? '') ?? []
  const [day = '', region = '', service = '', end = ''] = scope.split('/')
  if (region !== wantedRegion) return 'AuthorizationHeaderMalformed'
  const bodyHash = String(headers['x-amz-content-sha256'])
  if (bodyHash !== sha256(body)) return 'XAmzContentSHA256Mismatch'

  const [path = '', query = ''] = url.split('?')
  const encode = (text: string) =>
    encodeURIComponent(text).replace(/[!'()*]/g, sign => `%${sign.charCodeAt(0).toString(16)}`)
  const canonical = [
    method,
    path.split('/').map(decodeURIComponent).map(encode).join('/').replace(/%../g, upper),
    query.split('&').sort().join('&'),
    ...names.split(';').map(name => `${name}:${headers[name]}`),
    '',
    names,
    bodyHash,
  ].join('\n')
  const text = ['AWS4-HMAC-SHA256', headers['x-amz-date'], scope, sha256(canonical)].join('\n')
  const parts = [day, region, service, end, text]
  const expected = parts.reduce<string | Buffer>(
    (key, part) => createHmac('sha256', key).update(part).digest(),
    `AWS4${secret}`,
  )
  return signature === expected.toString('hex') ? null : 'SignatureDoesNotMatch'
}

const upper = (text: string) => text.toUpperCase()

function sha256(content: string | Uint8Array): string {
  return createHash('sha256').update(content).digest('hex')
}
