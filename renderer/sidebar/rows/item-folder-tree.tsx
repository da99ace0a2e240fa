/*
 * Draws the nested folders of one project. ItemFolderTreeLevel is the drop zone for the folders
 * under one parent, and ItemFolderBlock draws a folder's row and, when it is unfolded, its entries
 * followed by the next level, so the two call each other down through folder.children. The same
 * ProjectTree object is passed through all levels. Which folders are unfolded, which one is
 * selected and where a new one is being named are read from the sidebar store, not handed down.
 */
import { Folder } from 'lucide-react'
import { memo, type ReactNode, useId, useMemo } from 'react'
import type { ProjectItemFolder } from '../../../shared/records'
import { type DropZoneId, useDraggable } from '../../dnd'
import type { ItemFolderNode, SidebarEntry } from '../../projects'
import { cn, InlineRename, useT } from '../../ui'
import { useSidebarSurfaceMode } from '../../workspace'
import { RowDropFeedback, SidebarDropZoneDiv, useDragSourceRowDimming } from '../drag/drop-zones'
import { useSidebarLocation } from '../sidebar-context'
import {
  itemFolderDroppableId,
  itemFolderRowTargetDroppableId,
  itemFolderUiKey,
} from '../sidebar-ids'
import {
  endCreateItemFolder,
  openContextMenu,
  selectItemFolder,
  toggleProjectItemFolder,
  useIsDragging,
  useSidebarStore,
} from '../sidebar-store'
import { itemFolderRowEmphasis } from '../tree/highlight'
import {
  filterEntriesByItemFolder,
  shouldMountItemFolderLevel,
  shouldShowInlineItemFolderCreate,
} from '../tree/tree-model'
import { EntryList } from './entry-rows'
import { SidebarRowActions } from './row-actions'
import { createItemFolder } from './row-commands'
import {
  DRAG_ROW_OWNER,
  dropBlockMarks,
  osDropMarks,
  rowZoneMarks,
  SIDEBAR_ITEM_FOLDER_ROW_ATTR,
} from './row-marks'
import { LocationMarker, RowChevron, SrOnlyCount } from './row-parts'
import { TreeGroup, TreeRow, useTreeRow } from './tree-row'

// What all levels of one project's tree share.
export interface ProjectTree {
  projectId: string
  itemFolders: readonly ProjectItemFolder[]
  /**
   * The ids of itemFolders as a set, for the filter that picks a folder's entries. Both must come
   * from the same list.
   */
  folderIds: ReadonlySet<string>
  /**
   * All entries of the project, not those of one level. Each unfolded block filters out its own.
   */
  entries: readonly SidebarEntry[]
  // By folder, with all that lies below it.
  documentCounts: Readonly<Record<string, number>>
}

interface LevelProps {
  tree: ProjectTree
  // Null: the project's root.
  parentId: string | null
  /**
   * The folders directly under parentId; deeper ones hang on their children.
   */
  nodes: readonly ItemFolderNode[]
}

/**
 * One level of the tree. It calls itself through the blocks and ends where
 * shouldMountItemFolderLevel says no. That test is told of the create row and of a folder being
 * dragged, since either can matter to a level that has no folders yet.
 */
export function ItemFolderTreeLevel({ tree, parentId, nodes }: LevelProps) {
  const { projectId } = tree
  const mode = useSidebarSurfaceMode()
  const { folderId: activeLocationFolderId } = useSidebarLocation()
  // The selector gives a boolean, so beginning to create a folder redraws only the levels whose
  // answer changes. With no creation under way the parent is undefined, not null, and so differs
  // from the root's null.
  const hasCreateRow = useSidebarStore(({ creatingItemFolder: creating }) =>
    shouldShowInlineItemFolderCreate(
      parentId,
      creating?.projectId === projectId,
      creating?.parentId,
    ),
  )
  const isDraggingFolder = useIsDragging('item-folder')
  // Must stay below the hooks: React needs the same hooks in each render, whether or not the level
  // is shown.
  if (!shouldMountItemFolderLevel(nodes.length, hasCreateRow, isDraggingFolder)) return null

  const zoneId = itemFolderDroppableId(projectId, parentId)
  return (
    <SidebarDropZoneDiv zoneId={zoneId} className="flex min-h-1.5 flex-col gap-1">
      {nodes.map((folder, index) => (
        <ItemFolderBlock
          key={folder.id}
          tree={tree}
          folder={folder}
          zoneId={zoneId}
          index={index}
          hasMarker={
            itemFolderRowEmphasis({ mode, activeLocationFolderId, folderId: folder.id }) ===
            'marker'
          }
        />
      ))}
      {hasCreateRow && <InlineCreateFolderRow projectId={projectId} parentId={parentId} />}
    </SidebarDropZoneDiv>
  )
}

interface BlockProps {
  tree: ProjectTree
  folder: ItemFolderNode
  // Of its list.
  zoneId: DropZoneId
  /**
   * The place among the folders of the same parent. The row for a new folder comes after them and
   * takes no index.
   */
  index: number
  /**
   * Worked out by the level and passed as a boolean, so that a change of location redraws only the
   * blocks that gain or lose the marker.
   */
  hasMarker: boolean
}

/**
 * Memoised on its props, which works only while the tree object keeps its identity. Building that
 * object anew in each render would redraw all blocks.
 */
