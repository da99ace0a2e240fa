/*
 * Draws the sidebar's projects as rows that can be opened, unfolded, renamed, dragged and dropped
 * on. ProjectDropList puts a drop zone around ProjectRows, which reads the stores once for the
 * whole list and hands each memoised ProjectRow only its own values. An unfolded row mounts
 * ProjectSidebarContent with the entries of its project. Opening and renaming come from
 * useProjectRow, which live and archived rows share.
 */
import { memo, useId } from 'react'
import type { Project, ProjectItemFolder } from '../../../shared/records'
import { type DropZoneId, useDraggable } from '../../dnd'
import { ProjectBullet, type SidebarEntry, useProjectNames } from '../../projects'
import { useAppStore } from '../../shell'
import { cn, InlineRename, useT } from '../../ui'
import { useSidebarSurfaceMode } from '../../workspace'
import { RowDropFeedback, SidebarDropZoneDiv, useDragSourceRowDimming } from '../drag/drop-zones'
import { useSidebarLocation } from '../sidebar-context'
import { projectListDroppableId, projectRowDroppableId } from '../sidebar-ids'
import {
  openContextMenu,
  setProjectExpanded,
  sidebarFolders,
  toggleProject,
  useSidebarStore,
} from '../sidebar-store'
import { projectRowEmphasis, type RowEmphasis, useBoardModeActive } from '../tree/highlight'
import type { SidebarTree } from '../tree/sidebar-tree'
import { ProjectSidebarContent } from './project-content'
import { SidebarRowActions } from './row-actions'
import { openProject } from './row-commands'
import {
  DRAG_ROW_OWNER,
  dropBlockMarks,
  osDropMarks,
  rowZoneMarks,
  SIDEBAR_PROJECT_ROW_ATTR,
} from './row-marks'
import {
  BoardCountBadge,
  boardCountSlotPx,
  LocationMarker,
  RowChevron,
  SrOnlyCount,
} from './row-parts'
import { TreeRow, type TreeRowOptions, useTreeRow } from './tree-row'

export interface ProjectRowsProps {
  tree: SidebarTree
  projects: readonly Project[]
  /**
   * Replaces the usual text for an empty list; without it the translated default is shown.
   */
  emptyLabel?: string
  /**
   * Overrules the test for an empty list when given: true shows the label in place of the rows
   * even if there are projects, false shows none even without them. Left out, the number of
   * projects decides.
   */
  showProjectsEmptyLabel?: boolean
}

// The projects of one folder, or those in none.
export function ProjectDropList(props: ProjectRowsProps & { folderId: string | null }) {
  const { folderId, ...rows } = props
  const zoneId = projectListDroppableId(folderId)
  return (
    <SidebarDropZoneDiv zoneId={zoneId}>
      <ProjectRows zoneId={zoneId} {...rows} />
    </SidebarDropZoneDiv>
  )
}

/**
 * The values that depend on the whole sidebar are read here and reduced to one boolean, number or
 * name for each row. A change of location or selection then redraws only the rows it concerns.
 */
