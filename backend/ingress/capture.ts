import type { IncomingMessage } from 'node:http'
import {
  type CaptureAuditEntry,
  type CaptureChannelRequest,
  CaptureChannelRequestSchema,
  type CaptureDenialCode,
  CaptureIdempotencyKeySchema,
} from '../../shared/channels/ingress'
import { MAX_EDIT_TEXT_BYTES, PAGE_DOC_CONVERT_MAX_CHARS } from '../../shared/limits'
import { excalidrawBodyFromSceneJson } from '../../shared/pages/diagram-body'
import type { Basis } from '../basis'
import { createItem } from '../items/create'
import { readText } from '../local-server/messages'
import type { OutsideDocuments } from '../local-server/outside-documents'
import { hashOf } from '../local-server/tokens'
import { hasProject } from '../projects/store'
import type { CaptureChannel } from './capture-channel'
import { type Credential, findKey, grantedProjects, keepKey, readCredential } from './credential'

interface Outcome {
  status: number
  body: { id: string; replayed?: true } | { error: string }
  // Still to be logged.
  entry?: Omit<CaptureAuditEntry, 'id' | 'ts'>
}

interface Wish {
  given: CaptureChannelRequest
  key: string | undefined
  requestHash: string
}

// In JSON a letter can take six signs.
const MAX_REQUEST_BYTES = 3 * MAX_EDIT_TEXT_BYTES
const MAX_REQUEST_SIGNS = 10_000
const MAX_SCENE_SIGNS = 1_000_000

// Makes one new item of a request that brought the right token.
export async function capture(
  context: Basis & {
    captureChannel: CaptureChannel
    outsideDocuments: OutsideDocuments
  },
  credential: Credential,
  request: IncomingMessage,
): Promise<Outcome> {
  const wish = await readWish(request)
  if (!wish) return denied(400, 'bad_request')
  const projectId = wish.given.project_id ?? onlyGrant(context)
  if (projectId === undefined) return denied(400, 'project_required')
  const known = answerKnown(context, credential, wish, projectId)
  if (known) return known
  try {
    const body = await bodyOf(context, wish.given)
    // That took its time.
    if (!context.captureChannel.isRunning) return { status: 503, body: { error: 'unavailable' } }
    return context.store.write(() => {
      if (!hasProject(context.store, projectId)) {
        return denied(409, 'storage_wiped', { requestedProject: projectId })
      }
      return (
        answerKnown(context, credential, wish, projectId) ??
        create(context, credential, wish, projectId, body)
      )
    })
  } catch (error) {
    context.log.error('capture', error)
    return { status: 500, body: { error: 'error' }, entry: { outcome: 'error', projectId } }
  }
}

async function readWish(request: IncomingMessage): Promise<Wish | null> {
  const key = CaptureIdempotencyKeySchema.optional().safeParse(request.headers['idempotency-key'])
  const text = await readText(request, MAX_REQUEST_BYTES)
  if (text === null || !key.success || !isSimpleJson(text, MAX_REQUEST_SIGNS)) return null
  const given = CaptureChannelRequestSchema.safeParse(parseJson(text)).data
  if (!given || !fitsPage(given)) return null
  return { given, key: key.data, requestHash: hashOf(JSON.stringify(given)) }
}

// What is longer can't be edited, or takes minutes to be read.
function fitsPage({ body = '', body_format, type }: CaptureChannelRequest): boolean {
  if (type === 'diagram' && !isSimpleJson(body, MAX_SCENE_SIGNS)) return false
  return body_format === 'text'
    ? Buffer.byteLength(body) <= MAX_EDIT_TEXT_BYTES
    : body.length <= PAGE_DOC_CONVERT_MAX_CHARS
}

// Millions of brackets take seconds to be parsed, and nobody could save meanwhile. Texts in quotes
// may be long.
function isSimpleJson(text: string, maxSigns: number): boolean {
  let signs = 0
  for (let at = 0; at < text.length; ) {
    const start = text.indexOf('"', at)
    signs += (start < 0 ? text.length : start + 1) - at
    if (signs > maxSigns) return false
    if (start < 0) return true
    at = endOfString(text, start + 1)
  }
  return true
}

function endOfString(text: string, start: number): number {
  for (let at = start; ; ) {
    const end = text.indexOf('"', at)
    if (end < 0) return text.length
    let before = end
    while (before > at && text[before - 1] === '\\') before -= 1
    if ((end - before) % 2 === 0) return end + 1
    at = end + 1
  }
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

function onlyGrant({ store }: Basis): string | undefined {
  const [project, ...others] = grantedProjects(store)
  return others.length === 0 ? project?.id : undefined
}

// What can be said without making anything; null: the item can be made.
function answerKnown(
  { store }: Basis,
  { epoch }: Credential,
  { key, requestHash }: Wish,
  projectId: string,
): Outcome | null {
  const credential = readCredential(store)
  if (credential?.epoch !== epoch) return { status: 401, body: { error: 'unauthorized' } }
  const project = grantedProjects(store).find(({ id }) => id === projectId)
  if (project?.status !== 'active') {
    const target = hasProject(store, projectId) ? { projectId } : { requestedProject: projectId }
    return denied(403, 'forbidden_project', target)
  }
  const kept = key === undefined ? undefined : findKey(store, credential, key)
  if (!kept) return null
  if (kept.requestHash !== requestHash) return denied(409, 'conflict', { projectId })
  return {
    status: 200,
    body: { id: kept.itemId, replayed: true },
    entry: { outcome: 'replayed', projectId },
  }
}

function denied(
  status: number,
  denialCode: CaptureDenialCode,
  target: Pick<CaptureAuditEntry, 'projectId' | 'requestedProject'> = {},
): Outcome {
  return {
    status,
    body: { error: denialCode },
    entry: { outcome: 'denied', denialCode, ...target },
  }
}

async function bodyOf(
  context: Basis & { outsideDocuments: OutsideDocuments },
  { body, body_format, type }: CaptureChannelRequest,
): Promise<string | undefined> {
  if (!body) return undefined
  if (type === 'diagram') return excalidrawBodyFromSceneJson(body) ?? body
  if (body_format === 'text') return body
  return context.outsideDocuments.convert({ to: 'page', html: body })
}

function create(
  context: Basis & { captureChannel: CaptureChannel },
  credential: Credential,
  { given, key, requestHash }: Wish,
  project_id: string,
  body: string | undefined,
): Outcome {
  const { type = 'note', title, body_format } = given
  const { id } = createItem(context, {
    type,
    title: title.replace(/\s+/g, ' ').trim(),
    project_id,
    body,
    // A diagram has one form only.
    ...(type !== 'diagram' && { body_format }),
    prepend_note_date: false,
  })
  if (key !== undefined) keepKey(context, credential, key, { itemId: id, requestHash })
  context.captureChannel.log.add(context, { outcome: 'success', projectId: project_id })
  return { status: 201, body: { id } }
}
