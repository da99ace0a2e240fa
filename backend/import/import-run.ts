/*
 * Brings the entries of one chosen source into a project and reports what came of it. Planning
 * gives new pages their id, slug and address, reading then delivers entries in batches that are
 * written in slices, and relinking finally leads old links to the pages that replaced deleted
 * ones. The steps share maps and sets keyed mostly by the entry's path in the source, so an
 * instance serves a single run. Cancelling aborts one signal that the steps look at between their
 * writes.
 */
import { setImmediate as nextTurn } from 'node:timers/promises'
import { kanbanColumnLabel } from '../../shared/board/column-labels'
import { ARCHIVED_STATUS } from '../../shared/board/columns'
import { keyAfter } from '../../shared/board/order-keys'
import { getDefaultPriorityId, normalizePrioritySettings } from '../../shared/board/priorities'
import { localizedPriorityLevelLabel } from '../../shared/board/priority-labels'
import type { ImportProgress, ImportReport } from '../../shared/channels/import'
import type { ItemTarget } from '../../shared/editor'
import { uriOfItem } from '../../shared/items/uri'
import { pickNextLabelColor } from '../../shared/projects/label-colors'
import { normalizeLabelPalette } from '../../shared/projects/label-palette'
import type { Label } from '../../shared/records'
import { type Translate, t } from '../../shared/translate'
import { enterBlob } from '../attachments/collect'
import type { Basis } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import { insertFile } from '../files/records'
import { createItemFolder, nextFolderOrder } from '../item-folders/store'
import { lastSidebarRank } from '../items/places'
import { readBody } from '../items/rows'
import { slugOfTitle } from '../items/slugs'
import { changeItem, insertItem, newItemId } from '../items/write'
import { boardsOf } from '../kanban/boards'
import { hasProject, requireProject, touchProject } from '../projects/store'
import { type KnownSource, knownEntries, rememberEntry } from './memory'
import { PlannedSlugs } from './planned-slugs'
import { readSource } from './reading'
import { writeInSlices } from './slices'
import {
  byName,
  type ChosenSource,
  type Contents,
  type FoundEntry,
  type FoundFolder,
  idOf,
  type ReadEntry,
  type ReadItem,
  type ReadJob,
} from './source'

/**
 * The shortest time between two progress events; the closing one doesn't wait for it.
 */
const PROGRESS_MS = 250
/**
 * Warnings beyond this number are left out of the report.
 */
const MAX_WARNINGS = 500
/**
 * After this many newly planned pages the loop lets the event loop run once, so a large source
 * doesn't block everything else.
 */
const PLANNED_AT_ONCE = 500

/**
 * The lookbehind keeps it from matching in the middle of a longer word: n_ab1 is found after a
 * quote or a slash, but not within open_n_ab1.
 */
