import { isMap, isNode, isScalar, type Pair, parse, parseDocument } from 'yaml'
import { readCellValue, type WrittenDay } from '../../../shared/cells/cell-value'
import { fenceFor, markdownToDoc } from '../../../shared/editor'
import { parseDay } from '../../../shared/schedule/days'
import { type SchedulePatch, timedSlot, wholeDays } from '../../../shared/schedule/schedule'
import type { CardFields, ReadJob } from '../source'

export interface MarkdownPage {
  title: string
  text: string
  tags: string[]
  createdAt?: string | undefined
  updatedAt?: string | undefined
  schedule?: SchedulePatch | undefined
  card?: CardFields | undefined
  // Written by our own export: it comes back as it was.
  isOwn?: boolean
}

const FRONT_MATTER = /^\ufeff?---[ \t]*\r?\n([\s\S]*?)(?:\r?\n)?---[ \t]*(?:\r?\n|$)/

// What stands above the text says title, labels, times and date. Fields that mean nothing here stay in
// the text.
export function readMarkdownFile(
  text: string,
  name: string,
  board: ReadJob['board'],
): MarkdownPage {
  try {
    return readFields(text, name, board)
  } catch {
    // "title: *so*" is no bold text there, but names what stands elsewhere, mostly nowhere.
    return { title: name, text, tags: [] }
  }
}

function readFields(text: string, name: string, board: ReadJob['board']): MarkdownPage {
  const page: MarkdownPage = { title: name, text, tags: [] }
  const [head, fields] = FRONT_MATTER.exec(text) ?? []
  if (!head || fields === undefined) return { ...page, text: withoutTitle(text, name) }
  // As it is written: numbers can be accounts, telephones or sections.
  const document = parseDocument(fields, { schema: 'failsafe', customTags: ['null'] })
  const { contents } = document
  if (document.errors.length > 0 || (contents !== null && !isMap(contents))) return page
  const taken = new Set<unknown>()
  const take = (field: string, isTaken: (value: unknown) => boolean) => {
    const value = document.get(field)
    if (value !== undefined && isTaken(asPlain(value))) taken.add(field)
  }
  take('title', value => {
    if (typeof value !== 'string') return value === null
    page.title = value.trim() || name
    return true
  })
  take('tags', value => {
    page.tags = tagsOf(value)
    return page.tags.length > 0 || value === null || value === '' || Array.isArray(value)
  })
  take('created', value => {
    page.createdAt = timeOf(value)
    return page.createdAt !== undefined
  })
  take('updated', value => {
    page.updatedAt = timeOf(value)
    return page.updatedAt !== undefined
  })
  const end = asPlain(document.get('due_end'))
  take('due', value => {
    page.schedule = scheduleOf(value, end)
    return page.schedule !== undefined
  })
  if (page.schedule) taken.add('due_end')
  // As our own export writes a card. Notes of other programs may have a status, too.
  const status = board.status.get(document.get('status'))
  const priority = board.priority.get(document.get('priority'))
  if (status && priority) {
    page.card = { status, priority }
    taken.add('status').add('priority')
  }
  const kept = without(fields, contents?.items ?? [], taken)
  // What refers to a field that is gone makes no sense any more.
  parse(kept, { logLevel: 'error' })
  // Our own export writes the moment of the last change, and no title into the text.
  page.isOwn = page.updatedAt !== undefined && document.get('updated') === page.updatedAt
  const whole = text.slice(head.length)
  const rest = page.isOwn ? whole : withoutTitle(whole, page.title)
  const fence = fenceFor(kept)
  page.text = kept ? `${fence}yaml\n${kept}\n${fence}\n${rest}` : rest.replace(/^\s*\n/, '')
  return page
}

// With the line of signs that can make a heading of it.
const FIRST_LINE = /^\ufeff?(?:[ \t]*\r?\n)*(.+(?:\r?\n=+[ \t]*(?=\r?\n|$))?)/

// Most notes begin with a heading that says their title, which stands above each page here.
function withoutTitle(text: string, title: string): string {
  const [start = '', line = ''] = FIRST_LINE.exec(text) ?? []
  // One that leads elsewhere or is struck out says more.
  if (!/^ {0,3}#|=[ \t]*$/.test(line) || /\]\(|~~/.test(line)) return text
  const { childCount, firstChild } = markdownToDoc(line)
  const isTitle =
    childCount === 1 &&
    firstChild?.attrs.level === 1 &&
    firstChild.textContent.trim().normalize() === title.normalize()
  if (!isTitle) return text
  // A rule that comes first would be taken for the beginning of fields.
  const rest = text.slice(start.length).replace(/^\s*\n/, '')
  return rest.replace(/^---(?=[ \t]*\r?\n)/, '***')
}

// The other fields and all remarks stay letter for letter.
function without(fields: string, pairs: readonly Pair[], taken: ReadonlySet<unknown>): string {
  let kept = ''
  let start = 0
  for (const { key, value } of pairs) {
    if (!isScalar(key) || !taken.has(key.value)) continue
    const end = (isNode(value) ? value : key).range?.[1] ?? 0
    kept += fields.slice(start, key.range?.[0])
    start = end + (/^[ \t]*\r?\n/.exec(fields.slice(end))?.[0].length ?? 0)
  }
  return (kept + fields.slice(start)).replace(/^\s*\n|\s+$/g, '')
}

function asPlain(value: unknown): unknown {
  return typeof value === 'object' && value !== null && 'toJSON' in value
    ? (value as { toJSON(): unknown }).toJSON()
    : value
}

// A list, or one line with commas, blanks or number signs.
export function tagsOf(value: unknown): string[] {
  const parts = Array.isArray(value) ? value : typeof value === 'string' ? splitTags(value) : []
  const tags = parts
    .filter(part => typeof part === 'string' || typeof part === 'number')
    .map(part => String(part).trim().replace(/^#/, ''))
  return [...new Set(tags.filter(tag => tag !== ''))]
}

function splitTags(line: string): string[] {
  return line.includes(',') ? line.split(',') : line.startsWith('#') ? line.split(/\s+/) : [line]
}

// As our own export writes it: "2026-03-05", or "2026-03-05 14:00" where the user is.
function scheduleOf(start: unknown, end: unknown): SchedulePatch | undefined {
  if (typeof start !== 'string') return undefined
  const last = typeof end === 'string' ? end : null
  if (parseDay(start)) return wholeDays(start, parseDay(last) && last)
  const moment = /^\d{4}-\d\d-\d\d \d\d:\d\d$/.test(start) && timeOf(start)
  return moment ? timedSlot(moment, timeOf(last) ?? null) : undefined
}

// Undefined for what names no moment of a user's life. Days are read as those in tables: of "03.04.2026"
// the runtime would take the day for the month, and of a day alone the midnight in UTC.
export function timeOf(value: unknown): string | undefined {
  if (typeof value !== 'string' || value.length > 64) return undefined
  const written = readCellValue(value, 'ru')
  const time = written?.kind === 'day' ? localTime(written) : new Date(value.trim())
  const year = time.getUTCFullYear()
  return year >= 1970 && year < 2200 ? time.toISOString() : undefined
}

function localTime({ day, time }: WrittenDay): Date {
  return new Date(1970, 0, 1 + day, 0, 0, Math.round((time ?? 0) * 24 * 3600))
}
