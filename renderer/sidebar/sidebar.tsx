/*
 * Draws the left column: space switcher, recent items, a header with its buttons, the project tree
 * and the archive. The outermost component reads the tree and the location of the active item
 * once, then shares the first through props and the second through context, so that dragging,
 * following and drawing work on the same data. The project tree is mounted only after the tree
 * store has been filled and a deferred render has come through, while the header stands from the
 * start. Folding goes through the sidebar store, except for the archive, which keeps its own.
 */
import { SCOPE_ALL } from '../../shared/projects/scope'
import { selectSpace, typeOnInSpace, useActiveSpace, useTreeStore } from '../projects'
import { useAppStore, useScopeStore } from '../shell'
import {
  Button,
  cn,
  ICON_SM,
  PAINTED_APART,
  PANEL_WIDTH,
  PART_ATTR,
  ResizeHandle,
  SectionLabel,
  TipButton,
  useHorizontalResize,
  useT,
} from '../ui'
import { useLayoutChromeLocked, useSidebarSurfaceMode } from '../workspace'
import { SidebarDropZoneDiv } from './drag/drop-zones'
import { treeArea } from './drag/sidebar-surface'
import { useSidebarDrag } from './drag/use-sidebar-drag'
import { ArchivedProjectRow, ProjectDropList } from './rows/project-rows'
import { RecentSection } from './rows/recent-section'
import { RowOverlays } from './rows/row-overlays'
import { BoardCountBadge, SrOnlyCount } from './rows/row-parts'
import { Tree } from './rows/tree-row'
import { WorkspaceFolderTreeLevel } from './rows/workspace-folder-level'
import { SidebarLocationContext } from './sidebar-context'
import { collapseAll, restoreCollapsed, useIsDragging, useSidebarStore } from './sidebar-store'
import { SpaceSwitcher } from './space-switcher'
import { peekCollapseSnapshot } from './tree/expansion'
import {
  isAllProjectsRowActive,
  isAllProjectsRowInteractive,
  useActiveItemLocation,
  useBoardModeActive,
} from './tree/highlight'
import { type SidebarTree, useSidebarTree } from './tree/sidebar-tree'
import { useSidebarFollowing } from './tree/use-sidebar-following'
import { treeHandlers } from './tree-handlers'
import './sidebar.css'
import {
  Archive,
  ChevronDown,
  ChevronRight,
  ChevronsDownUp,
  ChevronsUpDown,
  Layers,
  Plus,
} from 'lucide-react'
import { useDeferredValue, useState } from 'react'

// The left column: the active space as a tree.
export function Sidebar() {
  const tree = useSidebarTree()
  const location = useActiveItemLocation()
  // Hiding sets display to none and leaves everything mounted, so the hooks below go on running
  // and local state, such as the unfolded archive, survives.
  const isHidden = useLayoutChromeLocked()
  // A tree may have a thousand rows: while they are made, the window still answers.
  const isDrawn = useDeferredValue(
    useTreeStore(state => state.tree !== null),
    false,
  )
  // The flag tells whether the project tree is mounted yet. It is false on the first render even
  // if the tree store is already filled, because the deferred value starts from false.
  useSidebarFollowing(tree, location, isDrawn)
  useSidebarDrag(tree)
  const width = useAppStore(state => state.sidebarWidth)
  // Read once without subscribing, since these are only actions. The width above is subscribed to,
  // because a change of it must redraw the column.
  const { setSidebarWidth, toggleSidebar } = useAppStore.getState()
  // The shared settings are spread first, so the live width and the two callbacks win over any
  // entry of the same name.
  const resize = useHorizontalResize({
    ...PANEL_WIDTH.sidebar,
    width,
    onWidthChange: setSidebarWidth,
    onCollapse: toggleSidebar,
  })

  // The overlays stand outside the aside, so hiding the column does not hide them, but inside the
  // provider, so they can still read the location.
  return (
    <SidebarLocationContext value={location}>
      <aside
        {...{ [PART_ATTR]: '' }}
        // Where text could be selected, the browser looks through all rows for it as soon as one
        // is dragged.
        className="relative flex min-h-0 select-none flex-col text-chrome-sm shadow-[inset_-1px_0_var(--color-surface-border)]"
        style={{ width, display: isHidden ? 'none' : undefined }}
      >
        <SidebarContent tree={tree} isDrawn={isDrawn} />
        <ResizeHandle side="right" {...resize} />
      </aside>
      <RowOverlays tree={tree} />
    </SidebarLocationContext>
  )
}

/**
 * This is the scrolling part, and the drag code reaches it through the treeArea ref. The resize
 * handle is its sibling and therefore does not scroll away with the rows.
 */
