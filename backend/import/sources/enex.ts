/*
 * Lists the notes of an Evernote export and turns the wanted ones into pages. Listing and reading
 * both stream the file through one generator, which feeds the parser piece by piece and numbers
 * equal titles, so that a note has the same path in both. Listing keeps only a hash of each text;
 * reading stores the files, converts the markup and collects links and warnings. Whether the end
 * of the export is missing is known only when the stream has run out.
 */
import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { basename } from 'node:path'
import { attachmentFilenameFor, attachmentUrl } from '../../../shared/attachments/names'
import { fileChipHtml } from '../../../shared/editor/panel-html'
import { parseDay, safeParseISO } from '../../../shared/schedule/days'
import { dayIn } from '../../../shared/schedule/occurrence-schedule'
import { timedSlot } from '../../../shared/schedule/schedule'
import type { Locale } from '../../../shared/settings/record'
import { dateTag, t } from '../../../shared/translate'
import { ImportRefusal } from '../refusal'
import {
  type Contents,
  type FoundEntry,
  noteId,
  type ReadEntry,
  type ReadFile,
  type ReadJob,
  type Source,
  type SourceReader,
} from '../source'
import { ContentStore, fileOf } from '../store-content'
import { unreadable } from '../unreadable'
import { type EnexFile, type EnexNote, EnexParser, type EnexTask } from './enex-parser'
import { ENML_ATTRIBUTES, enmlMarkup, readEnml } from './enml'
import { timeOf } from './markdown-file'
import { figureOf, type HtmlTools, htmlTools, stripOutside } from './outside-html'
import { nameOfUnnamed } from './unnamed-file'

// The notes of an Evernote export.
export class EnexReader implements SourceReader {
  constructor(private readonly source: Source) {}

  // As a download that was broken off.
  private isCut = false

  async list(): Promise<Contents> {
    const notes: { name: string; path: string; id: string; text: string }[] = []
    const times = new Map<string, number>()
    // Every note is wanted here, as its text goes into the hash. Without a store, the contents of
    // its files are passed over.
    for await (const { name, note, path } of this.notes(null, () => true)) {
      const id = noteId(name, enexTime(note.created))
      times.set(id, (times.get(id) ?? 0) + 1)
      // A note that is too long has no content and is hashed like an empty one.
      const text = createHash('md5').update(note.content ?? '')
      notes.push({ name, path, id, text: text.digest('hex') })
    }
    // By its text only where title and time tell it from no other: many are changed between two exports.
    const ids = new Map<string, number>()
    const entries = notes.map(({ id, name, path, text }): FoundEntry => {
      // A note without a time has the id of its title alone, and is not told apart by it even if
      // the title occurs once.
      const isTold = times.get(id) === 1 && id !== noteId(name)
      // Notes that are equal in title, time and text still get ids of their own: the second one
      // ends in " (2)".
      const ownId = isTold ? id : withNumber(`${id}\n${text}`, ids)
      return { path, id: ownId, folder: null, name, kind: 'page' }
    })
    const { locale, path } = this.source
    const file = basename(path)
    // Set at the end of the loop above, so it means nothing before. The notes that came through
    // whole are still offered, and the cut is listed beside them.
    if (this.isCut) {
      const reason = t(locale, 'import.enexEndMissing')
      entries.push({ path: file, folder: null, name: file, kind: 'skip', reason })
    }
    return { name: file.replace(/\.enex$/i, ''), folders: [], entries }
  }

