/*
 * Turns one drop into pages, diagrams, attachments or files for the open page. Dropped files and
 * those found in dropped folders are brought into one shape, Incoming, with a decision on what
 * each becomes. Questions that concern them all, about copy or link and about the place, come
 * before anything is imported. Then a Batch takes the files in order, gathers counts and failures,
 * and reports at the end. Read tokens from the folder scan are revoked on each way out after the
 * scan has found files.
 */
import type { ContainerSource, FileKind } from '../../../shared/channels/files'
import { excalidrawBodyFromSceneJson } from '../../../shared/pages/diagram-body'
import type { Item } from '../../../shared/records'
import { classifyIngest, createOperations, formatFileSize } from '../../items'
import { refreshSoon, useAppStore, workspacePorts } from '../../shell'
import { invoke, localizeIpcError, translateCached as t, useToastStore } from '../../ui'
import { hasDroppedFilePath, pushOverCopyCapToast, resolveContainerSource } from '../attach-file'
import { resolveOperationTransferKinds } from '../large-files'
import { nameWithoutExtension } from '../open-file-import'
import { type ArrivingFile, offerConvertOnOpen } from '../open-pages'
import {
  ensureMirrorFolders,
  itemFolders,
  revokeScanTokens,
  type ScannedFiles,
  scanDroppedDirs,
} from './drop-folders'
import { type DropPayload, InvalidUtf8Error, readFileTextStrict } from './drop-payload'
import { createDropProgress } from './drop-progress'
import {
  type DropBatchSummary,
  type DropFailure,
  dedupeTitle,
  listFailures,
  summaryText,
} from './drop-summary'
import type { OsDropZone } from './os-drop-zone'

/**
 * A null folderId means that no folder of the project was chosen.
 */
interface Place {
  projectId: string
  folderId: string | null
}

// A file on its way in: dropped itself, or found in a dropped folder.
interface Incoming {
  name: string
  size: number
  /**
   * Together with the decision this tells whether the answer given for the whole drop applies to
   * the file.
   */
  hasPath: boolean
  decision: ReturnType<typeof classifyIngest>
  // Null: where the user is.
  place: Place | null
  /**
   * An attachToken, if there is one, lets the same file still be imported as an attachment when
   * its content turns out not to fit.
   */
  readText(): Promise<{ name: string; content: string; attachToken?: string }>
  // Null: the user cancelled.
  containerSource(kind?: FileKind, token?: string): Promise<ContainerSource | null>
  // Only of a dropped one.
  file?: File
}

const toast = useToastStore.getState().push

/**
 * Decisions that keep the file as a file. Copy or link is asked for these before the loop; text
 * pages and diagrams need no such answer.
 */
const ATTACHING: ReadonlySet<string> = new Set(['chip', 'image-insert', 'new-container'])

