import { create } from 'zustand'
import type { PreparedShot, ShotFailure } from './prepare-shot'

// The picture begun for a report. Like the text it outlives the form, not the window.
interface ShotDraft {
  // Counts what was attached and taken away: whoever prepares a picture sees by it whether it is
  // still wanted.
  seq: number
  isPending: boolean
  // Why the last one could not be attached.
  failure: ShotFailure | null
  // The address shows it as long as it is attached.
  shot: { base64: string; url: string } | null
}

export const useShotDraft = create<ShotDraft>(() => ({
  seq: 0,
  isPending: false,
  failure: null,
  shot: null,
}))

// The picture attached before stays until the new one is ready.
export function beginShot(): number {
  const seq = useShotDraft.getState().seq + 1
  useShotDraft.setState({ seq, isPending: true, failure: null })
  return seq
}

// Does nothing when another one was attached, or this one taken away, since it began.
export function settleShot(seq: number, result: PreparedShot): void {
  if (useShotDraft.getState().seq !== seq) return
  useShotDraft.setState({ isPending: false })
  if (result.ok) {
    replaceShot({ base64: result.base64, url: URL.createObjectURL(result.blob) })
  } else useShotDraft.setState({ failure: result.reason })
}

export function cancelShot(): void {
  const seq = useShotDraft.getState().seq + 1
  useShotDraft.setState({ seq, isPending: false, failure: null })
  replaceShot(null)
}

function replaceShot(shot: ShotDraft['shot']): void {
  const before = useShotDraft.getState().shot
  useShotDraft.setState({ shot })
  if (before) URL.revokeObjectURL(before.url)
}
