import type { SyncStatus } from '../../../shared/channels/sync'
import { invoke } from '../../ui'
import { isFirstSyncDone } from './wizard-state'

const POLLS = 30
const POLL_PAUSE_MS = 500
// A large store takes hours to travel for the first time, and the wizard stays open meanwhile.
const FIRST_CYCLE_PATIENCE_MS = 15_000

// Gives the first exchange a moment to end or to fail. Answers what was last heard of it; it goes
// on by itself.
export async function waitFirstSync(): Promise<SyncStatus | null> {
  await firstCycle().catch(() => {})
  let last: SyncStatus | null = null
  for (let poll = 0; poll < POLLS; poll++) {
    last = await invoke('sync:status').catch(() => last)
    if (last?.lastError || isFirstSyncDone(last)) break
    await pause(POLL_PAUSE_MS)
  }
  return last
}

// Null: it takes longer.
export function firstCycle(): Promise<SyncStatus | null> {
  return Promise.race([invoke('sync:run'), pause(FIRST_CYCLE_PATIENCE_MS).then(() => null)])
}

function pause(ms: number): Promise<void> {
  return new Promise(resolve => setTimeout(resolve, ms))
}
