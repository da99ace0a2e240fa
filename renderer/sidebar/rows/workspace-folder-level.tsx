/*
 * Draws the tree of workspace folders by mutual recursion: a level maps its nodes to blocks, and
 * an unfolded block holds its projects and then a level for its children. Folding comes from the
 * sidebar store, selection from the app store, and projects and card counts from the `tree` handed
 * down. Each block can be dragged within its level's zone and is itself a drop target under a
 * second zone id. A folded block shows totals in place of what it hides.
 */
import { Folder } from 'lucide-react'
import { useId } from 'react'
import { type DropZoneId, useDraggable } from '../../dnd'
import { useAppStore } from '../../shell'
import { cn, InlineRename, useT } from '../../ui'
import { RowDropFeedback, SidebarDropZoneDiv, useDragSourceRowDimming } from '../drag/drop-zones'
import { folderRowTargetDroppableId, workspaceFolderSiblingDroppableId } from '../sidebar-ids'
import {
  openContextMenu,
  sidebarFolders,
  toggleFolder,
  useIsDragging,
  useSidebarStore,
} from '../sidebar-store'
import { useBoardModeActive } from '../tree/highlight'
import type { SidebarTree } from '../tree/sidebar-tree'
import {
  isWorkspaceFolderVisible,
  shouldShowWorkspaceFolderProjectsEmptyLabel,
  sumWorkspaceFolderSubtree,
  type WorkspaceFolderNode,
} from '../tree/workspace-folders'
import { ProjectDropList } from './project-rows'
import { DRAG_ROW_OWNER, dropBlockMarks, rowZoneMarks } from './row-marks'
import { BoardCountBadge, RowChevron, SrOnlyCount } from './row-parts'
import { TreeGroup, TreeRow, useTreeRow } from './tree-row'

interface LevelProps {
  tree: SidebarTree
  // Null: the top of the space.
  parentId: string | null
  /**
   * Siblings in the order in which they are drawn. Their positions here become the drag indexes.
   */
  nodes: readonly WorkspaceFolderNode[]
}

// Folders of projects below a space. Only older stores have them.
export function WorkspaceFolderTreeLevel({ tree, parentId, nodes }: LevelProps) {
  const collapsed = useSidebarStore(state => state.ui.collapsedFolders)
  const isDragging = useIsDragging('workspace-folder')
  // While a workspace folder is dragged, an empty level is drawn all the same: its zone has a
  // minimum height, so there is something to drop on.
  if (nodes.length === 0 && !isDragging) return null
  const collapsedIds = new Set(collapsed)
  // One id for the whole level. The blocks name the same zone as their origin when dragged, so the
  // two must not drift apart.
  const zoneId = workspaceFolderSiblingDroppableId(parentId)
  return (
    <SidebarDropZoneDiv zoneId={zoneId} className="flex min-h-1.5 flex-col gap-1">
      {nodes.map(
        (folder, index) =>
          isWorkspaceFolderVisible(folder.id, tree.folders, collapsedIds) && (
            <WorkspaceFolderBlock
              key={folder.id}
              tree={tree}
              folder={folder}
              zoneId={zoneId}
              index={index}
              isCollapsed={collapsedIds.has(folder.id)}
            />
          ),
      )}
    </SidebarDropZoneDiv>
  )
}

interface BlockProps {
  tree: SidebarTree
  folder: WorkspaceFolderNode
  // Of its list.
  zoneId: DropZoneId
  /**
   * Position among all siblings, counting those that aren't visible: if the second of three is
   * hidden, the third still has index 2.
   */
  index: number
  isCollapsed: boolean
}

