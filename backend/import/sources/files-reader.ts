/*
 * Sorts the files of a folder or archive into pages, texts, diagrams, assets and skipped ones, and
 * then turns the chosen ones into items. Listing looks at paths and sizes alone; contents are read
 * only in read(), which lists again over the same open tree. Pages, texts and diagrams go first,
 * because converting pages tells which assets they show, and a chosen asset that none of them took
 * becomes a note of its own afterwards. The hooks of Naming adapt names, ids, reasons to skip and
 * the reading of pages to the program that made the files.
 */
import { fileExtensionOf, TEXT_FILE_EXTENSIONS } from '../../../shared/code/languages'
import { isInnerFile } from '../../../shared/editor'
import { fileChipHtml } from '../../../shared/editor/panel-html'
import { LARGE_FILE_COPY_CEILING_BYTES, MAX_EDIT_TEXT_BYTES } from '../../../shared/limits'
import {
  DIAGRAM_DROP_MAX_BYTES,
  excalidrawBodyFromSceneJson,
  isExcalidrawFileName,
} from '../../../shared/pages/diagram-body'
import { decodeTextFileStrict } from '../../../shared/text/strict-utf8'
import { t } from '../../../shared/translate'
import { isDiskFull } from '../../errors'
import {
  byName,
  type Contents,
  type FoundEntry,
  type FoundFolder,
  type ReadEntry,
  type ReadItem,
  type ReadJob,
  type Source,
  type SourceReader,
} from '../source'
import { ContentStore, fileOf, type StoredContent } from '../store-content'
import { unreadable } from '../unreadable'
import type { FileTree, TreeFile } from './file-tree'
import { innerBytes, LocalFiles } from './local-files'
import { type MarkdownPage, readMarkdownFile } from './markdown-file'

// How a program names what it exports.
export interface Naming {
  // Of a file or folder, as people know it.
  nameOf(name: string): string
  // What later imports know a file by, if that isn't its path.
  idOf?(path: string): string | undefined
  // Why a file is left out.
  skipReason?(path: string, paths: ReadonlySet<string>): string | null
  // Another file that holds more of the same.
  fullerPath?(path: string): string | null
  // Pages that are no Markdown yet.
  isPage?(file: string): boolean
  // Before it is read as Markdown. Null: it stays a text.
  prepare?(text: string, name: string, file: string): MarkdownPage | null
  // Told of all files before one is read. Throws where the whole source can't be read.
  begin?(paths: ReadonlySet<string>): void
}

// Files become pages, texts and diagrams, and the rest goes with the pages that show it.
export class FilesReader implements SourceReader {
  constructor(
    private readonly source: Source,
    private readonly openTree: () => Promise<FileTree>,
    private readonly naming: Naming = { nameOf: name => name },
  ) {}

  /**
   * Opened by the first list() and kept, so that read() works on the same files. Until then
   * close() has nothing to close.
   */
  private tree: FileTree | null = null

  async list(): Promise<Contents> {
    this.tree ??= await this.openTree()
    const { files, name, skipped } = this.tree
    const folders = new Map<string, FoundFolder>()
    const paths = new Set(files.map(file => file.path))
    // Comes before entryOf asks the other hooks, and an error thrown here ends the listing.
    this.naming.begin?.(paths)
    const entries = files.map(file => this.entryOf(file, paths))
    for (const { path, reason } of skipped) {
      entries.push({ path, folder: folderOf(path), name: baseOf(path), kind: 'skip', reason })
    }
    // Folders are derived from the entries, so one without files doesn't appear, while one that
    // holds only a skipped file does.
    for (const { folder } of entries) this.addFolder(folders, folder)
    return { name, folders: withOwnNames([...folders.values()]), entries }
  }

