import { create } from 'zustand'
import { SCOPE_ALL, type Scope } from '../../shared/projects/scope'
import { itemById, useItemsStore } from '../items'
import { findProject, isSpace, selectSpace } from '../projects'
import { type MainView, useAppStore, useScopeStore, workspacePorts } from '../shell'
import { useEditorStore } from './editor-store'
import { leaveName } from './save/tab-titles'
import { hasTab, tabOf } from './state'

// Where the user has been: board, calendar, side panel, connections and editor.

export interface NavLocation {
  scope: Scope
  view: MainView
  container: NavContainer
  // The editor was expanded.
  fullscreen: boolean
  // Whose projects were shown.
  spaceId?: string
  // Shown in the list of entries.
  title?: string
}

export type NavContainer =
  | { kind: 'main' }
  | { kind: 'connections'; itemId: string; path: readonly string[]; over: NavLocation }
  | { kind: 'editor' | 'item-fullscreen' | 'side-panel'; itemId: string }

const MAX_ENTRIES = 100

export interface NavEntries {
  entries: readonly NavLocation[]
  // Of the current entry; -1 without any.
  index: number
}

interface NavHistoryStore extends NavEntries {
  // Nothing is recorded: an entry is being brought back, or the caller asked for it.
  isNavigating: boolean
  push(location: NavLocation): void
  back(): Promise<void>
  forward(): Promise<void>
  jumpTo(index: number): Promise<void>
  canGoBack(): boolean
  canGoForward(): boolean
}

export const useNavHistoryStore = create<NavHistoryStore>((set, get) => {
  const restore = async (target: number, skipsMissing: boolean) => {
    const { entries, index, isNavigating } = get()
    if (isNavigating || target === index || !entries[target]) return
    leaveName()
    const step = target > index ? 1 : -1
    set({ isNavigating: true })
    try {
      for (let at = target; entries[at]; at += step) {
        const outcome = await applyLocation(entries[at]!)
        if (outcome === 'opened') {
          set({ index: at })
          return
        }
        if (outcome === 'gated' || !skipsMissing) break
      }
      // Nothing opened: the screen goes back to where it was.
      if (entries[index]) await applyLocation(entries[index])
    } catch (error) {
      console.error('nav-history restore failed', error)
    } finally {
      set({ isNavigating: false })
    }
  }
  return {
    entries: [],
    index: -1,
    isNavigating: false,
    push: location => set(state => (state.isNavigating ? state : withLocation(state, location))),
    back: () => restore(get().index - 1, true),
    forward: () => restore(get().index + 1, true),
    jumpTo: index => restore(index, false),
    canGoBack: () => get().index > 0,
    canGoForward: () => get().index < get().entries.length - 1,
  }
})

function withLocation<State extends NavEntries>(state: State, location: NavLocation): State {
  if (locEquals(state.entries[state.index], location)) return withCurrent(state, location)
  const place = placeBeforeConnections(state, location)
  if (place >= 0) {
    // What he has left would come up again at each step, and neither way would lead past it.
    const next = state.entries.findIndex((entry, at) => at > place && !isConnections(entry))
    const count = (next < 0 ? state.entries.length : next) - place
    return { ...state, entries: state.entries.toSpliced(place, count, location), index: place }
  }
  const entries = [...state.entries.slice(0, state.index + 1), location].slice(-MAX_ENTRIES)
  return { ...state, entries, index: entries.length - 1 }
}

// Whoever closes connections, or goes back in them, stands where he was before. -1: he has gone on.
function placeBeforeConnections({ entries, index }: NavEntries, location: NavLocation): number {
  const start = entries.findLastIndex((entry, at) => at <= index && !isConnections(entry))
  return entries.findIndex((entry, at) => start <= at && at < index && locEquals(entry, location))
}

function isConnections({ container }: NavLocation): boolean {
  return container.kind === 'connections'
}

function withCurrent<State extends NavEntries>(state: State, location: NavLocation): State {
  return state.entries[state.index]
    ? { ...state, entries: state.entries.with(state.index, location) }
    : state
}

// Titles, spaces and the way through the connections don't count.
function locEquals(a: NavLocation | undefined, b: NavLocation | undefined): boolean {
  if (!a || !b) return false
  return keyOf(a) === keyOf(b)
}

export function captureLocation(): void {
  const { isNavigating, push } = useNavHistoryStore.getState()
  if (!isNavigating) push(readCurrentLocation())
}

// The window has followed to the space of what it shows: the user has gone nowhere else.
export function amendLocation(): void {
  useNavHistoryStore.setState(state =>
    state.isNavigating ? state : withCurrent(state, readCurrentLocation()),
  )
}

