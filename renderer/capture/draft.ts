import type { CaptureDraft } from '../../shared/channels/capture'
import { invoke } from '../ui'

// What is not saved yet lies in the store at each key press: neither the end of the window nor
// that of the power takes it along.

let unkept: CaptureDraft | null = null
let isKeeping = false

export function keepDraft(draft: CaptureDraft): void {
  unkept = draft
  void keepLastDraft()
}

// One at a time: what is typed meanwhile goes with the next one.
export async function keepLastDraft(): Promise<void> {
  if (isKeeping) return
  isKeeping = true
  try {
    while (unkept) {
      const draft = unkept
      await invoke('capture:keep-draft', draft)
      if (unkept === draft) unkept = null
    }
  } catch {
    // It still stands in the window, and is kept with the next change.
  } finally {
    isKeeping = false
  }
}
