import { create } from 'zustand'

export type ToastLevel = 'info' | 'warn' | 'error'
// "subtle" is low-weight feedback: "Ссылка скопирована" after a copy.
export type ToastVariant = 'default' | 'subtle'

export interface ToastAction {
  // Also the button's key: the labels of one toast differ.
  label: string
  title?: string
  onClick(): void
  // What Ctrl+Z does for the newest toast that has it.
  byUndoKey?(): void
  keepOpen?: boolean
}

export interface Toast {
  // "t-" and a number that grows with every new toast of the page.
  id: string
  // Toasts with the same key merge.
  key: string
  // How often another toast was merged into this one.
  revision: number
  message: string
  level: ToastLevel
  variant: ToastVariant
  actions?: readonly ToastAction[]
}

export interface ToastOptions {
  variant?: ToastVariant
  durationMs?: number
  // A toast replaces the shown one of its group, whatever it says.
  group?: string
  actions?: readonly ToastAction[]
  // Called once, however the toast ends.
  onDismiss?(): void
}

interface ToastStore {
  toasts: readonly Toast[]
  // Answers the id of the toast that now shows the message.
  push(message: string, level?: ToastLevel, options?: ToastOptions): string
  dismiss(id: string): void
  pauseTtl(id: string): void
  resumeTtl(id: string): void
}

export const TOAST_MAX_VISIBLE = 5
// For a message that waits until somebody closes it.
export const UNTIL_READ_MS = 24 * 60 * 60 * 1000

export const useToastStore = create<ToastStore>((set, get) => ({
  toasts: [],

  push(message, level = 'info', options = {}) {
    const { variant = 'default', actions, onDismiss } = options
    const duration = options.durationMs ?? toastDuration(level, variant)
    const mergeKey = mergeKeyOf(message, level, variant, options)
    const content = { message, level, variant, actions }

    const shown = get().toasts.find(toast => toast.key === mergeKey)
    if (shown) {
      const { id, key, revision } = shown
      if (onDismiss) dismissHandlers.set(id, onDismiss)
      const merged: Toast = { id, key, revision: revision + 1, ...content }
      // Drawn where it was, but what it offers to take back is the newest now.
      set({ toasts: [...get().toasts.filter(toast => toast.id !== id), merged] })
      const isPaused = countdowns.get(id)?.timer === null
      if (isPaused) countdowns.set(id, { timer: null, remaining: duration, startedAt: now() })
      else startTtl(id, duration, get().dismiss)
      return id
    }

    if (get().toasts.length >= TOAST_MAX_VISIBLE) {
      const victim = pickVictim(get().toasts)
      if (victim) get().dismiss(victim.id)
    }
    lastNumber += 1
    const id = `t-${lastNumber}`
    if (onDismiss) dismissHandlers.set(id, onDismiss)
    set({ toasts: [...get().toasts, { id, key: mergeKey ?? id, revision: 0, ...content }] })
    startTtl(id, duration, get().dismiss)
    return id
  },

  dismiss(id) {
    clearTtl(id)
    // The handler is taken out before it runs: it may dismiss this very toast again.
    const onDismiss = dismissHandlers.get(id)
    dismissHandlers.delete(id)
    if (get().toasts.some(toast => toast.id === id)) {
      set({ toasts: get().toasts.filter(toast => toast.id !== id) })
    }
    try {
      onDismiss?.()
    } catch (error) {
      // A push that made room by this dismissal must still show its own toast.
      console.error('A toast could not be wound up', error)
    }
  },

  pauseTtl(id) {
    const countdown = countdowns.get(id)
    if (!countdown || countdown.timer === null) return
    clearTimeout(countdown.timer)
    const { remaining, startedAt } = countdown
    countdowns.set(id, {
      timer: null,
      remaining: Math.max(0, remaining - (now() - startedAt)),
      startedAt,
    })
  },

  resumeTtl(id) {
    const countdown = countdowns.get(id)
    if (countdown?.timer === null) startTtl(id, countdown.remaining, get().dismiss)
  },
}))

// Nobody sees what comes from now on: it waits with its time, as do failures that have only just come.
// Answers how to go on.
export function holdToasts(): () => void {
  isHeld = true
  const { pauseTtl, toasts } = useToastStore.getState()
  for (const { id, level, actions } of toasts) {
    if (level === 'info' || actions?.length) continue
    pauseTtl(id)
    waiting.add(id)
  }
  return () => {
    isHeld = false
    for (const id of [...waiting]) useToastStore.getState().resumeTtl(id)
    waiting.clear()
  }
}

// Its time begins when somebody is at the window. Without the keyboard that may lie behind another
// program, with the mouse passing over a corner of it.
export function holdUntilSeen(id: string, onSeen?: () => void): void {
  useToastStore.getState().pauseTtl(id)
  const gone = new AbortController()
  const resume = () => {
    if (!document.hasFocus()) return
    gone.abort()
    useToastStore.getState().resumeTtl(id)
    onSeen?.()
  }
  for (const sign of ['pointermove', 'pointerdown', 'keydown']) {
    window.addEventListener(sign, resume, { capture: true, signal: gone.signal })
  }
}

// What must be read longer, or can't be seen anywhere else, stays longer.
function toastDuration(level: ToastLevel, variant: ToastVariant): number {
  if (variant === 'subtle') return 2_200
  return { info: 4_000, warn: 6_000, error: 8_000 }[level]
}

// Gives way first what the user loses least with: a note before a failure, both
// before a toast that offers something; of equals the one that would go first anyway.
function pickVictim(toasts: readonly Toast[]): Toast | undefined {
  const weight = (toast: Toast) => (toast.actions?.length ? 2 : hasDismissButton(toast) ? 1 : 0)
  return [...toasts].sort((a, b) => weight(a) - weight(b) || timeLeft(a) - timeLeft(b))[0]
}

function timeLeft({ id }: Toast): number {
  const { timer = null, remaining = 0, startedAt = 0 } = countdowns.get(id) ?? {}
  return timer === null ? remaining : startedAt + remaining - now()
}

// What passes by itself needs no button.
export function hasDismissButton(toast: Toast): boolean {
  if (toast.actions?.length) return true
  return toast.level !== 'info' && toast.variant !== 'subtle'
}

export function seqOf(toast: Toast): number {
  return Number(toast.id.slice(2))
}

interface Countdown {
  // null while paused.
  timer: ReturnType<typeof setTimeout> | null
  // Milliseconds left when the timer was last set or paused.
  remaining: number
  startedAt: number
}

const countdowns = new Map<string, Countdown>()
const dismissHandlers = new Map<string, () => void>()
const waiting = new Set<string>()
let isHeld = false
let lastNumber = 0

function startTtl(id: string, duration: number, expire: (id: string) => void): void {
  clearTtl(id)
  if (isHeld) {
    waiting.add(id)
    countdowns.set(id, { timer: null, remaining: duration, startedAt: now() })
    return
  }
  const timer = setTimeout(() => expire(id), duration)
  countdowns.set(id, { timer, remaining: duration, startedAt: now() })
}

function clearTtl(id: string): void {
  const timer = countdowns.get(id)?.timer
  if (timer != null) clearTimeout(timer)
  countdowns.delete(id)
}

// Unlike the date it never jumps.
function now(): number {
  return performance.now()
}

// A toast with buttons of its own stands for one event: it merges only within
// its group.
function mergeKeyOf(
  message: string,
  level: ToastLevel,
  variant: ToastVariant,
  { group, actions }: ToastOptions,
): string | null {
  if (group !== undefined) return group
  return actions?.length ? null : `${variant}:${level}:${message}`
}
