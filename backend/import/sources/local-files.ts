/*
 * Finds the entries that addresses in an imported page lead to, and converts the page with them.
 * The constructor builds two indexes over all entries that aren't skipped, one by path and one by
 * bare name, and find() asks them from the most exact match to the loosest. convert() renders the
 * page, stores the files it asked for and renders again until nothing is wanted. Files written
 * into the text as data addresses take the same way, but without an entry.
 */
import { posix } from 'node:path'
import { attachmentFilenameFor, attachmentUrl } from '../../../shared/attachments/names'
import {
  canonicalizeNoteDocForPersist,
  decodePercent,
  type FileTarget,
  type ImageTarget,
  type ItemTarget,
  isInnerFile,
  LINKS_AS_TEXT,
  type MarkdownRenderContext,
  readMarkdown,
} from '../../../shared/editor'
import { withStandaloneCells } from '../../../shared/editor/foreign/standalone-cells'
import type { Locale } from '../../../shared/settings/record'
import { sanitizeFileName, shortFileName } from '../../../shared/text/file-names'
import { t } from '../../../shared/translate'
import type { FoundEntry, ReadFile, ReadItem, ReadJob } from '../source'
import { fileOf, type StoredContent } from '../store-content'
import type { MarkdownPage } from './markdown-file'
import { nameOfUnnamed } from './unnamed-file'

type Converted = Pick<
  ReadItem,
  'title' | 'body' | 'tags' | 'createdAt' | 'updatedAt' | 'files' | 'assets' | 'links' | 'warnings'
>

/**
 * Names in one warning about lost links; further ones are left out.
 */
const MAX_LISTED = 20

// What links, pictures and wikilinks of imported pages lead to.
export class LocalFiles {
  /**
   * Holds each entry under its normalized path, and under its lower-case key where that is free.
   */
  private readonly byPath = new Map<string, FoundEntry>()
  // Programs for notes name a page by its name alone, wherever it lies.
  private readonly byName = new Map<string, FoundEntry[]>()

  constructor(
    entries: readonly FoundEntry[],
    private readonly job: ReadJob,
  ) {
    const files = entries.filter(({ kind }) => kind !== 'skip')
    // All exact paths go in before any key. With "A.md" and "a.md", the key of the first is the
    // exact path of the second, which must keep it.
    for (const entry of files) this.byPath.set(entry.path.normalize(), entry)
    for (const entry of files) {
      const key = keyOf(entry.path)
      if (!this.byPath.has(key)) this.byPath.set(key, entry)
      const name = posix.basename(key)
      // "план.md" is found as "план.md" and as "план". The set keeps "a.png", where both forms are
      // equal, from being listed twice.
      for (const each of new Set([name, name.replace(/\.(?:md|markdown)$/, '')])) {
        const known = this.byName.get(each)
        if (known) known.push(entry)
        else this.byName.set(each, [entry])
      }
    }
  }

  // Files have to be stored before the text can show them, and it tells only when it is read
  // which ones it wants: such pages are read twice.
  async convert(
    entry: FoundEntry,
    { text, isOwn, ...page }: MarkdownPage,
    store: (path: string) => Promise<StoredContent | null>,
    locale: Locale,
  ): Promise<Converted> {
    const itemId = this.job.items.get(entry.path)?.itemId ?? ''
    // Outlives the passes, unlike the collections inside the loop. Each wanted path gets an entry
    // here, null if storing failed, so it isn't wanted again and the loop ends.
    const contents = new Map<string, StoredContent | null>()
    for (;;) {
      // New for each pass: while a content isn't stored yet, its link resolves to nothing and
      // lands in "missing", which must not reach the final warnings.
      const files = new Map<string, ReadFile>()
      const assets = new Set<string>()
      const missing = new Set<string>()
      const wanted = new Set<string>()
      const contentOf = (path: string) => {
        const found = isInnerFile(path) ? innerFile(path, locale) : this.find(entry, path)
        // Only assets have content to show. Pages, texts and diagrams are linked as items instead.
        if (found?.kind !== 'asset') return null
        const content = contents.get(found.path)
        if (content === undefined) wanted.add(found.path)
        if (!content) return null
        // Data addresses have no entry, so the list of assets leaves them out.
        if (!isInnerFile(path)) assets.add(found.path)
        return { ...found, content }
      }
      // Null also for a file that was found but has no item in this job.
      const itemOf = (path: string): ItemTarget | null => {
        const found = this.find(entry, path)
        return (found && this.job.items.get(found.path)) ?? null
      }
      const context: MarkdownRenderContext = {
        keepsUnusedAddresses: true,
        isNote: true,
        resolveDocLink: itemOf,
        resolveWikilink: itemOf,
        resolvePageEmbed: path => {
          const found = this.find(entry, path)
          const item = found && this.job.items.get(found.path)
          if (!item) return null
          return found.kind === 'diagram' ? { diagramId: item.itemId } : { pageId: item.itemId }
        },
        resolveImage(path): ImageTarget | null {
          const found = contentOf(path)
          // A file that isn't known as a picture can't be shown as one.
          if (!found?.content.pictureMime) return null
          const { hash, pictureMime } = found.content
          const url = attachmentUrl(itemId, attachmentFilenameFor(hash, pictureMime))
          return { url, attachmentId: hash }
        },
        resolveFile(path, words): ItemTarget | FileTarget | null {
          const found = contentOf(path)
          if (!found) {
            // The address can lead to a page or a text instead of a file. Only if it has no item
            // either does it count as lost.
            const item = itemOf(path)
            if (!item) missing.add(path)
            return item
          }
          const name = isMendedName(found.name, words) ? words : found.name
          // The first link to a file settles its name and id; later links to it reuse both,
          // whatever their words.
          const file = files.get(found.path) ?? fileOf(name, found.content)
          files.set(found.path, file)
          return { fileId: file.id, filename: file.name, mime: file.mime }
        },
      }
      const read = readMarkdown(text, context)
      // This pass lacked contents, so its result is dropped and the page is read again.
      if (wanted.size > 0) {
        for (const path of wanted) contents.set(path, await store(path))
        continue
      }
      for (const path of read.unresolvedLinks) missing.add(path)
      const names = [...missing].slice(0, MAX_LISTED).join(', ')
      const told = { page: entry.path, names }
      const doc = isOwn ? read.doc : withStandaloneCells(read.doc, locale)
      return {
        ...page,
        body: canonicalizeNoteDocForPersist(doc),
        files: [...files.values()],
        assets: [...assets],
        links: read.resolvedLinkIds,
        warnings: [
          ...(names ? [t(locale, 'import.linksLost', told)] : []),
          ...(read.warnings.includes(LINKS_AS_TEXT) ? [t(locale, 'import.linksAsText', told)] : []),
        ],
      }
    }
  }

