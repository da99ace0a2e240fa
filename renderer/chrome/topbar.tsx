/*
 * Lays out the window's top bar, with the visibility of the sidebar deciding most of it. While the
 * sidebar is hidden, the scope pill stands on the left; while it is visible, the middle zone may
 * name the scope instead. That zone measures its own width and hands it to the breadcrumb of the
 * open tab. Toggle, history controls and buttons depend on registered areas, so an area that is
 * absent leaves no gap to handle. The bar drags the window, and the groups of controls are exempt
 * from that.
 */
import { PanelLeftClose, PanelLeftOpen } from 'lucide-react'
import { type RefObject, useEffect, useRef, useState } from 'react'
import { areaOf, useAppStore } from '../shell'
import { cn, DRAG_CLASS, ICON_MD, NO_DRAG_CLASS, PAINTED_APART, TbIconButton, useT } from '../ui'
import {
  type SurfaceMode,
  useLayoutChromeLocked,
  useSidebarSurfaceMode,
  useSidebarVisible,
} from '../workspace'
import { ActiveTabBreadcrumb } from './breadcrumbs'
import type { MacTitleRow } from './mac-title-row'
import { NavHistoryControls } from './nav-history-controls'
import { ScopePill, SurfaceScopeLabel } from './scope-pill'
import { UiZoomPill } from './ui-zoom-pill'
import { VIEW_RAIL_WIDTH_PX } from './view-rail'
import { requestWindow, WindowControls } from './window-controls'

// The row above the work area: what is shown, and what belongs to the whole window.
export function Topbar({ macTitleRow }: { macTitleRow: MacTitleRow }) {
  const isSidebarVisible = useSidebarVisible()
  // A hidden sidebar counts as 0, whatever width is stored for it.
  const sidebarWidth = useAppStore(state => (isSidebarVisible ? state.sidebarWidth : 0))
  const hasNavControls = useAppStore(state => state.navControlsVisible)
  // The part of the reserved left strip that rail and sidebar don't already take up. With 80 px
  // reserved and no sidebar, 80 - 44 - 0 leaves 36 px of padding; with a sidebar of 240 px the
  // result is -204, and no padding is set.
  const coveredPx = macTitleRow.reserveLeft - VIEW_RAIL_WIDTH_PX - sidebarWidth

  return (
    <header
      className={cn(
        'flex h-bar shrink-0 items-center shadow-[inset_0_-1px_var(--color-frame-border)]',
        PAINTED_APART,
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
        {hasNavControls && areaOf('workspace') && <NavHistoryControls />}
        {!isSidebarVisible && <ScopePill />}
      </div>
      <AddressZone scopePillVisible={!isSidebarVisible} />
      <div className={cn('mr-3 flex shrink-0 items-center', NO_DRAG_CLASS)}>
        <UiZoomPill />
        {TOPBAR_BUTTONS.map(id => {
          const AreaButton = areaOf(id)?.topbarButton
          return AreaButton && <AreaButton key={id} />
        })}
      </div>
      <WindowControls />
    </header>
  )
}

/**
 * The order here is the order on screen. An id whose area is not registered, or has no
 * `topbarButton`, is skipped.
 */
const TOPBAR_BUTTONS = ['sync', 'search', 'assistant'] as const

/**
 * Documents get the breadcrumb whatever the other two inputs are. Other modes get the scope label
 * only beside an open sidebar, since the pill already names the scope when there is none.
 */
function resolveTopbarAddress(input: {
  mode: SurfaceMode
  sidebarOpen: boolean
  chromeLocked: boolean
}): 'tab-breadcrumb' | 'surface-scope' | 'none' {
  if (input.mode === 'documents') return 'tab-breadcrumb'
  return input.sidebarOpen && !input.chromeLocked ? 'surface-scope' : 'none'
}

function AddressZone(props: { scopePillVisible: boolean }) {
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

/**
 * Gives 0 until the first measurement. `contentRect` leaves out the padding, so this is the room
 * the children really have. The element must be there on mount: the ref object stays the same, so
 * the effect does not run again for a later one.
 */
function useContentWidth(element: RefObject<HTMLElement | null>): number {
  const [width, setWidth] = useState(0)
  useEffect(() => {
    const measured = element.current
    if (!measured) return
    // The observer also tells the first width.
    const observer = new ResizeObserver(([entry]) => setWidth(entry?.contentRect.width ?? 0))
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
