/*
 * Makes one item of a POST body. The request is read and checked, its project found, its HTML
 * converted, and then the item is written together with its key. What may change meanwhile is
 * checked twice through answerKnown: once before the costly conversion, and once more inside the
 * write, where nothing can come between. A step that ends the work returns an Outcome, which the
 * caller sends and, if it has an entry, logs.
 */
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
import type { BlobFiles } from '../blobs/blob-files'
import { createItem } from '../items/create'
import { newItemId } from '../items/write'
import { readText } from '../local-server/messages'
import type { OutsideDocuments } from '../local-server/outside-documents'
import { hashOf } from '../local-server/tokens'
import { hasProject } from '../projects/store'
import { isSimpleJson, parseSimpleJson } from '../texts/simple-json'
import type { CaptureChannel } from './capture-channel'
import { type Credential, findKey, grantedProjects, keepKey, readCredential } from './credential'
import { InnerPictures } from './inner-pictures'

type Needs = Basis & { blobs: BlobFiles; outsideDocuments: OutsideDocuments }

interface Outcome {
  status: number
  body: { id: string; replayed?: true } | { error: string }
  // Still to be logged.
  entry?: Omit<CaptureAuditEntry, 'id' | 'ts'>
}

interface Wish {
  // Its pictures stand apart from its text.
  given: CaptureChannelRequest
  pictures: InnerPictures
  key: string | undefined
  requestHash: string
}

// In JSON a letter can take six signs.
const MAX_REQUEST_BYTES = 3 * MAX_EDIT_TEXT_BYTES
const MAX_REQUEST_SIGNS = 10_000
const MAX_SCENE_SIGNS = 1_000_000

// Makes one new item of a request that brought the right token.
export async function capture(
  context: Needs & { captureChannel: CaptureChannel },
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
    const id = newItemId(wish.given.type ?? 'note')
    const body = await bodyOf(context, wish, id)
    // That took its time.
    if (!context.captureChannel.isRunning) return { status: 503, body: { error: 'unavailable' } }
    // Two requests with one key can both pass the check above and convert side by side. The first
    // to get here makes the item; the second then finds its key in answerKnown and answers with
    // the same id.
    return context.store.write(() => {
      if (!hasProject(context.store, projectId)) {
        return denied(409, 'storage_wiped', { requestedProject: projectId })
      }
      return (
        answerKnown(context, credential, wish, projectId) ??
        create(context, credential, wish, projectId, { id, body })
      )
    })
  } catch (error) {
    context.log.error('capture', error)
    return { status: 500, body: { error: 'error' }, entry: { outcome: 'error', projectId } }
  }
}

async function readWish(request: IncomingMessage): Promise<Wish | null> {
  // A missing header is fine and turns off the check for repeats; a malformed one fails the
  // request.
  const key = CaptureIdempotencyKeySchema.optional().safeParse(request.headers['idempotency-key'])
  const text = await readText(request, MAX_REQUEST_BYTES)
  if (text === null || !key.success) return null
  const content = parseSimpleJson(text, MAX_REQUEST_SIGNS)
  const wanted = CaptureChannelRequestSchema.safeParse(content).data
  if (!wanted) return null
  const pictures = new InnerPictures()
  // Without a type or a body_format the body counts as HTML.
  const isHtml = wanted.type !== 'diagram' && wanted.body_format !== 'text'
  const given = isHtml && wanted.body ? { ...wanted, body: pictures.takeFrom(wanted.body) } : wanted
  if (!fitsPage(given)) return null
  // Hashed with the pictures still in the body, so that another picture under the same key is a
  // conflict and not a repeat.
  return { given, pictures, key: key.data, requestHash: hashOf(JSON.stringify(wanted)) }
}

// What is longer can't be edited, or takes minutes to be read.
function fitsPage({ body = '', body_format, type }: CaptureChannelRequest): boolean {
  if (type === 'diagram' && !isSimpleJson(body, MAX_SCENE_SIGNS)) return false
  // The pictures are out of the body by now and don't count. Plain text is measured in bytes,
  // where a Cyrillic letter takes two, and all else in characters.
  return body_format === 'text'
    ? Buffer.byteLength(body) <= MAX_EDIT_TEXT_BYTES
    : body.length <= PAGE_DOC_CONVERT_MAX_CHARS
}

function onlyGrant({ store }: Basis): string | undefined {
  const [project, ...others] = grantedProjects(store)
  // With no grant or with several, the request has to name its project. A single grant counts even
  // if its project is archived: answerKnown then refuses it with 403.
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
  // A token that was replaced while the body was read or converted ends here, without a log row.
  if (credential?.epoch !== epoch) return { status: 401, body: { error: 'unauthorized' } }
  const project = grantedProjects(store).find(({ id }) => id === projectId)
  if (project?.status !== 'active') {
    // The log tells an existing project from an id that was merely sent.
    const target = hasProject(store, projectId) ? { projectId } : { requestedProject: projectId }
    return denied(403, 'forbidden_project', target)
  }
  // Keys belong to the epoch of a token, so after a new token the same key makes a new item.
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
  context: Needs,
  { given: { body, body_format, type }, pictures }: Wish,
  itemId: string,
): Promise<string | undefined> {
  if (!body) return undefined
  // If the scene gives no diagram body, the text is kept as it came.
  if (type === 'diagram') return excalidrawBodyFromSceneJson(body) ?? body
  if (body_format === 'text') return body
  // The pictures are kept first, for the converter is handed the result, and putBack then works on
  // the finished page.
  const kept = await pictures.keep(context, itemId)
  const locale = context.settings.get().uiLocale
  const page = await context.outsideDocuments.convert({
    ...{ to: 'page', html: body, pictures: kept, locale },
  })
  return pictures.putBack(page)
}

function create(
  context: Basis & { captureChannel: CaptureChannel },
  credential: Credential,
  { given, key, requestHash }: Wish,
  project_id: string,
  { body, id }: { id: string; body: string | undefined },
): Outcome {
  const { type = 'note', title, body_format } = given
  createItem(context, {
    // The body names it already.
    id,
    type,
    title: title.replace(/\s+/g, ' ').trim(),
    project_id,
    body,
    // A diagram has one form only.
    ...(type !== 'diagram' && { body_format }),
    prepend_note_date: false,
  })
  // In the same write as the item, so that a repeat which gets its turn later finds the key.
  if (key !== undefined) keepKey(context, credential, key, { itemId: id, requestHash })
  context.captureChannel.log.add(context, { outcome: 'success', projectId: project_id })
  return { status: 201, body: { id } }
}
