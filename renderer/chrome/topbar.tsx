import { MessageCircle, PanelLeftClose, PanelLeftOpen, Search } from 'lucide-react'
import { type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from 'react'
import type { WorkspaceSpace } from '../../shared/projects/spaces'
import type { Project, ProjectFolder } from '../../shared/records'
import { useChatStore } from '../data'
import { useAppStore } from '../stores'
import { Button, cn, ICON_MD, Tip, useT } from '../ui'
import { areaOf, type ChromeAreas } from './areas'
import { ActiveTabBreadcrumb, type ItemFoldersByProject } from './breadcrumbs'
import { DRAG_CLASS, NO_DRAG_CLASS } from './drag-region'
import type { MacTitleRow } from './mac-title-row'
import { NavHistoryControls } from './nav-history-controls'
import { ScopePill, SurfaceScopeLabel } from './scope-pill'
import {
  type SurfaceMode,
  useLayoutChromeLocked,
  useSidebarSurfaceMode,
  useSidebarVisible,
} from './surface'
import { SyncStatusPill } from './sync-pill'
import { UiZoomPill } from './ui-zoom-pill'
import { VIEW_RAIL_WIDTH_PX } from './view-rail'
import { requestWindow, WindowControls } from './window-controls'

export interface TopbarProps {
  macTitleRow: MacTitleRow
  projects: readonly Project[]
  folders?: readonly ProjectFolder[]
  spaces: readonly WorkspaceSpace[]
  activeSpaceId: string
  onSelectSpace(spaceId: string): void
  onAddProject?: (() => void) | undefined
  onEditProject?: ((projectId: string) => void) | undefined
  itemFoldersByProject?: ItemFoldersByProject | undefined
}

// The row above the work area: what is shown, and what belongs to the whole window.
export function Topbar({
  macTitleRow,
  itemFoldersByProject,
  folders = NO_FOLDERS,
  ...scopePill
}: TopbarProps) {
  const isSidebarVisible = useSidebarVisible()
  const sidebarWidth = useAppStore(state => (isSidebarVisible ? state.sidebarWidth : 0))
  const hasNavControls = useAppStore(state => state.navControlsVisible)
  const assistant = areaOf('assistant')
  const coveredPx = macTitleRow.reserveLeft - VIEW_RAIL_WIDTH_PX - sidebarWidth

  return (
    <header
      className={cn(
        'flex h-bar shrink-0 items-center shadow-[inset_0_-1px_var(--color-frame-border)]',
        DRAG_CLASS,
      )}
      style={
        macTitleRow.visible
          ? { height: macTitleRow.rowHeight, paddingLeft: coveredPx > 0 ? coveredPx : undefined }
          : undefined
      }
    >
      <div
        className={cn('mr-2 ml-3 flex min-w-0 items-center empty:mr-0 empty:ml-2', NO_DRAG_CLASS)}
      >
        {areaOf('sidebar') && <SidebarToggle />}
        {hasNavControls && areaOf('editor') && <NavHistoryControls />}
        {!isSidebarVisible && <ScopePill {...scopePill} folders={folders} />}
      </div>
      <AddressZone
        scopePillVisible={!isSidebarVisible}
        itemFoldersByProject={itemFoldersByProject}
      />
      <div className={cn('mr-3 flex shrink-0 items-center', NO_DRAG_CLASS)}>
        <UiZoomPill />
        {areaOf('sync') && <SyncStatusPill />}
        {areaOf('search') && <SearchButton />}
        {assistant && <AssistantButton useScopeKey={assistant.useScopeKey} />}
      </div>
      <WindowControls />
    </header>
  )
}

const NO_FOLDERS: readonly ProjectFolder[] = []

export function resolveTopbarAddress(input: {
  mode: SurfaceMode
  sidebarOpen: boolean
  chromeLocked: boolean
}): 'tab-breadcrumb' | 'surface-scope' | 'none' {
  if (input.mode === 'documents') return 'tab-breadcrumb'
  return input.sidebarOpen && !input.chromeLocked ? 'surface-scope' : 'none'
}

function AddressZone(props: {
  scopePillVisible: boolean
  itemFoldersByProject: ItemFoldersByProject | undefined
}) {
  const zone = useRef<HTMLDivElement>(null)
  const availableWidthPx = useContentWidth(zone)
  const mode = useSidebarSurfaceMode()
  const chromeLocked = useLayoutChromeLocked()
  const address = resolveTopbarAddress({ mode, sidebarOpen: !props.scopePillVisible, chromeLocked })
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a title bar, for the pointer only
    <div
      ref={zone}
      className={cn('flex h-full min-w-0 flex-1 items-center overflow-hidden px-1', DRAG_CLASS)}
      onDoubleClick={() => requestWindow('window:toggle-maximize')}
    >
      {address === 'tab-breadcrumb' && (
        <ActiveTabBreadcrumb mode={mode} availableWidthPx={availableWidthPx} {...props} />
      )}
      {address === 'surface-scope' && <SurfaceScopeLabel />}
    </div>
  )
}

