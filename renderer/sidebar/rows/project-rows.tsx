import { memo, type ReactNode } from 'react'
import type { Project, ProjectItemFolder } from '../../../shared/records'
import { type DropZoneId, useDraggable } from '../../dnd'
import { ProjectBullet, type SidebarEntry } from '../../projects'
import { useAppStore } from '../../shell'
import { cn, InlineRename, OWN_KEYS_ATTR, useT } from '../../ui'
import { useSidebarSurfaceMode } from '../../workspace'
import { RowDropFeedback, SidebarDropZoneDiv, useDragSourceRowDimming } from '../drag/drop-zones'
import { useSidebarLocation } from '../sidebar-context'
import { projectListDroppableId, projectRowDroppableId } from '../sidebar-ids'
import {
  cancelRename,
  isRenaming,
  openContextMenu,
  sidebarFolders,
  startRename,
  toggleProject,
  useSidebarStore,
} from '../sidebar-store'
import { projectRowEmphasis, type RowEmphasis, useBoardModeActive } from '../tree/highlight'
import type { SidebarTree } from '../tree/sidebar-tree'
import { ProjectSidebarContent } from './project-content'
import { SidebarRowActions } from './row-actions'
import { commitRename, openProject, renameOnF2 } from './row-commands'
import {
  DRAG_ROW_OWNER,
  dropBlockMarks,
  osDropMarks,
  rowZoneMarks,
  SIDEBAR_PROJECT_ROW_ATTR,
} from './row-marks'
import {
  BoardCountBadge,
  LocationMarker,
  RowChevron,
  SIDEBAR_BOARD_COUNT_SLOT_PX,
  SrOnlyCount,
  useFocusAfterRename,
} from './row-parts'

export interface ProjectRowsProps {
  tree: SidebarTree
  projects: readonly Project[]
  emptyLabel?: string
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

function ProjectRows(props: ProjectRowsProps & { zoneId: DropZoneId }) {
  const { tree, projects, emptyLabel } = props
  const t = useT()
  const mode = useSidebarSurfaceMode()
  const surfaceProjectId = useAppStore(state => state.currentProjectId)
  const selectedId = useAppStore(({ sidebarChatSelection: selection }) =>
    selection?.kind === 'project' ? selection.projectId : null,
  )
  const { projectId: activeLocationProjectId } = useSidebarLocation()
  const hasCounts = useBoardModeActive()
  const expandedIds = useSidebarStore(state => state.ui.expandedProjects)
  const expanded = new Set(expandedIds)

  if (props.showProjectsEmptyLabel ?? projects.length === 0) {
    return (
      <p className="flex min-h-6 items-center px-2 text-chrome-xs text-subtle">
        {emptyLabel ?? t('projectTree.empty')}
      </p>
    )
  }
  return (
    <ul className="flex flex-col gap-1">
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

const NO_FOLDERS: readonly ProjectItemFolder[] = []
const NO_ENTRIES: readonly SidebarEntry[] = []

interface ProjectRowProps {
  project: Project
  // Of its list.
  zoneId: DropZoneId
  index: number
  isExpanded: boolean
  isSelected: boolean
  emphasis: RowEmphasis
  // 0: none is shown.
  boardCount: number
  itemFolders: readonly ProjectItemFolder[]
  // Of an unfolded project only.
  allEntries: readonly SidebarEntry[]
}

const ProjectRow = memo(function ProjectRow(props: ProjectRowProps) {
  const { project, zoneId, index, isExpanded, emphasis, boardCount } = props
  const { id, name, color } = project
  const t = useT()
  const rowZoneId = projectRowDroppableId(id)
  const rowPreview = { icon: 'project', color } as const
  const { draggableProps, dragHandleProps } = useDraggable({
    kind: 'project',
    id,
    zoneId,
    index,
    label: name,
    rowPreview,
  })
  const dimming = useDragSourceRowDimming('project', id)

  return (
    <li
      className={cn('relative', !isExpanded && 'sidebar-closed')}
      {...draggableProps}
      {...dropBlockMarks(rowZoneId)}
    >
      <RowDropFeedback zoneId={rowZoneId} />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: its buttons take keys and menu */}
      <div
        tabIndex={-1}
        className={cn('sidebar-row', emphasis === 'fill' && 'sidebar-row-current')}
        {...dimming}
        {...dragHandleProps}
        {...rowZoneMarks(rowZoneId)}
        {...DRAG_ROW_OWNER}
        {...{ [SIDEBAR_PROJECT_ROW_ATTR]: id }}
        {...osDropMarks(id, name)}
        onKeyDown={event => renameOnF2(event, { kind: 'project', id })}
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
        <ProjectName project={project} isSelected={props.isSelected}>
          {boardCount > 0 && (
            <>
              <BoardCountBadge slot count={boardCount} />
              <SrOnlyCount text={t('projectTree.boardCount', { count: boardCount })} />
            </>
          )}
        </ProjectName>
        <SidebarRowActions
          projectId={id}
          folderId={null}
          insetRight={boardCount > 0 ? SIDEBAR_BOARD_COUNT_SLOT_PX + NAME_PADDING_PX : 0}
        />
      </div>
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

const NAME_PADDING_PX = 6

interface ProjectNameProps {
  project: Project
  isSelected: boolean
  className?: string
  children?: ReactNode
}

function ProjectName({ project, isSelected, className, children }: ProjectNameProps) {
  const { id, name, color } = project
  const renamed = useSidebarStore(({ renameTarget }) =>
    isRenaming(renameTarget, { kind: 'project', id }) ? renameTarget : null,
  )
  const rename = () => startRename({ kind: 'project', id })
  const button = useFocusAfterRename<HTMLButtonElement>(renamed !== null)
  const content = (
    <>
      <span className="sidebar-glyph">
        <ProjectBullet color={color} />
      </span>
      <InlineRename
        value={name}
        editing={renamed !== null}
        onStartEdit={rename}
        onCommit={newName => renamed && commitRename(renamed, newName)}
        onCancel={cancelRename}
      />
      {children}
    </>
  )
  // No button around a field: it would take its spaces for clicks.
  if (renamed) return <span className={cn('sidebar-name', className)}>{content}</span>
  return (
    <button
      ref={button}
      type="button"
      aria-pressed={isSelected}
      {...{ [OWN_KEYS_ATTR]: '' }}
      className={cn('sidebar-name', className)}
      onClick={() => openProject(id)}
      onDoubleClick={rename}
    >
      {content}
    </button>
  )
}

// Archived projects can't be unfolded, and nothing is put into them.
export function ArchivedProjectRow(props: { project: Project; isSelected: boolean }) {
  const { project, isSelected } = props
  const { id } = project
  return (
    <li
      className="sidebar-row"
      onKeyDown={event => renameOnF2(event, { kind: 'project', id })}
      onContextMenu={event =>
        openContextMenu(event, { kind: 'project', archived: true, folders: sidebarFolders() }, id)
      }
    >
      <ProjectName
        project={project}
        isSelected={isSelected}
        className="text-chrome-xs text-subtle [&_.sidebar-glyph]:opacity-60"
      />
    </li>
  )
}