const ITEM_ID = /(?<![a-z\d_])[nd]_[a-z\d]+/g
const isDrawing = (id: string) => id.startsWith('d_')
// Up to the block that it names.
const ADDRESS = /(?<=<a href=")zelkora:[^"#]*(?=[^>]* data-zelkora-item-id="([nd]_[a-z\d]+)")/g

// Brings what is missing of one source into a project.
export class ImportRun {
  readonly report: ImportReport
  private readonly stop = new AbortController()
  private readonly entries: ReadonlyMap<string, FoundEntry>
  private readonly folders: ReadonlyMap<string, Contents['folders'][number]>
  /**
   * From a folder's path in the source to its id in the store.
   */
  private readonly folderIds = new Map<string, string>()
  // In the order of their names, whichever comes first; and where they begin in each outer one.
  private readonly folderPlaces: ReadonlyMap<string, number>
  private readonly folderStarts = new Map<string | null, number>()
  /**
   * By lower-case name; the project's palette is read into it when the first label is needed.
   */
  private readonly labels = new Map<string, Label>()
  /**
   * By path in the source. Pages that are already in the store have no slug here, only their
   * address.
   */
  private readonly items = new Map<string, ItemTarget & { slug?: string }>()
  // Pages that came before and were deleted, with those that take their place.
  private readonly replaced = new Map<string, ItemTarget>()
  // The place of the last page that came into a folder of the store.
  private readonly lastRanks = new Map<string | null, string>()
  /**
   * Paths that this run has to bring: all but skipped entries and those with an address from an
   * earlier import. Its size is the total of the progress.
   */
  private readonly wanted = new Set<string>()
  // The items that links lead to, and those that are there.
  private readonly linked: string[] = []
  private readonly present = new Set<string>()
  /**
   * Paths that were written or given up with a reason; both bring the progress forward.
   */
  private readonly done = new Set<string>()
  private toldAt = 0
  /**
   * The last item that got files. One is enough, since a single event is sent at the end.
   */
  private withFiles: string | null = null

  constructor(
    private readonly context: Basis & { blobs: BlobFiles },
    private readonly source: ChosenSource,
    private readonly projectId: string,
    contents: Contents,
    // None: a single page, which may come again and again.
    private readonly known: KnownSource | null,
  ) {
    this.entries = new Map(contents.entries.map(entry => [entry.path, entry]))
    this.folders = new Map(contents.folders.map(folder => [folder.path, folder]))
    this.folderPlaces = new Map(
      contents.folders.toSorted(byName).map(({ path }, place) => [path, place]),
    )
    this.report = {
      ...{ projectId, pages: 0, textPages: 0, diagrams: 0, links: 0, attachments: 0 },
      ...{ skipped: [], warnings: [], cancelled: false },
    }
    for (const { kind, path, reason = '' } of contents.entries) {
      if (kind === 'skip') this.report.skipped.push({ relPath: path, reason })
    }
  }

  cancel(): void {
    this.stop.abort()
  }

  private get isCancelled(): boolean {
    return this.stop.signal.aborted
  }

  /**
   * The order matters: reading hands on the items and wanted paths that planning has collected,
   * and relinking leads to pages that must have been written by then.
   */
  async run(): Promise<ImportReport> {
    const { context, report } = this
    await this.plan()
    await context.blobs.makeFolder()
    await this.readAll()
    if (!this.isCancelled) await this.relink()
    // A cancel that comes too late doesn't count: with 40 paths wanted and 40 done, the import is
    // reported as complete.
    report.cancelled = this.isCancelled && this.done.size < this.wanted.size
    // A page may link to one that is written after it, so links are counted only once it is
    // settled which items are present.
    report.links = this.linked.filter(id => this.present.has(id)).length
    // A lasting write: with it all that came before outlives a power cut.
    context.store.write(() => touchProject(context, this.projectId))
    if (!report.cancelled) this.tell('', true)
    context.emit('items:changed', { projectId: this.projectId })
    // The search reads the new files from now on.
    if (this.withFiles) context.emit('files:changed', { itemId: this.withFiles })
    return report
  }

  // Every page has its id before it is there: links to it are right from the start, whatever
  // comes in between, and those to pages that a stopped import left out work once they come.
  private async plan(): Promise<void> {
    const { known, projectId: project_id } = this
    const { store } = this.context
    const before = known && knownEntries(store, known)
    const slugs = new PlannedSlugs(store, project_id)
    const planned: { path: string; itemId: string }[] = []
    for (const entry of this.entries.values()) {
      const { kind, name, path } = entry
      if (kind === 'skip') continue
      // A page that came before is one of three cases. With an address it is in the store, and
      // only its target is noted. Still planned, it keeps the id from the earlier run. With
      // neither, it gets a new id, and the old one is noted as replaced.
      const earlier = before?.get(idOf(entry))
      const href = earlier?.address
      if (!href) this.wanted.add(path)
      // An asset gets no target of its own; it is remembered under the item that brings it.
      if (kind === 'asset') continue
      if (href) {
        this.items.set(path, { itemId: earlier.itemId, href })
        this.present.add(earlier.itemId)
        continue
      }
      const type = kind === 'diagram' ? 'diagram' : 'note'
      const itemId = earlier?.isPlanned ? earlier.itemId : newItemId(type)
      const slug = slugs.next(name, itemId)
      const target = { itemId, slug, href: uriOfItem({ project_id, type, slug }) }
      this.items.set(path, target)
      if (earlier?.isPlanned) continue
      planned.push({ path, itemId })
      if (earlier) this.replaced.set(earlier.itemId, target)
      if (planned.length % PLANNED_AT_ONCE === 0) await nextTurn()
    }
    // A single page has no memory, so it gets a new id each time and there is no plan to keep.
    if (!known) return
    await writeInSlices(store, planned, {
      // False marks the id as planned only; writeItem stores the same entry with true once the
      // page is there.
      write: ({ itemId, path }) => this.remember(path, itemId, false),
      isStopped: () => this.isCancelled,
    })
  }

  private async readAll(): Promise<void> {
    const { context, items, wanted } = this
    const { incoming } = context.blobs
    const source = { ...this.source, incoming }
    const job = { items, wanted, board: this.boardNames() }
    for await (const { entries = [] } of readSource({ source, job }, this.stop.signal)) {
      // Cancelling is looked at before and after, as it may happen while the batch is being
      // written. Leaving the loop early also calls the iterator's return, if it has one.
      if (!this.isCancelled) await this.write(entries, incoming.key)
      if (this.isCancelled) return
    }
  }

  private boardNames(): ReadJob['board'] {
    const { context, projectId, source } = this
    const translate: Translate = (key, params) => t(source.locale, key, params)
    const { columns } = boardsOf(context).boardOf(projectId)
    const { levels } = normalizePrioritySettings(context.settings.get().priorities)
    // Leads from the labels as they read in the source's language back to ids. Later pairs
    // overwrite earlier ones, so a column that is labelled like the archive wins over it.
    return {
      status: new Map([
        [translate('siteExport.boardArchive'), ARCHIVED_STATUS],
        ...columns.map(each => [kanbanColumnLabel(each, translate), each.id] as const),
      ]),
      priority: new Map(
        levels.map(each => [localizedPriorityLevelLabel(each, translate), each.id]),
      ),
    }
  }

  private async write(entries: readonly ReadEntry[], key: Uint8Array | null): Promise<void> {
    const { context, report } = this
    const { blobs, log, now, store } = context
    // Keyed by hash, so a part that several entries of the batch share is taken once. This is
    // awaited before the items are written, so their parts are entered in the store by then.
    const parts = new Map(entries.flatMap(entry => ('parts' in entry ? [...entry.parts] : [])))
    if (parts.size > 0) {
      await blobs.take(parts, key, () =>
        store.writeBehind(() => {
          for (const hash of parts.keys()) enterBlob(store, hash, now())
        }),
      )
    }
    // What is skipped counts as done too; otherwise the progress would never reach its total.
    const skip = (path: string, reason: string) => {
      report.skipped.push({ relPath: path, reason })
      this.done.add(path)
    }
    const boards = boardsOf(context)
    const status = boards.firstColumn(this.projectId)
    const priority = getDefaultPriorityId(context.settings.get().priorities)
    await writeInSlices(store, entries, {
      isStopped: () => this.isCancelled,
      write: entry => {
        if ('skipped' in entry) return
        try {
          this.writeItem(entry, status, priority)
        } catch (error) {
          // What was made with it is taken back.
          this.folderIds.clear()
          throw error
        }
      },
      // The report is brought up to date here and not in write, so an entry whose writing throws
      // isn't counted as a page.
      written: done => {
        for (const entry of done) {
          if ('skipped' in entry) skip(entry.path, entry.skipped)
          else this.count(entry)
        }
        this.tell(done.at(-1)?.path ?? '')
      },
      failed: ({ path }, error) => {
        // Without its project nothing else can be written either.
        if (!hasProject(store, this.projectId)) throw error
        log.error('import', error)
        skip(path, t(this.source.locale, 'import.notSaved'))
      },
    })
  }

  private writeItem(item: ReadItem, status: string, priority: string): void {
    const { context, projectId } = this
    const { store } = context
    // A path that the plan doesn't hold gets its id here and a slug from its title.
    const { itemId = newItemId(item.type), slug = slugOfTitle(item.title) } =
      this.items.get(item.path) ?? {}
    const folderId = this.folderId(this.entries.get(item.path)?.folder ?? null)
    const now = context.now().toISOString()
    // If the source gives only one of the two dates, it serves for both; if it gives none, both
    // are the time of writing.
    const { createdAt, updatedAt } = item
    insertItem(
      context,
      {
        ...{ type: item.type, title: item.title, body: item.body },
        ...{ project_id: projectId, sidebar_folder_id: folderId, status, priority },
        body_format: item.isText ? 'text' : 'html',
        sidebar_rank: this.nextRank(folderId),
        // Some differ only in their case.
        labels: [...new Set(item.tags.map(tag => this.labelOf(tag)))],
        ...item.schedule,
        ...(item.card && { ...item.card, on_board: true }),
      },
      {
        ...{ id: itemId, slug },
        created_at: createdAt ?? updatedAt ?? now,
        updated_at: updatedAt ?? createdAt ?? now,
      },
    )
    for (const file of item.files) insertFile(store, itemId, { ...file, kind: 'copy' })
    if (item.files.length > 0) this.withFiles = itemId
    // The assets are remembered with the item's own id, so a later run finds them under the page
    // that brought them.
    for (const path of [item.path, ...item.assets]) this.remember(path, itemId, true)
  }

  private remember(path: string, itemId: string, isWritten: boolean): void {
    const entry = this.entries.get(path)
    if (!this.known || !entry) return
    rememberEntry(this.context.store, this.known.id, idOf(entry), itemId, isWritten)
  }

  private count({ assets, files, links, path, warnings }: ReadItem): void {
    const { report } = this
    const kind = this.entries.get(path)?.kind
    if (kind === 'page') report.pages += 1
    if (kind === 'text') report.textPages += 1
    if (kind === 'diagram') report.diagrams += 1
    // Notes and e-mails hold their files themselves.
    const fresh = assets.filter(asset => this.wanted.has(asset) && !this.done.has(asset))
    // An asset that two pages use counts with the first: of 3 assets with 1 already done, 2 are
    // added. An item without assets adds the number of its files.
    report.attachments += assets.length > 0 ? fresh.length : files.length
    this.linked.push(...links)
    this.present.add(this.items.get(path)?.itemId ?? '')
    this.addWarnings(warnings)
    for (const done of [path, ...fresh]) this.done.add(done)
  }

  private addWarnings(warnings: readonly string[]): void {
    const { report } = this
    for (const warning of warnings) {
      if (report.warnings.length < MAX_WARNINGS) report.warnings.push(warning)
    }
  }

  // An id of the store; folders are made when something comes into them.
  private folderId(path: string | null): string | null {
    const folder = path === null ? undefined : this.folders.get(path)
    if (!folder) return null
    const { store } = this.context
    const known = this.folderIds.get(folder.path)
    if (known) return known
    // The outer folder comes first, as the row needs its id. The recursion ends at a known folder,
    // or at a path that is null or not in the source, which stands for the top level.
    const parentId = this.folderId(folder.parent)
    // IS also matches a null parent, which = would never do in SQL. A folder that already has this
    // name in the same place is used again, whether this import made it or not.
    const found = store.get<{ id: string }>(
      'SELECT id FROM item_folders WHERE project_id = ? AND parent_id IS ? AND name = ?',
      ...[this.projectId, parentId, folder.name],
    )
    const { id } =
      found ??
      createItemFolder(store, this.projectId, folder.name, parentId, this.orderOf(folder, parentId))
    this.folderIds.set(folder.path, id)
    return id
  }

  private orderOf({ path }: Pick<FoundFolder, 'path'>, parentId: string | null): number {
    // The start is asked for once per parent and kept, since each folder made afterwards would
    // shift it. With a start of 5, the places 0 and 3 give 5 and 8: gaps remain, but the order by
    // name holds even if the later folder is made first.
    const start =
      this.folderStarts.get(parentId) ??
      nextFolderOrder(this.context.store, this.projectId, parentId)
    this.folderStarts.set(parentId, start)
    return start + (this.folderPlaces.get(path) ?? 0)
  }

  private nextRank(folderId: string | null): string {
    // The store is asked only for the first page in each folder; from then on every key follows
    // the one before, so pages stand in the order in which they were written.
    const last = this.lastRanks.get(folderId)
    const rank = last
      ? keyAfter(last)
      : lastSidebarRank(this.context.store, this.projectId, folderId)
    this.lastRanks.set(folderId, rank)
    return rank
  }

  private labelOf(name: string): Label {
    if (this.labels.size === 0) {
      const { label_palette } = requireProject(this.context.store, this.projectId)
      for (const label of normalizeLabelPalette(label_palette)) {
        this.labels.set(label.name.toLowerCase(), label)
      }
    }
    const key = name.toLowerCase()
    const label = this.labels.get(key) ?? {
      name,
      color: pickNextLabelColor([...this.labels.values()]),
    }
    // Names that differ only in case get the very same object back, so the Set in writeItem holds
    // it once. The spelling that came first stays, and new labels count when the next colour is
    // picked.
    this.labels.set(key, label)
    return label
  }

  // A page or drawing that its user had deleted came anew: what led to the old one leads to it.
  private async relink(): Promise<void> {
    const { context, projectId, replaced } = this
    const { store } = context
    // A set, so a page that links to several replaced items is rewritten once.
    const pages = new Set<string>()
    for (const oldId of replaced.keys()) {
      const linking = store.all<{ id: string }>(
        `SELECT source_id AS id FROM item_links JOIN items ON items.id = source_id
         WHERE target = ? AND item_links.project_id = '' AND deleted_at IS NULL`,
        oldId,
      )
      for (const { id } of linking) pages.add(id)
    }
    // The query finds every page of the project that shows some drawing, not just a replaced one;
    // the comparison of the bodies below leaves the others alone.
    if ([...replaced.keys()].some(isDrawing)) {
      // A drawing that a page shows is no link of it.
      const showing = store.all<{ id: string }>(
        `SELECT items.id FROM items JOIN item_bodies ON item_id = items.id
         WHERE project_id = ? AND deleted_at IS NULL AND instr(body, 'data-diagram-id=') > 0`,
        projectId,
      )
      for (const { id } of showing) pages.add(id)
    }
    await writeInSlices(store, [...pages], {
      write: id => {
        const before = readBody(store, id)
        // Addresses have to go first: ADDRESS reads the old id from the attribute behind the
        // address, and ITEM_ID then replaces that id. The other way round, the id would already be
        // new, replaced would have no entry for it, and the old address would stay.
        const body = before
          .replace(ADDRESS, (old, itemId: string) => replaced.get(itemId)?.href ?? old)
          .replace(ITEM_ID, old => replaced.get(old)?.itemId ?? old)
        // Without a difference nothing is written, so the page isn't changed for no reason.
        if (body !== before) changeItem(context, id, { body })
      },
      failed: (_, error) => context.log.error('import', error),
      isStopped: () => this.isCancelled,
    })
  }

  private tell(file: string, isLast = false): void {
    const total = this.wanted.size
    // The closing event reports the total as done, so the progress ends full whatever was counted.
    const progress: ImportProgress = { done: isLast ? total : this.done.size, total, file }
    const time = performance.now()
    // An event 100 ms after the last one is dropped, one after 300 ms is sent. Dropping loses
    // nothing, as each event carries the whole count.
    if (!isLast && time - this.toldAt < PROGRESS_MS) return
    this.toldAt = time
    this.context.emit('import:progress', progress)
  }
}
