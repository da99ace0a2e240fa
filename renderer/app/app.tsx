import { type ReactNode, Suspense, useMemo } from 'react'
import {
  HotkeyCheatSheet,
  MacTitleBand,
  OnboardingWelcome,
  Topbar,
  useMacTitleRow,
  ViewRail,
} from '../chrome'
import { hasDemoCorpus, useProjectsStore, useRemapConfirm } from '../projects'
import { useEventNotifications } from '../reminders'
import { useAppStore, workspacePorts } from '../shell'
import { cn, EditorContextMenuHost, ToastHost, TooltipProvider, useToastAreaRef } from '../ui'
import { isSplit, runWithoutCapture, useEditorStore } from '../workspace'
import { selectSpace, useActiveSpace } from './active-space'
import { areas } from './areas'
import {
  ConvertBusyOverlay,
  DeleteConfirmHost,
  GlobalConfirmDialog,
  RootConfirmDialogs,
} from './confirm-hosts'
import { useCreateItemHotkeys } from './create-hotkeys'
import { ErrorBoundary } from './error-boundary'
import type { ErrorZone } from './error-report'
import { useGlobalHotkeys } from './global-hotkeys'
import { useRefreshAfterPanelClose } from './panel-close'
import { RefreshNotice } from './refresh-notice'
import {
  useBackend,
  useEditorAtStart,
  useItemsOfCurrentProject,
  useOpenTabsInStep,
  useProjectEditRequests,
  useRegisteredWork,
  useUiReady,
} from './root-effects'
import { createRootHandlers } from './root-handlers'
import { type Shell, ShellContext } from './shell'
import { useShellStore } from './shell-store'
import { StoreOverview } from './store-overview'
import {
  useGlobalOverlayScrollbar,
  useSidebarAutoCollapse,
  useTabOutOfText,
} from './window-behaviour'

// The main window: what is mounted where, and what runs as long as it is open.
export function App() {
  const remap = useRemapConfirm()
  const handlers = useMemo(() => createRootHandlers(remap.request), [remap.request])
  useEventNotifications(reminderNavigation)
  useGlobalOverlayScrollbar()
  useSidebarAutoCollapse()
  useTabOutOfText()
  useRegisteredWork()
  useRefreshAfterPanelClose()
  useUiReady()
  useEditorAtStart()
  useBackend()
  useItemsOfCurrentProject()
  useOpenTabsInStep()
  useGlobalHotkeys()
  useCreateItemHotkeys()
  useProjectEditRequests(handlers.editProject)
  const space = useActiveSpace()

  const today = useShellStore(state => state.today)
  const recent = useShellStore(state => state.recent)
  const isLocked = useShellStore(state => state.storageLocked)
  const hasProjects = useProjectsStore(state => state.bootstrapped)
  const hasBoundary = useAppStore(state => state.activeSpaceProjectIds !== null)
  const isReady = isLocked === false && hasProjects && hasBoundary
  const shell = useMemo<Shell>(
    () => ({ today, recent, space, selectSpace, handlers, isReady }),
    [today, recent, space, handlers, isReady],
  )

  return (
    <ShellContext value={shell}>
      <TooltipProvider>
        <WorkingArea shell={shell} />
        <Overlays handlers={handlers} isLocked={isLocked === true} />
        <RootConfirmDialogs handlers={handlers} remap={remap} />
        <DeleteConfirmHost />
        <GlobalConfirmDialog />
        <ConvertBusyOverlay />
        <ToastHost />
        <EditorContextMenuHost />
      </TooltipProvider>
    </ShellContext>
  )
}

