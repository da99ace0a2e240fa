import {
  allAreas,
  followExchange,
  openStore,
  showLocked,
  useAppStore,
  useUpdateStore,
} from '../shell'
import { invoke, on, UNTIL_READ_MS, useToastStore } from '../ui'

// What the backend tells the window by itself: what concerns it as a whole here, all else in
// the areas. Each listener only starts its work: events are handled in the order in which they
// were sent.
export function listenToBackend(): () => void {
  const { setStatus } = useUpdateStore.getState()
  const stops = [
    on('app:toast', ({ message, level, stays }) =>
      useToastStore.getState().push(message, level, stays && { durationMs: UNTIL_READ_MS }),
    ),
    on('app:update-status', setStatus),
    on('storage:locked', lock => showLocked(lock?.goesOn)),
    on('storage:unlocked', () => {
      if (useAppStore.getState().storageLocked) openStore()
    }),
    followExchange(),
    ...allAreas().flatMap(area => area.listen?.() ?? []),
  ]
  // By this request the backend knows that the page listens: what was asked for from
  // outside before that waits for it.
  invoke('app:update-state').then(
    status => status && setStatus(status),
    error => console.error('app:update-state failed:', error),
  )
  return () => {
    for (const stop of stops) stop()
  }
}
