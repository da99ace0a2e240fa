import type { ExportDestination, ExportOutcome } from '../../../shared/channels/export'
import type { Item } from '../../../shared/records'
import { isPage, isTextPage } from '../../../shared/records'
import { renderDiagramExportPng } from '../../diagrams'
import { invoke, translateCached as t, userError, useToastStore } from '../../ui'
import { isLockGated } from '../../workspace'
import { splitName } from '../file-names'
import { sendDiagram, sendFiles } from '../send-files'
import {
  bodyOf,
  fetchExportItemsWithBodies,
  readAttachedFiles,
  storeOpenTabs,
} from '../stored-items'
import { addTextPage, convertHtmlPage, Entries } from './page-markdown'
import { type ExportPlan, ExportPlanBuilder } from './plan'
import { suggestedPageFileName } from './text-page-name'
import { buildTreeMarkdownExportPlan } from './tree-plan'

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
  const item = await readOpenPage(itemId)
  const fileName = place.destPath.split(/[\\/]/).at(-1) ?? suggestedName
  return writePlan(place, without => buildPageMarkdownExportPlan(item, fileName, without))
}

// A project's pages and diagrams, or those of all, in a folder.
async function exportTree(projectId: string | null): Promise<ExportOutcome | null> {
  const place = await invoke('export:md:pick-dest', { kind: 'dir' })
  if (!place) return null
  // Thousands of pages take half a minute.
  const { push, dismiss } = useToastStore.getState()
  const busy = push(t('settings.exportAllBusy'), 'info', { durationMs: 60 * 60 * 1000 })
  try {
    return await writeTree(place, projectId)
  } finally {
    dismiss(busy)
  }
}

async function writeTree(
  place: ExportDestination,
  projectId: string | null,
): Promise<ExportOutcome> {
  await storeOpenTabs()
  const all = await invoke('projects:list')
  const projects = projectId ? all.filter(({ id }) => id === projectId) : all
  if (projects.length === 0) throw userError(t('mdExport.projectNotFound'))
  const summaries = await invoke('items:list', projectId ? { projectId } : {})
  const items = await fetchExportItemsWithBodies(summaries)
  const foldersByProject = new Map()
  for (const { id } of projects) {
    foldersByProject.set(id, await invoke('item-folders:list', { project_id: id }))
  }
  const filesByItem = await readAttachedFiles(items)
  const multiProject = !projectId
  return writePlan(place, without =>
    buildTreeMarkdownExportPlan({
      items: items.filter(({ id }) => !without.has(id)),
      projects,
      foldersByProject,
      filesByItem,
      multiProject,
      without,
    }),
  )
}

async function readOpenPage(id: string): Promise<Item> {
  const item = await invoke('items:get', { id })
  if (!item) throw userError(t('mdExport.pageNotFound'))
  if (!isPage(item)) throw userError(t('mdExport.onlyPages'))
  if (isLockGated(id, item.locked)) throw userError(t('markdownExport.pageLocked'))
  return item
}

async function buildPageMarkdownExportPlan(
  item: Item,
  fileName: string,
  without: Undrawn,
): Promise<ExportPlan> {
  const plan = new ExportPlanBuilder()
  const files = await readAttachedFiles([{ ...item, locked: false }])
  const surroundings = {
    entries: new Entries([]),
    attachedFiles: files.get(item.id) ?? [],
    assetsRoot: `${splitName(fileName).base}.assets`,
    without,
  }
  if (isTextPage(item)) addTextPage(item, fileName, surroundings, plan)
  else plan.addFile(fileName, convertHtmlPage(item, fileName, surroundings, plan))
  return plan.build()
}

type Undrawn = ReadonlySet<string>

// `planWithout` leaves out the diagrams with these ids: no page may show a picture that isn't there.
async function writePlan(
  { token, destPath }: ExportDestination,
  planWithout: (undrawn: Undrawn) => Promise<ExportPlan>,
): Promise<ExportOutcome> {
  let plan = await planWithout(new Set())
  const pictures = new Map<string, Uint8Array>()
  const failures = new Map<string, string>()
  for (const { itemId } of plan.diagrams) {
    if (pictures.has(itemId) || failures.has(itemId)) continue
    const drawn = await drawDiagram(itemId)
    if (typeof drawn === 'string') failures.set(itemId, drawn)
    else pictures.set(itemId, drawn)
  }
  if (failures.size > 0) plan = await planWithout(new Set(failures.keys()))

  const { files, attachments, warnings } = plan
  await sendFiles(token, files)
  for (const { itemId, destRelPath } of plan.diagrams) {
    const png = pictures.get(itemId)
    if (png) await sendDiagram(token, { png, destRelPath })
  }
  const last = { files: [], diagrams: [] }
  const answer = await invoke('export:md:write', { token, attachments, ...last })
  return {
    destPath,
    written: answer.written,
    warnings: [...warnings, ...failures.values(), ...answer.warnings],
  }
}

// Its picture, or why there is none.
async function drawDiagram(id: string): Promise<Uint8Array | string> {
  const item = await invoke('items:get', { id })
  if (!item) return t('mdExport.diagramNotFound', { id })
  try {
    return await renderDiagramExportPng(bodyOf(item))
  } catch (error) {
    const reason = (error instanceof Error && error.message) || t('mdExport.unknownError')
    return t('mdExport.diagramRenderFailed', { title: item.title, error: reason })
  }
}
