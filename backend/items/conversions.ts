import { setImmediate as otherRequests } from 'node:timers/promises'
import type { Node } from 'prosemirror-model'
import { attachmentHashOf, parseAttachmentUrl } from '../../shared/attachments/names'
import type { AnswerOf, ParsedPayloadOf } from '../../shared/channels/channel'
import type { itemConversionChannels } from '../../shared/channels/item-conversions'
import { detectCodeLanguage } from '../../shared/code/detection'
import type { CodePageLanguage } from '../../shared/code/languages'
import { isNoteCodeLanguage } from '../../shared/code/languages'
import type { MarkdownRenderContext } from '../../shared/editor'
import { richToText, richToTextLosesData } from '../../shared/pages/rich-to-text'
import type { ItemChange } from '../../shared/records'
import type { Context, HandlersOf } from '../context'
import { UserError } from '../errors'
import { closeVersion } from '../versions/keep'
import { changeOne } from './changes'
import { isBlankPageBody } from './drafts'
import { noteReader } from './inert-document'
import { type ItemRow, isGated, PAGE_LOCKED, readBody, readItem, requireItem } from './rows'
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
    // Reading the DOM library took its time: the page may have gone on meanwhile.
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

async function documentOf(page: ItemRow, text: string): Promise<string> {
  const [reader, editor] = await Promise.all([noteReader(), import('../../shared/editor')])
  const language = page.language ?? detectCodeLanguage(page.title, text) ?? 'plain'
  const { zelkoraSchema: schema } = editor
  const blocks: Node[] = []
  if (language === 'markdown') {
    for (const html of portions(editor.markdownToHtmlBlocks(text, ownMarkdown))) {
      blocks.push(...reader.htmlToDoc(html).children)
      await otherRequests()
    }
  } else if (isNoteCodeLanguage(language)) {
    const langPinned = page.lang_pinned === 1
    blocks.push(schema.node('code_block', { language, source: text, langPinned }))
  } else {
    for (const line of text.split(/\r\n?|\n/).map(withBlanks)) {
      blocks.push(schema.node('paragraph', null, line ? schema.text(line) : []))
    }
  }
  return editor.canonicalizeNoteDocForPersist(schema.node('doc', null, blocks))
}

// Pages copied as Markdown name their pictures and other pages by address.
const ownMarkdown: MarkdownRenderContext = {
  keepsItemLinks: true,
  resolveImage(url) {
    const attachmentId = attachmentHashOf(parseAttachmentUrl(url)?.filename ?? '')
    return attachmentId ? { url, attachmentId } : null
  },
}

// A document keeps no blank at the beginning of a line and only one elsewhere.
function withBlanks(line: string): string {
  return line
    .trimEnd()
    .replaceAll('\t', '    ')
    .replace(/^ | (?= )/g, '\u00a0')
}

// Reading a megabyte takes seconds: other requests get their turn in between.
function* portions(blocks: readonly string[]): Generator<string> {
  let html = ''
  for (const block of blocks) {
    html += block
    if (html.length < 20_000) continue
    yield html
    html = ''
  }
  if (html) yield html
}

function requirePage(context: Context, id: string): ItemRow {
  const item = requireItem(context.store, id)
  if (item.type === 'diagram') throw new UserError('Формат есть только у страниц')
  if (isGated(context, item)) throw new UserError(PAGE_LOCKED)
  return item
}
