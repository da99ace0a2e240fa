import { PREVIEW_INPUT, USER_INPUT } from '../shared/pages/preview-messages'
import type { Connection } from './connection'

const INTERVAL_MS = 30_000

// Tells now and then that somebody is there: a store with a password locks itself when nobody is.
export function reportUserInput(connection: Connection): void {
  let toldAt = Number.NEGATIVE_INFINITY
  const tell = ({ isTrusted }: Event) => {
    if (!isTrusted || performance.now() - toldAt < INTERVAL_MS) return
    toldAt = performance.now()
    // The next input is told again.
    connection.request('storage:input', undefined).catch(() => {})
  }
  for (const name of USER_INPUT) {
    window.addEventListener(name, tell, { capture: true, passive: true })
  }
  // What is done in a preview only its frame sees. Another window could say the same.
  window.addEventListener('message', event => {
    const isOurs = (event.source as Window | null)?.parent === window
    if (isOurs && event.data?.type === PREVIEW_INPUT) tell(event)
  })
}