function SidebarContent({ tree, isDrawn }: { tree: SidebarTree; isDrawn: boolean }) {
  const space = useActiveSpace()
  return (
    <div
      ref={treeArea}
      className={cn('flex min-h-0 flex-1 flex-col overflow-y-auto p-2', PAINTED_APART)}
    >
      <SpaceSwitcher
        spaces={space.spaces}
        // Nameless until the spaces are known: another one's name would flash up.
        activeSpaceId={isDrawn ? space.id : ''}
        onSelect={spaceId => void typeOnInSpace(selectSpace(spaceId))}
      />
      <RecentSection />
      <ProjectsHeader tree={tree} onAddProject={treeHandlers.openCreateProject} />
      {isDrawn && <Projects tree={tree} onAddProject={treeHandlers.openCreateProject} />}
      <ArchiveSection tree={tree} />
    </div>
  )
}

function Projects({ tree, onAddProject }: { tree: SidebarTree; onAddProject(): void }) {
  const t = useT()
  // Projects are grouped by folder id, with null as the key for those in no folder. The map may
  // lack that key, hence the empty list.
  const projectsInNoFolder = tree.grouped.get(null) ?? []
  // If every project lies in a folder, the list of unfiled ones is absent at rest. It appears
  // during the drag of a project, so that there is a place to drop it out of its folder.
  const isDraggingProject = useIsDragging('project')
  // The "no folder" label needs at least one folder to set the list apart from. The invitation to
  // create a project needs both counts at zero: a single empty folder is enough to suppress it.
  return (
    <>
      <Tree label={t('sidebar.projectsHeading')}>
        <WorkspaceFolderTreeLevel tree={tree} parentId={null} nodes={tree.folderTree} />
        {(projectsInNoFolder.length > 0 || isDraggingProject) && (
          <>
            {tree.folderTree.length > 0 && (
              <SectionLabel density="tree" className="pl-5">
                {t('sidebar.noFolder')}
              </SectionLabel>
            )}
            <ProjectDropList
              tree={tree}
              folderId={null}
              projects={projectsInNoFolder}
              emptyLabel={t('sidebar.dropToUnfile')}
            />
          </>
        )}
      </Tree>
      {tree.folderTree.length === 0 && projectsInNoFolder.length === 0 && (
        <div className="flex flex-col gap-2 px-2">
          <p className="text-subtle">{t('sidebar.noActiveProjects')}</p>
          <Button
            variant="outline"
            size="sm"
            className="border-dashed font-text"
            onClick={onAddProject}
          >
            {t('sidebar.createProject')}
          </Button>
        </div>
      )}
    </>
  )
}

function ProjectsHeader({ tree, onAddProject }: { tree: SidebarTree; onAddProject(): void }) {
  const t = useT()
  // The drop zone spans the whole row, buttons included, and is there even when the tree below is
  // empty or not drawn yet.
  return (
    <SidebarDropZoneDiv
      zoneId="workspace-folders:root"
      className="mt-[5px] mb-[11px] flex h-6 shrink-0 items-center"
    >
      <h2 className="sr-only">{t('sidebar.projectsHeading')}</h2>
      <AllProjectsRow boardTotal={tree.boardTotal} />
      <CollapseAllButton tree={tree} />
      <TipButton label={t('sidebar.addProject')} onClick={onAddProject}>
        <Plus aria-hidden size={ICON_SM} />
      </TipButton>
    </SidebarDropZoneDiv>
  )
}

// Leads board and calendar back to all projects. Over pages it only heads the tree.
function AllProjectsRow({ boardTotal }: { boardTotal: number }) {
  const t = useT()
  const mode = useSidebarSurfaceMode()
  // The hook has to stay left of the &&. The other way round, a total of 0 would skip it and
  // change the order of hooks between renders.
  const hasCount = useBoardModeActive() && boardTotal > 0
  const currentProjectId = useAppStore(state => state.currentProjectId)
  // Feeds aria-current alone. The painted highlight asks isAllProjectsRowActive, which goes by the
  // mode and the current project.
  const isWholeScope = useScopeStore(state => state.scope.kind === 'all')
  const className = 'flex h-6 min-w-0 flex-1 items-center gap-[9px] rounded-sm px-2 text-muted'
  const content = (
    <>
      <Layers aria-hidden size={ICON_SM} />
      <span className="truncate">{t('sidebar.allProjects')}</span>
      {hasCount && (
        <>
          <BoardCountBadge count={boardTotal} />
          <SrOnlyCount text={t('projectTree.boardCount', { count: boardTotal })} />
        </>
      )}
    </>
  )
  // Without a function the row is a plain div that takes no focus. This return must come after all
  // hooks, since the mode can change while the row is mounted.
  if (!isAllProjectsRowInteractive(mode)) return <div className={className}>{content}</div>
  // A false aria-current would be written out as the text "false", while undefined leaves the
  // attribute off.
  return (
    <button
      type="button"
      aria-current={isWholeScope || undefined}
      className={cn(
        className,
        isAllProjectsRowActive(mode, currentProjectId)
          ? 'bg-current-row text-fg shadow-current-row'
          : 'hover:bg-hover hover:text-fg',
      )}
      onClick={() => useAppStore.getState().setActiveScope(SCOPE_ALL)}
    >
      {content}
    </button>
  )
}