function WorkingArea({ shell }: { shell: Shell }) {
  const { handlers, space, today } = shell
  const macTitleRow = useMacTitleRow()
  const toastArea = useToastAreaRef()
  const hasSidebar = useAppStore(state => state.sidebarOpen) && areas.Sidebar
  const currentView = useAppStore(state => state.currentView)
  const isItemPanelOpen = useAppStore(state => state.itemPanelOpen)
  const isMinimized = useEditorStore(state => state.editorMinimized)
  const isSplitView = useEditorStore(isSplit)
  const isEditorInFront = areas.Editor !== undefined && !isMinimized
  const MainView = (currentView === 'board' ? areas.Board : areas.Calendar) ?? StoreOverview

  return (
    <div className="flex h-screen overflow-hidden bg-chrome text-fg">
      <div className="flex flex-col">
        <MacTitleBand row={macTitleRow} />
        <div className="flex min-h-0 flex-1">
          <ViewRail />
          {hasSidebar && <Place of={areas.Sidebar} />}
        </div>
      </div>
      <div className="flex min-w-0 flex-1 flex-col">
        <Topbar
          macTitleRow={macTitleRow}
          projects={space.projects}
          folders={space.folders}
          spaces={space.spaces}
          activeSpaceId={space.id}
          onSelectSpace={selectSpace}
          {...(areas.ProjectDialogs && {
            onAddProject: handlers.openCreateProject,
            onEditProject: handlers.editProject,
          })}
          itemFoldersByProject={today?.itemFoldersByProject}
        />
        <div className="flex min-h-0 flex-1">
          <main ref={toastArea} data-os-drop-window className="flex min-w-0 flex-1 flex-col">
            {areas.TabStrip && !(isEditorInFront && isSplitView) && (
              <div className="flex h-bar shrink-0 border-frame-border border-b">
                <Place of={areas.TabStrip} />
              </div>
            )}
            <div className="relative min-h-0 flex-1">
              <Layer isShown={!isEditorInFront}>
                {currentView === 'board' ? (
                  <Place key="board" zone="errorZone.board" of={MainView} />
                ) : (
                  <Place key="calendar" zone="errorZone.calendar" of={MainView} />
                )}
              </Layer>
              {isItemPanelOpen && !isEditorInFront && <Place of={areas.ItemPanel} />}
              {areas.Editor && (
                <Layer isShown={isEditorInFront}>
                  <Place zone="errorZone.editor" of={areas.Editor} />
                </Layer>
              )}
              <RefreshNotice />
            </div>
          </main>
          <Place zone="errorZone.chat" of={areas.Chat} />
        </div>
      </div>
    </div>
  )
}

// Covers the work area. A hidden one stays mounted, so that it is found as it was left.
function Layer({ isShown, children }: { isShown: boolean; children: ReactNode }) {
  return (
    <div
      aria-hidden={!isShown || undefined}
      inert={!isShown}
      className={cn('absolute inset-0', isShown ? 'z-10' : 'invisible')}
    >
      {children}
    </div>
  )
}

// An area where it belongs. One with a zone fails alone.
function Place(props: { of: (typeof areas)['Sidebar']; zone?: ErrorZone }) {
  const { of: Area, zone } = props
  if (!Area) return null
  const area = (
    <Suspense fallback={null}>
      <Area />
    </Suspense>
  )
  return zone ? <ErrorBoundary label={zone}>{area}</ErrorBoundary> : area
}

function Overlays(props: { handlers: Shell['handlers']; isLocked: boolean }) {
  const isWelcoming = useAppStore(state => state.onboardingStage === 'welcome')
  const hasDemo = useProjectsStore(state => hasDemoCorpus(state.projects.map(({ id }) => id)))
  return (
    <>
      <Place of={areas.QuickSearch} />
      <HotkeyCheatSheet />
      {isWelcoming && (
        <OnboardingWelcome onSeedDemo={props.handlers.seedDemo} demoPresent={hasDemo} />
      )}
      <Place of={areas.settings?.Dialog} />
      {areas.overlays?.map((Overlay, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes
        <Place key={place} of={Overlay} />
      ))}
      {props.isLocked && <Place of={areas.UnlockScreen} />}
      <Place of={areas.ProjectDialogs} />
    </>
  )
}

const reminderNavigation: Parameters<typeof useEventNotifications>[0] = {
  onOpenItem({ itemId, projectId, type }) {
    const { openItem, setCurrentProjectId } = useAppStore.getState()
    runWithoutCapture(() => setCurrentProjectId(projectId))
    if (type === 'diagram') void workspacePorts.openDiagramEditor(itemId)
    else openItem(itemId)
  },
  onOpenCalendar: () => useAppStore.getState().setCurrentView('calendar'),
}