  async *read(job: ReadJob): AsyncGenerator<ReadEntry> {
    const { entries } = await this.list()
    const files = new Map(this.tree?.files.map(file => [file.path, file]))
    const contents = new ContentStore(this.source.incoming)
    // Gets all entries, not only the wanted ones: a page can show a file that wasn't chosen by
    // itself.
    const local = new LocalFiles(entries, job)
    const stored = new Map<string, StoredContent | null>()
    const wanted = entries.filter(entry => job.wanted.has(entry.path)).sort(byName)
    const taken = new Set<string>()

    const store = async (path: string): Promise<StoredContent | null> => {
      if (isInnerFile(path)) return contents.add([innerBytes(path)])
      const known = stored.get(path)
      // Undefined means not tried yet; null means tried and failed, and such a file isn't read
      // again for the next page that shows it.
      if (known !== undefined) return known
      const file = files.get(path)
      let content: StoredContent | null = null
      try {
        if (file) content = await contents.add(await file.read())
      } catch (error) {
        // A full disk would fail every later file too, so it ends the whole reading. Other errors
        // cost only this file, which then counts as null.
        if (isDiskFull(error)) throw error
      }
      stored.set(path, content)
      return content
    }

    for (const entry of wanted) {
      const fuller = this.naming.fullerPath?.(entry.path)
      // Only the content comes from the fuller file; path, name and kind stay those of the entry.
      // If the tree has no such file, the entry's own is read.
      const file = files.get(fuller ?? '') ?? files.get(entry.path)
      if (!file || entry.kind === 'asset') continue
      const item = await this.itemOf(entry, file, local, store, job).catch(error =>
        unreadable(entry.path, error, this.source.locale),
      )
      if ('skipped' in item) {
        yield item
        continue
      }
      for (const path of item.assets) taken.add(path)
      // Parts are taken after itemOf has stored what this item needs and before the next entry
      // starts storing.
      yield { ...item, parts: contents.takeParts() }
    }
    for (const entry of wanted) {
      // Has to wait for the end of the first loop: only then does "taken" know every asset that
      // went with a page.
      if (entry.kind !== 'asset' || taken.has(entry.path)) continue
      const content = await store(entry.path)
      if (!content) {
        yield { path: entry.path, skipped: t(this.source.locale, 'import.unreadable') }
        continue
      }
      const file = fileOf(entry.name, content)
      const body = fileChipHtml({ ...file, kind: 'copy' })
      // The later spread wins over the empty title, body and files: the note is called like the
      // file and shows nothing but its chip.
      const item = {
        ...emptyItem(entry, files.get(entry.path)),
        ...{ title: entry.name, body, files: [file] },
      }
      yield { ...item, assets: [entry.path], parts: contents.takeParts() }
    }
  }

  close(): void {
    this.tree?.close()
  }

  /**
   * The order of the checks decides. The reason of the naming comes first, and ATTACHED comes
   * before pages, so that a "notes.md" attached to a page stays a file.
   */
  private entryOf({ path, size }: TreeFile, paths: ReadonlySet<string>): FoundEntry {
    const { locale } = this.source
    const file = baseOf(path)
    const extension = fileExtensionOf(file)
    const id = this.naming.idOf?.(path)
    const found = { path, id, folder: folderOf(path), name: this.naming.nameOf(file) }
    const reason = this.naming.skipReason?.(path, paths)
    if (reason) return { ...found, kind: 'skip', reason }
    const isPage = isMarkdown(file) || this.naming.isPage?.(file)
    if (ATTACHED.test(path) && size <= LARGE_FILE_COPY_CEILING_BYTES) {
      return { ...found, kind: 'asset' }
    }
    if (isPage && size <= DIAGRAM_DROP_MAX_BYTES) return { ...found, kind: 'page' }
    if (isExcalidrawFileName(file) && size <= DIAGRAM_DROP_MAX_BYTES) {
      return { ...found, kind: 'diagram' }
    }
    // Markdown too large for a page doesn't become a text here: it goes on as an asset, or is
    // skipped above the ceiling for copies.
    const isText = TEXT_FILE_EXTENSIONS.has(extension) && !isMarkdown(file)
    if (isText && size <= MAX_EDIT_TEXT_BYTES) return { ...found, kind: 'text' }
    if (size > LARGE_FILE_COPY_CEILING_BYTES) {
      return { ...found, kind: 'skip', reason: t(locale, 'import.fileTooLarge') }
    }
    return { ...found, kind: 'asset' }
  }

  private addFolder(folders: Map<string, FoundFolder>, path: string | null): void {
    if (path === null || folders.has(path)) return
    // Parents go in first: for "a/b/c" the map gets "a", "a/b" and "a/b/c". The walk up stops at
    // the root (null) or at a folder already known.
    const parent = folderOf(path)
    this.addFolder(folders, parent)
    folders.set(path, { path, parent, name: this.naming.nameOf(baseOf(path)) })
  }

