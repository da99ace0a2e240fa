import { Worker } from 'node:worker_threads'
import type { AnswerOf, ParsedPayloadOf } from '../../shared/channels/channel'
import type { itemConversionChannels } from '../../shared/channels/item-conversions'
import { detectCodeLanguage } from '../../shared/code/detection'
import type { CodePageLanguage } from '../../shared/code/languages'
import { isNoteCodeLanguage } from '../../shared/code/languages'
import { richToText, richToTextLosesData } from '../../shared/pages/rich-to-text'
import type { ItemChange } from '../../shared/records'
import type { Context, HandlersOf } from '../context'
import { UserError } from '../errors'
import { closeVersion } from '../versions/keep'
import { changeOne } from './changes'
import { isBlankPageBody } from './drafts'
import { type ItemRow, isGated, PAGE_LOCKED, readBody, readItem, requireItem } from './rows'
import type { TextBody } from './text-to-document'
import { changeItem } from './write'

type Conversions = typeof itemConversionChannels
type Conversion = AnswerOf<Conversions['items:convert-format']>
type Flip = AnswerOf<Conversions['items:flip-page-to-text']>

export const itemConversionHandlers: HandlersOf<Conversions> = {
  'items:convert-format': async ({ id, to }, context) => {
    const before = requirePage(context, id)
    if (before.body_format === to) return unchanged(context, id)
    if (to === 'text') return toText(context, id)
    const body = readBody(context.store, id)
    const html = await documentOf(before, body)
    // That took its time: the page may have gone on meanwhile.
    const now = requirePage(context, id)
    if (now.body_format !== 'text' || readBody(context.store, id) !== body) {
      throw new UserError('Страница изменилась — повторите.')
    }
    return convert(context, id, { body: html, body_format: 'html' }, false)
  },

  'items:flip-page-to-text': (payload, context) => flipToText(context, payload),
}

function toText(context: Context, id: string): Conversion {
  const body = readBody(context.store, id)
  return convert(context, id, textChange(body), richToTextLosesData(body))
}

// A page of one code block with a chosen language stays a page of that language.
function textChange(html: string): ItemChange {
  const text = richToText(html)
  const opening = /^\s*<div [^>]*>/.exec(html)?.[0] ?? ''
  const isOneBlock = opening.includes('note-code-block') && !richToTextLosesData(html)
  const language = / data-lang="([^"]*)"/.exec(opening)?.[1]
  const isPinned = isOneBlock && opening.includes(' data-lang-pinned=')
  return {
    body: text,
    body_format: 'text',
    language: isPinned && language ? pageLanguage(language) : null,
    lang_pinned: isPinned,
  }
}

function pageLanguage(language: string): CodePageLanguage | null {
  if (language === 'plaintext') return 'plain'
  return isNoteCodeLanguage(language) && language !== 'plaintext' ? language : null
}

// The former body stays as a version of its own; when the text lost something, the way
// back to it is marked.
function convert(context: Context, id: string, change: ItemChange, isLossy: boolean): Conversion {
  const { store } = context
  const anchorVersionId = store.write(() => {
    const versionId = closeVersion(context, requireItem(store, id))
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

function unchanged(context: Context, id: string): Conversion {
  return { changed: false, anchorVersionId: null, item: readItem(context, id) }
}

function flipToText(
  context: Context,
  { id, title, expectedBody, source }: ParsedPayloadOf<Conversions['items:flip-page-to-text']>,
): Flip {
  const { store } = context
  const page = requirePage(context, id)
  const body = readBody(store, id)
  if (page.body_format !== 'html') return { flipped: false, reason: 'not-html' }
  if (body !== expectedBody) return { flipped: false, reason: 'stale-body' }
  if (source.kind === 'plain') {
    if (!isBlankPageBody(body)) return { flipped: false, reason: 'not-blank' }
    const item = changeOne(context, id, {
      title,
      body: source.text,
      body_format: 'text',
      language: null,
      lang_pinned: false,
    })
    return { flipped: true, item }
  }
  // The document was never stored: it is, so that its version can keep it.
  const { item, anchorVersionId } = store.write(() => {
    changeItem(context, id, { title, body: source.html })
    return toText(context, id)
  })
  return anchorVersionId ? { flipped: true, item, anchorVersionId } : { flipped: true, item }
}

// Longer texts would keep other requests waiting.
const MAX_CHARS_HERE = 50_000

async function documentOf(page: ItemRow, text: string): Promise<string> {
  const language = page.language ?? detectCodeLanguage(page.title, text) ?? 'plain'
  const body: TextBody = { text, language, isPinned: page.lang_pinned === 1 }
  if (text.length > MAX_CHARS_HERE) return documentInWorker(body)
  const { textToDocument } = await import('./text-to-document')
  return textToDocument(body)
}

function documentInWorker(workerData: TextBody): Promise<string> {
  return new Promise((resolve, reject) => {
    // Beside the built program.
    const worker = new Worker(new URL('./document-worker.js', import.meta.url), { workerData })
    worker.unref()
    worker.once('message', resolve)
    worker.once('error', reject)
    worker.once('exit', () => reject(new Error('The worker ended without a document')))
  })
}

function requirePage(context: Context, id: string): ItemRow {
  const item = requireItem(context.store, id)
  if (item.type === 'diagram') throw new UserError('Формат есть только у страниц')
  if (isGated(context, item)) throw new UserError(PAGE_LOCKED)
  return item
}
