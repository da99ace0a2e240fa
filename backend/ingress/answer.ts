/*
 * Decides step by step what a local HTTP request to the capture channel gets: first by its origin,
 * then as a preflight, then by its token, the user's consent to the extension, and last its path.
 * The order matters: refusals up to the token check leave no log row, while those after it go
 * through deny, which logs the code and sends it. Making an item is left to capture, whose outcome
 * is logged and sent here.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import type { CaptureDenialCode } from '../../shared/channels/ingress'
import { INGRESS_CORS_HEADERS, INGRESS_CORS_METHODS } from '../../shared/settings/record'
import type { Basis } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import { FORBIDDEN } from '../local-server/loopback-server'
import { sendJson } from '../local-server/messages'
import type { OutsideDocuments } from '../local-server/outside-documents'
import { bringsToken } from '../local-server/tokens'
import { capture } from './capture'
import type { CaptureChannel } from './capture-channel'
import { grantedProjects, readCredential } from './credential'

// What the channel answers to a request. Whoever has no token learns nothing, and leaves no row
// in the log.
export async function answerCapture(
  context: Basis & {
    blobs: BlobFiles
    captureChannel: CaptureChannel
    outsideDocuments: OutsideDocuments
  },
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const { captureChannel, settings, store } = context
  const extensionId = extensionOf(request.headers.origin)
  if (extensionId === undefined) return sendJson(response, 403, FORBIDDEN)
  const isAllowed =
    extensionId === null || settings.onDevice().api.allowedExtensionIds.includes(extensionId)
  // Set before the token is looked at, so that an allowed extension can read a 401 as well.
  if (extensionId !== null && isAllowed) allowOrigin(request, response)
  if (request.method === 'OPTIONS') {
    // A browser's preflight brings no Authorization header, so it has to be answered ahead of the
    // token check.
    response.writeHead(extensionId !== null && isAllowed ? 204 : 403).end()
    return
  }

  const credential = readCredential(store)
  if (!credential || !bringsToken(request, credential.tokenHash)) {
    return sendJson(response, 401, { error: 'unauthorized' }, { 'WWW-Authenticate': 'Bearer' })
  }
  const deny = (status: number, denialCode: CaptureDenialCode) => {
    captureChannel.log.add(context, { outcome: 'denied', denialCode })
    sendJson(response, status, { error: denialCode })
  }
  if (!isAllowed) {
    // Not awaited: the question can stay open for long, while this request gets its 403 at once.
    // After a yes the extension has to send it again.
    void captureChannel.askFor(extensionId).catch(error => context.log.error('capture', error))
    return deny(403, 'consent_required')
  }

  const [path] = (request.url ?? '').split('?')
  if (request.method === 'GET' && path === '/projects') {
    const projects = grantedProjects(store)
      .filter(({ status }) => status === 'active')
      .map(({ id, name }) => ({ id, name }))
    return sendJson(response, 200, { projects })
  }
  if (request.method !== 'POST' || path !== '/capture') return deny(404, 'bad_request')
  const { status, body, entry } = await capture(context, credential, request)
  // A success was logged by capture itself, within its write, and a 401 or 503 from there has no
  // row.
  if (entry) captureChannel.log.add(context, entry)
  sendJson(response, status, body)
}

// Null: no page asks. Undefined: a page that has no business here.
function extensionOf(origin: string | undefined): string | null | undefined {
  if (origin === undefined) return null
  // An id is 32 letters from a to p. The header text "null" doesn't match either, so it gives
  // undefined, not null.
  return /^chrome-extension:\/\/([a-p]{32})$/.exec(origin)?.[1]
}

function allowOrigin({ headers }: IncomingMessage, response: ServerResponse): void {
  response.setHeader('Access-Control-Allow-Origin', headers.origin ?? '')
  response.setHeader('Access-Control-Allow-Methods', INGRESS_CORS_METHODS.join(', '))
  response.setHeader('Access-Control-Allow-Headers', INGRESS_CORS_HEADERS.join(', '))
  response.setHeader('Vary', 'Origin')
}
