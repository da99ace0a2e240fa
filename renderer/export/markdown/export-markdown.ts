/*
 * Exports one page, or the pages and diagrams of one or all projects, as Markdown files with what
 * they show. The user picks a destination first, and its token goes with what is sent there
 * afterwards. MarkdownOutput converts page by page through one shared plan and sends each page's
 * text at once, while attachments and the list of written items wait for finish. Diagrams are
 * drawn before the text that links to them is sent, since the link depends on whether there is a
 * picture.
 */
import type { ExportDestination, ExportOutcome } from '../../../shared/channels/export'
import type { Item, ItemSummary, Project } from '../../../shared/records'
import { isPage } from '../../../shared/records'
import { renderDiagramExportPng } from '../../diagrams'
import { readItems } from '../../items'
import { invoke, translateCached as t, userError, useToastStore } from '../../ui'
import { isLockGated } from '../../workspace'
import { splitName } from '../file-names'
import { sendDiagram, sendFiles } from '../send-files'
import { bodyOf, isLockedPage, readAttachedFiles, storeOpenTabs } from '../stored-items'
import { taskFields } from '../task-facts'
import { addPage, Entries, type PageSurroundings } from './page-markdown'
import { ExportPlanBuilder } from './plan'
import { suggestedPageFileName } from './text-page-name'
import { layOutTree } from './tree-plan'

export type MarkdownExportScope =
  { mode: 'page'; itemId: string } | { mode: 'project'; projectId: string } | { mode: 'all' }

// Null: the user cancelled.
export function runMarkdownExport(scope: MarkdownExportScope): Promise<ExportOutcome | null> {
  if (scope.mode === 'page') return exportPage(scope.itemId)
  return exportTree(scope.mode === 'project' ? scope.projectId : null)
}

// One page as a file, with what it shows in a folder beside it.
async function exportPage(itemId: string): Promise<ExportOutcome | null> {
  await storeOpenTabs()
  const suggestedName = suggestedPageFileName(await readOpenPage(itemId))
  const place = await invoke('export:md:pick-dest', { kind: 'file', suggestedName })
  if (!place) return null
  // The user chose for minutes perhaps.
  await storeOpenTabs()
  // Read afresh, since the text may have changed during the dialog; this also refuses a page that
  // was deleted or locked meanwhile.
  const item = await readOpenPage(itemId)
  // Splits at both kinds of separator, so "C:\notes\plan.md" and "/notes/plan.md" both give
  // "plan.md". The chosen name also names the folder beside it, here "plan.assets".
  const fileName = place.destPath.split(/[\\/]/).at(-1) ?? suggestedName
  const output = new MarkdownOutput(place, await readTaskFields(await invoke('projects:list')))
  // A page with a lock that is open shows its files, too.
  const files = await readAttachedFiles([{ ...item, locked: false }])
  // With no entries there is no other exported file to link to, so diagrams are planned as
  // pictures inside the assets folder.
  await output.addPage(item, fileName, {
    entries: new Entries([]),
    attachedFiles: files.get(item.id) ?? [],
    assetsRoot: `${splitName(fileName).base}.assets`,
  })
  return output.finish()
}

// A project's pages and diagrams, or those of all, in a folder.
async function exportTree(projectId: string | null): Promise<ExportOutcome | null> {
  const place = await invoke('export:md:pick-dest', { kind: 'dir' })
  if (!place) return null
  const progress = showProgress(place.token)
  try {
    const outcome = await writeTree(place, projectId, progress)
    // Null comes from a stop between entries or from a last write without an answer; in both cases
    // the token is given up.
    if (!outcome) await invoke('export:drop', { token: place.token })
    return outcome
  } catch (error) {
    // A failure of this call is swallowed, or it would hide the error that ended the export.
    await invoke('export:drop', { token: place.token }).catch(() => {})
    throw error
  } finally {
    progress.end()
  }
}