// Takes in what was dropped outside a text page, one after the other.
export async function routeDroppedFiles(payload: DropPayload, zone: OsDropZone): Promise<void> {
  const place = zone.zone === 'sidebar' ? zone.sidebar : null
  const target = place ?? currentPlace()
  // On a page's body folders are turned down with a warning, but files dropped along with them
  // still go on.
  const canTakeFolders = zone.zone !== 'doc-body' && target !== null
  if (payload.dirs.length > 0 && !canTakeFolders) toast(t('fileTransfer.folderIntoPage'), 'warn')
  const scan = await scanDroppedDirs(canTakeFolders ? payload.dirs : [])
  const total = payload.files.length + scan.entries.length
  // Goes on with no files at all if the scan skipped some, so that tell can list them.
  if (total === 0 && scan.skipped.length === 0) return
  const isMulti = total > 1
  // Dropped files come first and scanned ones last. placeScanned finds its files by this order, so
  // it has to stay.
  const files = [
    ...payload.files.map(file => droppedFile(file, zone.zone, place, isMulti)),
    ...scan.entries.map(entry => scannedFile(entry, target, isMulti)),
  ]

  const attached = files.filter(({ decision }) => ATTACHING.has(decision.kind))
  const kindOf = await resolveOperationTransferKinds(attached)
  // Cancelling this question cancels the whole drop, before a folder or a page has been made.
  if (!kindOf) {
    revokeScanTokens(scan.entries)
    return
  }
  if (target) await placeScanned(files, scan.entries, target)
  // Nobody is asked for each of them where they go.
  const placeless = files.filter(file => !file.place)
  // One question serves them all. If four files lack a place and one of them needs a container,
  // the answer becomes the place of all four. A single file is left to ask for itself.
  if (isMulti && placeless.some(({ decision }) => decision.kind === 'new-container')) {
    const common = await createOperations.placeForFiles()
    if (!common) return revokeScanTokens(scan.entries)
    for (const file of placeless) file.place = common
  }

  // Only a single file dropped while no tab is open is made in the foreground.
  const isBackground = total !== 1 || workspacePorts.openTabIds().length > 0
  // The titles are fetched once; Batch adds its own to the set as it goes.
  const batch = new Batch(isBackground, isMulti, await titlesIn(target))
  const progress = createDropProgress(total)
  try {
    for (const file of files) {
      // A stop leaves the loop but not the function: what was made stays, pictures and chips
      // gathered so far still reach the page, and the summary is shown.
      if (!progress.next()) break
      const isDecided = file.hasPath && ATTACHING.has(file.decision.kind)
      // Undefined leaves the question open for a dropped file until it proves to need a container,
      // such as a drawing that can't be read as a scene. A scanned file in that position becomes a
      // copy without asking.
      const kind = isDecided ? kindOf(file) : file.file ? undefined : 'copy'
      await batch.take(file, kind)
    }
    // Handed over together after the loop, since take merely collects them.
    if (zone.zone === 'doc-body') zone.noteAttach.attachFiles(batch.forPage)
  } finally {
    // Must run when something throws, too, or the progress would stay and the tokens would remain
    // granted. Revoking has to wait for the loop, which reads scanned files through them.
    progress.end()
    revokeScanTokens(scan.entries)
    if (scan.entries.length > 0) refreshSoon()
  }
  batch.tell(scan.skipped)
}

// What one drop has made so far.
class Batch {
  private readonly summary: DropBatchSummary = {
    pages: 0,
    diagrams: 0,
    attachments: 0,
    firstCreatedId: null,
  }
  private readonly failures: DropFailure[] = []
  // What the page takes that they were dropped on.
  readonly forPage: ArrivingFile[] = []

  constructor(
    private readonly background: boolean,
    private readonly isMulti: boolean,
    private readonly titles: Set<string>,
  ) {}

  /**
   * The decision picks the way, but a drawing without a valid scene can still end up in
   * importContainer.
   */
  async take(file: Incoming, kind?: FileKind): Promise<void> {
    const { name, size, decision } = file
    switch (decision.kind) {
      case 'refuse-over-copy-cap':
        if (this.isMulti) this.fail(name, t('fileTransfer.overCopyCapReason'))
        else if (file.file) pushOverCopyCapToast(file.file)
        return
      case 'chip':
      case 'image-insert':
        if (file.file) this.forPage.push({ file: file.file, fileKind: kind })
        return
      case 'new-text-page':
        return this.createPage(file)
      case 'new-diagram':
        return this.createDiagram(file, kind)
      default:
        // A single file is told why it becomes an attachment and not a page. Among several this is
        // passed over.
        if (!this.isMulti && decision.reason === 'oversized') {
          toast(t('fileTransfer.tooLargeForPage', { name, size: formatFileSize(size) }), 'warn')
        }
        return this.importContainer(file, kind)
    }
  }