function ProjectRows(props: ProjectRowsProps & { zoneId: DropZoneId }) {
  const { tree, projects, emptyLabel } = props
  const t = useT()
  const mode = useSidebarSurfaceMode()
  const surfaceProjectId = useAppStore(state => state.currentProjectId)
  // A selection of another kind gives null, which equals no project's id, so no row is selected.
  const selectedId = useAppStore(({ sidebarChatSelection: selection }) =>
    selection?.kind === 'project' ? selection.projectId : null,
  )
  const { projectId: activeLocationProjectId } = useSidebarLocation()
  const hasCounts = useBoardModeActive()
  const expandedIds = useSidebarStore(state => state.ui.expandedProjects)
  // Built once for each render, so that the rows don't each search the array. The set stays in
  // here; a row gets only its own boolean, and a new set does not disturb memo.
  const expanded = new Set(expandedIds)

  // Comes after all the hooks, which must run in each render whether or not there are rows.
  if (props.showProjectsEmptyLabel ?? projects.length === 0) {
    return (
      <p className="flex min-h-6 items-center px-2 text-chrome-xs text-subtle">
        {emptyLabel ?? t('projectTree.empty')}
      </p>
    )
  }
  return (
    <ul role="none" className="flex flex-col gap-1">
      {projects.map((project, index) => (
        <ProjectRow
          key={project.id}
          project={project}
          zoneId={props.zoneId}
          index={index}
          isExpanded={expanded.has(project.id)}
          isSelected={project.id === selectedId}
          emphasis={projectRowEmphasis({
            mode,
            surfaceProjectId,
            activeLocationProjectId,
            projectId: project.id,
          })}
          boardCount={hasCounts ? (tree.boardCountsByProject[project.id] ?? 0) : 0}
          itemFolders={tree.itemFoldersByProject[project.id] ?? NO_FOLDERS}
          allEntries={expanded.has(project.id) ? tree.projectAllEntries(project.id) : NO_ENTRIES}
        />
      ))}
    </ul>
  )
}

/**
 * One fixed array for all projects without folders. Writing [] in the render would make a new
 * reference each time, and memo would redraw those rows for nothing.
 */
const NO_FOLDERS: readonly ProjectItemFolder[] = []
/**
 * Given to folded projects, whose entries are not even collected: projectAllEntries is called for
 * unfolded ones alone.
 */
const NO_ENTRIES: readonly SidebarEntry[] = []

interface ProjectRowProps {
  project: Project
  // Of its list.
  zoneId: DropZoneId
  /**
   * The place within this list, not within all projects.
   */
  index: number
  isExpanded: boolean
  isSelected: boolean
  /**
   * 'fill' gives the row the class of the current one, and 'marker' draws the location marker. Any
   * other value changes nothing.
   */
  emphasis: RowEmphasis
  // 0: none is shown.
  boardCount: number
  /**
   * Passed for folded projects too, though it is used only once the row is unfolded.
   */
  itemFolders: readonly ProjectItemFolder[]
  // Of an unfolded project only.
  allEntries: readonly SidebarEntry[]
}

/**
 * The li holds the row and the unfolded contents. The drop block covers both, while the row zone,
 * the files' drop marks and the context menu belong to the row alone.
 */
const ProjectRow = memo(function ProjectRow(props: ProjectRowProps) {
  const { project, zoneId, index, isExpanded, emphasis, boardCount } = props
  const { id, name, color } = project
  const t = useT()
  const nameId = useId()
  // The project as a target of its own, while zoneId is the list in which it has its place.
  const rowZoneId = projectRowDroppableId(id)
  const rowPreview = { icon: 'project', color } as const
  // draggableProps go on the whole li but the handle only on its row, so a press on the unfolded
  // contents does not reach this handle.
  const { draggableProps, dragHandleProps } = useDraggable({
    kind: 'project',
    id,
    zoneId,
    index,
    label: name,
    rowPreview,
  })
  const dimming = useDragSourceRowDimming('project', id)
  const { isRenamed, rowProps, nameProps } = useProjectRow(
    id,
    // Not as by the chevron: no key is the second half of a double click.
    { isExpanded, toggle: () => setProjectExpanded(id, !isExpanded) },
  )

  return (
    <li
      role="none"
      className={cn('relative', !isExpanded && 'sidebar-closed')}
      {...draggableProps}
      {...dropBlockMarks(rowZoneId)}
    >
      <RowDropFeedback zoneId={rowZoneId} />
      <TreeRow
        {...rowProps}
        aria-labelledby={nameId}
        aria-selected={props.isSelected}
        className={cn('sidebar-row', emphasis === 'fill' && 'sidebar-row-current')}
        {...dimming}
        {...dragHandleProps}
        {...rowZoneMarks(rowZoneId)}
        {...DRAG_ROW_OWNER}
        {...{ [SIDEBAR_PROJECT_ROW_ATTR]: id }}
        {...osDropMarks(id, name)}
        onContextMenu={event =>
          openContextMenu(
            event,
            { kind: 'project', archived: false, folders: sidebarFolders() },
            id,
            { folderId: project.folder_id ?? null },
          )
        }
      >
        {emphasis === 'marker' && <LocationMarker />}
        <RowChevron
          expanded={isExpanded}
          label={t(isExpanded ? 'projectTree.collapseProject' : 'projectTree.expandProject')}
          onToggle={() => toggleProject(id)}
        />
        <span id={nameId} className="sidebar-name">
          <ProjectName project={project} {...nameProps} />
          {boardCount > 0 && (
            <>
              <BoardCountBadge slot count={boardCount} />
              <SrOnlyCount text={t('projectTree.boardCount', { count: boardCount })} />
            </>
          )}
        </span>
        {!isRenamed && (
          <SidebarRowActions
            projectId={id}
            folderId={null}
            insetRight={boardCount > 0 ? boardCountSlotPx(boardCount) + NAME_PADDING_PX : 0}
          />
        )}
      </TreeRow>
      {isExpanded && (
        <ProjectSidebarContent
          projectId={id}
          itemFolders={props.itemFolders}
          allEntries={props.allEntries}
        />
      )}
    </li>
  )
})