  private find({ folder }: FoundEntry, path: string): FoundEntry | null {
    if (path === '' || isInnerFile(path)) return null
    const inRoot = path.normalize().replace(/^\/+/, '')
    // Resolves "..": from folder "a/b", "../c.png" becomes "a/c.png".
    const beside = posix.join(folder?.normalize() ?? '.', path.normalize())
    // Beside the page comes before the root, and in each the exact spelling comes before the one
    // that ignores case. Each is also tried with ".md", since links can leave that out.
    for (const each of [beside, keyOf(beside), inRoot, keyOf(inRoot)]) {
      const found = this.byPath.get(each) ?? this.byPath.get(`${each}.md`)
      if (found) return found
    }
    // The nearest one whose path ends so.
    const ending = inRoot.replace(/^(?:\.\.?\/)+/, '')
    const named = this.byName.get(keyOf(posix.basename(ending))) ?? []
    // Matches in exact case come first. The slash in front makes only whole names fit: "img/a.png"
    // fits "x/img/a.png" but not "x/bigimg/a.png".
    const fitting = [ending, keyOf(ending)].flatMap((end, index) =>
      named.filter(({ path: whole }) => {
        const other = `/${index === 0 ? whole.normalize() : keyOf(whole)}`
        return other.endsWith(`/${end}`) || other.endsWith(`/${end}.md`)
      }),
    )
    // Among several, one in the page's own folder wins, else the first that fits.
    return fitting.find(other => other.folder === folder) ?? fitting[0] ?? null
  }
}

function innerFile(path: string, locale: Locale) {
  // "data:image/png;base64,…" gives "image/png"; an address without a type gives an empty string.
  const [, mime = ''] = /^data:([^,;]*)/i.exec(path) ?? []
  return { path, name: nameOfUnnamed(mime, locale), kind: 'asset' }
}

// Of a file that stands in the text itself.
export function innerBytes(address: string): Uint8Array {
  // Up to and including the comma is the head. Without a comma this is 0, and the whole address is
  // taken as content.
  const start = address.indexOf(',') + 1
  const isBase64 = /;\s*base64\s*,$/i.test(address.slice(0, start))
  // Percent signs are decoded before base64, which can hold "+" or "=" written as "%2B" or "%3D".
  const content = decodePercent(address.slice(start))
  return Buffer.from(content, isBase64 ? 'base64' : 'utf8')
}

// Not every name can stand on a disk, nor twice in a folder: an export writes "акт: 5.pdf" as
// "акт- 5.pdf" or "акт- 5-2.pdf", and the link to it keeps what the user knows.
function isMendedName(name: string, known: string): boolean {
  // Repeats the mending on the known name and compares: "акт: 5.pdf" gives the start "акт- 5" and
  // the ending ".pdf", so "акт- 5-2.pdf" leaves "-2", which passes. "акт- 5-new.pdf" leaves "-new"
  // and is another file.
  const { name: start, ext } = posix.parse(shortFileName(sanitizeFileName(known, '')))
  if (!start || /[\\/]/.test(known) || !name.startsWith(start) || !name.endsWith(ext)) return false
  return /^(?:-\d{1,3})?$/.test(name.slice(start.length, name.length - ext.length))
}

// Systems differ in how they write letters with signs, and programs in whether case counts.
function keyOf(path: string): string {
  return path.normalize().toLowerCase()
}
