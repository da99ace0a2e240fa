import { mergeDiagrams } from '../../../shared/pages/merge-diagrams'
import { createSaveGate, type SceneSnapshot } from './save-gate'

// Carries the scene of one canvas into its tab: soon after the last stroke, and at once when the
// tab asks for it.

export interface SceneSaving {
  // A change report of the canvas.
  report(snapshot: SceneSnapshot): void
  // What the tab is to hold now. Throws when the canvas has lost what is stored.
  readBody(): string
  // What the tab holds. True: some of it was drawn elsewhere, and the canvas is to show it.
  bring(body: string): boolean
  // The canvas shows now all that the tab holds.
  showed(snapshot: SceneSnapshot): void
  // Begins to wait for the canvas. Answers how to stop: what isn't handed over yet goes first.
  start(): () => void
}

export interface SceneSavingOptions {
  // The scene as the canvas gets it, and the text that the tab has for it.
  stored: SceneSnapshot
  body: string
  onBody(body: string): void
  onPendingEdit(): void
  // The user may draw.
  onSettled(): void
  // Nothing of this canvas can be saved. Told once.
  onRefused(): void
  whenFontsAreReady(): Promise<unknown>
}

const EMISSION_DELAY_MS = 300
const FONTS_SETTLE_CAP_MS = 2000
const MOUNT_SETTLE_CAP_MS = 5000

export function createSceneSaving(options: SceneSavingOptions): SceneSaving {
  const gate = createSaveGate(options.stored)
  // As the canvas has it, and together with what was drawn elsewhere and isn't shown yet.
  let body = options.body
  let joined: string | null = null
  let hasReported = false
  let isRefused = false
  let isRunning = false
  let emission: ReturnType<typeof setTimeout> | undefined
  let settling: ReturnType<typeof setTimeout> | undefined

  function settle(): void {
    clearTimeout(settling)
    if (!isRunning) return
    gate.settle()
    options.onSettled()
  }

  function readBody(): string {
    clearTimeout(emission)
    try {
      const drawn = gate.take()
      if (drawn !== null && joined !== null) joined = mergeDiagrams(body, drawn, joined) ?? drawn
      body = drawn ?? body
    } catch (error) {
      if (!isRefused) options.onRefused()
      isRefused = true
      throw error
    }
    return joined ?? body
  }

  function emit(): void {
    const before = joined ?? body
    try {
      const now = readBody()
      if (now !== before) options.onBody(now)
    } catch {
      // The tab stays unsaved, and says so when it is to be saved.
    }
  }

  return {
    report(snapshot) {
      const hasNews = gate.report(snapshot)
      if (!hasReported) {
        hasReported = true
        clearTimeout(settling)
        settling = setTimeout(settle, FONTS_SETTLE_CAP_MS)
        void options.whenFontsAreReady().then(settle, settle)
      }
      if (!hasNews) return
      options.onPendingEdit()
      clearTimeout(emission)
      emission = setTimeout(emit, EMISSION_DELAY_MS)
    },
    readBody,
    bring(next) {
      if (next !== (joined ?? body)) joined = next
      return joined !== null
    },
    showed(snapshot) {
      body = joined ?? body
      joined = null
      gate.replace(snapshot)
    },
    start() {
      isRunning = true
      settling = setTimeout(settle, hasReported ? 0 : MOUNT_SETTLE_CAP_MS)
      return () => {
        emit()
        isRunning = false
        clearTimeout(settling)
      }
    },
  }
}
