import type { Item, ItemSummary, Project, ProjectItemFolder } from '../../../shared/records'
import { isPage, isTextPage } from '../../../shared/records'
import { joinPath, NamePool, pathStep } from '../file-names'
import { createBreaks, inTitleOrder, isLockedPage } from '../stored-items'
import type { MarkdownExportEntry } from './page-markdown'
import { textPageFileName } from './text-page-name'

const ASSETS_DIR = '_attachments'

export interface TreeExport {
  items: readonly ItemSummary[]
  projects: readonly Pick<Project, 'id'>[]
  foldersByProject: ReadonlyMap<string, readonly ProjectItemFolder[]>
  // Each project in a folder of its own.
  multiProject: boolean
}

// Where the pages and diagrams of projects go: into the folders that they have in the sidebar.
// The text of a text page can tell its extension.
export async function layOutTree(
  { items, projects, foldersByProject, multiProject }: TreeExport,
  readText: (item: ItemSummary) => Promise<Item | ItemSummary>,
): Promise<MarkdownExportEntry[]> {
  const projectIds = new Set(projects.map(({ id }) => id))
  const exported = inTitleOrder(items).filter(
    item => projectIds.has(item.project_id) && !isLockedPage(item),
  )
  const rootOf = (projectId: string) => (multiProject ? pathStep(projectId) : '')
  const folders = folderPaths(foldersByProject)
  const names = new NamePool()
  // No page may have the name of a folder beside it.
  for (const { id } of projects) {
    names.take(rootOf(id), ASSETS_DIR, '')
    for (const folder of foldersByProject.get(id) ?? []) {
      names.take(rootOf(id), folders.get(folder.id) ?? '', '')
    }
  }
  const pause = createBreaks()
  const entries: MarkdownExportEntry[] = []
  for (const item of exported) {
    await pause()
    const root = rootOf(item.project_id)
    const folder = joinPath(root, folders.get(item.sidebar_folder_id ?? '') ?? '')
    const take = (base: string, extension: string) => names.take(folder, base, extension)
    const place = { item, assetsRoot: joinPath(root, ASSETS_DIR) }
    if (!isPage(item)) {
      entries.push({ ...place, relPath: take(pathStep(item.title), 'png'), kind: 'diagram' })
    } else if (isTextPage(item)) {
      const relPath = textPageFileName(await readText(item), take)
      entries.push({ ...place, relPath, kind: 'text' })
    } else entries.push({ ...place, relPath: take(pathStep(item.title), 'md'), kind: 'md' })
  }
  return entries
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