// Known before the first paint.
function useContentWidth(element: RefObject<HTMLElement | null>): number {
  const [width, setWidth] = useState(0)
  useLayoutEffect(() => {
    const measured = element.current
    if (!measured) return
    const measure = () => {
      const { paddingLeft, paddingRight } = getComputedStyle(measured)
      const padding = Number.parseFloat(paddingLeft) + Number.parseFloat(paddingRight)
      setWidth(Math.max(0, measured.clientWidth - padding))
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(measured)
    return () => observer.disconnect()
  }, [element])
  return width
}

function SidebarToggle() {
  const t = useT()
  const isOpen = useAppStore(state => state.sidebarOpen)
  const toggleSidebar = useAppStore(state => state.toggleSidebar)
  const Icon = isOpen ? PanelLeftClose : PanelLeftOpen
  return (
    <TbIconButton
      label={t(isOpen ? 'topbar.sidebar.collapse' : 'topbar.sidebar.expand')}
      tip={t(isOpen ? 'topbar.sidebar.collapseTip' : 'topbar.sidebar.expandTip')}
      onClick={toggleSidebar}
    >
      <Icon aria-hidden size={ICON_MD} />
    </TbIconButton>
  )
}

function SearchButton() {
  const t = useT()
  const toggleSearchOpen = useAppStore(state => state.toggleSearchOpen)
  return (
    <TbIconButton label={t('topbar.search')} tip={t('topbar.searchTip')} onClick={toggleSearchOpen}>
      <Search aria-hidden size={ICON_MD} />
    </TbIconButton>
  )
}

function AssistantButton({ useScopeKey }: ChromeAreas['assistant']) {
  const t = useT()
  const isOpen = useAppStore(state => state.chatOpen)
  const toggleChat = useAppStore(state => state.toggleChat)
  const key = useScopeKey()
  const isProposalWaiting = useChatStore(
    state => state.messagesByProject[key]?.some(each => each.pendingActions?.length) ?? false,
  )
  return (
    <TbIconButton
      label={t(isOpen ? 'topbar.assistantClose' : 'topbar.assistant')}
      tip={t(isProposalWaiting ? 'topbar.assistantTipPending' : 'topbar.assistantTip')}
      active={isOpen}
      badge={isProposalWaiting}
      onClick={toggleChat}
    >
      <MessageCircle aria-hidden size={ICON_MD} />
    </TbIconButton>
  )
}

export interface TbIconButtonProps {
  label: string
  tip: string
  className?: string
  // Absent: the button switches nothing.
  active?: boolean
  badge?: boolean
  onClick(): void
  children: ReactNode
}

export function TbIconButton(props: TbIconButtonProps) {
  const { label, tip, className, active, badge = false, onClick, children } = props
  return (
    <Tip content={tip}>
      <Button
        size="sm"
        aria-label={label}
        aria-pressed={active}
        className={cn('relative', className)}
        onClick={onClick}
      >
        {children}
        {badge && (
          <span
            aria-hidden="true"
            className="absolute top-0.5 right-0.5 size-1.5 rounded-full bg-accent"
          />
        )}
      </Button>
    </Tip>
  )
}