  async *read(job: ReadJob): AsyncGenerator<ReadEntry> {
    const tools = await htmlTools(this.source.locale)
    const contents = new ContentStore(this.source.incoming)
    // Links name notes by ids that exports leave out; their texts are titles.
    const titles = new Map<string, string>()
    // Links are compared without regard to case. The second note called "Plan" has the path "Plan
    // (2)", so a link that says "Plan" looks for the first.
    for (const path of job.items.keys()) titles.set(path.toLowerCase(), path)
    const isWanted = (path: string) => job.wanted.has(path)
    for await (const { name, note, path } of this.notes(contents, isWanted)) {
      // Passed over only here, after it was counted, so that the numbers of equal titles agree
      // with those of the listing.
      if (!note.isWanted) continue
      if (note.content === null) {
        yield { path, skipped: t(this.source.locale, 'import.noteTooLarge') }
        continue
      }
      let page: ReturnType<EnexReader['pageOf']>
      try {
        // A note that fails becomes an entry with its reason, and those after it are still read.
        page = this.pageOf(note, path, tools, job, titles)
      } catch (error) {
        yield unreadable(path, error, this.source.locale)
        continue
      }
      const reminder = enexTime(note.reminder)
      yield {
        ...{ path, type: 'note', title: name, isText: false, tags: note.tags, assets: [] },
        ...page,
        ...{ createdAt: enexTime(note.created), updatedAt: enexTime(note.updated) },
        schedule: reminder ? timedSlot(reminder, null) : undefined,
        parts: contents.takeParts(),
      }
    }
  }

  close(): void {}

  // Equal titles get numbers.
  private async *notes(contents: ContentStore | null, isWanted: (path: string) => boolean) {
    const { locale, path: file } = this.source
    const counts = new Map<string, number>()
    // The parser asks about a title before it hands out the note, and one piece of the file can
    // hold many notes. Both go in the order of the file, so the front of this queue belongs to the
    // next note that comes out.
    const names: { name: string; path: string }[] = []
    const parser = new EnexParser(contents, title => {
      const name = title || t(locale, 'import.untitled')
      const path = withNumber(name, counts)
      names.push({ name, path })
      return isWanted(path)
    })
    // Bytes that are not UTF-8 throw, where they would otherwise turn into replacement characters
    // unnoticed.
    const decoder = new TextDecoder('utf-8', { fatal: true })
    let ending = ''
    for await (const bytes of createReadStream(file, { highWaterMark: 1024 * 1024 })) {
      const text = decode(decoder, bytes)
      // Keeps enough to recognize the closing tag even when it is split, as in "</en-ex" and
      // "port>".
      ending = (ending + text).slice(-100)
      for (const note of parser.push(text)) {
        const named = names.shift()
        if (named) yield { note, ...named }
      }
      // Refused once the first element turns out to be another, without reading the rest of a
      // large file.
      if (!parser.isExport && parser.hasBegun) throw new ImportRefusal('import.notEnex')
    }
    const isWhole = parser.end()
    if (!parser.isExport) throw new ImportRefusal('import.notEnex')
    // The parser also finds no proper end where tags are badly nested. If the closing tag stands
    // there all the same, nothing was cut off.
    this.isCut = !isWhole && !/<\/en-export>\s*$/.test(ending)
    // Without a single title there is nothing to offer, so a broken export is refused rather than
    // listed as empty.
    if (!isWhole && counts.size === 0) throw new ImportRefusal('import.enexCut')
  }