// For synchronous work: what it starts is recorded again.
export function runWithoutCapture(run: () => void): void {
  const { isNavigating } = useNavHistoryStore.getState()
  useNavHistoryStore.setState({ isNavigating: true })
  try {
    run()
  } finally {
    useNavHistoryStore.setState({ isNavigating })
  }
}

// Without a way through connections: what they lie over.
function readCurrentLocation(way = useAppStore.getState().connectionsPath): NavLocation {
  const app = useAppStore.getState()
  const editor = useEditorStore.getState()
  const titleOf = (id: string) => itemById(useItemsStore.getState().items, id)?.title
  const at = (container: NavContainer, title?: string, fullscreen = false): NavLocation => ({
    scope: useScopeStore.getState().scope,
    view: app.currentView,
    container,
    fullscreen,
    ...(app.activeSpaceId && { spaceId: app.activeSpaceId }),
    ...(title !== undefined && { title }),
  })

  const connected = way.at(-1)
  if (connected) {
    const over = readCurrentLocation([])
    const path = [...way]
    return at({ kind: 'connections', itemId: connected, path, over }, titleOf(connected))
  }
  const { activeTabId } = editor
  if (!editor.editorMinimized && activeTabId) {
    const title = tabOf(editor, activeTabId)?.title
    return at({ kind: 'editor', itemId: activeTabId }, title, editor.workspaceOpen)
  }
  if (app.selectedItemId) {
    const kind = app.itemPanelFullscreen ? 'item-fullscreen' : 'side-panel'
    return at({ kind, itemId: app.selectedItemId }, titleOf(app.selectedItemId))
  }
  return at({ kind: 'main' })
}

async function applyLocation(location: NavLocation): Promise<OpenOutcome> {
  const { container, fullscreen, spaceId } = location
  const app = useAppStore.getState()
  if (container.kind === 'connections') {
    const below = readCurrentLocation([])
    const isThere = locEquals(below, container.over) && below.spaceId === spaceId
    const outcome = isThere ? 'opened' : await applyLocation(container.over)
    if (outcome === 'opened') app.restoreConnections(container.path)
    return outcome
  }
  const isGone = location.scope.kind === 'project' && !findProject(location.scope.projectId)
  if (isGone && container.kind === 'main') return 'missing'
  const scope = isGone ? SCOPE_ALL : location.scope
  // A page brings its space itself, and so does a project.
  const isOfSpace = scope.kind === 'all' && container.kind !== 'editor'
  if (isOfSpace && spaceId && spaceId !== app.activeSpaceId && isSpace(spaceId)) {
    await selectSpace(spaceId)
  }
  app.setActiveScope(scope)
  // A page lies over the view. Choosing it would put the page in front away.
  if (container.kind !== 'editor' || app.currentView !== location.view)
    app.setCurrentView(location.view)
  if (app.connectionsPath.length > 0) app.restoreConnections([])
  switch (container.kind) {
    case 'main':
      app.closeItem()
      useEditorStore.getState().minimizeEditor()
      return 'opened'
    case 'side-panel':
    case 'item-fullscreen':
      // The page may have got a tab since.
      if (hasTab(useEditorStore.getState(), container.itemId)) {
        return openEditor(container.itemId, false)
      }
      return outcomeOf(
        workspacePorts.openAtSide(container.itemId, container.kind === 'item-fullscreen'),
      )
    case 'editor':
      return openEditor(container.itemId, fullscreen)
    default:
      return container satisfies never
  }
}

function openEditor(itemId: string, fullscreen: boolean): Promise<OpenOutcome> {
  const { openDiagramEditor, openNoteEditor } = workspacePorts
  const open = isDiagramId(itemId) ? openDiagramEditor : openNoteEditor
  return outcomeOf(open(itemId, { fullscreen }))
}

type OpenOutcome = 'opened' | 'missing' | 'gated'

async function outcomeOf(open: Promise<unknown>): Promise<OpenOutcome> {
  const outcome = await open
  return outcome === 'missing' || outcome === 'gated' ? outcome : 'opened'
}

function isDiagramId(id: string): boolean {
  const item = itemById(useItemsStore.getState().items, id)
  return item ? item.type === 'diagram' : id.startsWith('d_')
}

function keyOf({ scope, view, container, fullscreen }: NavLocation): string {
  const scopeId =
    scope.kind === 'project' ? scope.projectId : scope.kind === 'folder' ? scope.folderId : null
  const itemId = container.kind === 'main' ? null : container.itemId
  return JSON.stringify([view, fullscreen, container.kind, itemId, scope.kind, scopeId])
}
