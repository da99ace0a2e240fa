/*
 * Lays out the inside of one unfolded project. It turns the flat lists of folders and entries into
 * nested nodes and one shared tree object, then chooses between a button for the first page, the
 * folder levels and the list of entries in the root. The derived values are memoised because the
 * blocks below compare them by identity.
 */
import { memo, useMemo } from 'react'
import type { ProjectItemFolder } from '../../../shared/records'
import { buildItemFolderTree, type SidebarEntry } from '../../projects'
import { Button, useT } from '../../ui'
import { SidebarDropZoneDiv } from '../drag/drop-zones'
import { entryListDroppableId } from '../sidebar-ids'
import {
  buildItemFolderDocumentCounts,
  filterEntriesByItemFolder,
  shouldShowCreateFirstPageCta,
  shouldShowUncategorizedDropLists,
} from '../tree/tree-model'
import { EntryList } from './entry-rows'
import { ItemFolderTreeLevel, type ProjectTree } from './item-folder-tree'
import { createEntry } from './row-commands'
import { TreeGroup, useTreeItem } from './tree-row'

export interface ProjectSidebarContentProps {
  projectId: string
  itemFolders: readonly ProjectItemFolder[]
  allEntries: readonly SidebarEntry[]
}

// What an unfolded project holds: its folders, then what lies in none of them.
export const ProjectSidebarContent = memo(function ProjectSidebarContent({
  projectId,
  itemFolders,
  allEntries,
}: ProjectSidebarContentProps) {
  const nodes = useMemo(() => buildItemFolderTree(itemFolders), [itemFolders])
  // Remade only when a list or the project changes. The memoised folder blocks get this very
  // object, so a fresh one in each render would redraw them all.
  const tree = useMemo<ProjectTree>(
    () => ({
      projectId,
      itemFolders,
      folderIds: new Set(itemFolders.map(({ id }) => id)),
      entries: allEntries,
      documentCounts: buildItemFolderDocumentCounts(nodes, allEntries),
    }),
    [projectId, itemFolders, allEntries, nodes],
  )
  const rootEntries = useMemo(
    () => filterEntriesByItemFolder(allEntries, null, tree.folderIds),
    [allEntries, tree],
  )
  const counts = {
    itemFolderCount: itemFolders.length,
    uncategorizedEntryCount: rootEntries.length,
    totalEntryCount: allEntries.length,
  }
  // The button's drop zone has the same id as the root list. The list is drawn only when this is
  // false, so the id is never mounted twice here.
  const isEmpty = shouldShowCreateFirstPageCta(counts)
  // A project with folders but nothing in its root gets no root list: 2 folders and 0 root entries
  // give false. Without folders, or with at least one root entry, the helper alone decides.
  const hasRootList =
    shouldShowUncategorizedDropLists(counts) && (itemFolders.length === 0 || rootEntries.length > 0)

  return (
    <TreeGroup className="flex flex-col gap-1 pt-1 pl-[14px]">
      {isEmpty && (
        <SidebarDropZoneDiv zoneId={entryListDroppableId(projectId, null)} className="pl-4">
          <CreateFirstPage onClick={() => createEntry('note', { projectId, folderId: null })} />
        </SidebarDropZoneDiv>
      )}
      <ItemFolderTreeLevel tree={tree} parentId={null} nodes={nodes} />
      {!isEmpty && hasRootList && (
        <EntryList
          projectId={projectId}
          folderId={null}
          entries={rootEntries}
          itemFolders={itemFolders}
        />
      )}
    </TreeGroup>
  )
})

/**
 * The tree item's props are spread first, so the ones written out after them win where both set
 * the same.
 */
function CreateFirstPage({ onClick }: { onClick(): void }) {
  const t = useT()
  return (
    <Button
      {...useTreeItem()}
      variant="outline"
      size="xs"
      className="w-full min-w-0 border-dashed px-2 font-text text-chrome-xs text-muted"
      onClick={onClick}
    >
      <span className="truncate">{t('projectTree.createFirstNote')}</span>
    </Button>
  )
}