  private async itemOf(
    entry: FoundEntry,
    file: TreeFile,
    local: LocalFiles,
    store: (path: string) => Promise<StoredContent | null>,
    { board }: ReadJob,
  ): Promise<ReadItem | { path: string; skipped: string }> {
    const { locale } = this.source
    const skip = (reason: string) => ({ path: entry.path, skipped: reason })
    let bytes: Uint8Array
    try {
      bytes = await bytesOf(file)
    } catch {
      return skip(t(locale, 'import.unreadable'))
    }
    // Strict, so that a file in another encoding is skipped with a reason instead of coming in
    // with damaged letters.
    const text = decodeTextFileStrict(bytes)
    if (!text.ok) return skip(t(locale, 'import.notUtf8'))
    const item = emptyItem(entry, file)
    // A text keeps its extension in the title; pages and diagrams lose theirs below.
    if (entry.kind === 'text') return { ...item, title: entry.name, body: text.text, isText: true }
    const title = withoutExtension(entry.name)
    if (entry.kind === 'diagram') {
      const body = excalidrawBodyFromSceneJson(text.text)
      if (!body) return skip(t(locale, 'import.notDiagram'))
      return { ...item, type: 'diagram', title, body }
    }
    // Taken off its object, it is called without "this", so an implementation must not rely on it.
    const { prepare } = this.naming
    const page = prepare
      ? prepare(text.text, title, baseOf(entry.path))
      : readMarkdownFile(text.text, title, board)
    // What prepare declines with null still comes in, as a text under its full name.
    if (!page) return { ...item, title: entry.name, body: text.text, isText: true }
    const converted = await local.convert(entry, page, store, locale)
    // The date in the page wins over that of the file. It has to be set last: an undefined
    // updatedAt in "converted" would otherwise overwrite the file's date.
    return { ...item, ...converted, updatedAt: converted.updatedAt ?? item.updatedAt }
  }
}

// Where our own exports keep the files of pages. Texts among them are files too.
const ATTACHED = /(?:^|\/)(?:_attachments|[^/]+\.assets)\/[nt]_[a-z\d]{16,32}\//

// Without their ids, the folders of two pages called "Встреча" would become one. By their paths, so that
// a later import names them the same.
function withOwnNames(folders: FoundFolder[]): FoundFolder[] {
  const taken = new Set<string>()
  const names = new Map<string, string>()
  // Compared by code units and not by locale, so the numbering depends on the paths alone. The
  // list itself keeps its order.
  for (const { name, parent, path } of folders.toSorted((a, b) => (a.path < b.path ? -1 : 1))) {
    const free = (number: number): string => {
      const wanted = number === 1 ? name : `${name} (${number})`
      // Counts up until the name is free under this parent: with "Встреча" and "Встреча (2)"
      // taken, the third becomes "Встреча (3)".
      return taken.has(`${parent}/${wanted}`) ? free(number + 1) : wanted
    }
    const own = free(1)
    taken.add(`${parent}/${own}`)
    names.set(path, own)
  }
  return folders.map(folder => ({ ...folder, name: names.get(folder.path) ?? folder.name }))
}

/**
 * Builds new arrays and a new map at each call, so items never share them.
 */
function emptyItem(
  { path }: FoundEntry,
  file: TreeFile | undefined,
): Omit<ReadItem, 'title' | 'body'> {
  return {
    updatedAt: file?.changedAt,
    ...{ path, type: 'note', isText: false, tags: [], files: [], parts: new Map() },
    ...{ assets: [], links: [], warnings: [] },
  }
}

/**
 * A file that comes in one piece is returned without a copy, and an empty one, which yields no
 * pieces, becomes an empty buffer.
 */
async function bytesOf(file: TreeFile): Promise<Uint8Array> {
  const parts: Uint8Array[] = []
  for await (const part of await file.read()) parts.push(part)
  return parts.length === 1 && parts[0] ? parts[0] : Buffer.concat(parts)
}

function isMarkdown(name: string): boolean {
  return /\.(?:md|markdown)$/i.test(name)
}

/**
 * "a/b/c.md" gives "a/b"; "c.md" gives null, which stands for the root.
 */
function folderOf(path: string): string | null {
  const end = path.lastIndexOf('/')
  return end < 0 ? null : path.slice(0, end)
}

function baseOf(path: string): string {
  return path.slice(path.lastIndexOf('/') + 1)
}

/**
 * Cuts only the last extension and never a dot at the start: "v1.2.md" becomes "v1.2", and ".env"
 * stays.
 */
function withoutExtension(name: string): string {
  return name.replace(/(?!^)\.[^.]*$/, '')
}