  tell(skipped: readonly DropFailure[]): void {
    const { summary, failures } = this
    const { firstCreatedId } = summary
    const lost = [...failures, ...skipped]
    // Silent if nothing was lost and nothing was made in the background: a single page made in the
    // foreground needs no toast to open it.
    if (!(firstCreatedId && this.background) && lost.length === 0) return
    // The summary gets failed files by name but skipped ones just as a number. The list behind the
    // button shows both.
    const failedNames = failures.map(({ name }) => name)
    const actions = [
      ...(firstCreatedId
        ? [
            {
              label: t('fileTransfer.open'),
              onClick: () => useAppStore.getState().openItem(firstCreatedId),
            },
          ]
        : []),
      ...(lost.length > 0
        ? [{ label: t('fileTransfer.show'), onClick: () => listFailures(lost) }]
        : []),
    ]
    const text = summaryText(summary, failedNames, skipped.length)
    toast(text, firstCreatedId ? 'info' : 'error', { actions })
  }

  private async createPage(file: Incoming): Promise<void> {
    const text = await this.read(file)
    if (!text) return
    // Deduplicated right before creating, as count adds each new title: a second file of the same
    // name in this drop meets the title of the first.
    const title = dedupeTitle(this.titles, text.name)
    const page = { title, templateBody: text.content, bodyFormat: 'text' } as const
    this.count('pages', await this.create('note', page, file.place), title)
  }

  private async createDiagram(file: Incoming, kind?: FileKind): Promise<void> {
    const text = await this.read(file)
    if (!text) return
    const { name, content, attachToken } = text
    const templateBody = excalidrawBodyFromSceneJson(content)
    if (!templateBody) {
      // A scanned file without an attachToken ends here as a failure. A dropped file, or a scanned
      // one with the token, is kept as an attachment instead.
      if (!file.file && !attachToken) {
        this.fail(name, t('codeFileDrop.notExcalidrawScene', { name }))
        return
      }
      if (file.file) toast(t('codeFileDrop.notExcalidrawScene', { name }), 'warn')
      return this.importContainer(file, kind, attachToken)
    }
    const title = dedupeTitle(this.titles, nameWithoutExtension(name))
    const item = await this.create('diagram', { title, templateBody }, file.place)
    this.count('diagrams', item, title)
    // The token was for the fallback to an attachment, which isn't needed now. A failure to give
    // it back doesn't spoil the finished diagram.
    if (attachToken) invoke('files:revoke-read-grants', { tokens: [attachToken] }).catch(() => {})
  }

  private async importContainer(file: Incoming, kind?: FileKind, token?: string): Promise<void> {
    const { name, place } = file
    const { background } = this
    try {
      const source = await file.containerSource(kind, token)
      // The user cancelled, which is no failure: nothing is recorded and the next file follows.
      if (!source) return
      const imported = place
        ? await createOperations.importContainerInProject(source, place.projectId, place.folderId, {
            background,
          })
        : await createOperations.requestImportContainer(source, { background })
      if (!imported) return
      offerConvertOnOpen(imported.file)
      this.count('attachments', imported.item, imported.item.title)
    } catch (error) {
      console.error('Container import failed', error)
      this.report(name, localizeIpcError(error, t('fileTransfer.importFailed', { name })), 'error')
    }
  }

  /**
   * Null means that the failure has been reported already, so callers just return.
   */
  private async read(file: Incoming) {
    const { name } = file
    try {
      return await file.readText()
    } catch (error) {
      if (error instanceof InvalidUtf8Error) {
        this.report(name, t('fileTransfer.notUtf8', { name }), 'warn')
      } else {
        console.error('Failed to read dropped file', error)
        this.report(name, localizeIpcError(error, t('fileTransfer.readFailed')), 'error')
      }
      return null
    }
  }

  private create(
    type: 'note' | 'diagram',
    page: { title: string; templateBody: string; bodyFormat?: 'text' },
    place: Place | null,
  ): Promise<Item | null> {
    const options = { ...page, background: this.background }
    return place
      ? createOperations.createInProject(type, place.projectId, place.folderId, options)
      : createOperations.requestCreate(type, options)
  }

