import type { RendererEvent } from '../../shared/channels/telemetry'
import { invoke, pageBridge } from '../ui'

// The page reports its own health. No report ever fails visibly, and none reports its
// own failure: that would go round for ever.

type EventBody<Event> = Event extends unknown ? Omit<Event, 'src'> : never

export function recordRendererEvent(event: EventBody<RendererEvent>): void {
  if (!isSending || !pageBridge()) return
  invoke('telemetry:record', { ...event, src: 'renderer' } as RendererEvent).then(answer => {
    // The user doesn't want any: none is sent until the next load.
    if (answer?.ok === false) isSending = false
  }, ignore)
}

export function installRendererTelemetry(): void {
  if (isInstalled) return
  isInstalled = true
  window.addEventListener('error', ({ message, error }) => {
    const msg = String(message || error?.message || 'error')
    recordRendererEvent({ kind: 'renderer-error', scope: 'window.onerror', msg, ...stackOf(error) })
  })
  window.addEventListener('unhandledrejection', ({ reason }) => {
    const msg = reason instanceof Error ? reason.message : String(reason)
    recordRendererEvent({
      kind: 'renderer-error',
      scope: 'unhandledrejection',
      msg,
      ...stackOf(reason),
    })
  })
  observeLongTasks()
}

const LONG_TASK_MS = 50

let isSending = true
let isInstalled = false

function observeLongTasks(): void {
  try {
    const observer = new PerformanceObserver(list => {
      for (const { duration, name } of list.getEntries()) {
        if (duration < LONG_TASK_MS) continue
        recordRendererEvent({ kind: 'longtask', ms: Math.round(duration), name })
      }
    })
    observer.observe({ type: 'longtask', buffered: true })
  } catch {
    // This browser doesn't measure them.
  }
}

function stackOf(error: unknown): { stack?: string } {
  return error instanceof Error && error.stack ? { stack: error.stack } : {}
}

function ignore(): void {}
