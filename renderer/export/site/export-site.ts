/*
 * Gathers projects, items, folders, files and drawings, builds the plan of a static site from them
 * and has it written. The destination is asked first, so a cancel costs no reading, and its token
 * ties the files sent in parts to the final write. Open tabs are stored before the data is read,
 * or the site would miss the latest typing. The plan's diagrams are drawn last, and one that fails
 * to render becomes a fallback picture and a warning instead of ending the export.
 */
import type { ExportOutcome } from '../../../shared/channels/export'
import type { MermaidDrawing } from '../../../shared/editor/mermaid-drawings'
import { isPage } from '../../../shared/records'
import { dateTag } from '../../../shared/translate'
import { renderDiagramExportSvg } from '../../diagrams'
import { readItems } from '../../items'
import { invoke, readCachedLocale, translateCached as t, userError } from '../../ui'
import { drawMermaidOf } from '../mermaid-drawings'
import { sendFiles } from '../send-files'
import {
  bodyOf,
  fetchExportItemsWithBodies,
  readAttachedFiles,
  storeOpenTabs,
} from '../stored-items'
import { fallbackDiagramSvg, sanitizeDiagramSvg } from './sanitize-svg'
import { buildSiteExportPlan } from './site-plan'

// Everything as a site that any browser opens from the disk. Null: the user cancelled.
export async function runSiteExport(): Promise<ExportOutcome | null> {
  const place = await invoke('export:site:pick-dest')
  if (!place) return null
  await storeOpenTabs()
  const projects = await invoke('projects:list')
  if (projects.length === 0) throw userError(t('siteExport.projectNotFound'))
  const spaces = await invoke('folders:list')
  const boards = await invoke('settings:get')
  const items = await fetchExportItemsWithBodies(await readItems(null))
  const foldersByProject = new Map()
  for (const { id } of projects) {
    foldersByProject.set(id, await invoke('item-folders:list', { project_id: id }))
  }
  const filesByItem = await readAttachedFiles(items)
  const drawings: MermaidDrawing[] = []
  for (const item of items) if (isPage(item)) drawings.push(...(await drawMermaidOf(item)))
  const exportedAt = new Date().toLocaleString(dateTag(readCachedLocale() ?? 'ru'))
  const plan = await buildSiteExportPlan({
    projects,
    spaces,
    items,
    foldersByProject,
    filesByItem,
    drawings,
    boards,
    exportedAt,
  })

  // Copies, so that diagrams and their warnings are added without changing the plan.
  const files = [...plan.files]
  const warnings = [...plan.warnings]
  for (const diagram of plan.diagrams) {
    const { content, warning } = await drawDiagram(diagram)
    files.push({ relPath: diagram.relPath, content })
    if (warning) warnings.push(warning)
  }
  const { token, destPath } = place
  const { attachments } = plan
  await sendFiles(token, files)
  // The files were already handed over under this token; just the attachments are still to be
  // named.
  const answer = await invoke('export:site:write', { token, files: [], attachments })
  return { destPath, written: answer.written, warnings: [...warnings, ...answer.warnings] }
}

// There is always a picture, if only one that says what is missing.
async function drawDiagram(planned: {
  itemId: string
  title: string
}): Promise<{ content: string; warning?: string }> {
  const item = await invoke('items:get', { id: planned.itemId })
  const title = item?.title ?? planned.title
  // What the warning says depends on how far it got: this text if the item is gone, SVG if
  // rendering left nothing, or the message of a thrown error that has one.
  let error = t('siteExport.unavailable')
  try {
    const svg = item && sanitizeDiagramSvg(await renderDiagramExportSvg(bodyOf(item)))
    if (svg) return { content: svg }
    if (item) error = 'SVG'
  } catch (failure) {
    if (failure instanceof Error && failure.message) error = failure.message
  }
  return {
    content: fallbackDiagramSvg(title, t('siteExport.diagramFallback')),
    warning: t('siteExport.diagramFailed', { title, error }),
  }
}