/**
 * Added to the width of the count's slot to keep the row actions clear of the number: a slot of 20
 * pixels gives an inset of 26. Without a count the inset is 0 and this is not added.
 */
const NAME_PADDING_PX = 6

/**
 * Enter, the space key and a click all open the project; unfolding is separate and comes in
 * through fold. A caller that leaves fold out, as the archived row does, gets a row without it.
 * The result is that of useTreeRow with onClick added to rowProps.
 */
function useProjectRow(id: string, fold?: TreeRowOptions['fold']) {
  const open = () => openProject(id)
  const row = useTreeRow({ kind: 'project', id }, { fold, keys: { Enter: open, ' ': open } })
  // No click handler during renaming, as a click into the text field would otherwise open the
  // project.
  const onClick = row.isRenamed ? undefined : open
  return { ...row, rowProps: { ...row.rowProps, onClick } }
}

/**
 * Taken from what the hook returns, so that its nameProps can be spread here and follow any change
 * in useTreeRow.
 */
type ProjectNameProps = { project: Project; displayValue?: string } & ReturnType<
  typeof useProjectRow
>['nameProps']

/**
 * displayValue is not picked out: it travels in nameProps to InlineRename, while value remains the
 * stored name.
 */
function ProjectName({ project, ...nameProps }: ProjectNameProps) {
  return (
    <>
      <span className="sidebar-glyph">
        <ProjectBullet color={project.color} />
      </span>
      <InlineRename value={project.name} {...nameProps} />
    </>
  )
}

// Archived projects can't be unfolded, and nothing is put into them.
export function ArchivedProjectRow(props: { project: Project; isSelected: boolean }) {
  const { project, isSelected } = props
  const { id } = project
  // Gives the text to display for the project, which may differ from the stored name that
  // ProjectName passes as value.
  const nameOf = useProjectNames()
  // Called without fold, so the row has no toggle to offer. The click and the two keys still open
  // the project, and it can still be renamed.
  const { rowProps, nameProps } = useProjectRow(id)
  return (
    <li role="none">
      <TreeRow
        {...rowProps}
        aria-selected={isSelected}
        className="sidebar-row"
        onContextMenu={event =>
          openContextMenu(event, { kind: 'project', archived: true, folders: sidebarFolders() }, id)
        }
      >
        <span className="sidebar-name text-chrome-xs text-subtle [&_.sidebar-glyph]:opacity-60">
          <ProjectName project={project} displayValue={nameOf(project)} {...nameProps} />
        </span>
      </TreeRow>
    </li>
  )
}
