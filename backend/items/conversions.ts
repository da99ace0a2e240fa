/*
 * Turns the body of a page from HTML to text or back. The new body is made first, outside any
 * write, since that can take a while; only then is the stored page compared with what was
 * expected. The change is stored in one write together with a version of the former body. Both
 * channels end in convert, except for plain text put on a blank page, which is changed directly.
 * Long bodies are made in a worker thread.
 */
import type { AnswerOf, ParsedPayloadOf } from '../../shared/channels/channel'
import type { itemConversionChannels } from '../../shared/channels/item-conversions'
import { detectCodeLanguage } from '../../shared/code/detection'
import type { ItemChange } from '../../shared/records'
import type { Basis, HandlersOf } from '../basis'
import { UserError } from '../errors'
import { type DocumentText, documentToText } from '../texts/document-to-text'
import type { DocumentWork } from '../texts/document-work'
import type { TextBody } from '../texts/text-to-document'
import { startThread } from '../threads/start-thread'
import { closeVersion } from '../versions/keep'
import { changeOne } from './changes'
import { isBlankPageBody } from './drafts'
import { type ItemRow, isGated, readBody, readItem, requireItem } from './rows'
import { changeItem } from './write'

type Conversions = typeof itemConversionChannels
type Conversion = AnswerOf<Conversions['items:convert-format']>
type Flip = AnswerOf<Conversions['items:flip-page-to-text']>

export const itemConversionHandlers: HandlersOf<Conversions> = {
  'items:convert-format': async ({ id, to }, context) => {
    const before = requirePage(context, id)
    // Nothing to do: no version is closed and no event is sent.
    if (before.body_format === to) return unchanged(context, id)
    const body = readBody(context.store, id)
    const { change, isLossy }: DocumentText =
      to === 'text'
        ? await textOf(body)
        : { change: { body: await documentOf(before, body), body_format: 'html' }, isLossy: false }
    // That took its time: the page may have gone on meanwhile.
    const now = requirePage(context, id)
    // If someone typed while the new body was made, storing it would overwrite their words. Format
    // and body must both be as they were, else nothing is written.
    if (now.body_format !== before.body_format || readBody(context.store, id) !== body) {
      throw new UserError('refusal.pageChanged')
    }
    return convert(context, id, change, isLossy)
  },

  'items:flip-page-to-text': async (payload, context) => {
    const { source } = payload
    const text = source.kind === 'document' ? await textOf(source.html) : asItStands(source.text)
    return flipToText(context, payload, text)
  },
}

// The former body stays as a version of its own; when the text lost something, the way
// back to it is marked.
function convert(context: Basis, id: string, change: ItemChange, isLossy: boolean): Conversion {
  const { store } = context
  const anchorVersionId = store.write(() => {
    // Has to come before changeItem, as the version is to hold the former body.
    const versionId = closeVersion(context, requireItem(store, id))
    // Goes over all versions of the item, so a mark from an earlier conversion is cleared. With
    // three versions and a lossy change, the one just closed gets 1 and the other two get 0.
    store.run(
      'UPDATE item_versions SET convert_anchor = (id = ?) WHERE item_id = ?',
      isLossy ? versionId : '',
      id,
    )
    changeItem(context, id, change)
    return isLossy ? versionId : null
  })
  const item = readItem(context, id)
  context.emit('items:changed', { projectId: item.project_id })
  return { changed: true, anchorVersionId, item }
}

function unchanged(context: Basis, id: string): Conversion {
  return { changed: false, anchorVersionId: null, item: readItem(context, id) }
}

function flipToText(
  context: Basis,
  { id, title, expectedBody, source }: ParsedPayloadOf<Conversions['items:flip-page-to-text']>,
  { change, isLossy }: DocumentText,
): Flip {
  const { store } = context
  // From here to the write nothing is awaited, so no other request can change the page between the
  // checks and the change.
  const page = requirePage(context, id)
  const body = readBody(store, id)
  if (page.body_format !== 'html') return { flipped: false, reason: 'not-html' }
  if (body !== expectedBody) return { flipped: false, reason: 'stale-body' }
  if (source.kind === 'plain') {
    // Plain text makes no version here, so it may only replace a blank page.
    if (!isBlankPageBody(body)) return { flipped: false, reason: 'not-blank' }
    return { flipped: true, item: changeOne(context, id, { title, ...change }) }
  }
  // The document was never stored: it is, so that its version can keep it.
  const { item, anchorVersionId } = store.write(() => {
    changeItem(context, id, { title, body: source.html })
    return convert(context, id, change, isLossy)
  })
  return anchorVersionId ? { flipped: true, item, anchorVersionId } : { flipped: true, item }
}

function asItStands(body: string): DocumentText {
  const change = { body, body_format: 'text', language: null, lang_pinned: false } as const
  return { change, isLossy: false }
}

// Longer texts would keep other requests waiting.
const MAX_CHARS_HERE = 50_000

export async function documentOf(page: ItemRow, text: string): Promise<string> {
  // A language set on the page wins, then one detected from title and text, and otherwise the text
  // is plain.
  const language = page.language ?? detectCodeLanguage(page.title, text) ?? 'plain'
  // Blanks after the ending are allowed, but a page with a language of its own is not read as a
  // table.
  const isCsv = page.language === null && /\.csv\s*$/i.test(page.title)
  const body: TextBody = { text, language, isPinned: page.lang_pinned === 1, isCsv }
  // A text of 50,000 characters is still done here, one of 50,001 goes to the worker.
  if (text.length > MAX_CHARS_HERE) return inWorker<string>({ to: 'html', body })
  const { textToDocument } = await import('../texts/text-to-document')
  return textToDocument(body)
}

async function textOf(html: string): Promise<DocumentText> {
  return html.length > MAX_CHARS_HERE ? inWorker({ to: 'text', html }) : documentToText(html)
}

function inWorker<Result>(workerData: DocumentWork): Promise<Result> {
  return new Promise((resolve, reject) => {
    const worker = startThread('document-worker', { workerData })
    worker.once('message', resolve)
    worker.once('error', reject)
    // Without this, a worker that ends silently would leave the request waiting forever. After a
    // message or an error the promise is already settled and this does nothing.
    worker.once('exit', () => reject(new Error('The worker ended without a result')))
  })
}

/**
 * Called again after the wait, so a page that was locked meanwhile is refused too.
 */
function requirePage(context: Basis, id: string): ItemRow {
  const item = requireItem(context.store, id)
  if (item.type === 'diagram') throw new UserError('refusal.formatOnlyPages')
  if (isGated(context, item)) throw new UserError('refusal.pageLocked')
  return item
}