function CollapseAllButton({ tree }: { tree: SidebarTree }) {
  const t = useT()
  const ui = useSidebarStore(state => state.ui)
  const isDragging = useSidebarStore(state => state.dragSource !== null)
  const collapsed = new Set(ui.collapsedFolders)
  // The store remembers folders when they are folded, but projects and item folders when they are
  // open. So two lists must be empty while the third must name each folder: with folders a and b,
  // a list of only a is not enough. Without folders, the two empty lists decide.
  const isAllCollapsed =
    ui.expandedProjects.length === 0 &&
    ui.expandedProjectItemFolders.length === 0 &&
    tree.folders.every(folder => collapsed.has(folder.id))
  // The snapshot is not store state and causes no render itself. collapseAll takes it before the
  // new ui is set, so the render that follows already finds it here.
  const canRestore = isAllCollapsed && peekCollapseSnapshot() !== null
  const Icon = canRestore ? ChevronsUpDown : ChevronsDownUp
  // With anything open the button folds, with all folded and a snapshot it restores, and with all
  // folded and none it is disabled. A drag disables it too, so the rows cannot be folded away from
  // here meanwhile.
  return (
    <TipButton
      label={t(canRestore ? 'sidebar.restorePrevView' : 'sidebar.collapseAll')}
      disabled={isDragging || (isAllCollapsed && !canRestore)}
      onClick={canRestore ? restoreCollapsed : collapseAll}
    >
      <Icon aria-hidden size={ICON_SM} />
    </TipButton>
  )
}

// Of every space.
function ArchiveSection({ tree }: { tree: SidebarTree }) {
  const t = useT()
  const isWanted = useAppStore(state => state.showArchivedProjects)
  // Not saved anywhere, so each newly mounted sidebar starts with the archive folded.
  const [isCollapsed, setIsCollapsed] = useState(true)
  // Picks out the bare id, so a new selection object for the same project does not redraw the
  // section.
  const selectedId = useAppStore(({ sidebarChatSelection: selection }) =>
    selection?.kind === 'project' ? selection.projectId : null,
  )
  const projects = tree.archivedProjects
  // Only the output disappears here. The component stays mounted, so an unfolded archive is still
  // unfolded when it shows again.
  if (!isWanted || projects.length === 0) return null
  const Chevron = isCollapsed ? ChevronRight : ChevronDown
  // The automatic top margin pushes the section to the bottom of the column when there is room to
  // spare. The count shows only while folded, as the open list speaks for itself.
  return (
    <section className="mt-auto pt-3">
      <button
        type="button"
        aria-expanded={!isCollapsed}
        className="flex h-control-lg w-full items-center rounded-md px-2 text-muted hover:bg-hover hover:text-fg"
        onClick={() => setIsCollapsed(!isCollapsed)}
      >
        <Archive aria-hidden size={ICON_SM} className="mr-[9px]" />
        {t('sidebar.archive')}
        {isCollapsed && (
          <>
            <span aria-hidden className="sidebar-count">
              {projects.length}
            </span>
            <SrOnlyCount text={t('projectTree.folderProjectCount', { count: projects.length })} />
          </>
        )}
        <Chevron aria-hidden size={10} className="ml-auto" />
      </button>
      {!isCollapsed && (
        <Tree label={t('sidebar.archive')}>
          <ul ref={bringIntoView} role="none" className="mt-1 flex flex-col gap-1">
            {projects.map(project => (
              <ArchivedProjectRow
                key={project.id}
                project={project}
                isSelected={project.id === selectedId}
              />
            ))}
          </ul>
        </Tree>
      )}
    </section>
  )
}

// The list opens at the lower edge.
function bringIntoView(list: HTMLElement | null): void {
  // Serves as a ref, so React calls it when the list is mounted and with null when it goes. Being
  // defined outside the component it keeps its identity; an inline function would scroll again on
  // every render. It moves the whole section, heading included, and "nearest" does nothing if that
  // is already in view.
  list?.closest('section')?.scrollIntoView({ block: 'nearest' })
}
