import { invoke } from '../ui'
import { useAppStore } from './app-store/app-store'
import { adoptSettings } from './app-store/settings-mirror'
import { allAreas } from './areas'
import { forgetPlaces, readPlaces } from './places'
import { tellOutcome } from './store-exchange'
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
      // Locked in between: that is no failure.
      if (!useAppStore.getState().storageLocked) useAppStore.setState({ refreshFailure })
      throw error
    }
  }
  if (isOvertaken()) await newestEnd
}

// For everything that only says that something changed: however often it is called, one
// refresh runs at a time, and one more after it when it may have missed something.
export function refreshSoon(): void {
  // Unlocking it reads everything.
  if (useAppStore.getState().storageLocked) return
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
  if (locked) {
    showLocked()
    markUiReady()
  } else openStore()
}

// `goesOn`: the page still has something to do with the store.
export function showLocked(goesOn = false): void {
  forgetPlaces()
  // A page that has read the store could hold something of it.
  const storageLeft = hasRead && !goesOn
  // Hidden at first, the store tells again when it closes. Whatever stays behind the screen by then
  // stays as it is.
  if (storageLeft) hasRead = false
  useAppStore.setState({
    ...{ storageLocked: true, storageOpen: false, storageLeft },
    refreshFailure: null,
  })
}

let hasRead = false

// Reads everything that can be read once the store is open: at the start, or unlocked.
export function openStore(): void {
  hasRead = true
  useAppStore.setState({ storageLocked: false, storageOpen: true })
  isRefreshWanted = true
  if (!isRefreshing) void refreshWhileWanted(0)
  readAlongside()
  tellOutcome()
}

// A burst of events ends within this time.
const SETTLE_MS = 50

let newestRefresh = 0
let newestEnd = Promise.resolve()
let isRefreshing = false
let isRefreshWanted = false

async function refreshWhileWanted(settleMs: number): Promise<void> {
  isRefreshing = true
  let waitMs = settleMs
  while (isRefreshWanted) {
    await new Promise(resolve => setTimeout(resolve, waitMs))
    waitMs = SETTLE_MS
    isRefreshWanted = false
    const hadFailed = useAppStore.getState().refreshFailure !== null
    try {
      await refreshWorkspace()
      if (hadFailed) readAlongside()
    } catch (error) {
      if (useAppStore.getState().storageLocked) continue
      console.error('Workspace refresh failed:', error)
      await noticeLock()
    }
  }
  isRefreshing = false
}

// The short answers first: with them the window has its first view, and nothing on it waits
// for the long ones.
async function readWorkspace(isOvertaken: () => boolean): Promise<void> {
  const [settings] = await Promise.all([invoke('settings:get'), readPlaces()])
  if (isOvertaken()) return
  adoptSettings(settings)
  const readings = allAreas().flatMap(({ readings }) => readings ?? [])
  const inOrder = [
    ...readings.filter(each => !each.isLong),
    ...readings.filter(each => each.isLong),
  ]
  for (const { read } of inOrder) {
    await read(isOvertaken)
    if (isOvertaken()) return
  }
  useAppStore.setState({ refreshFailure: null })
}

function readAlongside(): void {
  for (const area of allAreas()) area.whenOpen?.()
}

// The event that tells of a lock is lost when it comes while the connection is down.
async function noticeLock(): Promise<void> {
  const status = await invoke('storage:status').catch(() => null)
  if (status?.locked) showLocked()
}