  private count(
    kind: 'pages' | 'diagrams' | 'attachments',
    item: Item | null,
    title: string,
  ): void {
    // Without an item the title stays free for the next file and nothing is counted.
    if (!item) return
    this.titles.add(title)
    this.summary[kind] += 1
    // Keeps the first item of the drop, whichever kind it is; the toast's button opens that one.
    this.summary.firstCreatedId ??= item.id
  }

  // Of several files the user hears once, at the end.
  private report(name: string, reason: string, level: 'warn' | 'error'): void {
    if (this.isMulti) this.fail(name, reason)
    else toast(reason, level)
  }

  private fail(name: string, reason: string): void {
    console.error('[drop]', name, reason)
    this.failures.push({ name, reason })
  }
}

function droppedFile(
  file: File,
  zone: OsDropZone['zone'],
  place: Place | null,
  multi: boolean,
): Incoming {
  const { name, size } = file
  const hasPath = hasDroppedFilePath(file)
  // readText gives the name with its extension. createPage passes it on like that, while
  // createDiagram cuts the extension off.
  return {
    name,
    size,
    hasPath,
    decision: classifyIngest(file, { zone, source: hasPath ? 'disk-grant' : 'bytes', multi }),
    place,
    // Reads strictly: an InvalidUtf8Error from here is what Batch.read reports as a text that
    // isn't UTF-8.
    readText: async () => ({ name, content: await readFileTextStrict(file) }),
    containerSource: kind => resolveContainerSource(file, kind),
    file,
  }
}

function scannedFile(
  entry: ScannedFiles['entries'][number],
  place: Place | null,
  multi: boolean,
): Incoming {
  // Classified as if dropped on the sidebar, wherever the folder was let go, since a scanned file
  // never goes into a page's text.
  const { name, size } = entry
  return {
    name,
    size,
    hasPath: true,
    decision: classifyIngest(entry, { zone: 'sidebar', source: 'disk-grant', multi }),
    place,
    readText: () => invoke('files:readImportText', { token: entry.token }),
    // The defaults apply when take passes undefined: a copy, read through the entry's own token. A
    // token from readText takes precedence over that one.
    containerSource: async (fileKind = 'copy', token = entry.token) => ({
      kind: 'token',
      token,
      fileKind,
    }),
  }
}

// Each into the folder that stands for its own. Without these all come into the target.
async function placeScanned(
  files: readonly Incoming[],
  entries: ScannedFiles['entries'],
  { projectId, folderId }: Place,
): Promise<void> {
  if (entries.length === 0) return
  try {
    const paths = entries.map(({ relDir }) => relDir)
    const folders = await ensureMirrorFolders(itemFolders, projectId, folderId, paths)
    refreshSoon()
    entries.forEach((entry, index) => {
      // Counts from the end, where the scanned files are. With 2 dropped and 3 scanned, entry 0 is
      // files[5 - 3 + 0], the third.
      const file = files[files.length - entries.length + index]
      const mirrored = folders.get(entry.relDir)
      // A folder missing from the map leaves the file in the target, the place it was built with.
      if (file && mirrored) file.place = { projectId, folderId: mirrored }
    })
  } catch (error) {
    // The drop isn't given up: places are set after all folders are there, so on an error from
    // making them each file still has the target.
    console.error('[drop] зеркалирование папок не удалось', error)
  }
}

function currentPlace(): Place | null {
  const { currentProjectId: projectId } = useAppStore.getState()
  return projectId ? { projectId, folderId: null } : null
}

/**
 * If the list can't be fetched the set starts empty, and titles are then kept apart just within
 * this drop.
 */
async function titlesIn(place: Place | null): Promise<Set<string>> {
  if (!place) return new Set()
  // The list on screen can be another project's.
  const items = await invoke('items:list', { projectId: place.projectId }).catch(() => [])
  return new Set(items.map(({ title }) => title))
}
