import type { AttachedFile } from '../../../shared/channels/files'
import type { Item, ItemSummary, Project, ProjectItemFolder } from '../../../shared/records'
import { isPage, isTextPage } from '../../../shared/records'
import { translateCached as t } from '../../ui'
import { joinPath, NamePool, pathStep } from '../file-names'
import { createBreaks, inTitleOrder, isLockedPage } from '../stored-items'
import { addTextPage, convertHtmlPage, Entries, type MarkdownExportEntry } from './page-markdown'
import { type ExportPlan, ExportPlanBuilder } from './plan'
import { textPageFileName } from './text-page-name'

const ASSETS_DIR = '_attachments'

export interface TreeExport {
  items: readonly (Item | ItemSummary)[]
  projects: readonly Pick<Project, 'id'>[]
  foldersByProject: ReadonlyMap<string, readonly ProjectItemFolder[]>
  filesByItem: ReadonlyMap<string, readonly AttachedFile[]>
  // Each project in a folder of its own.
  multiProject: boolean
  // Diagrams that can't be drawn.
  without: ReadonlySet<string>
}

// The pages and diagrams of projects, in the folders that they have in the sidebar.
export async function buildTreeMarkdownExportPlan(tree: TreeExport): Promise<ExportPlan> {
  const { items, projects, multiProject, filesByItem, without } = tree
  const plan = new ExportPlanBuilder()
  const lockedCount = items.filter(isLockedPage).length
  if (lockedCount > 0) plan.warn(t('markdownExport.lockedPagesSkipped', { count: lockedCount }))

  const projectIds = new Set(projects.map(({ id }) => id))
  const exported = inTitleOrder(items).filter(
    item => projectIds.has(item.project_id) && !isLockedPage(item),
  )
  const rootOf = (projectId: string) => (multiProject ? pathStep(projectId) : '')
  const folders = folderPaths(tree.foldersByProject)
  const names = new NamePool()
  // No page may have the name of a folder beside it.
  for (const { id } of projects) {
    names.take(rootOf(id), ASSETS_DIR, '')
    for (const folder of tree.foldersByProject.get(id) ?? []) {
      names.take(rootOf(id), folders.get(folder.id) ?? '', '')
    }
  }
  const entries = new Entries(
    exported.map(item => {
      const folder = folders.get(item.sidebar_folder_id ?? '') ?? ''
      return entryFor(item, joinPath(rootOf(item.project_id), folder), names)
    }),
  )

  const pause = createBreaks()
  for (const { item, relPath, kind } of entries.all) {
    await pause()
    if (kind === 'diagram') plan.addDiagram(item.id, relPath)
    else {
      const surroundings = {
        entries,
        attachedFiles: filesByItem.get(item.id) ?? [],
        assetsRoot: joinPath(rootOf(item.project_id), ASSETS_DIR),
        without,
      }
      if (kind === 'text') addTextPage(item, relPath, surroundings, plan)
      else plan.addFile(relPath, convertHtmlPage(item, relPath, surroundings, plan))
    }
  }
  return plan.build()
}

function entryFor(item: Item | ItemSummary, folder: string, names: NamePool): MarkdownExportEntry {
  const take = (base: string, extension: string) => names.take(folder, base, extension)
  if (!isPage(item)) return { item, relPath: take(pathStep(item.slug), 'png'), kind: 'diagram' }
  return isTextPage(item)
    ? { item, relPath: textPageFileName(item, take), kind: 'text' }
    : { item, relPath: take(pathStep(item.slug), 'md'), kind: 'md' }
}

// By the folder's id.
function folderPaths(foldersByProject: TreeExport['foldersByProject']): Map<string, string> {
  const paths = new Map<string, string>()
  for (const folders of foldersByProject.values()) {
    const byId = new Map(folders.map(folder => [folder.id, folder]))
    for (const folder of folders) {
      const steps: string[] = []
      // Parents that go in a circle end where it closes.
      const passed = new Set<string>()
      for (
        let next: ProjectItemFolder | undefined = folder;
        next && !passed.has(next.id);
        next = byId.get(next.parent_id ?? '')
      ) {
        passed.add(next.id)
        steps.unshift(pathStep(next.name))
      }
      paths.set(folder.id, steps.join('/'))
    }
  }
  return paths
}
