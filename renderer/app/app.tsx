import {
  type ComponentType,
  type FocusEvent,
  type ReactNode,
  Suspense,
  useDeferredValue,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react'
import { MacTitleBand, Topbar, useMacTitleRow, ViewRail } from '../chrome'
import {
  allAreas,
  areaOf,
  ErrorBoundary,
  type ErrorZone,
  isSessionRestorePending,
  subscribeSessionRestore,
  useAppStore,
} from '../shell'
import {
  closePopoversOf,
  cn,
  EditorContextMenuHost,
  giveFocusBack,
  isFocusByKey,
  isFocusLost,
  PAINTED_APART,
  PART_ATTR,
  ToastHost,
  TooltipProvider,
  useToastAreaRef,
} from '../ui'
import { followKeysAndPresses, isSplit, leaveKeyboard, useEditorStore } from '../workspace'
import { useSpaceInStep } from './active-space'
import { atRest } from './at-rest'
import { ConvertBusyOverlay, GlobalConfirmDialog } from './global-dialogs'
import { useRefreshAfterPanelClose } from './panel-close'
import { RefreshNotice } from './refresh-notice'
import { useBackend, useEditorAtStart, useUiReady } from './root-effects'
import { useGlobalOverlayScrollbar, useSidebarAutoCollapse } from './window-behaviour'

// The main window: what is mounted where, and what runs as long as it is open.
export function App() {
  return (
    <TooltipProvider>
      <WorkingArea />
      {allAreas().flatMap(({ id, overlays = [], closeOverlays = () => {} }) =>
        overlays.map((Overlay, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes
          <ErrorBoundary key={`${id} ${place}`} label="errorZone.dialogs" onClose={closeOverlays}>
            <Place of={Overlay} />
          </ErrorBoundary>
        )),
      )}
      <GlobalConfirmDialog />
      <ConvertBusyOverlay />
      <ToastHost />
      <EditorContextMenuHost />
      <RunningWork />
    </TooltipProvider>
  )
}

// Draws nothing: the window isn't drawn anew for what it follows. Comes last, when all that it
// works with is there.
function RunningWork() {
  useGlobalOverlayScrollbar()
  useSidebarAutoCollapse()
  useEffect(followKeysAndPresses, [])
  useRefreshAfterPanelClose()
  useUiReady()
  useEditorAtStart()
  useBackend()
  useSpaceInStep()
  return null
}

function WorkingArea() {
  const macTitleRow = useMacTitleRow()
  const toastArea = useToastAreaRef()
  const isSidebarOpen = useAppStore(state => state.sidebarOpen)
  const currentView = useAppStore(state => state.currentView)
  const isItemAtSide = useAppStore(state => state.selectedItemId !== null)
  const isMinimized = useEditorStore(state => state.editorMinimized)
  const isSplitView = useEditorStore(isSplit)
  const editor = areaOf('workspace')
  const isEditorInFront = editor !== undefined && !isMinimized
  const hasStrip = !(isEditorInFront && isSplitView)
  // React holds back by 300 ms what has once shown as loading. Deferred values wait without
  // showing that.
  const isViewNeeded = useDeferredValue(useIsViewNeeded(isEditorInFront))
  const shownView = useDeferredValue(currentView)
  const keepFocus = useFocusKept(!isEditorInFront)

  return (
    // Not `hidden`: whatever has the focus outside of a small window would move all of it, and
    // nothing could move it back.
    <div className="flex h-screen overflow-clip bg-chrome text-fg">
      <div className="flex flex-col">
        <MacTitleBand row={macTitleRow} />
        <div className="flex min-h-0 flex-1">
          <ViewRail />
          {isSidebarOpen && <Place of={areaOf('sidebar')?.view} />}
        </div>
      </div>
      <div className="flex min-w-0 flex-1 flex-col">
        <Topbar macTitleRow={macTitleRow} />
        <div className="flex min-h-0 flex-1">
          <main ref={toastArea} data-os-drop-window className="flex min-w-0 flex-1 flex-col">
            {editor?.strip && hasStrip && (
              <div
                className={cn('flex h-bar shrink-0 border-frame-border border-b', PAINTED_APART)}
              >
                <Place of={editor.strip} />
              </div>
            )}
            <div className="relative min-h-0 flex-1">
              <Layer isShown={!isEditorInFront} onFocus={keepFocus}>
                {isViewNeeded && (
                  <Place
                    key={shownView}
                    zone={`errorZone.${shownView}`}
                    of={areaOf(shownView)?.view}
                  />
                )}
              </Layer>
              {isItemAtSide && !isEditorInFront && (
                <ErrorBoundary label="errorZone.editor" onClose={useAppStore.getState().closeItem}>
                  <Place of={areaOf('side-panel')?.view} />
                </ErrorBoundary>
              )}
              {editor && (
                <Layer isShown={isEditorInFront} part="page">
                  <Place zone="errorZone.editor" of={editor.view} />
                </Layer>
              )}
              <RefreshNotice />
            </div>
          </main>
          <Place zone="errorZone.chat" of={areaOf('assistant')?.view} />
        </div>
      </div>
    </div>
  )
}

// Most starts bring back open pages, which don't wait for a board that nobody sees: it comes when
// it is to stand in front, or the window is at rest.
function useIsViewNeeded(isEditorInFront: boolean): boolean {
  const isStoreOpen = useAppStore(state => state.storageOpen)
  const isRestoring = useSyncExternalStore(subscribeSessionRestore, isSessionRestorePending)
  const isStarted = isStoreOpen && !isRestoring
  const [isNeeded, setNeeded] = useState(false)
  if (!isNeeded && isStarted && !isEditorInFront) setNeeded(true)
  useEffect(() => {
    if (!isStarted) return
    return atRest([() => setNeeded(true), ...allAreas().map(area => () => area.loadAhead?.())])
  }, [isStarted])
  return isNeeded
}

interface LayerProps {
  isShown: boolean
  part?: string
  onFocus?(event: FocusEvent): void
  children: ReactNode
}

// Covers the work area. A hidden one stays mounted, so that it is found as it was left.
function Layer({ isShown, part = '', onFocus, children }: LayerProps) {
  const root = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    if (isShown || !root.current) return
    closePopoversOf(root.current)
    // The browser would take the keyboard from there only some letters later.
    if (root.current.contains(document.activeElement)) leaveKeyboard()
  }, [isShown])
  return (
    <div
      ref={root}
      {...{ [PART_ATTR]: part }}
      aria-hidden={!isShown || undefined}
      inert={!isShown}
      className={cn('absolute inset-0', isShown ? 'z-10' : 'invisible')}
      onFocus={onFocus}
    >
      {children}
    </div>
  )
}

// Whoever comes back to the board by a key goes on where he was. Pages do so by themselves.
function useFocusKept(isShown: boolean): (event: FocusEvent) => void {
  const focused = useRef<Element>(null)
  useLayoutEffect(() => {
    const isLeft = isFocusLost() || document.activeElement?.closest('[inert]')
    // Whoever has pressed the button of the view means none of its cards.
    if (isShown && isLeft && isFocusByKey) giveFocusBack(focused.current)
  }, [isShown])
  return ({ target }) => {
    focused.current = target
  }
}

// An area where it belongs. One with a zone fails alone.
function Place({ of: Area, zone }: { of: ComponentType | undefined; zone?: ErrorZone }) {
  if (!Area) return null
  const area = (
    <Suspense fallback={null}>
      <Area />
    </Suspense>
  )
  return zone ? <ErrorBoundary label={zone}>{area}</ErrorBoundary> : area
}