// Years of notes take minutes: one page at a time is read, converted and handed over. Null: the
// user has stopped it.
async function writeTree(
  place: ExportDestination,
  projectId: string | null,
  progress: Progress,
): Promise<ExportOutcome | null> {
  await storeOpenTabs()
  const all = await invoke('projects:list')
  const projects = projectId ? all.filter(({ id }) => id === projectId) : all
  if (projects.length === 0) throw userError(t('mdExport.projectNotFound'))
  const items = await readItems(projectId)
  const foldersByProject = new Map()
  for (const { id } of projects) {
    foldersByProject.set(id, await invoke('item-folders:list', { project_id: id }))
  }
  const output = new MarkdownOutput(place, await readTaskFields(projects))
  const lockedCount = items.filter(isLockedPage).length
  if (lockedCount > 0) output.warn(t('markdownExport.lockedPagesSkipped', { count: lockedCount }))

  // The callback fetches the stored item when the layout asks for it, and falls back to the listed
  // one if the read gives nothing.
  const layout = await layOutTree(
    { items, projects, foldersByProject, multiProject: !projectId },
    async item => (await readItem(item)) ?? item,
  )
  // The pictures first: no page may lead to one that isn't there.
  const left = new Set<string>()
  // Diagrams give 0 and pages 1, so diagrams come first. The sort is stable and makes a copy, so
  // the layout's order holds within each group.
  const inOrder = layout.toSorted((a, b) => Number(isPage(a.item)) - Number(isPage(b.item)))
  let entries: Entries | null = null
  for (const [done, { item, relPath, assetsRoot, kind }] of inOrder.entries()) {
    // Checked before each entry, so a stop takes effect between two entries and not in the middle
    // of one.
    if (progress.isStopped) return null
    progress.show(done, inOrder.length)
    if (kind === 'diagram') {
      if (!(await output.addDiagram(item.id, relPath))) left.add(item.id)
      continue
    }
    // Built at the first page, when the sort guarantees that the diagrams have been tried and the
    // set of failed ones is complete. Building it earlier would let pages link to pictures that
    // were never made.
    entries ??= new Entries(layout.filter(entry => !left.has(entry.item.id)))
    const [page, attachedFiles] = await Promise.all([
      readItem(item),
      invoke('files:list', { itemId: item.id }),
    ])
    // The list may be minutes old, so a page deleted or locked since then is passed over here.
    if (!page || isLockedPage(page)) continue
    await output.addPage(page, relPath, { entries, attachedFiles, assetsRoot })
  }
  // The last point where a stop counts: the next toast has no button.
  if (progress.isStopped) return null
  progress.showLast()
  return output.finish()
}

const readItem = ({ id }: ItemSummary) => invoke('items:get', { id })

async function readOpenPage(id: string): Promise<Item> {
  const item = await invoke('items:get', { id })
  if (!item) throw userError(t('mdExport.pageNotFound'))
  if (!isPage(item)) throw userError(t('mdExport.onlyPages'))
  if (isLockGated(id, item.locked)) throw userError(t('markdownExport.pageLocked'))
  return item
}

async function readTaskFields(projects: readonly Project[]): Promise<PageSurroundings['fieldsOf']> {
  const boards = await invoke('settings:get')
  const place = { boards, spaces: await invoke('folders:list') }
  // Settings and folders are read beforehand because conversion is synchronous and can't wait for
  // them. An item whose project isn't in the list gets no fields.
  return item => {
    const project = projects.find(({ id }) => id === item.project_id)
    return project ? taskFields(item, project, place) : {}
  }
}

// Sends each page with what it shows, and keeps only what is still to come.
class MarkdownOutput {
  private readonly plan = new ExportPlanBuilder()
  /**
   * Keyed by path, since several pages may each keep a picture of the same diagram in their own
   * folder. Failures are keyed by id, as a diagram that can't be drawn is not tried again for
   * another path.
   */
  private readonly drawn = new Set<string>()
  private readonly items: { itemId: string; relPath: string }[] = []
  // Why there is no picture of a diagram.
  private readonly failures = new Map<string, string>()

  constructor(
    private readonly place: ExportDestination,
    private readonly fieldsOf: PageSurroundings['fieldsOf'],
  ) {}

  warn(text: string): void {
    this.plan.warn(text)
  }

