/*
 * Draws where an item lies, as a row of its project and folders. `ActiveTabBreadcrumb` gathers the
 * place of the open tab from the stores and hands it to `ItemLocationBreadcrumb`, which also works
 * alone for any project and folder. That one builds the path, shortens it if it can be clicked,
 * and draws a `Segment` for each step. A click passes the project and folder to `onNavigate`.
 * Since shortening can remove a focused button, a hook on the row moves the focus on.
 */
import { ChevronRight } from 'lucide-react'
import { type FocusEvent, Fragment, type ReactNode, useLayoutEffect, useRef } from 'react'
import type { ProjectItemFolder } from '../../shared/records'
import { itemById, useItemsStore } from '../items'
import { buildItemFolderPath, ProjectBullet, useProjectsStore, useTreeStore } from '../projects'
import { areaOf, type RevealTarget, revealInSidebar, useScopeStore } from '../shell'
import { cn, ICON_SM, NO_DRAG_CLASS, Tip, useT } from '../ui'
import { type SurfaceMode, tabOf, useEditorStore } from '../workspace'
import { collapseItemFolderPath, resolveBreadcrumbRoot } from './breadcrumb-fit'

export type ItemFoldersByProject = Readonly<Record<string, readonly ProjectItemFolder[]>>

export interface ItemLocationBreadcrumbProps {
  projectId: string
  folderId: string | null
  /**
   * Without it, or without an entry for the project, no folder is known and the project stands
   * alone.
   */
  itemFoldersByProject?: ItemFoldersByProject | undefined
  className?: string
  // Makes the segments buttons, and the path fit the width.
  onNavigate?: ((target: RevealTarget) => void) | undefined
  /**
   * Left out, it counts as 0: a clickable path of three or more folders then shows only its last,
   * while one or two stay whole.
   */
  availableWidthPx?: number
  // Leaves out the project.
  suppressRoot?: boolean
}

// Where an item lies: its project, then the folders down to its own.
export function ItemLocationBreadcrumb({
  projectId,
  folderId,
  itemFoldersByProject,
  className,
  onNavigate,
  availableWidthPx,
  suppressRoot = false,
}: ItemLocationBreadcrumbProps) {
  const t = useT()
  const project = useProjectsStore(state => state.projects.find(({ id }) => id === projectId))
  const keepFocus = useFocusKeptInRow()
  const path = buildItemFolderPath(folderId, itemFoldersByProject?.[projectId] ?? [])
  // With the project left out and no folder to show, the row would be empty.
  if (!project || (suppressRoot && path.length === 0)) return null

  // Plain text is never shortened here; its names are only truncated by the styles.
  const { visible, hidden } = onNavigate
    ? collapseItemFolderPath(path, availableWidthPx)
    : { visible: path, hidden: [] }
  // Gives a click handler, or undefined without `onNavigate`, which makes `Segment` draw plain
  // text. A null target means the project itself.
  const navigateTo = (target: string | null) =>
    onNavigate && (() => onNavigate({ projectId, folderId: target }))

  return (
    <nav
      {...keepFocus}
      aria-label={t('nav.location')}
      className={cn(
        'flex min-w-0 items-center gap-1 text-chrome-xs text-subtle',
        NO_DRAG_CLASS,
        className,
      )}
    >
      {!suppressRoot && (
        <Segment onClick={navigateTo(null)}>
          <ProjectBullet color={project.color} className="size-2" />
          <span className="truncate">{project.name}</span>
        </Segment>
      )}
      {hidden.length > 0 && (
        <>
          {!suppressRoot && <Chevron />}
          <span aria-hidden="true">…</span>
          <span className="sr-only">{hidden.map(folder => folder.name).join(', ')}</span>
        </>
      )}
      {visible.map(({ id, name }, place) => (
        <Fragment key={id}>
          {!(suppressRoot && place === 0 && hidden.length === 0) && <Chevron />}
          <Segment onClick={navigateTo(id)}>
            <span className="truncate">{name}</span>
          </Segment>
        </Fragment>
      ))}
      {onNavigate && <span aria-hidden="true" className="w-1 shrink-0" />}
    </nav>
  )
}

export interface ActiveTabBreadcrumbProps {
  mode: SurfaceMode
  scopePillVisible: boolean
  availableWidthPx: number
}

