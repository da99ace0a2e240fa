import type { CaptureDraft } from '../../shared/channels/capture'
import { Turns } from '../../shared/turns'
import { invoke } from '../ui'

// What is not saved yet is on disk at each key press: neither the end of the window nor that of
// the power takes it along.

let unkept: CaptureDraft | null = null
const turns = new Turns()

export function keepDraft(draft: CaptureDraft): void {
  unkept = draft
  void keepLastDraft()
}

// Whether something stands in this window alone.
export const hasUnkeptDraft = () => unkept !== null

export function keepLastDraft(): Promise<void> {
  return inTurn(async () => {
    const draft = unkept
    if (!draft) return
    await invoke('capture:keep-draft', draft)
    if (unkept === draft) unkept = null
  })
}

// `take` gets what former windows have left. It is kept as this window's before anything is that
// was typed without it.
export function takeDrafts(take: (draft: CaptureDraft) => void): Promise<void> {
  return inTurn(async () => take(await invoke('capture:take-drafts')))
}

// One at a time. What fails still stands in the window, and is tried again with the next change.
function inTurn(work: () => Promise<void>): Promise<void> {
  return turns.take(work).catch(() => {})
}
