/*
 * Turns the pages and tables of a Notion export into Markdown pages. The hooks that notionNaming
 * returns share one map from page ids to paths: begin fills it, and prepare uses it to point web
 * links at the files that came along, so begin has to run first. A table goes through the CSV
 * converter, while a page is split into heading, property lines and text.
 */
import { encodeMdTarget, plainText } from '../../../shared/editor'
import type { Locale } from '../../../shared/settings/record'
import { t } from '../../../shared/translate'
import { csvToMarkdown } from '../../texts/csv-table'
import { ImportRefusal } from '../refusal'
import { notionId } from '../source'
import type { Naming } from './files-reader'
import { type MarkdownPage, tagsOf, timeOf } from './markdown-file'

// Pages of a "Markdown & CSV" export: `Name <id>.md`, with their sub-pages in a folder of the same
// name.

const ID = / [0-9a-f]{32}(?=(?:_all)?\.[^.]*$|$)/i

export function notionNaming(locale: Locale): Naming {
  // Ids are in lower case here, and both begin and withInnerLinks lower them before use. A link
  // whose id is missing keeps its web address.
  const pages = new Map<string, string>()
  return {
    // A name that is nothing but a blank and an id would end up empty, so it stays as it is.
    nameOf: name => name.replace(ID, '').trim() || name,
    idOf: notionId,
    // What its present view shows stands in the other file of a table.
    skipReason: (path, paths) =>
      /_all\.csv$/i.test(path) && paths.has(path.replace(/_all(?=\.csv$)/i, ''))
        ? t(locale, 'import.tableCopy')
        : null,
    // For "Plan.csv" this is "Plan_all.csv", the reverse of what skipReason does. An "_all" file
    // that comes without its partner isn't skipped.
    fullerPath: path => (isTable(path) ? path.replace(/(?=\.csv$)/i, '_all') : null),
    isPage: isTable,
    prepare: (text, name, file) =>
      isTable(file) ? readTable(text, name) : readNotionPage(withInnerLinks(text, pages), name),
    begin(paths) {
      for (const path of paths) {
        const [id = ''] = PAGE_ID.exec(path) ?? []
        if (id) pages.set(id.toLowerCase(), path)
      }
      const isOf = (extension: RegExp) => [...paths].some(path => extension.test(path))
      // A single .md file is enough for the export to pass.
      if (isOf(/ [0-9a-f]{32}\.html$/i) && !isOf(/\.md$/i))
        throw new ImportRefusal('import.notionHtml')
    },
  }
}

/**
 * The ending must follow the id at once. "_all.csv" doesn't match, so links to a table lead to the
 * file of its present view.
 */
const PAGE_ID = /[0-9a-f]{32}(?=\.(?:md|csv)$)/i
/**
 * The id has to stand before any "?" or "#", so that of a view in the query isn't taken for the
 * page's. What follows the id is dropped with the old address.
 */
const WEB_LINK = /(?<=\]\()https:\/\/(?:www\.)?notion\.so\/[^\s()?#]*([0-9a-f]{32})[^\s()]*(?=\))/gi

// Links to pages that came along lead to them.
function withInnerLinks(text: string, pages: ReadonlyMap<string, string>): string {
  return text.replace(WEB_LINK, (address, id: string) => {
    const path = pages.get(id.toLowerCase())
    // Each folder name is encoded by itself, or the slashes between them would be encoded, too.
    return path ? encodeMdTarget(`/${path.split('/').map(encodeURIComponent).join('/')}`) : address
  })
}

// Pages of other tables: "Name (path), Name (path)".
const RELATED = / \((\S+[0-9a-f]{32}\.md)\)(, |$)/gi

/**
 * Makes "Tea (path), Milk (path)" into two links with the comma kept between them. What follows
 * the last match, or a whole value without any, goes through toMarkdown instead.
 */
function withRelations(value: string, toMarkdown: (text: string) => string): string {
  let text = ''
  let start = 0
  for (const { 0: whole, 1: path = '', 2: end = '', index } of value.matchAll(RELATED)) {
    const name = plainText(value.slice(start, index), true)
    text += `[${name}](${encodeMdTarget(path)})${end}`
    start = index + whole.length
  }
  return text + toMarkdown(value.slice(start))
}

const isTable = (file: string) => /\.csv$/i.test(file)

function readTable(csv: string, title: string): MarkdownPage | null {
  const text = csvToMarkdown(csv, cell => withRelations(cell, text => plainText(text, false)))
  return text === null ? null : { title, text, tags: [] }
}

const HEADING = /^\ufeff?\s*# (.*)(?:\r?\n|$)/
// The properties of a table's row follow its title, a line each.
const PROPERTIES = /^\s*((?:[^\s:#>*`|-][^:\r\n]{0,80}: .*(?:\r?\n|$))+)(?:\r?\n|$)/

function readNotionPage(text: string, name: string): MarkdownPage {
  const [head = '', title = ''] = HEADING.exec(text) ?? []
  const page: MarkdownPage = {
    title: title.trim() || name,
    text: text.slice(head.length),
    tags: [],
  }
  // Without a heading nothing is looked for: lines like "Rice: 1 kg" are then plain text.
  const [block = '', lines = ''] = head ? (PROPERTIES.exec(page.text) ?? []) : []
  const kept: string[] = []
  for (const line of lines.split(/\r?\n/).filter(Boolean)) {
    const [, field = '', value = ''] = /^(.*?): (.*)$/.exec(line) ?? []
    const name = field.toLowerCase()
    // Tags are taken whatever they hold, but a date that timeOf can't read falls through to the
    // list, so that "Created: soon" isn't lost.
    if (TAG_FIELDS.has(name)) page.tags = tagsOf(value)
    else if (CREATED_FIELDS.has(name) && timeOf(value)) page.createdAt = timeOf(value)
    else if (UPDATED_FIELDS.has(name) && timeOf(value)) page.updatedAt = timeOf(value)
    else kept.push(`- ${field}: ${withRelations(value, text => text)}`)
  }
  const rest = page.text.slice(block.length)
  page.text = withoutAsides(kept.length > 0 ? `${kept.join('\n')}\n\n${rest}` : rest)
  return page
}

const TAG_FIELDS = new Set(['tags', 'теги', 'метки'])
const CREATED_FIELDS = new Set(['created', 'created time', 'создано', 'дата создания'])
const UPDATED_FIELDS = new Set(['last edited time', 'updated', 'изменено', 'последнее изменение'])

// Callouts come as elements around Markdown.
function withoutAsides(text: string): string {
  // Empty lines get the sign as well, or the quote would break in two there.
  return text.replace(/^<aside>\r?\n([\s\S]*?)\r?\n<\/aside>[ \t]*$/gm, (_, inner: string) =>
    inner
      .trim()
      .split(/\r?\n/)
      .map(line => `> ${line}`)
      .join('\n'),
  )
}
