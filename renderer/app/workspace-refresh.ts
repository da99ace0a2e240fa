import {
  resolveKanbanDoneDisplay,
  resolveKanbanDoneHideDays,
} from '../../shared/board/done-display'
import { normalizePrioritySettings } from '../../shared/board/priorities'
import type { RecentItem } from '../../shared/items/lists'
import type { AppSettings } from '../../shared/settings/record'
import { resolveFirstRunStage } from '../chrome'
import {
  hydrateChatHistory,
  itemOperations,
  projectOperations,
  takeMirrorRemovalNotice,
} from '../data'
import { useAppStore } from '../stores'
import { invoke } from '../ui'
import { useBuildInfoStore } from './build-info-store'
import { keepUnchanged } from './keep-unchanged'
import { useShellStore } from './shell-store'
import { markUiReady } from './ui-ready'

// The shared stores are copies of what the backend holds. A refresh reads them again, one
// request after the other, so that no frame has to wait for more than one answer.

// Resolves when everything is read. Rejects with the first failure: what was read before it
// stays. A refresh that a later one has overtaken ends with that one: whoever waits goes on
// with what it reads.
export function refreshWorkspace(): Promise<void> {
  newestRefresh += 1
  newestEnd = refresh(newestRefresh)
  return newestEnd
}

async function refresh(own: number): Promise<void> {
  const isOvertaken = () => own !== newestRefresh
  try {
    await readWorkspace(isOvertaken)
  } catch (error) {
    if (!isOvertaken()) {
      const refreshFailure = error instanceof Error ? error.message : ''
      useShellStore.setState({ refreshFailure })
      throw error
    }
  }
  if (isOvertaken()) await newestEnd
}

// For everything that only says that something changed: however often it is called, one
// refresh runs at a time, and one more after it when it may have missed something.
export function refreshSoon(): void {
  isRefreshWanted = true
  if (!isRefreshing) void refreshWhileWanted(SETTLE_MS)
}

// The user comes back to the window: what is being read already is new enough.
export function refreshOnFocus(): void {
  if (!isRefreshing) refreshSoon()
}

// At the start, and again when a refresh failed: the store may be locked, or open again.
export async function checkStorage(): Promise<void> {
  const locked = await invoke('storage:status').then(
    status => status.locked,
    () => false,
  )
  useShellStore.setState({ storageLocked: locked })
  if (locked) markUiReady()
  else openStore()
}

// Everything that can be read once the store is open.
export function openStore(): void {
  isRefreshWanted = true
  if (!isRefreshing) void refreshWhileWanted(0)
  readAlongside()
}

export function whenUnlocked(): void {
  useShellStore.setState({ storageLocked: false })
  openStore()
}

// The rows of the short list, where its settings changed.
export async function refreshRecent(): Promise<void> {
  const { recentSettings } = useAppStore.getState()
  const recent = await invoke('items:recent', recentSettings).catch(() => null)
  if (recent && recentSettings === useAppStore.getState().recentSettings) showRecent(recent)
}

// A burst of events ends within this time.
const SETTLE_MS = 50

let newestRefresh = 0
let newestEnd = Promise.resolve()
let isRefreshing = false
let isRefreshWanted = false
let isFirstRunDecided = false

async function refreshWhileWanted(settleMs: number): Promise<void> {
  isRefreshing = true
  let waitMs = settleMs
  while (isRefreshWanted) {
    await new Promise(resolve => setTimeout(resolve, waitMs))
    waitMs = SETTLE_MS
    isRefreshWanted = false
    const hadFailed = useShellStore.getState().refreshFailure !== null
    try {
      await refreshWorkspace()
      if (hadFailed) readAlongside()
    } catch (error) {
      console.error('Workspace refresh failed:', error)
      await noticeLock()
    }
  }
  isRefreshing = false
}

// The short answers first: with them the window has its first view. The list of all items
// is long, and nothing on that view waits for it.
async function readWorkspace(isOvertaken: () => boolean): Promise<void> {
  const shell = useShellStore.getState
  await projectOperations.fetchProjects()

  const settings = await invoke('settings:get')
  if (isOvertaken()) return
  const app = useAppStore.getState()
  useAppStore.setState({
    recentSettings: keepUnchanged(app.recentSettings, settings.recent),
    showArchivedProjects: settings.sidebar?.showArchivedProjects ?? true,
    typographyEnabled: settings.editor?.typographyEnabled ?? false,
    layoutWidthDefault: settings.editor?.layoutWidth ?? 'column',
  })
  showBoardSettings(settings)
  seedOnce(settings)

  const { limit, types } = settings.recent
  const recent = await invoke('items:recent', { limit, types })
  if (isOvertaken()) return
  showRecent(recent)

  const today = await invoke('sidebar:today')
  if (isOvertaken()) return
  useShellStore.setState({ today: keepUnchanged(shell().today, today) })

  await itemOperations.fetchItems()
  if (!isOvertaken()) useShellStore.setState({ refreshFailure: null })
}

// In one step, and without a change for who reads a setting that says the same.
function showBoardSettings(settings: AppSettings): void {
  const app = useAppStore.getState()
  const columnsByProject = settings.kanbanColumnsByProject ?? {}
  useAppStore.setState({
    kanbanBySpace: keepUnchanged(app.kanbanBySpace, settings.kanbanBySpace ?? {}),
    kanbanColumnsByProject: keepUnchanged(app.kanbanColumnsByProject, columnsByProject),
    hideCompletedChecklist: Boolean(settings.kanbanHideCompletedChecklist),
    kanbanDoneDisplay: resolveKanbanDoneDisplay(settings.kanbanDoneDisplay),
    kanbanDoneHideDays: resolveKanbanDoneHideDays(settings.kanbanDoneHideDays),
    priorities: keepUnchanged(app.priorities, normalizePrioritySettings(settings.priorities)),
  })
}

// What the user chooses later is newer than what the settings say.
function seedOnce(settings: AppSettings): void {
  const app = useAppStore.getState()
  if (!useShellStore.getState().spaceSeeded) {
    if (app.activeSpaceId === null && settings.activeSpaceId) {
      app.setActiveSpaceId(settings.activeSpaceId)
    }
    if (settings.defaultSpaceName) app.setDefaultSpaceName(settings.defaultSpaceName)
    useShellStore.setState({ spaceSeeded: true })
  }
  if (isFirstRunDecided) return
  isFirstRunDecided = true
  const stage = resolveFirstRunStage(settings)
  if (stage) app.setOnboardingStage(stage)
}

function showRecent(recent: RecentItem[]): void {
  useShellStore.setState(state => ({ recent: keepUnchanged(state.recent, recent) }))
}

// Each reports its own failure, and does nothing when it has been done.
function readAlongside(): void {
  void hydrateChatHistory(invoke)
  void takeMirrorRemovalNotice(invoke)
  const { appVersion, setAppVersion } = useBuildInfoStore.getState()
  if (appVersion !== null) return
  invoke('app:about').then(
    build => setAppVersion(build.appVersion),
    error => console.error('app:about failed:', error),
  )
}

// The event that tells of a lock is lost when it comes while the connection is down.
async function noticeLock(): Promise<void> {
  const status = await invoke('storage:status').catch(() => null)
  if (status?.locked) useShellStore.setState({ storageLocked: true })
}
