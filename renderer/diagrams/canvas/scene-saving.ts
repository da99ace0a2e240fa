import { createSaveGate, type SceneSnapshot } from './save-gate'

// Carries the scene of one canvas into its tab: soon after the last stroke, and at once when the
// tab asks for it.

export interface SceneSaving {
  // A change report of the canvas.
  report(snapshot: SceneSnapshot): void
  // The tab has another body than the canvas gave it. `takeIn` puts into the canvas what is new there.
  follow(body: string, takeIn: (former: string) => SceneSnapshot | null): void
  // What the tab is to hold now. Throws when the canvas has lost what is stored.
  readBody(): string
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
  let body = options.body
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
      body = gate.take() ?? body
    } catch (error) {
      if (!isRefused) options.onRefused()
      isRefused = true
      throw error
    }
    return body
  }

  function emit(): void {
    const before = body
    try {
      if (readBody() !== before) options.onBody(body)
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
    follow(next, takeIn) {
      if (next === body) return
      const snapshot = takeIn(body)
      if (!snapshot) return
      body = next
      gate.follow(snapshot)
    },
    readBody,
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
