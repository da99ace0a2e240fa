/*
 * Turns the flat folder and entry lists of a source into one nested tree, and counts the entries
 * by kind along the way. Folders go in first, so that each entry finds the list of its folder in a
 * map by path; the key null stands for the top level.
 */
import type { ImportScan, ScanNode } from '../../shared/channels/import'
import { byName, type Contents, idOf } from './source'

const countOf = {
  page: 'pages',
  text: 'textPages',
  diagram: 'diagrams',
  asset: 'assets',
  skip: 'skipped',
} as const

// What the user sees of a source before it is imported. The contents come in their order by name.
export function treeOf(
  { entries, folders }: Contents,
  isThere: (id: string) => boolean,
): Pick<ImportScan, 'tree' | 'counts'> {
  const counts = {
    ...{ pages: 0, textPages: 0, diagrams: 0, assets: 0, skipped: 0, alreadyImported: 0 },
  }
  const tree: ScanNode[] = []
  const children = new Map<string | null, ScanNode[]>([[null, tree]])
  for (const { name, parent, path } of folders) {
    const inside: ScanNode[] = []
    children.set(path, inside)
    children.get(parent)?.push({ kind: 'folder', name, relPath: path, children: inside })
  }
  // The top list is in the map too. Entries are added after this sort, so they follow the folders
  // and keep the order they came in.
  for (const nodes of children.values()) nodes.sort(byName)
  for (const entry of entries) {
    const { folder, kind, name, path, reason } = entry
    const alreadyImported = kind !== 'skip' && isThere(idOf(entry))
    counts[alreadyImported ? 'alreadyImported' : countOf[kind]] += 1
    children.get(folder)?.push({
      ...{ kind, name, relPath: path },
      ...(alreadyImported && { alreadyImported }),
      ...(reason && { reason }),
    })
  }
  return { tree, counts }
}