const ItemFolderBlock = memo(function ItemFolderBlock(props: BlockProps) {
  const { tree, folder, zoneId, index, hasMarker } = props
  const { projectId, itemFolders, entries, folderIds } = tree
  const t = useT()
  const nameId = useId()
  // Names the folder in the list of unfolded ones and in the row's attribute. The selector in
  // row-marks builds its key with the same function, so a row can be found only while both agree.
  const key = itemFolderUiKey(projectId, folder.id)
  const isExpanded = useSidebarStore(state => state.ui.expandedProjectItemFolders.includes(key))
  // The store holds one selected folder for each project, so choosing a folder here leaves other
  // projects alone.
  const isSelected = useSidebarStore(
    state => state.ui.selectedItemFolderByProject[projectId] === folder.id,
  )
  // Serves both the click and the space key. On the folder already selected it passes null, which
  // takes the selection away.
  const select = () => selectItemFolder(projectId, isSelected ? null : folder.id)
  // Goes to the tree row for its keys and to the chevron as onToggle, so either may pass deep.
  // Without an argument it is false.
  const toggle = (deep = false) => toggleProjectItemFolder(projectId, folder.id, deep)
  const { isRenamed, rowProps, nameProps } = useTreeRow(
    { kind: 'project-item-folder', id: folder.id, projectId },
    { fold: { isExpanded, toggle }, keys: { ' ': select } },
  )
  // A folded block draws no entries, so the filtering is skipped and the result is an empty array
  // until it is unfolded.
  const ownEntries = useMemo(
    () => (isExpanded ? filterEntriesByItemFolder(entries, folder.id, folderIds) : []),
    [isExpanded, entries, folder.id, folderIds],
  )
  // The folder as a target of its own. zoneId, by contrast, is the list in which the folder itself
  // has its place.
  const rowZoneId = itemFolderRowTargetDroppableId(projectId, folder.id)
  const { draggableProps, dragHandleProps } = useDraggable({
    kind: 'item-folder',
    id: folder.id,
    zoneId,
    index,
    label: folder.name,
    rowPreview: { icon: 'folder' },
  })
  const dimming = useDragSourceRowDimming('item-folder', folder.id)
  // Shown on folded folders only, as an unfolded one shows its contents. A folder counted at 5
  // shows (5) when closed and nothing when open; one without a count is taken as 0.
  const count = isExpanded ? 0 : (tree.documentCounts[folder.id] ?? 0)

  // The block mark lies on the outer element, which also holds the unfolded contents; the row mark
  // lies on the inner one. Moving either would change which area counts as the row.
  return (
    <div className={cn('relative', !isExpanded && 'sidebar-closed')} {...dropBlockMarks(rowZoneId)}>
      <RowDropFeedback zoneId={rowZoneId} />
      <div {...rowZoneMarks(rowZoneId)}>
        <TreeRow
          {...rowProps}
          aria-labelledby={nameId}
          aria-selected={isSelected}
          className="sidebar-row"
          {...dimming}
          {...draggableProps}
          {...dragHandleProps}
          {...DRAG_ROW_OWNER}
          {...{ [SIDEBAR_ITEM_FOLDER_ROW_ATTR]: key }}
          {...osDropMarks(projectId, folder.name, folder.id)}
          onClick={select}
          onContextMenu={event =>
            openContextMenu(
              event,
              {
                kind: 'project-item-folder',
                projectId,
                itemFolders,
                folderId: folder.id,
                expanded: isExpanded,
              },
              folder.id,
              { projectId },
            )
          }
        >
          {hasMarker && <LocationMarker />}
          <RowChevron
            expanded={isExpanded}
            label={t(isExpanded ? 'ctxMenu.collapseBranch' : 'ctxMenu.expandBranch')}
            onToggle={toggle}
          />
          <FolderName id={nameId}>
            <InlineRename value={folder.name} {...nameProps} />
            {count > 0 && (
              <>
                <span aria-hidden className="sidebar-count">
                  ({count})
                </span>
                <SrOnlyCount text={t('projectTree.folderItemCount', { count })} />
              </>
            )}
          </FolderName>
          {!isRenamed && <SidebarRowActions projectId={projectId} folderId={folder.id} />}
          {isSelected && <span aria-hidden className="sidebar-chosen" />}
        </TreeRow>
      </div>
      {isExpanded && (
        <TreeGroup className="flex flex-col gap-1 pt-1 pl-[14px]">
          <EntryList
            projectId={projectId}
            folderId={folder.id}
            entries={ownEntries}
            itemFolders={itemFolders}
          />
          <ItemFolderTreeLevel tree={tree} parentId={folder.id} nodes={folder.children} />
        </TreeGroup>
      )}
    </div>
  )
})

/**
 * The block passes an id, and its row is labelled by this element. The count in brackets is hidden
 * from that label, which takes the SrOnlyCount text in its place. The row for a new folder needs
 * no id.
 */
function FolderName({ id, children }: { id?: string; children: ReactNode }) {
  return (
    <span id={id} className="sidebar-name">
      <span className="sidebar-glyph">
        <Folder aria-hidden size={13} />
      </span>
      {children}
    </span>
  )
}

/**
 * Always in the editing state: the row exists only while the level finds its own project and
 * parent in creatingItemFolder. Cancelling goes through the store, not through local state, and so
 * takes the whole row away.
 */
function InlineCreateFolderRow(props: { projectId: string; parentId: string | null }) {
  const { projectId, parentId } = props
  const t = useT()
  return (
    <div className="flex pl-4">
      <FolderName>
        <InlineRename
          value=""
          editing
          placeholder={t('projectTree.newNoteFolder')}
          ariaLabel={t('projectTree.folderName')}
          onCommit={name => createItemFolder({ projectId, parentId }, name)}
          onCancel={endCreateItemFolder}
        />
      </FolderName>
    </div>
  )
}