  async addPage(
    item: Item,
    relPath: string,
    surroundings: Omit<PageSurroundings, 'fieldsOf' | 'titles' | 'without'>,
  ): Promise<void> {
    const { fieldsOf, failures: without } = this
    const titles = await readTitlesIn(item, surroundings.entries)
    // May run twice for one page. The second run sees the diagrams that failed in between, because
    // "without" is the live failures map. Repeating adds nothing double: takePage has emptied the
    // files, and attachments and warnings are kept by key or as a set.
    const convert = () => {
      addPage(item, relPath, { ...surroundings, fieldsOf, titles, without }, this.plan)
      return this.plan.takePage()
    }
    let { files, diagrams } = convert()
    let areDrawn = true
    for (const { itemId, destRelPath } of diagrams) {
      if (!(await this.addDiagram(itemId, destRelPath))) areDrawn = false
    }
    // If one of two diagrams fails, the first conversion holds a link to a missing picture. The
    // text is made again before anything is sent, and keeps the link to the one that was drawn.
    if (!areDrawn) files = convert().files
    await sendFiles(this.place.token, files)
    this.items.push({ itemId: item.id, relPath })
  }

  // Whether there is a picture of it.
  async addDiagram(id: string, destRelPath: string): Promise<boolean> {
    if (this.drawn.has(destRelPath)) return true
    if (this.failures.has(id)) return false
    const drawn = await drawDiagram(id)
    if (typeof drawn === 'string') {
      this.failures.set(id, drawn)
      return false
    }
    await sendDiagram(this.place.token, { png: drawn, destRelPath })
    this.drawn.add(destRelPath)
    this.items.push({ itemId: id, relPath: destRelPath })
    return true
  }

  async finish(): Promise<ExportOutcome | null> {
    const { token } = this.place
    const { attachments, warnings } = this.plan.build()
    // Page texts and pictures have gone out already, so both lists are empty; the attachments and
    // the list of items remain.
    const last = { files: [], diagrams: [], items: this.items }
    const answer = await invoke('export:md:write', { token, attachments, ...last })
    return (
      answer && {
        ...answer,
        warnings: [...warnings, ...this.failures.values(), ...answer.warnings],
      }
    )
  }
}

/**
 * The class must be the tag's first attribute, and the id must follow before the tag closes.
 * matchAll needs the global flag.
 */
const PAGE_EMBED = /<div class="note-page-embed"[^>]* data-page-id="([^"]+)"/g

async function readTitlesIn(page: Item, entries: Entries): Promise<Map<string, string>> {
  const titles = new Map<string, string>()
  for (const [, id = ''] of bodyOf(page).matchAll(PAGE_EMBED)) {
    // Pages that are exported too get a link instead, and an id already looked up isn't read
    // twice.
    const item = entries.find(id) || titles.has(id) ? null : await invoke('items:get', { id })
    if (item) titles.set(id, item.title)
  }
  return titles
}

interface Progress {
  readonly isStopped: boolean
  show(done: number, count: number): void
  // The export can't be stopped any more.
  showLast(): void
  end(): void
}

function showProgress(group: string): Progress {
  const { push, dismiss } = useToastStore.getState()
  // An hour, so that the toast doesn't vanish during a long step.
  const options = { durationMs: 60 * 60 * 1000, group }
  let isStopped = false
  // Lets the first call of show through, whatever the clock says.
  let shownAt = Number.NEGATIVE_INFINITY
  let toast = push(t('settings.exportAllBusy'), 'info', options)
  const stop = { label: t('chat.stop'), onClick: () => (isStopped = true) }
  return {
    // A getter, because the click changes the variable later; a plain property would stay false.
    get isStopped() {
      return isStopped
    },
    show(done, count) {
      // At most two updates a second; calls in between are dropped.
      if (performance.now() - shownAt < 500) return
      shownAt = performance.now()
      const text = t('mdExport.progress', { done, count })
      toast = push(text, 'info', { ...options, actions: [stop] })
    },
    showLast() {
      toast = push(t('settings.exportAllBusy'), 'info', options)
    },
    end: () => dismiss(toast),
  }
}

// The diagram's picture, or why there is none.
async function drawDiagram(id: string): Promise<Uint8Array | string> {
  // This read stands outside the try, so its failure ends the export, while a diagram that is
  // missing or can't be drawn only yields a text for the warnings.
  const item = await invoke('items:get', { id })
  if (!item) return t('mdExport.diagramNotFound', { id })
  try {
    return await renderDiagramExportPng(bodyOf(item))
  } catch (error) {
    const reason = (error instanceof Error && error.message) || t('mdExport.unknownError')
    return t('mdExport.diagramRenderFailed', { title: item.title, error: reason })
  }
}
