// What somebody typed is undone by the word, not by the letter and not all at once.

const TYPING_IDLE_MS = 500
const TYPING_STEP_MAX_CHARS = 12
const TYPING_STEP_MAX_MS = 2000
const NOTE_SYNC_EMIT_MAX_HTML = 256 * 1024

const TYPING_INPUT_TYPES: ReadonlySet<string> = new Set([
  'insertText',
  'insertCompositionText',
  'insertReplacementText',
])

const WORD_BOUNDARY_RE = /[\s.,!?;:()[\]{}"'«»\u2014\u2013\-/\\]/

export interface TypingInput {
  type: string
  data: string | null
  // By a key that was held until it came again.
  isRepeated?: boolean
}

// No event came before the change: a command made it.
export const PROGRAMMATIC: TypingInput = { type: 'programmatic', data: null }

function isHardBoundaryInput(type: string): boolean {
  return !TYPING_INPUT_TYPES.has(type)
}

function isWordBoundaryInput({ type, data }: TypingInput): boolean {
  return isHardBoundaryInput(type) || (data !== null && WORD_BOUNDARY_RE.test(data))
}

// In a large page typing is told after a pause, everything else at once.
export function shouldDeferTypingEmit(type: string, bodyLength: number): boolean {
  return bodyLength > NOTE_SYNC_EMIT_MAX_HTML && TYPING_INPUT_TYPES.has(type)
}

export interface TypingStepTracker {
  // The number of the step that this input belongs to.
  next(input: TypingInput, now?: number): number
  compositionEnd(): void
  reset(): void
}

export function createTypingStepTracker(): TypingStepTracker {
  const start = {
    step: 0,
    type: '',
    startedAt: 0,
    lastInputAt: 0,
    chars: 0,
    // Every input of a composition carries the whole of it.
    composedChars: 0,
    isComposing: false,
    wasBoundary: false,
  }
  let now = { ...start }

  function compositionEnd() {
    now.chars += now.composedChars
    now.composedChars = 0
    now.isComposing = false
  }

  return {
    next(input, time = Date.now()) {
      const { type, data } = input
      const isComposition = type === 'insertCompositionText'
      const isFull =
        !(isComposition && now.isComposing) &&
        now.startedAt > 0 &&
        (now.chars + now.composedChars >= TYPING_STEP_MAX_CHARS ||
          time - now.startedAt >= TYPING_STEP_MAX_MS)
      // By the letter, undo would soon have forgotten the first ones.
      const isHeld = input.isRepeated && type === now.type && isHardBoundaryInput(type)
      const isAfterPause = now.lastInputAt > 0 && time - now.lastInputAt >= TYPING_IDLE_MS
      if (!isHeld && (isFull || isAfterPause || now.wasBoundary || isHardBoundaryInput(type))) {
        now = { ...now, step: now.step + 1, startedAt: time, chars: 0, composedChars: 0 }
      } else if (now.startedAt === 0) {
        now.startedAt = time
      }
      const count = [...(data ?? '')].length
      if (isComposition) {
        now.composedChars = count
        now.isComposing = true
      } else {
        compositionEnd()
        if (TYPING_INPUT_TYPES.has(type)) now.chars += count
      }
      now.type = type
      now.wasBoundary = isWordBoundaryInput(input)
      now.lastInputAt = time
      return now.step
    },
    compositionEnd,
    reset() {
      now = { ...start }
    },
  }
}