// The way to the page that is open. A click shows the place in the sidebar.
export function ActiveTabBreadcrumb({
  mode,
  scopePillVisible,
  availableWidthPx,
}: ActiveTabBreadcrumbProps) {
  // Each selector picks a single value, so the breadcrumb is drawn again only when one of them
  // changes, not at each change in the stores.
  const itemId = useEditorStore(state => tabOf(state, state.activeTabId)?.itemId)
  const tabProjectId = useEditorStore(state => tabOf(state, state.activeTabId)?.projectId)
  const itemProjectId = useItemsStore(state => itemById(state.items, itemId)?.project_id)
  const folderId = useItemsStore(state => itemById(state.items, itemId)?.sidebar_folder_id)
  const itemFoldersByProject = useTreeStore(state => state.tree?.itemFoldersByProject)
  const scope = useScopeStore(state => state.scope)
  // The item's own project goes first; that of the tab stands in as long as the item isn't in the
  // store.
  const projectId = itemProjectId ?? tabProjectId
  if (!itemId || !projectId) return null

  // Gets the project worked out above and not the tab's own, so that the pill is compared with
  // what the breadcrumb would name.
  const root = resolveBreadcrumbRoot({ mode, scopePillVisible, scope, tabProjectId: projectId })
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only keeps the bar from zooming the window
    <div
      className="flex min-w-0 items-center gap-1.5"
      onDoubleClick={event => event.stopPropagation()}
    >
      {/* What the window is narrowed to isn't where the page lies. */}
      {scopePillVisible && root === 'project' && (
        <span aria-hidden className="-ml-1 h-4 w-px shrink-0 bg-border-strong" />
      )}
      <ItemLocationBreadcrumb
        projectId={projectId}
        folderId={folderId ?? null}
        itemFoldersByProject={itemFoldersByProject}
        availableWidthPx={availableWidthPx}
        suppressRoot={root === 'suppressed'}
        onNavigate={areaOf('sidebar') && revealInSidebar}
      />
    </div>
  )
}

function Chevron() {
  return <ChevronRight aria-hidden size={ICON_SM} className="shrink-0 opacity-60" />
}

/**
 * One step of the path: a button with a tip when it leads somewhere, otherwise a span of the same
 * basic look.
 */
function Segment({
  onClick,
  children,
}: {
  onClick?: (() => void) | undefined
  children: ReactNode
}) {
  const t = useT()
  const look = 'flex min-w-6 items-center gap-1.5'
  if (!onClick) return <span className={look}>{children}</span>
  return (
    <Tip content={t('nav.revealInSidebar')}>
      <button
        type="button"
        className={cn(look, 'h-6 rounded-sm px-1 hover:bg-hover hover:text-fg')}
        style={READABLE_WIDTH}
        // The bar cuts off what doesn't fit.
        onFocus={event => event.target.scrollIntoView({ block: 'nearest', inline: 'nearest' })}
        onClick={onClick}
      >
        {children}
      </button>
    </Tip>
  )
}

// Long names give way first: a short one stays whole beside them.
const READABLE_WIDTH = { minWidth: 'calc-size(min-content, min(size, 4rem))' }

// A change of width may take away the segment that has the focus: the last one gets it.
function useFocusKeptInRow() {
  const row = useRef<HTMLElement>(null)
  // The segment that has the focus, kept even after it is taken out of the page, because that is
  // how its loss is noticed.
  const focused = useRef<Element | null>(null)
  // Has no list of dependencies on purpose of its check: any drawing of the row may remove a
  // segment. As a layout effect it moves the focus before the change is painted.
  useLayoutEffect(() => {
    if (!focused.current || focused.current.isConnected) return
    // Forgotten first: if no button is left, the removed element would otherwise be held on to. A
    // successful `focus()` sets it anew through `onFocus`.
    focused.current = null
    const buttons = row.current?.querySelectorAll('button') ?? []
    buttons[buttons.length - 1]?.focus()
  })
  return {
    ref: row,
    onFocus(event: FocusEvent) {
      focused.current = event.target
    },
    onBlur(event: FocusEvent) {
      // Only when the focus leaves a segment that still exists is it forgotten. One that is
      // already out of the page stays remembered for the effect above.
      if (event.target.isConnected) focused.current = null
    },
  }
}