function WorkspaceFolderBlock({ tree, folder, zoneId, index, isCollapsed }: BlockProps) {
  const { id, name, children } = folder
  const t = useT()
  // Labels the row by its name element, which also holds the counts. The bare figures are
  // aria-hidden there, so only their wording is heard.
  const nameId = useId()
  const hasBoardCounts = useBoardModeActive()
  // Reduced to a boolean, so that choosing a folder changes the answer only for the rows that gain
  // or lose the selection.
  const isSelected = useAppStore(
    ({ sidebarChatSelection: selection }) =>
      selection?.kind === 'workspace-folder' && selection.folderId === id,
  )
  const projectsOf = (folderId: string) => tree.grouped.get(folderId) ?? []
  // A project without a recorded count adds 0: counts of 4, none and 3 give 7.
  const cardsOf = (folderId: string) =>
    projectsOf(folderId).reduce((sum, each) => sum + (tree.boardCountsByProject[each.id] ?? 0), 0)
  // Only a folded row needs the total, since an open one shows its projects below. The 0 of an
  // open row also keeps the number out of the markup, which asks for more than 0.
  const projectTotal = isCollapsed
    ? sumWorkspaceFolderSubtree(folder, folderId => projectsOf(folderId).length)
    : 0
  const boardTotal = isCollapsed && hasBoardCounts ? sumWorkspaceFolderSubtree(folder, cardsOf) : 0
  // For drops onto this folder, unlike `zoneId`, which is the list that the folder stands in.
  // Feedback, block and row marks must all carry this same id.
  const rowZoneId = folderRowTargetDroppableId(id)
  const { draggableProps, dragHandleProps } = useDraggable({
    kind: 'workspace-folder',
    id,
    zoneId,
    index,
    label: name,
    rowPreview: { icon: 'folder' },
  })
  const dimming = useDragSourceRowDimming('workspace-folder', id)
  const select = () =>
    useAppStore.getState().setSidebarChatSelection({ kind: 'workspace-folder', folderId: id })

  // Takes no argument, so the `deep` flag that the chevron passes for Alt has no effect here.
  const toggle = () => toggleFolder(id)
  // `useTreeRow` adds the fold key by state, ArrowLeft when open and ArrowRight when folded, and
  // F2 or a double click for renaming. Enter and the blank select just as a click does.
  const { rowProps, nameProps } = useTreeRow(
    { kind: 'folder', id },
    { fold: { isExpanded: !isCollapsed, toggle }, keys: { Enter: select, ' ': select } },
  )

  // The outer element spans the row and all that is unfolded, the inner one the row alone. The
  // group must stay outside the inner one, or the row's zone would cover its children. On the row,
  // `onClick` and `onContextMenu` follow the spreads and so win over handlers of the same name in
  // them.
  return (
    <div className="relative" {...dropBlockMarks(rowZoneId)}>
      <RowDropFeedback zoneId={rowZoneId} />
      <div {...rowZoneMarks(rowZoneId)}>
        <TreeRow
          {...rowProps}
          aria-labelledby={nameId}
          aria-selected={isSelected}
          className={cn('sidebar-row', isSelected && 'bg-hover')}
          {...dimming}
          {...draggableProps}
          {...dragHandleProps}
          {...DRAG_ROW_OWNER}
          onClick={select}
          onContextMenu={event =>
            openContextMenu(event, { kind: 'folder', folders: sidebarFolders(), folderId: id }, id)
          }
        >
          <RowChevron
            expanded={!isCollapsed}
            label={t(isCollapsed ? 'ctxMenu.expandBranch' : 'ctxMenu.collapseBranch')}
            onToggle={toggle}
          />
          <span id={nameId} className="sidebar-name">
            <span className="sidebar-glyph">
              <Folder aria-hidden size={13} />
            </span>
            <InlineRename value={name} {...nameProps} />
            {projectTotal > 0 && (
              <>
                <span aria-hidden className="sidebar-count">
                  ({projectTotal})
                </span>
                <SrOnlyCount text={t('projectTree.folderProjectCount', { count: projectTotal })} />
              </>
            )}
            {boardTotal > 0 && (
              <>
                <BoardCountBadge count={boardTotal} />
                <SrOnlyCount text={t('projectTree.boardCount', { count: boardTotal })} />
              </>
            )}
          </span>
        </TreeRow>
      </div>
      {!isCollapsed && (
        <TreeGroup className="flex flex-col gap-1 pt-1 pl-[14px]">
          <ProjectDropList
            tree={tree}
            folderId={id}
            projects={projectsOf(id)}
            emptyLabel={t('sidebar.empty')}
            showProjectsEmptyLabel={shouldShowWorkspaceFolderProjectsEmptyLabel(
              projectsOf(id).length,
              children.length,
            )}
          />
          <WorkspaceFolderTreeLevel tree={tree} parentId={id} nodes={children} />
        </TreeGroup>
      )}
    </div>
  )
}