  private pageOf(
    note: EnexNote,
    path: string,
    { parse, toPage }: HtmlTools,
    job: ReadJob,
    titles: ReadonlyMap<string, string>,
  ) {
    const { locale } = this.source
    const itemId = job.items.get(path)?.itemId ?? ''
    // The text names its files by the MD5 of their contents. Of files with equal contents the last
    // one is found here.
    const byHash = new Map(note.files.map(file => [file.content?.md5 ?? '', file]))
    const files = new Map<EnexFile, ReadFile>()
    const shown = new Set<EnexFile>()
    const links: string[] = []
    // A set, so that the same link lost twice in a note is told once.
    const warnings = new Set<string>()
    const warn = (key: Parameters<typeof t>[1], name = '') =>
      warnings.add(t(locale, key, { page: path, name }))

    const chipOf = (file: EnexFile) => {
      if (!file.content) return ''
      const name = file.name || nameOfUnnamed(file.mime, locale)
      // A file that the text shows twice keeps one record, and so is listed once.
      const stored = files.get(file) ?? fileOf(name, file.content, file.mime)
      files.set(file, stored)
      return fileChipHtml({ ...stored, kind: 'copy' })
    }
    const root = parse(enmlMarkup(note.content ?? ''))
    stripOutside(root, ENML_ATTRIBUTES)
    readEnml(root, {
      tasks: note.tasks.map(task => ({ ...task, title: titleWithDate(task, locale) })),
      media(root, hash) {
        const file = byHash.get(hash)
        if (!file?.content) return null
        // Counts for pictures and chips alike, so that the end of the page repeats neither.
        shown.add(file)
        const { hash: id, pictureMime } = file.content
        if (pictureMime) {
          const url = attachmentUrl(itemId, attachmentFilenameFor(id, pictureMime))
          return figureOf(root, url, id, '')
        }
        // A file that is no picture stands as a chip where the text had it. The markup is parsed
        // because an element is expected here.
        return parse(chipOf(file)).firstElementChild
      },
      link(text) {
        const target = job.items.get(titles.get(text.toLowerCase()) ?? '')
        if (!target) {
          warn('import.linkLost', text)
          return null
        }
        links.push(target.itemId)
        return target
      },
      encrypted(hint) {
        warn('import.wasEncrypted')
        return t(locale, hint ? 'import.encryptedHint' : 'import.encryptedText', { hint })
      },
    })
    // Only addresses of the web get this line; one that begins with "file:", for example, is left
    // out.
    if (/^https?:/i.test(note.source)) root.prepend(sourceLine(root, note.source, locale))
    let body = toPage(root)
    // Files that the text never mentions follow at the end. One without content can't be shown and
    // leaves a warning.
    for (const file of note.files) {
      if (!file.content) warn('import.fileLost', file.name)
      else if (!shown.has(file)) body += chipOf(file)
    }
    // Read only now, as the chips of the loop above add to the files, and its losses to the
    // warnings.
    return { body, files: [...files.values()], links, warnings: [...warnings] }
  }
}

/**
 * Counts by the name as given: "Plan" three times becomes "Plan", "Plan (2)" and "Plan (3)".
 */
function withNumber(name: string, counts: Map<string, number>): string {
  const count = (counts.get(name) ?? 0) + 1
  counts.set(name, count)
  return count === 1 ? name : `${name} (${count})`
}

function sourceLine(root: HTMLElement, address: string, locale: Locale): Element {
  const { ownerDocument } = root
  const link = ownerDocument.createElement('a')
  link.href = address
  try {
    // Words in it that are not English are written by their numbers.
    link.textContent = decodeURI(address)
  } catch {
    // decodeURI throws for percent signs that encode nothing; the address is then shown as it is.
    link.textContent = address
  }
  const line = ownerDocument.createElement('p')
  line.append(`${t(locale, 'import.noteSource')} `, link)
  return line
}

function titleWithDate({ due, isTimed, title, zone }: EnexTask, locale: Locale): string {
  // Without a due date that can be read, the title stays as it is.
  const moment = safeParseISO(enexTime(due))
  if (!moment) return title
  // A day alone is the one that it was where the task was made.
  const day = isTimed ? null : parseDay(dayIn(zone, moment))
  // A task due at 22:00 UTC, made in a zone three hours ahead, shows the next day if it has no
  // time of its own. With a time, the moment is shown in the zone of this computer.
  const date = (day ?? moment).toLocaleString(dateTag(locale), {
    ...{ dateStyle: 'long', timeStyle: isTimed ? 'short' : undefined },
  })
  return t(locale, 'import.taskDue', { title, date })
}

// "20240131T094500Z".
function enexTime(text: string): string | undefined {
  const [, year, month, day, hour, minute, second] =
    /^(\d{4})(\d\d)(\d\d)T(\d\d)(\d\d)(\d\d)Z$/.exec(text) ?? []
  // The compact form gets its dashes and colons, here "2024-01-31T09:45:00Z"; text in another form
  // is passed on unchanged.
  return timeOf(year ? `${year}-${month}-${day}T${hour}:${minute}:${second}Z` : text)
}

function decode(decoder: TextDecoder, bytes: Uint8Array): string {
  try {
    // With `stream`, a character that is split between two chunks waits for its other bytes and is
    // not taken for an error.
    return decoder.decode(bytes, { stream: true })
  } catch {
    throw new ImportRefusal('import.notEnex')
  }
}
