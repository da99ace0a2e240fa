/*
 * Holds the state of the file search panel: which session is open, how far its reading or
 * searching has come, and what was found or went wrong. A session goes from `profiling` to
 * `ready`, then through `scanning` and `scanned` for each search that completes. Session events
 * pass one guard, `of`. Progress of a search is sorted further by run id, because one session can
 * have several runs.
 */
import { create } from 'zustand'
import type { ExtractProfile, ExtractResult } from '../../../shared/channels/extract'
import type { AnchorRect } from '../../ui'

// The one file that is being looked into. What comes late for another session changes nothing.

type Phase = 'closed' | 'profiling' | 'ready' | 'scanning' | 'scanned'

interface ExtractProgress {
  // In bytes.
  scanned: number
  total: number
  // While it searches.
  matches?: number
  written?: number
}

// Another file was asked for while this one is searched.
interface Conflict {
  anchor: AnchorRect
  withName: string
  pending: { fileId: string; fileName: string }
}

interface ExtractState {
  phase: Phase
  sessionId: string | null
  fileId: string
  fileName: string
  anchor: AnchorRect | null
  profile: ExtractProfile | null
  progress: ExtractProgress
  result: ExtractResult | null
  conflict: Conflict | null
  progressRunId: string | null
  // Runs that were given up, whose progress can still arrive.
  staleRunIds: readonly string[]
  // The session has failed for good.
  fatal: { reason: string; message: string } | null
}

interface ExtractStore extends ExtractState {
  open(sessionId: string, fileId: string, fileName: string, anchor: AnchorRect): void
  setAnchor(anchor: AnchorRect): void
  openConflict(anchor: AnchorRect, withName: string, pending: Conflict['pending']): void
  dismissConflict(): void
  profileProgress(sessionId: string, scanned: number, total: number): void
  profileReady(sessionId: string, profile: ExtractProfile): void
  startRun(): void
  runProgress(sessionId: string, runId: string, progress: ExtractProgress): void
  scanned(sessionId: string, result: ExtractResult): void
  closed(sessionId: string, reason: string, message?: string): void
  setPhase(phase: Phase): void
  reset(): void
}

const idle: ExtractState = {
  phase: 'closed',
  sessionId: null,
  fileId: '',
  fileName: '',
  anchor: null,
  profile: null,
  progress: { scanned: 0, total: 0 },
  result: null,
  conflict: null,
  progressRunId: null,
  staleRunIds: [],
  fatal: null,
}

export const useExtractStore = create<ExtractStore>((set, get) => {
  // The id is compared at the moment of the call. After `reset` the current one is null, so events
  // of the session that was closed match nothing.
  const of = (sessionId: string, change: Partial<ExtractState>) => {
    if (sessionId === get().sessionId) set(change)
  }
  return {
    ...idle,
    // Starts from `idle`, so the result, error, question and stale runs of the previous file go
    // away in one update.
    open: (sessionId, fileId, fileName, anchor) =>
      set({ ...idle, phase: 'profiling', sessionId, fileId, fileName, anchor }),
    setAnchor: anchor => set({ anchor }),
    openConflict: (anchor, withName, pending) => set({ conflict: { anchor, withName, pending } }),
    dismissConflict: () => set({ conflict: null }),
    profileProgress: (sessionId, scanned, total) => of(sessionId, { progress: { scanned, total } }),
    profileReady: (sessionId, profile) => of(sessionId, { phase: 'ready', profile }),
    // Puts the last known run among the stale ones and waits for a new id. If `r1` was reporting,
    // its late progress is dropped, the next id to report, say `r2`, is adopted, and `r3` is then
    // refused.
    startRun() {
      const { progressRunId, staleRunIds } = get()
      set({
        phase: 'scanning',
        progressRunId: null,
        staleRunIds: progressRunId ? [...staleRunIds, progressRunId] : staleRunIds,
        progress: idle.progress,
      })
    },
    runProgress(sessionId, runId, progress) {
      const { phase, progressRunId, staleRunIds } = get()
      if (phase !== 'scanning' || staleRunIds.includes(runId)) return
      // The first to report after the start is the one that was started.
      if (progressRunId === null || progressRunId === runId) {
        of(sessionId, { progressRunId: runId, progress })
      }
    },
    // The run id is kept even if the run never reported progress, so the next `startRun` can mark
    // it stale.
    scanned: (sessionId, result) =>
      of(sessionId, { phase: 'scanned', result, progressRunId: result.runId }),
    // A cancelled session clears everything, and the panel goes away. Any other reason keeps the
    // session and its phase and sets `fatal`, so the panel stays to show the message.
    closed(sessionId, reason, message = '') {
      of(sessionId, reason === 'cancelled' ? idle : { fatal: { reason, message }, result: null })
    },
    setPhase: phase => set({ phase }),
    reset: () => set(idle),
  }
})
